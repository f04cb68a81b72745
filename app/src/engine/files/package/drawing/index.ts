// The drawing part of a sheet: its charts, shapes, pictures and ink in one order, each tied to cells.

import { esc, HDR, kid, parse, tag, type XmlNode } from '../../../core/xml.ts'
import { findPivot } from '../../../data/pivot/lifecycle.ts'
import { asChart, CX_TYPES, inPalette, paletteColors } from '../../../drawing/chart/index.ts'
import { type Anchored, frameOf } from '../../../drawing/covered.ts'
import { shownSizeOf, spanOf } from '../../../drawing/follow-cells.ts'
import { inkmlToStrokes } from '../../../drawing/ink/inkml.ts'
import { anchorIn, placesIn, placesOf, type SheetPlaces } from '../../../drawing/pixel-places.ts'
import type { CellPlacement, Chart, DrawingObject, GroupObject, ShapeObject } from '../../../drawing/records.ts'
import { isLine } from '../../../drawing/shape/index.ts'
import { inOrder, objectsOf } from '../../../drawing/shape/order.ts'
import { heldIds, retie } from '../../../drawing/ties.ts'
import type { SheetRef } from '../../../types.ts'
import { withCellText } from '../../../workbook/cell-text.ts'
import { isChartSheet, type KeptObject } from '../../../workbook/kept.ts'
import { withMembers } from '../../../workbook/object-moves.ts'
import type { ObjectRecord } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { keepElement, keepPart } from '../kept/carried-parts.ts'
import { keptChart } from '../kept/chart.ts'
import { withDiagrams } from '../kept/diagram.ts'
import {
  editedObject,
  keptObject,
  numbersIn,
  placedAt,
  relationshipsNow,
  renumbered,
  withCells,
} from '../kept/object.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { A, A14, C, CX, MC, R, XDR } from '../namespaces.ts'
import { controlFrameXml } from '../pivot/control-xml.ts'
import { isOwnPackage } from '../properties.ts'
import { isOn, type SheetExtras } from '../reading.ts'
import { RelationshipList, relativeTo } from '../relationships.ts'
import { cellPictures, olderShapes, shapeNumbers } from '../sheet/embedded.ts'
import {
  absoluteAnchorXml,
  anchorXml,
  chartCornersXml,
  clientDataIn,
  clientDataXml,
  controlPlacement,
  cornersXml,
  cornerXml,
  endXml,
  placedChart,
  placedObject,
  placementIn,
  placeOverHidden,
  sizedAnchorXml,
  startXml,
} from './anchors.ts'
import { readChart } from './chart-read.ts'
import { refText, sheetOfRef } from './chart-references.ts'
import { chartXml } from './chart-write.ts'
import { readChartEx } from './chartex-read.ts'
import { chartExXml } from './chartex-write.ts'
import { isFormButton } from './control-shapes.ts'
import { clickIn, type DrawingReading, isCopy, picturedIn, readNode, turnIn, xfrmOf } from './read-objects.ts'
import { emu, findDeep, plainColors } from './units.ts'
import { type Box, type DrawingWriting, inkXml, objXml } from './write-objects.ts'

const CHART_EX = 'http://schemas.microsoft.com/office/2014/relationships/chartEx'
const TYPES = 'application/vnd.openxmlformats-officedocument.'

const accentsIn = (theme: ReadonlyMap<string, string>): string[] =>
  [1, 2, 3, 4, 5, 6].map(n => `#${theme.get(`accent${n}`) ?? ''}`)

// ---- writing ----

const isDrawable = (o: DrawingObject): boolean =>
  o.kind === 'group'
    ? o.children.some(isDrawable)
    : o.kind === 'kept'
      ? keptObject(o) !== null
      : o.kind !== 'slicer' && o.kind !== 'timeline' && o.kind !== 'control'

/**
 * Whether an object of a sheet stands in its drawing: buttons are among the form controls,
 * except for those of chart sheets.
 */
const isDrawn = (sheet: Sheet, o: DrawingObject): boolean => isDrawable(o) && !(isFormButton(o) && !isChartSheet(sheet))

