// Shapes, pictures and groups as their drawing had them, and whatever else stood there. An element goes back as it was
// read until the object that was made of it is edited; only its place and the numbers in it are brought up to date.

import { esc, escAttribute, parse, type XmlNode } from '../../../core/xml.ts'
import type { DrawingObject } from '../../../drawing/records.ts'
import { photoOf } from '../../../drawing/shape/index.ts'
import type { SheetRef } from '../../../types.ts'
import { cellShapes, cellText } from '../../../workbook/cell-text.ts'
import { isKeptObject, type KeptObject, type KeptRelationship } from '../../../workbook/kept.ts'
import { withMembers } from '../../../workbook/object-moves.ts'
import { copyOf } from '../../../workbook/plain-data.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { refText, sheetOfRef } from '../drawing/chart-references.ts'
import { linkOf } from '../drawing/read-objects.ts'
import { EMU, emu, findDeep } from '../drawing/units.ts'
import type { Box } from '../drawing/write-objects.ts'
import { validAddress } from '../relationships.ts'
import { asBefore, withEdits } from './edits.ts'
import { saidBy } from './said.ts'
import { TextEdits } from './text.ts'

const lookSaid = (o: DrawingObject): string => saidBy(o, 'name', 'alt', 'hidden')

/** Only shapes are edited in parts: texts, fills and lines. Those with a picture aren't: it is a part with a number. */
const isEditedInParts = (o: DrawingObject): boolean => o.kind === 'shape' && !photoOf(o)

function wasOf({ kept: _, ...o }: DrawingObject): Pick<KeptObject, 'was'> {
  return isEditedInParts(o) ? { was: copyOf(o) } : {}
}

/** Completes what was kept of an object, once its record is as people see it. */
export function bindObject(o: DrawingObject): void {
  if (!o.kept) return
  const links = linksOf(o)
  const own = { said: saidBy(o), look: lookSaid(o), w: o.w, h: o.h, ...wasOf(o) }
  o.kept = { ...o.kept, ...own, ...(links.some(Boolean) && { links }) }
}

/** Where an object and its members lead. */
const linksOf = (o: DrawingObject): string[] => Array.from(withMembers([o]), ({ link }) => link ?? '')

/** A start tag with some attributes as they are now. */
function withAttributes(start: string, attributes: { readonly [name: string]: string | undefined }): string {
  for (const [name, value] of Object.entries(attributes)) {
    const rest = start.replace(new RegExp(`\\s${name}="[^"]*"`), '')
    start = value ? rest.replace(/\/?>$/, end => ` ${name}="${escAttribute(value)}"${end}`) : rest
  }
  return start
}

/**
 * What its file had in place of an object, while that looks as it did then; null for others. People may have named,
 * described or hidden it since: of what can't be shown they can do nothing else.
 */
export function keptObject(o: DrawingObject): KeptObject | null {
  const { kept, kind, name = '', alt, hidden } = o
  if (!isKeptObject(kept)) return null
  if (kept.said === saidBy(o)) return kept
  if (kind !== 'kept' && kept.look !== lookSaid(o)) return null
  const says = { ...(name && { name }), descr: alt, hidden: hidden ? '1' : undefined }
  const xml = kept.element.xml.replace(/<[\w.-]+:cNvPr\s(?:"[^"]*"|[^">])*>/, start => withAttributes(start, says))
  return { ...kept, element: { ...kept.element, xml } }
}

/**
 * Changes the colours of an object, and those in what its file had for it; `change` returns
 * false when that can't go back.
 */
export function recolorObject(o: DrawingObject, change: () => boolean, recolored: (xml: string) => string): void {
  const kept = keptObject(o)
  if (!change() || !kept) return
  o.kept = {
    ...kept,
    element: { ...kept.element, xml: recolored(kept.element.xml) },
    said: saidBy(o),
    look: lookSaid(o),
    ...wasOf(o),
  }
}

/**
 * What its file had in place of a shape, with what was edited since; null where that can't be told. `write` gives the
 * element of an object as this program writes it.
 */
