// The commands for bold, font, size, colours and alignment mean the text of a shape while one is selected: the ribbon
// shows what it has, and changes it in the place of the cells.
import type { DrawingObject, ShapeFont, ShapeObject } from '../../../engine/drawing/records.ts'
import type { Style, StylePatch } from '../../../engine/types.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { isLineObject } from './frames.ts'
import { alignOf, valignOf } from './paint/look.ts'

const ACROSS = { l: 'left', c: 'center', r: 'right' } as const
/** Cells without an alignment stand at the bottom. */
const DOWN = { t: 'top', m: 'middle', b: undefined } as const

const hasText = (o: DrawingObject): o is ShapeObject => o.kind === 'shape' && !isLineObject(o)
const isText = (o: DrawingObject | null): o is ShapeObject => o !== null && hasText(o)

/** A shape's look as a cell's format. */
function styleOf(o: ShapeObject): Style {
  const { bold, italic, underline, size, name, color } = o.font ?? {}
  const vAlign = DOWN[valignOf(o)]
  return {
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline: 'single' }),
    ...(size && { size }),
    ...(name && { font: name }),
    ...(color && { color }),
    ...(o.fill && { fill: o.fill }),
    hAlign: ACROSS[alignOf(o)],
    ...(vAlign && { vAlign }),
    ...(o.wrap !== false && { wrap: true }),
  }
}

/** What a part of a cell's format makes of a shape; null stands for the part that a cell would lose. */
const PARTS: { readonly [part in keyof Style]?: (o: ShapeObject, value: never) => void } = {
  bold: (o, bold: boolean | null) => setFont(o, { bold: bold === true }),
  italic: (o, italic: boolean | null) => setFont(o, { italic: italic === true }),
  underline: (o, underline: string | null) => setFont(o, { underline: underline !== null }),
  size: (o, size: number | null) => setFont(o, { size: size ?? 11 }),
  font: (o, name: string | null) => setFont(o, { name: name ?? undefined }),
  color: (o, color: string | null) => setFont(o, { color: color ?? undefined }),
  fill: (o, fill: string | null) => {
    o.fill = fill
  },
  hAlign: (o, align: string | null) => {
    o.align = align === 'center' ? 'c' : align === 'right' ? 'r' : 'l'
  },
  vAlign: (o, align: string | null) => {
    o.valign = align === 'top' ? 't' : align === 'middle' ? 'm' : 'b'
  },
  wrap: (o, wraps: boolean | null) => {
    if (wraps) Reflect.deleteProperty(o, 'wrap')
    else o.wrap = false
  },
}

/** Changes parts of a shape's font; absent ones become the usual again. */
function setFont(o: ShapeObject, change: { [part in keyof ShapeFont]: ShapeFont[part] | undefined }): void {
  const parts = Object.entries({ ...o.font, ...change }).filter(([, value]) => value !== undefined && value !== false)
  o.font = Object.fromEntries(parts)
}

function apply(o: ShapeObject, patch: StylePatch): void {
  for (const [part, value] of Object.entries(patch)) {
    const change = PARTS[part as keyof Style] as ((o: ShapeObject, value: unknown) => void) | undefined
    change?.(o, value)
  }
}

const shapesOf = (app: App): ShapeObject[] => app.selectedObjs().filter(hasText)

export function installShapeFormatting(app: typeof App): void {
  wrap(
    app,
    'activeStyle',
    previous =>
      function () {
        const [first] = this.selObjs.length > 0 ? shapesOf(this) : []
        if (first) return styleOf(first)
        return this.hasSelectedDrawing() ? {} : previous.call(this)
      },
  )
  wrap(
    app,
    'applyStyle',
    'shapes',
    previous =>
      function (change, label) {
        // While a command is repeated on grouped sheets, the shapes are still those of the active one.
        const active = this.wb.sheets[this.wb.activeIndex] ?? this.sheet
        const first =
          this.selObjs.length > 0 ? this.selObjs.map(id => this.findObj(id, active)).find(isText) : undefined
        const patchFor = (o: ShapeObject): StylePatch =>
          (typeof change === 'function' ? change(styleOf(o), 0, 0, this.range) : change) ?? {}
        // Number formats and borders are only for cells, and charts and pictures have none of all this.
        if (!first || !Object.keys(patchFor(first)).some(part => part in PARTS)) {
          if (!this.refusesCells()) previous.call(this, change, label)
          return
        }
        if (this.sheet !== active) return
        this.objAct(label ?? 'Format Shape', o => {
          if (hasText(o)) apply(o, patchFor(o))
        })
      },
  )
}