/** A frame that shows a chart part. */
function chartFrame(chart: Chart, id: number, name: string, uri: string, content: string): string {
  const shown = { descr: chart.alt || undefined, hidden: chart.hidden === true }
  const names = tag('xdr:cNvPr', { id: String(id), name, ...shown }) + tag('xdr:cNvGraphicFramePr')
  const place = tag('a:off', { x: '0', y: '0' }) + tag('a:ext', { cx: '0', cy: '0' })
  const graphic = tag('a:graphic', {}, tag('a:graphicData', { uri }, content))
  const inner = tag('xdr:nvGraphicFramePr', {}, names) + tag('xdr:xfrm', {}, place) + graphic
  const macro = chart.macro ? `[0]!${esc(chart.macro)}` : ''
  return `<xdr:graphicFrame macro="${macro}">${inner}</xdr:graphicFrame>`
}

/** The same for programs that know newer charts, and a notice for those that don't. */
function newerChart(chart: Chart, id: number, name: string, rel: string): string {
  const own = tag('cx:chart', { 'xmlns:cx': CX, 'xmlns:r': R, 'r:id': rel })
  const cx1 = 'http://schemas.microsoft.com/office/drawing/2015/9/8/chartex'
  const choice = tag('mc:Choice', { 'xmlns:cx1': cx1, Requires: 'cx1' }, chartFrame(chart, id, name, CX, own))
  const color = (preset: string): string => tag('a:solidFill', {}, tag('a:prstClr', { val: preset }))
  const place = tag('a:off', { x: '0', y: '0' }) + tag('a:ext', { cx: emu(chart.w), cy: emu(chart.h) })
  const look =
    tag('a:xfrm', {}, place) +
    tag('a:prstGeom', { prst: 'rect' }, tag('a:avLst')) +
    color('white') +
    tag('a:ln', { w: '1' }, color('green'))
  const names =
    tag('xdr:cNvPr', { id: String(id + 1000), name: `${name} fallback` }) +
    tag('xdr:cNvSpPr', {}, tag('a:spLocks', { noTextEdit: 1 }))
  const run =
    tag('a:rPr', { lang: 'en-US', sz: '1100' }) + tag('a:t', {}, "This chart isn't available in your version of Excel.")
  const text =
    tag('a:bodyPr', { vertOverflow: 'clip', horzOverflow: 'clip' }) +
    tag('a:lstStyle') +
    tag('a:p', {}, tag('a:r', {}, run))
  const notice = `<xdr:sp macro="" textlink="">${tag('xdr:nvSpPr', {}, names)}${tag('xdr:spPr', {}, look)}${tag('xdr:txBody', {}, text)}</xdr:sp>`
  return tag('mc:AlternateContent', { 'xmlns:mc': MC }, choice + tag('mc:Fallback', {}, notice))
}

interface KeptDrawing {
  kept: KeptObject
  /** Numbers in the element, and those that it gets. */
  numbers: Map<number, number>
}

/** An anchor that only programs read which know what it requires. */
const inChoice = (anchor: string, requires: string | undefined): string =>
  requires
    ? tag('mc:AlternateContent', { 'xmlns:mc': MC }, `<mc:Choice${requires}>${anchor}</mc:Choice><mc:Fallback/>`)
    : anchor

const CAMERA = /<([\w.-]+):cameraTool\s[^<>]*?(?:\/>|><\/\1:cameraTool>)/g

class DrawingWriter implements DrawingWriting {
  nextId = 2
  readonly numbers = new Map<string, number>()
  readonly rels = new RelationshipList()
  private readonly writing: SheetWriting
  private readonly places: SheetPlaces
  private readonly path: string
  private readonly kept = new Map<DrawingObject, KeptDrawing>()
  /** Pictures of cells with their elements, and the shapes that these named in their file. */
  private readonly pictures: ReadonlyMap<DrawingObject, { element: string; before: string }>
  private charts = 0

