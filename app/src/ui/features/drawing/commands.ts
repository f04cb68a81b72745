// Commands on pictures, shapes and text boxes.

import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuRow, menu } from '../../window/commands.ts'

/** Does something with the object that was selected first. */
export const withFirst = (run: (app: App, object: DrawingObject) => void) => (app: App) => {
  const [object] = app.selectedObjs()
  if (object) run(app, object)
}

/** Menus that the layer of drawings makes. */
const MENUS =
  'shapesGallery wordArtGallery shapeStyles shapeFill shapeOutline shapeEffects textFill textOptions picStyles bringFwdMenu sendBackMenu alignMenu groupMenu rotateMenu picturesMenu'
const ofDrawings = (id: string): [string, MenuRow] => [id, { lines: app => app.objMenuItems(id) ?? [] }]

export const commands: readonly CommandRow[] = [
  {
    id: 'selObjects',
    label: 'Select Objects',
    icon: 'shapes',
    does: call('toggleSelectObjects'),
    on: app => app.objMode?.type === 'select',
    tip: 'Drag a box to select pictures and shapes.',
    keywords: 'select objects shapes pictures marquee',
  },
  {
    id: 'selPane',
    label: 'Selection Pane...',
    icon: 'selectionPane',
    does: call('toggleSelPane'),
    tip: 'See every picture, shape and chart on the sheet. Hide them, rename them and change their order.',
    keywords: 'selection pane objects layers hide',
  },
  {
    id: 'pictures',
    label: 'Pictures',
    icon: 'picture',
    does: call('insertPicture'),
    tip: 'Insert a picture from your computer.',
    keywords: 'picture image photo insert logo insert image jpg png',
  },
  {
    id: 'shapes',
    label: 'Shapes',
    icon: 'shapes',
    does: menu('shapesGallery'),
    tip: 'Draw a rectangle, circle, arrow, line, star or callout.',
    keywords: 'shapes rectangle circle oval arrow line star callout flowchart draw box arrows',
  },
  {
    id: 'icons',
    label: 'Icons',
    icon: 'iconsI',
    does: call('iconsDialog'),
    tip: 'Insert icons to show ideas at a glance.',
    keywords: 'icons symbols graphics',
  },
  {
    id: 'textBox',
    label: 'Text Box',
    icon: 'textbox',
    does: call('insertTextBox'),
    tip: 'Draw a box and type text in it, anywhere on the sheet.',
    keywords: 'text box textbox label',
  },
  {
    id: 'wordArt',
    label: 'WordArt',
    icon: 'wordart',
    does: menu('wordArtGallery'),
    tip: 'Add big, styled text to the sheet.',
    keywords: 'wordart word art fancy text title',
  },
  {
    id: 'bringForward',
    label: 'Bring Forward',
    icon: 'bringForward',
    does: call('zOrder', 'forward'),
    tip: 'Move the selected object in front of others.',
    keywords: 'bring forward front order layer',
  },
  {
    id: 'sendBackward',
    label: 'Send Backward',
    icon: 'sendBackward',
    does: call('zOrder', 'backward'),
    tip: 'Move the selected object behind others.',
    keywords: 'send backward back order layer',
  },
  {
    id: 'selectionPane',
    label: 'Selection Pane',
    icon: 'selectionPane',
    does: call('toggleSelPane'),
    keywords: 'selection pane objects layers',
  },
  {
    id: 'align',
    label: 'Align',
    icon: 'alignObjects',
    does: menu('alignMenu'),
    tip: 'Line up or evenly space the selected objects.',
    keywords: 'align distribute horizontally vertically objects snap grid arrange line up',
  },
  {
    id: 'groupObj',
    label: 'Group',
    fullName: 'Group Objects',
    icon: 'groupObjects',
    does: menu('groupMenu'),
    tip: 'Join objects so they move and size as one.',
    keywords: 'group ungroup objects',
  },
  {
    id: 'rotateObj',
    label: 'Rotate',
    icon: 'rotateObjects',
    does: menu('rotateMenu'),
    tip: 'Rotate or flip the selected object.',
    keywords: 'rotate left right 90° flip vertical horizontal mirror',
  },
  {
    id: 'fmtShapeStyles',
    label: 'Shape Styles',
    icon: 'shapeStyles',
    does: menu('shapeStyles'),
    tip: 'Pick a fill and outline look.',
  },
  { id: 'shapeFill', label: 'Shape Fill', icon: 'fill', does: menu('shapeFill'), keywords: 'shape fill color' },
  {
    id: 'shapeOutline',
    label: 'Shape Outline',
    icon: 'borders',
    does: menu('shapeOutline'),
    keywords: 'shape outline line color weight dash arrow',
  },
  {
    id: 'shapeEffects',
    label: 'Shape Effects',
    icon: 'effects',
    does: menu('shapeEffects'),
    keywords: 'shadow glow effects',
  },
  { id: 'textFill', label: 'Text Fill', icon: 'fontColor', does: menu('textFill') },
  {
    id: 'textOptions',
    label: 'Text',
    fullName: 'Text Options',
    icon: 'textF',
    does: menu('textOptions'),
    tip: 'Font, size, bold and alignment of the text in the shape.',
  },
  {
    id: 'fmtWordArt',
    label: 'Quick Styles',
    icon: 'wordart',
    does: menu('wordArtGallery'),
    tip: 'Turn the text into WordArt.',
  },
  {
    id: 'editObjText',
    label: 'Edit Text',
    icon: 'formatText',
    does: withFirst((app, object) => app.beginObjText(object)),
  },
  {
    id: 'objAlt',
    label: 'Alt Text',
    icon: 'accessibility',
    does: call('objAltText'),
    tip: 'Describe the object for people who use screen readers.',
  },
  { id: 'objFormat', label: 'Format Pane', icon: 'formatCells', does: call('formatObjDialog') },
  {
    id: 'objSize',
    label: 'Size and Properties',
    icon: 'resize',
    does: call('objSizeDialog'),
    keywords: 'same size width height rotation placement align same size',
  },
  {
    id: 'picStyles',
    label: 'Picture Styles',
    icon: 'picture',
    does: menu('picStyles'),
    keywords: 'picture style border frame rounded shadow',
  },
  {
    id: 'cropPic',
    label: 'Crop',
    icon: 'crop',
    does: call('cropPicture'),
    tip: 'Cut off the edges of the picture.',
    keywords: 'crop cut trim picture photo edges',
  },
  { id: 'changePic', label: 'Change Picture', icon: 'picture', does: call('changePicture') },
  { id: 'picBorder', label: 'Picture Border', icon: 'borders', does: menu('shapeOutline') },
  { id: 'objDelete', label: 'Delete', fullName: 'Delete Object', icon: 'deleteCells', does: call('deleteObjs') },
]

export const menus: { readonly [id: string]: MenuRow } = {
  ...Object.fromEntries(MENUS.split(' ').map(ofDrawings)),
}
