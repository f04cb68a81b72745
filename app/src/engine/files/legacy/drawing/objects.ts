// Puts the objects of a sheet together: what their records say, and the place and look that the drawing gives them.
// The first object record belongs to the first shape with such a record, and so on.

import { plainLines } from '../../../core/texts.ts'
import type { SheetControl } from '../../../drawing/controls.ts'
import { isSideways } from '../../../drawing/covered.ts'
import { anchorIn, placesIn, type SheetPlaces } from '../../../drawing/pixel-places.ts'
import type {
  CellPlacement,
  Chart,
  DrawingObject,
  PictureObject,
  ShapeFont,
  ShapeObject,
} from '../../../drawing/records.ts'
import { concat } from '../../../encryption/bytes.ts'
import type { KeptObject } from '../../../workbook/kept.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import { activeXRecord, FOREIGN } from '../../package/drawing/activex.ts'
import { placeOver } from '../../package/drawing/anchors.ts'
import { parseRef } from '../../package/drawing/chart-references.ts'
import { FOREIGN_PICTURE } from '../../package/drawing/read-objects.ts'
import { foreignPictureXml } from '../../package/drawing/write-objects.ts'
import { pictureUrl } from '../../package/pictures.ts'
import { decodeFormula } from '../formula.ts'
import { DAMAGED } from '../globals.ts'
import type { SheetReading } from '../sheet-reading.ts'
import { type ArtShape, numberOf, readSheetShapes, shapeBox, textOf } from './art.ts'
import { readChartStream } from './chart.ts'
import { Groups, withoutEmpty } from './groups.ts'
import { KIND, type ObjectEntry, type ObjectText } from './object-records.ts'
import { pictureLook, shapeFromArt, turnOf } from './shapes.ts'

const IMAGE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
const NO_PICTURE = 'A picture could not be read and was left out.'
const RECTANGLES = 'Freeform shapes and some AutoShapes in older .xls files were brought over as rectangles.'
const EMBEDDED = 'Objects of other programs inside this .xls file were opened as pictures of them.'
const LINKS = 'Links of shapes and pictures in this .xls file were left out.'
const NO_CHART = 'A chart could not be read and was left out.'

/** Properties of shapes by their numbers. */
const PICTURE = 260
const NAME = 896
const DESCRIPTION = 897
const LINK = 898
const VISIBILITY = 959
const IS_HIDDEN = 0x0002_0002

const LEAST = 8

/** Form controls by the kinds of their records: their type here, and the name that they get. */
const CONTROLS: ReadonlyMap<number, readonly [type: string, name: string]> = new Map([
  [11, ['checkbox', 'Check Box']],
  [12, ['option', 'Option Button']],
  [14, ['label', 'Label']],
  [16, ['spin', 'Spinner']],
  [17, ['scroll', 'Scroll Bar']],
  [18, ['list', 'List Box']],
  [19, ['group', 'Group Box']],
  [20, ['combo', 'Drop Down']],
])

/** Names of drawn shapes by the kinds of their records. */
const SHAPES: ReadonlyMap<number, string> = new Map([
  [1, 'Line'],
  [2, 'Rectangle'],
  [3, 'Oval'],
  [4, 'Arc'],
  [6, 'Text Box'],
  [7, 'Button'],
  [9, 'Freeform'],
  [13, 'Edit Box'],
  [15, 'Dialog Frame'],
  [30, 'AutoShape'],
])

/** Where an object lies. It gets its id at the end. */
type Placed = Pick<ObjectRecord, 'anchor' | 'id'> & { w: number; h: number; placement?: CellPlacement }

/** What the objects of one sheet are made of. */
class ObjectBuilder {
  readonly sheet: SheetReading
  readonly places: SheetPlaces
  private readonly shapes: readonly ArtShape[]
  private readonly entries = new Map<number, ObjectEntry>()