  /** `path` is that of the drawing part. */
  constructor(writing: SheetWriting, path: string) {
    this.writing = writing
    this.path = path
    this.places = placesOf(writing.sheet)
    const first = shapeNumbers(writing).pictures
    this.pictures = new Map(
      cellPictures(writing.sheet).map(({ o, pictured: { cells, shape } }, i) => {
        const own = { 'xmlns:a14': A14, cellRange: cells, spid: `_x0000_s${first + i}` }
        const [before = ''] = /_x0000_s\d+/.exec(shape.xml) ?? []
        return [o, { element: tag('a14:cameraTool', own), before }]
      }),
    )
    const objects = objectsOf(writing.sheet)
    this.numberKept(objects)
    // Lines name the objects that they hold on to, which may come later.
    for (const id of heldIds(objects)) if (!this.numbers.has(id)) this.numbers.set(id, this.nextId++)
  }

  /** Elements that go back as they were have their numbers already; those of copies get others. */
  private numberKept(objects: readonly DrawingObject[]): void {
    const taken = new Set<number>()
    const copies: KeptDrawing[] = []
    for (const o of objects) {
      const kept = keptObject(o) ?? editedObject(o, own => this.plain(own))
      if (!kept) continue
      const own = numbersIn(kept.element.xml)
      const drawing = { kept, numbers: new Map(own.map(id => [id, id])) }
      this.kept.set(o, drawing)
      if (own.some(id => taken.has(id))) copies.push(drawing)
      for (const id of own) taken.add(id)
      if (own[0] !== undefined) this.numbers.set(o.id, own[0])
    }
    this.nextId = taken.values().reduce((most, id) => Math.max(most, id), 1) + 1
    for (const { numbers } of copies) for (const id of numbers.keys()) numbers.set(id, this.nextId++)
  }

  /** An object as this program writes it, to compare. */
  private plain(o: DrawingObject): string {
    const { nextId } = this
    const xml = objXml({ ...o, link: undefined }, frameOf(this.places, o).frame, this)
    this.nextId = nextId
    return xml
  }

  iconPng(o: DrawingObject): string | null {
    // Members of groups have the size of their place there.
    const { gw, gh } = o
    const size = gw && gh ? { w: gw, h: gh } : shownSizeOf(this.places, o)
    return this.writing.out.options.iconPng?.({ ...o, ...size }) ?? null
  }
  cellRef(ref: SheetRef): string {
    const sheet = sheetOfRef(this.writing.sheet, ref)
    return sheet ? refText(sheet.name, ref) : ''
  }
  withText(shape: ShapeObject): ShapeObject {
    return withCellText(shape, this.writing.sheet)
  }
  pictured(o: DrawingObject): string {
    return this.pictures.get(o)?.element ?? ''
  }
  addMedia(media: Parameters<DrawingWriting['addMedia']>[0]): string {
    return this.writing.out.addMedia(this.rels, media)
  }
  addInk(xml: string): string {
    return this.writing.out.addInk(this.rels, xml)
  }
  addFile(bytes: Uint8Array): string {
    const { out } = this.writing
    const name = `embeddings/file${out.next('file')}.bin`
    out.addPart(`xl/${name}`, bytes, 'application/octet-stream')
    return this.rels.add('urn:quintabel:file', `../${name}`)
  }
  addLink(target: string): string {
    return this.rels.addLink(target)
  }

  /** The element of an object whose pictures show the cells that they show now. */
  private withPictured(xml: string, o: DrawingObject): string {
    const own = Array.from(withMembers([o])).flatMap(member => this.pictures.get(member) ?? [])
    if (own.length === 0) return xml
    return xml.replace(CAMERA, camera => own.find(({ before }) => camera.includes(`"${before}"`))?.element ?? camera)
  }

