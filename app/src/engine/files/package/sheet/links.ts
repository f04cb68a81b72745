// Hyperlinks of cells: to places in the workbook ("#Sheet2!A1") and to addresses outside.
import { areaOf, KC, KEY, KR } from '../../../core/index.ts'
import { escAttribute, kid, kids, tag, type XmlNode } from '../../../core/xml.ts'
import type { Rect } from '../../../types.ts'
import type { KeptSheetElement } from '../../../workbook/kept.ts'
import type { SheetFeature, SheetWriting } from '../features.ts'
import { elementXml, keptElementsOf } from '../kept/sheet.ts'
import type { Relationships } from '../reading.ts'
import { decodeRange, encodeRange } from '../references.ts'
import { validAddress } from '../relationships.ts'
import { linkedArea } from './link-areas.ts'

function targetOf({ attrs }: XmlNode, rels: Relationships): string | null {
  const outside = rels.get(attrs.get('id') ?? '')?.target
  const place = attrs.get('location')
  if (outside) return place && !outside.includes('#') ? `${outside}#${place}` : outside
  return place === undefined ? null : `#${place}`
}

/** Programs take longer addresses than this in a file, and more links on one sheet, for damage. */
const LONGEST_ADDRESS = 2079
const MOST_LINKS = 65_530
const LOST = 'Some links were left out: files hold addresses of 2,079 characters, and 65,530 links on a sheet.'

/** Whether a link's address is short enough once its signs are written as files need them. */
const hasRoom = (target: string): boolean =>
  (target.startsWith('#') ? target : validAddress(target)).length <= LONGEST_ADDRESS

/** Cells of a sheet that links may cover; what comes then stays in its first cell. */
const MOST_CELLS = 1_000_000

function keysOf({ r1, c1, r2, c2 }: Rect): number[] {
  const keys: number[] = []
  for (let r = r1; r <= r2; r++) for (let c = c1; c <= c2; c++) keys.push(KEY(r, c))
  return keys
}

/** Links of cells side by side, or on each other, to one target are one link. */
function runsOf(links: readonly [key: number, target: string][]): { area: Rect; target: string }[] {
  const rows: { area: Rect; target: string }[] = []
  for (const [key, target] of links) {
    const [r, c] = [KR(key), KC(key)]
    const last = rows.at(-1)
    if (last?.target === target && last.area.r1 === r && last.area.c2 === c - 1) last.area.c2 = c
    else rows.push({ area: { r1: r, c1: c, r2: r, c2: c }, target })
  }
  const above = new Map<string, Rect>()
  return rows.filter(({ area, target }) => {
    const columns = `${area.c1}:${area.c2} ${target}`
    const before = above.get(columns)
    if (before && before.r2 === area.r1 - 1) {
      before.r2 = area.r2
      return false
    }
    above.set(columns, area)
    return true
  })
}

/** The last part of a file's path; empty for other addresses. */
const fileIn = (target: string): string =>
  /^[a-z][a-z\d+.-]+:/i.test(target) ? '' : (target.split(/[\\/]/).at(-1) ?? '')

/** What a link said, for the place that the same file has now, seen from the workbook; null when it leads elsewhere. */
function movedTo(target: string, { element, said = '', ...own }: KeptSheetElement): KeptSheetElement | null {
  const [rel] = element.rels
  if (rel?.address === undefined || !fileIn(said) || fileIn(said) !== fileIn(target)) return null
  // Behind the address stands the place in the file, which the element names by itself.
  const address = validAddress(target.slice(0, target.length + rel.address.length - said.length))
  return { ...own, said, element: { ...element, rels: [{ ...rel, address }] } }
}

/** Links that are as they were in the file go back with all they said; the other cells with links are left. */
function keptLinks(writing: SheetWriting): { kept: string[]; left: [number, string][] } {
  const left = new Map(writing.sheet.links)
  // Of several links of a cell the last one counts.
  const elements = keptElementsOf(writing, 'hyperlink').toReversed()
  const kept = elements.flatMap(own => {
    const area = own.areas.at(-1)?.[0]
    if (!area || areaOf(area) > MOST_CELLS) return []
    const keys = keysOf(area)
    const target = left.get(keys[0]!)
    if (target === undefined || !keys.every(key => left.get(key) === target)) return []
    // A link to cells whose sheet has another name now keeps its tip.
    const isPlace = target.startsWith('#') && own.said?.startsWith('#') && own.element.rels.length === 0
    const moved = target === own.said ? own : movedTo(target, own)
    if (!moved && !isPlace) return []
    for (const key of keys) left.delete(key)
    const xml = elementXml(writing, moved ?? own)
    if (moved) return [xml]
    const place = () => ` location="${escAttribute(target.slice(1))}"`
    return [xml.replace(/\slocation=(?:"[^"]*"|'[^']*')/, place)]
  })
  return { kept: kept.toReversed(), left: [...left] }
}

export const links: SheetFeature = {
  read({ part, rels, data }) {
    const found: [number, string][] = []
    let room = MOST_CELLS
    for (const link of kids(kid(part, 'hyperlinks'), 'hyperlink')) {
      const range = decodeRange(link.attrs.get('ref') ?? '')
      const target = targetOf(link, rels)
      if (!range || target === null) continue
      const area = linkedArea(range, data)
      room -= areaOf(area)
      const { r1, c1 } = area
      for (const key of room >= 0 ? keysOf(area) : [KEY(r1, c1)]) found.push([key, target])
    }
    if (found.length > 0) data.links = found
  },
  write: {
    hyperlinks(writing) {
      const { rels, out } = writing
      const { kept, left } = keptLinks(writing)
      const fitting = left.filter(([, target]) => hasRoom(target)).slice(0, MOST_LINKS - kept.length)
      if (fitting.length < left.length) out.options.onLoss?.(LOST)
      const elements = runsOf(fitting).map(({ area, target }) => {
        const ref = encodeRange(area)
        if (!target.startsWith('#')) return tag('hyperlink', { ref, 'r:id': rels.addLink(target) })
        const place = target.slice(1)
        return tag('hyperlink', { ref, location: place, display: place })
      })
      return kept.length + elements.length > 0 ? tag('hyperlinks', {}, [...kept, ...elements].join('')) : ''
    },
  },
}
