// Commands for drawing by hand.

import type { App } from '../../app.ts'
import { toast } from '../../widgets/index.ts'
import { call } from '../../window/calls.ts'
import { type CommandRow, type MenuLine, type MenuRow, menu } from '../../window/commands.ts'

function toggleInkToShape(app: App): void {
  app.inkToShape = !app.inkToShape
  toast(
    app.inkToShape
      ? 'Ink to Shape is on: draw a line, rectangle, circle, triangle or diamond and it becomes a shape.'
      : 'Ink to Shape is off.',
  )
  app.ribbon.render()
}

const eraser = (app: App, label: string, tool: 'eraser' | 'pointEraser'): MenuLine => ({
  label,
  checked: app.eraserKind === tool,
  run: () => {
    app.eraserKind = tool
    app.setDrawTool({ tool })
  },
})

export const commands: readonly CommandRow[] = [
  {
    id: 'drawSelect',
    label: 'Select Objects',
    fullName: 'Select Drawn Objects',
    icon: 'drawSelect',
    does: call('setDrawTool', null),
    on: app => app.drawTool === null,
    tip: 'Put the pen down to select cells, shapes and ink again (Esc).',
    keywords: 'select objects stop drawing',
  },
  {
    id: 'drawLasso',
    label: 'Lasso Select',
    icon: 'lasso',
    does: call('setDrawTool', { tool: 'lasso' }),
    on: app => app.drawTool?.tool === 'lasso',
    tip: 'Draw around ink to select it, then move, size or delete it.',
    keywords: 'lasso select ink',
  },
  {
    id: 'drawEraser',
    label: 'Eraser',
    icon: 'eraser',
    does: app => app.setDrawTool({ tool: app.eraserKind }),
    on: app => app.drawTool?.tool === 'eraser' || app.drawTool?.tool === 'pointEraser',
    tip: 'Erase whole strokes, or choose Point Eraser to rub out parts of them.',
    keywords: 'eraser erase ink',
  },
  {
    id: 'addPenMenu',
    label: 'Add Pen',
    icon: 'addPen',
    does: menu('addPen'),
    tip: 'Add a pen, pencil or highlighter to the Draw tab.',
    keywords: 'add pen pencil highlighter',
  },
  {
    id: 'drawRuler',
    label: 'Ruler',
    fullName: 'Ruler for Drawing',
    icon: 'drawRulerIc',
    does: call('toggleRuler'),
    on: app => app.ruler !== null,
    tip: 'Show a ruler to draw straight lines at any angle. Turn it with the mouse wheel.',
    keywords: 'ruler straight line draw',
  },
  {
    id: 'inkToShape',
    label: 'Ink to Shape',
    icon: 'inkShape',
    does: toggleInkToShape,
    on: app => app.inkToShape,
    tip: 'Turn hand-drawn lines, rectangles, circles, triangles and diamonds into shapes as you draw.',
    keywords: 'ink to shape convert draw recognize',
  },
  {
    id: 'inkReplay',
    label: 'Ink Replay',
    icon: 'inkReplay',
    does: call('inkReplay'),
    tip: 'Watch the ink on this sheet being drawn again, stroke by stroke.',
    keywords: 'ink replay play back',
  },
]

export const menus: { readonly [id: string]: MenuRow } = {
  drawEraserMenu: {
    lines: app => [eraser(app, 'Stroke Eraser', 'eraser'), eraser(app, 'Point Eraser', 'pointEraser')],
  },
  'pen:': { lines: (app, pen) => app.penMenuItems(pen) },
  addPen: [
    { label: 'Pen', icon: 'pen', does: call('addPen', 'pen') },
    { label: 'Pencil', icon: 'pencilTool', does: call('addPen', 'pencil') },
    { label: 'Highlighter', icon: 'highlighter', does: call('addPen', 'highlighter') },
  ],
}
