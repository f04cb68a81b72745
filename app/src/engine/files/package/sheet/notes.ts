// Notes of cells. Files hold each twice: its text in a part of its own, and its box in a drawing of an older
// format, which form controls share.
import { addr, KC, KEY, KR, MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { escText, HDR, kid, kids, parse, tag, textOf, unx } from '../../../core/xml.ts'
import { isRecord } from '../../../workbook/plain-data.ts'
import type { CellNote } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { SheetFeature, SheetReading, SheetWriting } from '../features.ts'
import { saidBy } from '../kept/said.ts'
import { cutOut, namespacesAt } from '../kept/text.ts'
import { MAIN } from '../namespaces.ts'
import { isOwnPackage } from '../properties.ts'
import { relationshipOf } from '../reading.ts'
import { decodeRef } from '../references.ts'
import { RelationshipList } from '../relationships.ts'
import { stringOf, tString } from '../strings.ts'
import { controlShapes } from './controls.ts'
import { embeddedShapes, shapeNumbers, shapePlaces } from './embedded.ts'
import { conversations } from './threads.ts'

// ---- texts ----

/** The text of a note without what other programs put before it: the author's name, a word on threads. */
export function ownText(text: string, author: string): string {
  const prefix = `${author}:`
  const own = author && text.startsWith(prefix) ? text.slice(prefix.length).trimStart() : text
  return own.replace(/^\[Threaded comment\][\s\S]*?Comment:\s*/, '')
}

/** What a file says of a note beyond its words: fonts, and the size and look of its box. */
export interface KeptNote {
  said: string
  author: string
  text: string
  box?: string
}

/** What its file said of a note, until it is edited. */
export function keptNote(note: CellNote): KeptNote | null {
  const { kept, text, author } = note
  if (!isRecord(kept) || kept.said !== saidBy({ text, author })) return null
  const { box } = kept
  return {
    said: '',
    author: String(kept.author ?? ''),
    text: String(kept.text ?? ''),
    ...(typeof box === 'string' && { box }),
  }
}

/** The boxes of notes in a drawing of the older format, by their cells. */
function boxesIn(vml: string | null): Map<number, string> {
  const boxes = new Map<number, string>()
  if (vml === null) return boxes
  const around = namespacesAt(vml, [parse(vml)])
  for (const place of shapePlaces(vml)) {
    const shape = vml.slice(place.from, place.to)
    const number = (name: string): number => Number(new RegExp(`<x:${name}>\\s*(\\d+)`).exec(shape)?.[1] ?? Number.NaN)
    const [r, c] = [number('Row'), number('Column')]
    // A picture in it would need its part.
    if (/ObjectType="Note"/.test(shape) && r >= 0 && c >= 0 && !shape.includes('relid')) {
      boxes.set(KEY(r, c), cutOut(vml, place, around))
    }
  }
  return boxes
}

function read(sheet: SheetReading): void {
  const { part, rels, get, data, taken } = sheet
  const path = relationshipOf(rels, 'comments')?.target
  // A part belongs to one sheet.
  if (path === undefined || taken.has(path)) return
  taken.add(path)
  const xml = get(path)
  if (xml === null) return
  const root = parse(xml)
  const authors = kids(kid(root, 'authors'), 'author').map(author => unx(textOf(author)))
  const drawn = rels.get(kid(part, 'legacyDrawing')?.attrs.get('id') ?? '')?.target
  const isOwn = isOwnPackage({ get })
  const boxes = boxesIn(drawn === undefined ? null : get(drawn))
  const threads = conversations(sheet)
  const notes: [number, CellNote][] = []
  for (const comment of kids(kid(root, 'commentList'), 'comment')) {
    const at = decodeRef(comment.attrs.get('ref') ?? '')
    if (!at) continue
    const writer = authors[Number(comment.attrs.get('authorId') ?? 0)] ?? ''
    const element = kid(comment, 'text')
    const key = KEY(at.r, at.c)
    // Conversations name a number in place of a person.
    const isThread = /^tc=\{[\dA-F-]+\}$/i.test(writer)
    const thread = isThread ? threads.get(key) : undefined
    const { text, author } = thread ?? { text: ownText(stringOf(element), writer), author: isThread ? '' : writer }
    const kept: KeptNote = {
      said: saidBy({ text, author }),
      author: writer,
      text: element ? cutOut(xml, element, namespacesAt(xml, [root])) : '',
      ...(boxes.has(key) && { box: boxes.get(key)! }),
    }
    const isPlain = isOwn && element && xml.slice(element.from, element.to) === textXml({ text, author })
    const hasOwnBox = kept.box === undefined || kept.box.includes(NOTE_STYLE)
    notes.push([key, isPlain && hasOwnBox ? { text, author } : { text, author, kept }])
  }
  if (notes.length > 0) data.comments = notes
}

const LOOK = '<sz val="9"/><color indexed="81"/><rFont val="Tahoma"/>'
const run = (text: string, bold = false): string => `<r><rPr>${bold ? '<b/>' : ''}${LOOK}</rPr>${tString(text)}</r>`

const textXml = ({ text, author }: CellNote): string =>
  tag('text', {}, author ? run(`${author}:`, true) + run(`\n${text}`) : run(text))

function commentsXml(sheet: Sheet): string {
  const writers = [...sheet.comments].map(([key, note]) => {
    const kept = keptNote(note)
    return { key, note, kept, writer: kept?.author ?? note.author ?? '' }
  })
  const names = new Set(writers.map(({ writer }) => writer))
  const places = new Map([...names].map((author, i) => [author, i]))
  const comments = writers.map(({ key, note, kept, writer }) => {
    const attributes = { ref: addr(KR(key), KC(key)), authorId: String(places.get(writer)) }
    return tag('comment', attributes, kept?.text || textXml(note))
  })
  const authors = [...names].map(author => `<author>${escText(author)}</author>`).join('')
  return (
    HDR + tag('comments', { xmlns: MAIN }, `<authors>${authors}</authors>${tag('commentList', {}, comments.join(''))}`)
  )
}

// ---- boxes ----

const NOTE_TYPE =
  '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe"><v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>'
const NOTE_STYLE =
  'position:absolute;margin-left:80pt;margin-top:2pt;width:108pt;height:60pt;z-index:1;visibility:hidden'

function noteShape(id: number, r: number, c: number): string {
  const [left, top] = [Math.min(c + 1, MAX_COLS - 3), Math.min(r, MAX_ROWS - 5)]
  const anchor = [left, 15, top, 2, left + 2, 15, top + 4, 16].join(', ')
  return (
    `<v:shape id="_x0000_s${id}" type="#_x0000_t202" style="${NOTE_STYLE}" fillcolor="#ffffe1" o:insetmode="auto">` +
    '<v:fill color2="#ffffe1"/><v:shadow on="t" color="black" obscured="t"/><v:path o:connecttype="none"/>' +
    '<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>' +
    `<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/><x:Anchor>${anchor}</x:Anchor>` +
    `<x:AutoFill>False</x:AutoFill><x:Row>${r}</x:Row><x:Column>${c}</x:Column></x:ClientData></v:shape>`
  )
}

/** The box that a note had in its file, beside the cell that it has now. */
function movedShape(shape: string, id: number, r: number, c: number): string {
  const numberOf = (name: string): number => Number(new RegExp(`<x:${name}>\\s*(\\d+)`).exec(shape)?.[1])
  const [down, right] = [r - numberOf('Row'), c - numberOf('Column')]
  return shape
    .replace(/\sid="[^"]*"/, ` id="_x0000_s${id}"`)
    .replace(/\so:spid="[^"]*"/, '')
    .replace(/\stype="[^"]*"/, ' type="#_x0000_t202"')
    .replace(/(<x:Row>)\s*\d+/, `$1${r}`)
    .replace(/(<x:Column>)\s*\d+/, `$1${c}`)
    .replace(/(<x:Anchor>)([^<]*)/, (_, start: string, anchor: string) => {
      const moves = [right, 0, down, 0, right, 0, down, 0]
      return (
        start +
        anchor
          .split(',')
          .map((place, i) => Number(place) + (moves[i] ?? 0))
          .join(', ')
      )
    })
}

function write(writing: SheetWriting): string {
  const { sheet, index, out, rels } = writing
  const n = index + 1
  const path = `xl/drawings/vmlDrawing${n}.vml`
  const numbers = shapeNumbers(writing)
  const first = numbers.notes
  const drawn = new RelationshipList()
  const others = controlShapes(writing, path, drawn) + embeddedShapes(writing, path, drawn)
  out.addRelationships(path, drawn)
  if (sheet.comments.size === 0 && !others) return ''
  if (sheet.comments.size > 0) {
    const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.comments+xml'
    out.addPart(`xl/comments${n}.xml`, commentsXml(sheet), type)
    rels.add('comments', `../comments${n}.xml`)
  }
  const notes = [...sheet.comments].map(([key, note], i) => {
    const box = keptNote(note)?.box
    return box ? movedShape(box, first + i, KR(key), KC(key)) : noteShape(first + i, KR(key), KC(key))
  })
  const spaces =
    'xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel"'
  const layout = `<o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="${n}"/></o:shapelayout>`
  const drawing = `<xml ${spaces}>${layout}${NOTE_TYPE}${notes.join('')}${others}</xml>`
  out.addPart(path, drawing)
  out.contentTypes.addExtension('vml', 'application/vnd.openxmlformats-officedocument.vmlDrawing')
  return tag('legacyDrawing', { 'r:id': rels.add('vmlDrawing', `../drawings/vmlDrawing${n}.vml`) })
}

export const notes: SheetFeature = { read, write: { legacyDrawing: write } }
