// The part that says what cells have besides their values. Excel notes there which formulas spill, and which cells
// hold a picture or a record of a data type: programs that don't know these see an error, and so does this one.
import { HDR, kid, kids, parse, tag, type XmlNode } from '../../../core/xml.ts'
import { insideOf, TextEdits } from './text.ts'

const DYNAMIC = 'XLDAPR'
const SPILLS = {
  type: tag('metadataType', {
    name: DYNAMIC,
    minSupportedVersion: 120000,
    copy: 1,
    pasteAll: 1,
    pasteValues: 1,
    merge: 1,
    splitFirst: 1,
    rowColShift: 1,
    clearFormats: 1,
    clearComments: 1,
    assign: 1,
    coerce: 1,
    cellMeta: 1,
  }),
  future: tag(
    'futureMetadata',
    { name: DYNAMIC, count: 1 },
    tag(
      'bk',
      {},
      tag(
        'extLst',
        {},
        tag(
          'ext',
          {
            uri: '{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}',
            'xmlns:xda': 'http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray',
          },
          tag('xda:dynamicArrayProperties', { fDynamic: 1, fCollapsed: 0 }),
        ),
      ),
    ),
  ),
}
/** The mark on formulas that spill is the first one. `t` is the place of its type, from 1. */
const marks = (t: number): string => tag('cellMetadata', { count: 1 }, tag('bk', {}, tag('rc', { t, v: 0 })))

/** The part for a workbook without values of that kind. */
const OWN =
  HDR +
  tag(
    'metadata',
    { xmlns: 'http://schemas.openxmlformats.org/spreadsheetml/2006/main' },
    tag('metadataTypes', { count: 1 }, SPILLS.type) + SPILLS.future + marks(1),
  )

const typesIn = (part: XmlNode): XmlNode[] => kids(kid(part, 'metadataTypes'), 'metadataType')

/** The text of the part as far as it has to be kept; "" when it says nothing of values, or in a way of its own. */
export function keptMetadata(source: string | null): string {
  if (source === null || !/<valueMetadata[\s>]/.test(source)) return ''
  const part = parse(source)
  const [first] = kids(kid(part, 'cellMetadata'), 'bk')
  const type = typesIn(part)[Number(kid(first, 'rc')?.attrs.get('t') ?? 0) - 1]
  return !first || type?.attrs.get('name') === DYNAMIC ? source : ''
}

/** The part to write; "" when nothing needs one. */
export function metadataXml(kept: string | undefined, spills: boolean): string {
  if (!kept) return spills ? OWN : ''
  const part = parse(kept)
  if (!spills || kid(part, 'cellMetadata')) return kept
  const edits = new TextEdits()
  const types = kid(part, 'metadataTypes')!
  const { to } = insideOf(kept, types)!
  const list = kept.slice(types.from, to).replace(/\scount="\d+"/, ` count="${types.children.length + 1}"`)
  edits.replace(types.from, to, list + SPILLS.type)
  const values = kid(part, 'valueMetadata')!
  edits.replace(values.from, values.from, SPILLS.future + marks(types.children.length + 1))
  return edits.apply(kept)
}