  constructor(sheet: SheetReading) {
    this.sheet = sheet
    this.places = placesIn(sheet.data)
    this.shapes = readSheetShapes(concat(...sheet.drawing))
    for (const entry of sheet.objects) this.entries.set(entry.id, entry)
  }

  shapeAt = (i: number): ArtShape | undefined => this.shapes[i]

  /** The frame of a shape, which may be turned; lines are not, and have no least size. */
  placed(shape: ArtShape, isLine = false, isTurned = !isLine && isSideways(turnOf(shape).rot)): Placed | null {
    const box = shapeBox(shape, this.places)
    if (!box) return null
    const [w, h] = (isTurned ? [box.h, box.w] : [box.w, box.h]).map(size =>
      Math.max(isLine ? 0 : LEAST, Math.round(size)),
    ) as [number, number]
    const [x, y] = isTurned ? [box.x + (box.w - w) / 2, box.y + (box.h - h) / 2] : [box.x, box.y]
    const placement = shape.cells?.placement ?? 'twoCell'
    return { id: '', anchor: anchorIn(this.places, x, y), w, h, ...(placement !== 'twoCell' && { placement }) }
  }

  /** Has a drawing lie over its cells where some of them are hidden: it comes back with them. */
  overHidden<T extends Chart | DrawingObject>(drawn: T, { cells }: ArtShape): T {
    if (!cells || cells.placement === 'absolute') return drawn
    const { from, to, placement } = cells
    const [r1, c1] = [from.row + from.y, from.column + from.x]
    const isSized = placement === 'twoCell'
    const span = { r1, c1, r2: isSized ? to.row + to.y : r1, c2: isSized ? to.column + to.x : c1 }
    placeOver(drawn, span, this.places, !isSized)
    return drawn
  }

  /** What objects of all kinds have in common. Files leave out names like "Button 3", made of the kind and the id. */
  names(
    shape: ArtShape,
    usual: string,
    entry: ObjectEntry,
  ): Pick<DrawingObject, 'name' | 'alt' | 'hidden' | 'print' | 'locked'> {
    const { properties } = shape
    const alt = textOf(properties, DESCRIPTION)
    if (properties.has(LINK)) this.sheet.globals.warnings.add(LINKS)
    const isHidden = ((numberOf(properties, VISIBILITY) ?? 0) & IS_HIDDEN) === IS_HIDDEN
    return {
      name: textOf(properties, NAME) ?? `${usual} ${entry.id}`,
      ...(alt && { alt }),
      ...(isHidden && { hidden: true }),
      ...(!entry.isPrinted && { print: false }),
      ...(!entry.isLocked && { locked: false }),
    }
  }

  /** The text of an object's formula; undefined without one that can be read. */
  decoded(tokens: Uint8Array | undefined): string | undefined {
    if (!tokens?.length) return undefined
    try {
      return decodeFormula(tokens, null, this.sheet.globals, { r: 0, c: 0, sheet: this.sheet.index })
    } catch {
      return undefined
    }
  }

  macro(entry: ObjectEntry): Pick<DrawingObject, 'macro'> {
    const macro = this.decoded(entry.macro)?.replace(/^.*!/s, '')
    return macro ? { macro } : {}
  }

  text({ id }: ObjectEntry): ObjectText | undefined {
    const own = this.sheet.texts.get(id)
    return own?.text ? { ...own, text: plainLines(own.text) } : undefined
  }

  /** The cell of a control. Option buttons of one group share that of the first. */
  linked(entry: ObjectEntry): string | undefined {
    const own = this.decoded(entry.linked)
    if (own || !entry.option) return own
    const seen = new Set([entry])
    for (let at = this.entries.get(entry.option.next); at?.option && !seen.has(at); ) {
      const theirs = this.decoded(at.linked)
      if (theirs) return theirs
      seen.add(at)
      at = this.entries.get(at.option.next)
    }
    return undefined
  }
}