export function editedObject(o: DrawingObject, write: (o: DrawingObject) => string): KeptObject | null {
  const { kept } = o
  if (!isEditedInParts(o) || !isKeptObject(kept) || !kept.was) return null
  const xml = withEdits(kept.element.xml, write(asBefore(kept.was, o) as DrawingObject), write(o))
  return xml === null ? null : { ...kept, element: { ...kept.element, xml } }
}

const NUMBERS = /(<[\w.-]+:cNvPr\s[^<>]*?\bid=")(\d+)"/g

/** The numbers that an element gives to itself and what is in it, its own first. */
export const numbersIn = (xml: string): number[] => Array.from(xml.matchAll(NUMBERS), ([, , id]) => Number(id))

/** The same element with other numbers where it has these. */
export const renumbered = (xml: string, numbers: ReadonlyMap<number, number>): string =>
  xml.replace(NUMBERS, (_, start: string, id: string) => `${start}${numbers.get(Number(id)) ?? id}"`)

/** The element with the cells whose texts its shapes show, and these texts, as they are now. */
export function withCells(xml: string, o: DrawingObject, home: Sheet): string {
  const shapes = [...cellShapes([o])]
  if (shapes.length === 0) return xml
  const each = (pattern: RegExp, tied: typeof shapes, text: (ref: SheetRef) => string | null): string => {
    if (xml.match(pattern)?.length !== tied.length) return xml
    let i = 0
    return xml.replace(pattern, (_, before: string, own: string, after: string) => {
      const now = text(tied[i++]!.textCell)
      return before + (now === null ? own : esc(now)) + after
    })
  }
  const refOf = (ref: SheetRef): string | null => {
    const sheet = sheetOfRef(home, ref)
    return sheet && refText(sheet.name, ref)
  }
  xml = each(/(\stextlink=")([^"]+)(")/g, shapes, refOf)
  const fields = /(<a:fld\s[^<>]*type="TxLink"[^<>]*>(?:(?!<\/?a:fld\b)[\s\S])*?<a:t>)([^<]*)(<\/a:t>)/g
  const showing = shapes.filter(({ textPlace }) => textPlace !== null)
  return each(fields, showing, ref => cellText(home, ref))
}

/** What the element of an object refers to: its links lead where those of the object and its members do now. */
export function relationshipsNow({ element, links = [] }: KeptObject, o: DrawingObject): KeptRelationship[] {
  const now = linksOf(o)
  const moved = new Map(links.map((link, i) => [link, now[i]] as const))
  return element.rels.map(rel => {
    const own = linkOf(rel.address ?? '')
    const address = moved.get(own)
    return own && address && address !== own ? { ...rel, address: validAddress(address) } : rel
  })
}

/** The element at another place: groups scale what is in them by themselves. */
export function placedAt({ element: { xml }, w, h }: KeptObject, box: Box): string {
  const root = parse(xml)
  const transform = findDeep({ ...root, children: [root] }, 'xfrm')
  const child = (name: string): XmlNode | undefined => transform?.children.find(own => own.name === name)
  const [off, ext] = [child('off'), child('ext')]
  if (!off || !ext) return xml
  const edits = new TextEdits()
  const set = (node: XmlNode, name: string, value: number): void => {
    const now = Number(node.attrs.get(name)) / EMU
    if (Math.abs(now - value) < 1) return
    const tag = xml.slice(node.from, node.to)
    const found = new RegExp(`\\s${name}="([^"]*)"`).exec(tag)
    if (!found) return
    const at = node.from + found.index + found[0].length - found[1]!.length - 1
    edits.replace(at, at + found[1]!.length, emu(value))
  }
  if (Math.abs(box.w - w) >= 1) set(ext, 'cx', box.w)
  if (Math.abs(box.h - h) >= 1) set(ext, 'cy', box.h)
  set(off, 'x', box.x)
  set(off, 'y', box.y)
  return edits.apply(xml)
}