  private object(o: DrawingObject): string {
    const { frame, covered } = frameOf(this.places, o)
    const own = this.kept.get(o)
    if (own) {
      const { out, sheet } = this.writing
      const xml = renumbered(this.withPictured(withCells(placedAt(own.kept, frame), o, sheet), o), own.numbers)
      const element = out.kept.element({ xml, rels: relationshipsNow(own.kept, o) }, this.path, this.rels)
      return inChoice(this.anchor(o, cornersXml(this.places, covered), element), own.kept.requires)
    }
    // Among hidden cells it has no height, but it will again.
    const content =
      o.kind === 'ink' ? inkXml({ ...o, ...shownSizeOf(this.places, o) }, frame, this) : objXml(o, frame, this)
    return content && this.anchor(o, cornersXml(this.places, covered), content)
  }
  private anchor(drawn: Chart | DrawingObject, corners: string, content: string): string {
    // The last element of an anchor says whether the drawing is locked and printed.
    return this.placed(drawn, corners, content).replace(/<xdr:clientData\/>(?=<\/xdr:\w+>$)/, clientDataXml(drawn))
  }
  private placed(drawn: Chart | DrawingObject, corners: string, content: string): string {
    const { places } = this
    // Chart sheets have no cells.
    if (isChartSheet(this.writing.sheet)) return absoluteAnchorXml(frameOf(places, drawn as Anchored).covered, content)
    const { placement = 'oneCell' } = drawn
    const over = placement !== 'absolute' && drawn.over && spanOf(places, drawn) === drawn.over ? drawn.over : null
    if (drawn.placement === 'oneCell') {
      const { covered } = frameOf(places, drawn as Anchored)
      return sizedAnchorXml(over ? startXml(places, over) : cornerXml(places, covered), covered, content)
    }
    return over
      ? anchorXml(startXml(places, over) + endXml(places, over), content, 'twoCell')
      : anchorXml(corners, content, placement)
  }
  /** The full name of the pivot table that a chart shows, if that is written as one. */
  private pivotOf({ pivot }: Chart): string | null {
    const { out, sheet } = this.writing
    const found = pivot === undefined ? null : findPivot(sheet.wb, pivot)
    return found && out.hasPivot(found.pv.name) ? `[Book.xlsx]${found.sheet.name}!${found.pv.name}` : null
  }
  private chart(chart: Chart): string {
    const { out, sheet } = this.writing
    const id = this.nextId++
    this.charts++
    const name = chart.name || `Chart ${this.charts}`
    const palette = paletteColors(chart.palette, sheet.wb.theme)
    const corners = chartCornersXml(this.places, chart)
    const pivotName = this.pivotOf(chart)
    const write = (own: Chart): string => {
      const colors = paletteColors(own.palette, sheet.wb.theme)
      return CX_TYPES.includes(own.type) ? chartExXml(own, sheet, colors) : chartXml(own, sheet, colors, pivotName)
    }
    const kept = keptChart(sheet, chart, { pivotName, hasPivot: name => out.hasPivot(name) }, write)
    if (kept) {
      const isNewer = /chartex/i.test(kept.part.type)
      const path = out.kept.add(kept.part, kept.text)
      const target = relativeTo(this.path, path)
      const rel = this.rels.add(isNewer ? CHART_EX : 'chart', target)
      if (isNewer) return this.anchor(chart, corners, newerChart(chart, id, name, rel))
      const frame = chartFrame(chart, id, name, C, tag('c:chart', { 'xmlns:c': C, 'r:id': rel }))
      return this.anchor(chart, corners, frame)
    }
    if (CX_TYPES.includes(chart.type)) {
      const part = `chartEx${out.next('chartEx')}.xml`
      out.addPart(`xl/charts/${part}`, chartExXml(chart, sheet, palette), 'application/vnd.ms-office.chartex+xml')
      const rel = this.rels.add(CHART_EX, `../charts/${part}`)
      return this.anchor(chart, corners, newerChart(chart, id, name, rel))
    }
    const part = `chart${out.next('chart')}.xml`
    out.addPart(`xl/charts/${part}`, write(chart), `${TYPES}drawingml.chart+xml`)
    const own = tag('c:chart', { 'xmlns:c': C, 'r:id': this.rels.add('chart', `../charts/${part}`) })
    return this.anchor(chart, corners, chartFrame(chart, id, name, C, own))
  }