function pictureOf(build: ObjectBuilder, entry: ObjectEntry, shape: ArtShape, placed: Placed): DrawingObject | null {
  const { globals } = build.sheet
  const stored = globals.pictures[(numberOf(shape.properties, PICTURE) ?? 0) - 1]
  if (!stored) {
    globals.warnings.add(NO_PICTURE)
    return null
  }
  const own: PictureObject = {
    ...placed,
    ...build.names(shape, 'Picture', entry),
    ...build.macro(entry),
    ...turnOf(shape),
    ...pictureLook(shape, globals.tables.palette),
    kind: 'pic',
    src: 'bytes' in stored ? pictureUrl(`.${stored.ext}`, stored.bytes)! : '',
    lockAspect: true,
  }
  if ('bytes' in stored) return own
  globals.remarks.add(FOREIGN_PICTURE)
  const rels = [{ id: 'rId1', type: IMAGE, part: stored.part }]
  const kept: KeptObject = { element: { xml: foreignPictureXml(own, 'rId1'), rels }, said: '', w: own.w, h: own.h }
  const { src, crop, lockAspect, line, lineW, effects, rot, flipH, flipV, ...shown } = own
  // The frame that stands for it isn't turned.
  return { ...shown, ...build.placed(shape, false, false), kind: 'kept', kept }
}

function controlRecord(build: ObjectBuilder, entry: ObjectEntry, type: string): SheetControl {
  const linked = build.linked(entry)
  const items = build.decoded(entry.items)
  const { state, scroll, list } = entry
  const hasState = type === 'checkbox' || type === 'option'
  return {
    type,
    ...(linked && { linked }),
    ...(items && { items }),
    ...(hasState && state !== undefined && { value: state }),
    ...((type === 'spin' || type === 'scroll') && scroll),
    ...(list && { value: list.selected }),
    ...(list && type === 'combo' && list.lines > 0 && { dropLines: list.lines }),
    ...(list?.isMulti && type === 'list' && { multi: true }),
  }
}

/** Controls of the newer kind name their class. */
const FORMS = /^Forms\.(\w+)\.1$/i

function activeXOf(build: ObjectBuilder, entry: ObjectEntry, shape: ArtShape, placed: Placed): DrawingObject | null {
  const { className, at, size } = entry.activeX!
  const type = FORMS.exec(className)?.[1]?.toLowerCase()
  const { controls, warnings } = build.sheet.globals
  if (!type) {
    warnings.add(FOREIGN)
    return null
  }
  const bytes = controls && at + size <= controls.length ? controls.subarray(at, at + size) : null
  const control = activeXRecord(type, bytes, build.decoded(entry.linked), build.decoded(entry.items))
  return { ...placed, ...build.names(shape, type, entry), kind: 'control', control }
}

function controlOf(build: ObjectBuilder, entry: ObjectEntry, shape: ArtShape, placed: Placed): DrawingObject {
  const [type, usual] = CONTROLS.get(entry.kind)!
  const caption = build.text(entry)?.text
  const control: SheetControl = { ...controlRecord(build, entry, type), ...(caption && { caption }) }
  const names = build.names(shape, usual, entry)
  return { ...placed, ...names, ...build.macro(entry), kind: 'control', control, ...(caption && { text: caption }) }
}

function fontOf({ sheet }: ObjectBuilder, { font }: ObjectText): ShapeFont {
  const { tables } = sheet.globals
  const own = font === undefined ? undefined : tables.fonts[font]
  if (!own) return { size: 10, color: '#000000' }
  const { bold, italic, underline } = own.look
  return {
    size: own.size,
    color: tables.colorHex(own.color) ?? '#000000',
    ...(own.name !== tables.defaultFont.name && { name: own.name }),
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline: true }),
  }
}

