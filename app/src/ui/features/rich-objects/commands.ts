// Commands that insert pictures of something else: models, diagrams, maps, equations, files.
import { call } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'models3d',
    label: '3D Models',
    icon: 'model3d',
    does: call('insert3DModel'),
    tip: 'Insert a 3D model from a .glb, .stl or .obj file and turn it to any angle.',
    keywords: '3d model glb stl obj',
  },
  {
    id: 'smartArt',
    label: 'SmartArt',
    icon: 'smartart',
    does: call('smartArtDialog'),
    tip: 'Show ideas as a diagram: a list, process, cycle, organization chart, Venn, matrix or pyramid.',
    keywords: 'smartart diagram org chart process cycle venn pyramid',
  },
  {
    id: 'screenshot',
    label: 'Screenshot',
    icon: 'screenshot',
    does: app => app.screenshotMenu(app.ribbon.lastAnchor),
    tip: 'Insert a picture of another window, or of part of the screen.',
    keywords: 'screenshot screen clipping capture',
  },
  {
    id: 'chartMap',
    label: 'Maps',
    icon: 'chartMap',
    does: call('insertMapChart'),
    tip: 'Color countries or US states by value: select names in one column and numbers in the next.',
    keywords: 'map chart filled map countries states geography',
  },
  {
    id: 'signatureLine',
    label: 'Signature Line',
    icon: 'signature',
    does: call('insertSignatureLine'),
    tip: 'Add a line for someone to sign, with their name and title under it.',
    keywords: 'signature line sign',
  },
  {
    id: 'object',
    label: 'Object',
    icon: 'object',
    does: call('insertObjectDialog'),
    tip: 'Put a file (a PDF, a document, a picture) in the workbook as an icon that opens it.',
    keywords: 'object embed attach file ole',
  },
  {
    id: 'equation',
    label: 'Equation',
    icon: 'equation',
    does: call('equationDialog'),
    tip: 'Insert a math equation, typed or picked from common ones.',
    keywords: 'equation math formula fraction integral',
  },
]