  private control(o: ObjectRecord & { placement?: CellPlacement }, box: Box): string {
    const job = this.writing.out.pivotJobs.controls.get(o)
    if (!job) return ''
    const frame = controlFrameXml(job.name, box, this.nextId++, job.kind, o.hidden === true)
    return anchorXml(cornersXml(this.places, box), frame, o.placement)
  }
  /** The slicers and timelines among an object and its members; `box` is the object's place on the sheet. */
  private controls(o: DrawingObject, box: Box): string {
    if (o.kind !== 'group') return this.control(o, box)
    const scaleX = box.w / (o.cw || o.w || 1)
    const scaleY = box.h / (o.ch || o.h || 1)
    const members = o.children.map(member => {
      const { gx = 0, gy = 0, gw = member.w, gh = member.h } = member
      const [x, y] = [Math.max(0, box.x + gx * scaleX), Math.max(0, box.y + gy * scaleY)]
      return this.controls(member, { x, y, w: Math.round(gw * scaleX), h: Math.round(gh * scaleY) })
    })
    return members.join('')
  }

  toXml(sheet: Sheet): string {
    const anchors = inOrder(sheet).map(drawing => {
      if (drawing.k === 'chart') return this.chart(asChart(drawing.o))
      const { o } = drawing
      const own = isDrawn(sheet, o) ? this.object(o) : ''
      return own + this.controls(o, frameOf(this.places, o).covered)
    })
    return HDR + tag('xdr:wsDr', { 'xmlns:xdr': XDR, 'xmlns:a': A, 'xmlns:r': R }, anchors.join(''))
  }
}

function write(writing: SheetWriting): string {
  const { sheet, out, rels } = writing
  const drawings = inOrder(sheet)
  const hasControls = [...out.pivotJobs.controls.values()].some(job => job.sheet === sheet)
  if (!hasControls && !drawings.some(({ k, o }) => k === 'chart' || isDrawn(sheet, o))) return ''
  const n = out.next('drawing')
  const name = `xl/drawings/drawing${n}.xml`
  const writer = new DrawingWriter(writing, name)
  out.addPart(name, writer.toXml(sheet), `${TYPES}drawing+xml`)
  out.addRelationships(name, writer.rels)
  return tag('drawing', { 'r:id': rels.add('drawing', `../drawings/drawing${n}.xml`) })
}

// ---- reading ----

/** Elements of an anchor that say where its drawing stands. */
const OF_ANCHOR = new Set(['from', 'to', 'ext', 'pos', 'clientData'])

const NO_CHART = 'A chart could not be read and was left out.'
const KEPT_CHART = "Some charts can't be drawn here: empty frames stand in their places. The file keeps them."

/** Where a slicer or timeline stands; its feature finds it by name. */
export interface SlicerAnchor extends ReturnType<typeof placedChart> {
  name: string
  timeline: boolean
  z: number
  placement?: CellPlacement
  hidden?: boolean
}

interface ReadDrawing {
  charts: Chart[]
  objects: DrawingObject[]
  slicerAnchors: SlicerAnchor[]
}

function namesIn(frame: XmlNode | undefined): Pick<DrawingObject, 'name' | 'alt' | 'hidden'> {
  const names = findDeep(frame, 'cNvPr')?.attrs
  const name = names?.get('name')
  const alt = names?.get('descr')
  return { ...(name && { name }), ...(alt && { alt }), ...(isOn(names?.get('hidden')) && { hidden: true }) }
}

/** A chart, slicer or timeline in a group, or the copy of a control. */
interface GroupedFrame {
  frame: XmlNode
  /** The element that names what it shows. */
  own: XmlNode
  /** What goes from the group with it. */
  whole: XmlNode
  /** Its place, as shares of the group. */
  box: Box
}

const OF_GROUP = new Set(['nvGrpSpPr', 'grpSpPr', 'extLst'])

