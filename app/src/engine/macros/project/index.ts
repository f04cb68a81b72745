// Macro projects in files: reading, writing, and keeping their modules in step with the sheets.
export { copySheetCode, newProjectId, newVbaProject, reconcileVba } from './documents.ts'
export { type ControlProperties, readOcxData } from './form-controls.ts'
export { type FormControlDesign, type FormDesign, readFormDesign } from './form-design.ts'
export { type ReadProject, readVbaProject } from './read.ts'
export { writeVbaProject } from './write.ts'
