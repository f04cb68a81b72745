// Shapes, pictures, icons and groups as kinds of drawings.

import type { GroupObject, IconObject, PictureObject, ShapeObject } from '../../../engine/drawing/records.ts'
import { membersOf } from '../../../engine/drawing/shape/boxes.ts'
import { cropOf } from '../../../engine/drawing/shape/crop.ts'
import { isLine, photoOf, shapeLabel } from '../../../engine/drawing/shape/index.ts'
import { withCellText } from '../../../engine/workbook/cell-text.ts'
import type { Point } from '../../sheet/grid/index.ts'
import { call } from '../../window/calls.ts'
import { hitsObject, inside } from './hit.ts'
import { paintIcon } from './icons/paint.ts'
import { addKind, type Kind, kindOf, turnOf } from './kinds.ts'
import { drawObject } from './paint/index.ts'
import { lookOf, scratch } from './paint/look.ts'
import { paintPicture, photoFor, pictureSource } from './paint/picture.ts'
import { lineWidth, paintShape } from './paint/shape.ts'
import { themeEffects } from './paint/theme.ts'
import { PICTURE_TAB, SHAPE_TAB } from './ribbon.ts'
import { shapeBarText } from './text.ts'

/** Pixels that shadows and glows take beside a frame. */
const GLOW = 32

/** What names of a shape begin with. */
function shapeName({ textBox, wordart, shape }: ShapeObject): string {
  if (textBox) return 'Text Box'
  if (wordart) return 'WordArt'
  if (typeof shape !== 'string') return 'Shape'
  // "Rectangle: Top Corners Snipped" is a rectangle, "Flowchart: Decision" a decision.
  const [group, own] = shapeLabel(shape).split(': ')
  return group === 'Flowchart' && own ? own : group!
}

/** Whether a point is on the fill, the lines or the text of a shape. */
function hitsShape(o: ShapeObject, at: Point, { w, h }: { w: number; h: number }, near: number): boolean {
  const ctx = scratch()
  ctx.setLineDash([])
  ctx.lineWidth = 2 * near + lineWidth(o.lineW)
  if (isLine(o.shape)) {
    const path = new Path2D()
    path.lineTo(0, 0)
    path.lineTo(w, h)
    return ctx.isPointInStroke(path, at.x, at.y)
  }
  const { body, parts, lines, lineHeight } = lookOf(o, w, h)
  if (o.fill && ctx.isPointInPath(body, at.x, at.y)) return true
  if (parts.some(({ path }) => ctx.isPointInStroke(path, at.x, at.y))) return true
  return lines.some(line => inside({ x: line.x, y: line.y - lineHeight, w: line.width, h: lineHeight * 1.2 }, at, near))
}

const shape: Kind<ShapeObject> = {
  label: 'Shape',
  labelOf: shapeName,
  turns: true,
  paint: (context, o, { w, h }, _, { sheet, loaded }) =>
    paintShape(context, withCellText(o, sheet), w, h, photoFor(context, photoOf(o), w, h, loaded)),
  reach(o) {
    if (o.wordart) return 40 + Math.max(o.w, o.h) / 4
    const tip = String(o.shape).endsWith('Callout') ? o.h * 0.14 : isLine(o.shape) ? 4 : 0
    return 2 + 1.5 * (o.lineW ?? 1) + tip + (o.effects || themeEffects ? GLOW : 0)
  },
  isStill: o => !o.wordart && !o.textCell && !o.photo,
  hits: hitsShape,
  open: (app, o) => void app.beginObjText(o),
  barText: (app, o) => (isLine(o.shape) ? null : shapeBarText(app, o)),
  type: (app, o, text) => app.beginObjText(o, text),
  offers: (_, o) =>
    isLine(o.shape) ? [] : [{ label: 'Edit Text', icon: 'formatText', kbd: 'F2', does: call('editObjText') }],
  tab: SHAPE_TAB,
}

const picture: Kind<PictureObject> = {
  label: 'Picture',
  turns: true,
  paint: (context, o, { w, h }, _, viewer) => paintPicture(context, o, w, h, viewer),
  prints: o =>
    pictureSource.canDraw(o) &&
    !(turnOf(o) || o.flipH || o.flipV || o.crop || o.rounded || o.line || o.effects || themeEffects),
  print(context, o, { x, y, w, h }, viewer) {
    context.translate(x, y)
    pictureSource.draw(context, o, w, h, viewer)
  },
  isStill: o => pictureSource.canDraw(o),
  open: (app, o) => {
    if (o.rich) void app.editRich(o)
  },
  reach: ({ lineW, effects }) => 2 + 1.5 * (lineW ?? 1) + (effects || themeEffects ? GLOW : 0),
  offers: (app, o) => [
    ...(o.rich ? [{ label: o.rich.type === 'embed' ? 'Open' : 'Edit...', kbd: 'F2', does: call('editObjText') }] : []),
    { label: 'Change Picture...', icon: 'picture', does: call('changePicture') },
    { label: 'Crop', icon: 'crop', does: call('cropPicture') },
    ...(app.selectedObjs().some(cropOf) ? [{ label: 'Reset Crop', does: call('resetCrop') }] : []),
  ],
  tab: PICTURE_TAB,
}

const icon: Kind<IconObject> = {
  label: 'Icon',
  turns: true,
  paint: (context, o, { w, h }) => paintIcon(context, o, w, h),
  reach: () => 12,
  isStill: () => true,
}

const isStill = (o: GroupObject): boolean =>
  Array.isArray(o.children) && o.children.every(member => kindOf(member).isStill?.(member) === true)

const group: Kind<GroupObject> = {
  label: 'Group',
  turns: true,
  paint(context, o, { w, h }, _, viewer) {
    for (const { o: member, box } of membersOf(o, w, h)) drawObject(context, member, box, 1, viewer)
  },
  reach: o => (isStill(o) ? 60 : 60 + Math.max(o.w, o.h) / 4),
  isStill,
  hits: (o, at, { w, h }) => membersOf(o, w, h).some(({ o: member, box }) => hitsObject(member, box, at, 1)),
}

export function addOwnKinds(): void {
  addKind('shape', shape)
  addKind('pic', picture)
  addKind('icon', icon)
  addKind('group', group)
}