/** What stands by itself of a group and of the groups in it. */
function framesIn(group: XmlNode): GroupedFrame[] {
  const space = xfrmOf(kid(group, 'grpSpPr'))
  const [width, height] = [space.chw || 1, space.chh || 1]
  const shares = ({ x, y, w, h }: Box): Box => ({
    x: (x - space.chx) / width,
    y: (y - space.chy) / height,
    w: w / width,
    h: h / height,
  })
  return group.children.flatMap((whole): GroupedFrame[] => {
    if (whole.name === 'grpSp') {
      const outer = shares(xfrmOf(kid(whole, 'grpSpPr')))
      const inner = framesIn(whole)
      const parts = new Set(inner.map(found => found.whole))
      // A group that has nothing else goes with them.
      const isEmpty = whole.children.every(child => parts.has(child) || OF_GROUP.has(child.name))
      return inner.map(({ box, ...found }) => ({
        ...found,
        ...(isEmpty && { whole }),
        box: { x: outer.x + box.x * outer.w, y: outer.y + box.y * outer.h, w: box.w * outer.w, h: box.h * outer.h },
      }))
    }
    const frame = whole.name === 'graphicFrame' ? whole : kid(kid(whole, 'Choice'), 'graphicFrame')
    const own = isCopy(whole) ? whole : findDeep(frame, 'chart', 'slicer', 'timeslicer')
    return own ? [{ frame: frame ?? whole, own, whole, box: shares(xfrmOf(frame)) }] : []
  })
}

class DrawingReader {
  readonly found: ReadDrawing = { charts: [], objects: [], slicerAnchors: [] }
  /** The text of the drawing part. */
  private readonly source: string
  private readonly reading: DrawingReading
  private readonly places: SheetPlaces
  /** Tells what is read apart, also on sheets that are read in the same moment. */
  private readonly prefix: string
  private z = 0
  /** The elements around the anchor that is being read, the outermost first. */
  private around: readonly XmlNode[] = []
  /** The parts of the charts that were read. */
  private readonly shown = new Set<string>()
  /** Ids of objects by their numbers in the file. */
  private readonly ids = new Map<string, string>()

  constructor(source: string, reading: DrawingReading, places: SheetPlaces, prefix: string) {
    this.source = source
    this.reading = reading
    this.places = places
    this.prefix = prefix
  }

  private id(list: readonly unknown[], end = ''): string {
    return `x${list.length}${this.prefix}${end}`
  }

  /** Ink, when the anchor holds any. */
  private ink(anchor: XmlNode): boolean {
    const part = kid(kid(kid(anchor, 'AlternateContent'), 'Choice'), 'contentPart')
    if (!part) return false
    const { reading, found } = this
    try {
      const xml = reading.get(reading.rels.get(part.attrs.get('id') ?? '')?.target ?? '')
      const xf = xfrmOf(part)
      const ink: DrawingObject = {
        ...placedObject(anchor, xf, this.places, false),
        kind: 'ink',
        id: this.id(found.objects),
        iw: 0,
        ih: 0,
        strokes: [],
        ...namesIn(part),
        ...turnIn(xf),
        z: this.z,
      }
      this.follow(ink, anchor)
      const { w, h } = shownSizeOf(this.places, ink)
      const strokes = xml === null ? [] : inkmlToStrokes(xml, w, h)
      if (strokes.length > 0) {
        found.objects.push({ ...ink, iw: Math.round(w), ih: Math.round(h), strokes })
        this.z++
      }
    } catch (failure) {
      reading.warnings.add("Some ink couldn't be read.", failure)
    }
    return true
  }

  private chart(anchor: XmlNode, frame: XmlNode, own: XmlNode): void {
    const { reading, found, places } = this
    const isNewer = (findDeep(frame, 'graphicData')?.attrs.get('uri') ?? '').includes('chartex')
    const path = reading.rels.get(own.attrs.get('id') ?? '')?.target ?? ''
    const xml = reading.get(path)
    // No program has two frames show one part.
    if (xml === null || this.shown.has(path)) return
    this.shown.add(path)
    const read = (isNewer ? readChartEx : readChart)(plainColors(parse(xml), reading.themeMap), reading.remarks)
    if (!read) {
      reading.remarks.add(KEPT_CHART)
      this.stranger(anchor)
      return
    }
    const placed = placedChart(anchor, places, undefined, true)
    const part = keepPart(reading, path, true)
    found.charts.push({
      id: this.id(found.charts),
      ...placed,
      ...read,
      ...inPalette(read, accentsIn(reading.themeMap)),
      ...namesIn(frame),
      ...clickIn(frame, undefined, reading),
      z: this.z++,
      ...(part && { kept: { part, refs: [], said: '' } }),
    })
    this.follow(found.charts.at(-1)!, anchor)
  }

