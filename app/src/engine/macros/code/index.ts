// The text of macro projects, as people and the window change it.
export { DESCRIPTION, descriptionIn, quoted, SHORTCUT, setProcAttr, shortcutsOf } from './attributes.ts'
export { isIdent, KW_LOWER, nameTaken, VB_KEYWORDS } from './keywords.ts'
export { mergeModules } from './merging.ts'
export { addModule, moduleForCode, uniqueModuleName } from './modules.ts'
export { appendSub, hasProc, type ProcedureText, proceduresOf, removeProc } from './procedures.ts'
export { stoppingLine } from './stopping.ts'
export { tidyLine } from './tidy.ts'