function shapeOf(build: ObjectBuilder, entry: ObjectEntry, shape: ArtShape, placed: Placed): DrawingObject {
  const { globals } = build.sheet
  const { look, isKnown } = shapeFromArt(shape, entry.kind, globals.tables.palette)
  if (!isKnown) globals.warnings.add(RECTANGLES)
  const text = build.text(entry)
  const textCell = parseRef(build.decoded(build.sheet.texts.get(entry.id)?.cell))
  const own: ShapeObject = {
    ...look,
    ...placed,
    ...build.names(shape, SHAPES.get(entry.kind) ?? 'Shape', entry),
    ...build.macro(entry),
    ...(textCell && { textCell }),
    ...(text && { text: text.text, font: fontOf(build, text), align: text.align, valign: text.valign }),
  }
  return own
}

function chartOf(build: ObjectBuilder, stream: Uint8Array, start: number, object: number): Chart | null {
  const { globals, objects } = build.sheet
  const shape = build.shapeAt(object)
  const placed = shape && build.placed(shape)
  const decode = (tokens: Uint8Array): string => build.decoded(tokens) ?? ''
  const read = placed && readChartStream(stream, start, decode, sentence => globals.warnings.add(sentence))
  return read ? build.overHidden({ ...placed, ...read, ...build.names(shape, 'Chart', objects[object]!) }, shape) : null
}

/** An object that belongs to a filter's list or a note, and was not placed by the user. */
const isOwnPart = ({ kind, linked, items }: ObjectEntry): boolean =>
  kind === KIND.note || (kind === KIND.dropDown && !linked && !items)

function objectOf(build: ObjectBuilder, entry: ObjectEntry, shape: ArtShape): DrawingObject | null {
  const isLine = entry.kind === 1
  const placed = build.placed(shape, isLine)
  if (!placed) return null
  if (entry.activeX && !/^Forms\./i.test(entry.activeX.className)) {
    entry.activeX = undefined
    build.sheet.globals.warnings.add(EMBEDDED)
  }
  if (entry.activeX) return activeXOf(build, entry, shape, placed)
  if (entry.kind === KIND.group) {
    const names = build.names(shape, 'Group', entry)
    return { ...placed, ...names, ...build.macro(entry), ...turnOf(shape), kind: 'group', children: [] }
  }
  if (entry.kind === KIND.picture) return pictureOf(build, entry, shape, placed)
  return (CONTROLS.has(entry.kind) ? controlOf : shapeOf)(build, entry, shape, placed)
}

/** Gives the sheet its pictures, shapes, controls and charts, in the order in which they lie on each other. */
export function finishDrawing(sheet: SheetReading, stream: Uint8Array): void {
  const { objects, charts, data, globals, index } = sheet
  if (objects.length === 0) return
  const { warnings } = globals
  const build = new ObjectBuilder(sheet)
  const starts = new Map(charts.map(({ start, object }) => [object, start]))
  const id = (place: number): string => `x${index}o${place}${Date.now().toString(36)}`
  const groups = new Groups()
  const on: DrawingObject[] = []
  let z = 0
  for (const [i, entry] of objects.entries()) {
    try {
      const start = starts.get(i)
      const shape = build.shapeAt(i)
      if (entry.kind === KIND.chart || start !== undefined) {
        const chart = start === undefined ? null : chartOf(build, stream, start, i)
        if (chart) (data.charts ??= []).push({ ...chart, id: id(i), z: z++ })
        else warnings.add(NO_CHART)
      } else if (shape && !isOwnPart(entry)) {
        const object = objectOf(build, entry, shape)
        if (!object || groups.take({ ...object, id: id(i) }, shape)) continue
        const own = { ...build.overHidden(object, shape), id: id(i), z: z++ }
        on.push(own)
        if (own.kind === 'group') groups.begin(own, shape)
      }
    } catch (failure) {
      warnings.add(DAMAGED, failure)
    }
  }
  const whole = withoutEmpty(on)
  if (whole.length > 0) data.objects = whole
}