  /** Has a drawing move with cells as the file says. */
  private follow(drawn: Chart | DrawingObject, anchor: XmlNode): void {
    Object.assign(drawn, placementIn(anchor, this.reading.own === true), clientDataIn(anchor))
    placeOverHidden(drawn, anchor, this.places)
  }
  /** Gives the members of a group ids of their own in place of the file's numbers. */
  private nameMembers({ children }: GroupObject): void {
    for (const member of children) {
      const id = `${this.prefix}m${this.ids.size}`
      this.ids.set(member.id || id, id)
      member.id = id
      if (member.kind === 'group') this.nameMembers(member)
    }
  }

  /** An element of the drawing as it stands there. */
  private keep(anchor: XmlNode, element: XmlNode, without?: readonly XmlNode[]): KeptObject {
    const { reading, source, around } = this
    const namespaces = namespacesAt(source, [...around, anchor])
    const xml = cutOut(source, element, namespaces, without)
    const needs = around.find(({ name }) => name === 'Choice')?.attrs.get('Requires')
    const known = needs?.split(/\s+/).map(prefix => ` xmlns:${prefix}=${namespaces.get(prefix)}`)
    return {
      element: withDiagrams(
        keepElement(reading, xml, reading.rels),
        reading,
        reading.rels,
        `d${this.prefix}${this.z}n`,
      ),
      ...(known && { requires: `${known.join('')} Requires="${needs}"` }),
      said: '',
      w: 0,
      h: 0,
    }
  }

  /** What can't be shown: a frame with its name stands in its place. */
  private stranger(anchor: XmlNode): void {
    const { found, places } = this
    const element = anchor.children.find(({ name }) => !OF_ANCHOR.has(name))
    if (!element) return
    const placed = placedChart(anchor, places, { w: 1, h: 1 }, true)
    const kept = this.keep(anchor, element)
    const o = {
      ...placed,
      kind: 'kept',
      id: this.id(found.objects, 'k'),
      ...namesIn(element),
      ...clickIn(element, findDeep(element, 'cNvPr'), this.reading),
      ...picturedIn(element, this.reading),
      kept,
      z: this.z++,
    } as const
    found.objects.push(o)
    this.follow(found.objects.at(-1)!, anchor)
  }

  /** Charts, slicers and timelines in a group stand by themselves, at their places: groups here hold none. */
  private grouped(anchor: XmlNode, group: XmlNode, frames: readonly GroupedFrame[]): void {
    const { places, found } = this
    const outer = placedObject(anchor, xfrmOf(kid(group, 'grpSpPr')), places, false)
    const { x, y, w, h } = frameOf(places, outer).frame
    for (const { frame, own, box } of frames) {
      const placed = {
        anchor: anchorIn(places, x + box.x * w, y + box.y * h),
        w: Math.max(1, Math.round(box.w * w)),
        h: Math.max(1, Math.round(box.h * h)),
      }
      if (isCopy(own)) continue
      if (own.name !== 'chart') {
        this.control(anchor, frame, own, placed)
        continue
      }
      const before = found.charts.length
      this.chart(anchor, frame, own)
      const chart = found.charts[before]
      if (!chart) continue
      delete chart.over
      Object.assign(chart, placed)
    }
  }

  /** The place of a slicer or timeline. */
  private control(anchor: XmlNode, frame: XmlNode, own: XmlNode, placed: ReturnType<typeof placedChart>): void {
    const name = own.attrs.get('name')
    const { hidden } = namesIn(frame)
    const how = { timeline: own.name === 'timeslicer', ...controlPlacement(anchor), ...(hidden && { hidden }) }
    if (name) this.found.slicerAnchors.push({ name, ...placed, z: this.z++, ...how })
  }

  private object(anchor: XmlNode): void {
    const { reading, found } = this
    const element = anchor.children.find(({ name }) => /^(?:pic|sp|grpSp|cxnSp)$/.test(name))
    try {
      const frames = element ? framesIn(element) : []
      const read = element && readNode(element, reading)
      if (!read) {
        if (frames.length > 0) this.grouped(anchor, element!, frames)
        else this.stranger(anchor)
        return
      }
      const { o, xf } = read
      const placed = placedObject(anchor, xf, this.places, o.kind === 'shape' && isLine(o.shape))
      const space = o.kind === 'group' ? { cw: o.cw || placed.w, ch: o.ch || placed.h } : {}
      const own = {
        ...o,
        ...placed,
        ...space,
        id: this.id(found.objects, 'o'),
        z: this.z++,
        kept: this.keep(
          anchor,
          element,
          frames.map(({ whole }) => whole),
        ),
      } as DrawingObject
      if (o.id) this.ids.set(o.id, own.id)
      if (own.kind === 'group') this.nameMembers(own)
      found.objects.push(own)
      this.follow(own, anchor)
      if (frames.length > 0) this.grouped(anchor, element!, frames)
    } catch (failure) {
      reading.warnings.add('A picture or shape could not be read and was left out.', failure)
    }
  }

  read(anchor: XmlNode, around: readonly XmlNode[]): void {
    this.around = around
    if (anchor.children.some(isCopy) || this.ink(anchor)) return
    const frame = kid(anchor, 'graphicFrame') ?? kid(kid(kid(anchor, 'AlternateContent'), 'Choice'), 'graphicFrame')
    const control = findDeep(frame, 'slicer', 'timeslicer')
    if (frame && control) {
      this.control(anchor, frame, control, placedChart(anchor, this.places))
      return
    }
    const chart = findDeep(frame, 'chart')
    if (!frame || !chart) {
      this.object(anchor)
      return
    }
    try {
      this.chart(anchor, frame, chart)
    } catch (failure) {
      this.reading.warnings.add(NO_CHART, failure)
    }
  }

  /** Has lines hold on to objects by the program's own ids and points, once all are read. */
  tieLines(): void {
    const { objects } = this.found
    retie(objects, this.ids, o => frameOf(this.places, o).frame)
  }
}

/** Reads the anchors in an element. Those of what older programs don't know stand in a choice. */
function readAnchors(reader: DrawingReader, around: readonly XmlNode[]): void {
  for (const own of around.at(-1)!.children) {
    if (own.name.endsWith('Anchor')) reader.read(own, around)
    else if (own.name === 'AlternateContent' || own.name === 'Choice') readAnchors(reader, [...around, own])
  }
}

/** Reads a drawing part. */
function readDrawing(xml: string, reading: DrawingReading, places: SheetPlaces, prefix: string): ReadDrawing {
  const reader = new DrawingReader(xml, reading, places, prefix)
  readAnchors(reader, [parse(xml)])
  reader.tieLines()
  return reader.found
}

/** Counts the sheets that are read, so that no two drawings get one id. */
let sheets = 0

function read(sheet: SheetReading): void {
  const { part, rels, data, warnings } = sheet
  const path = rels.get(kid(part, 'drawing')?.attrs.get('id') ?? '')?.target
  const xml = path === undefined ? null : sheet.get(path)
  if (path === undefined || xml === null) return
  const extra: SheetExtras = sheet.extra
  try {
    const prefix = `${Date.now().toString(36)}${(sheets++).toString(36)}`
    const own = isOwnPackage(sheet)
    const found = readDrawing(
      xml,
      { ...sheet, rels: sheet.relsOf(path), own, shapeOf: olderShapes(sheet) },
      placesIn(data),
      prefix,
    )
    if (found.charts.length > 0) data.charts = found.charts
    if (found.objects.length > 0) data.objects = found.objects
    if (found.slicerAnchors.length > 0) extra.slicerAnchors = found.slicerAnchors
  } catch (failure) {
    warnings.add(NO_CHART, failure)
  }
}

export const drawing: SheetFeature = { read, write: { drawing: write } }
