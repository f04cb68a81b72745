// The records of the whole workbook, as undo remembers them. Some are also changed beside the steps (titles, cells of
// the Watch Window, custom views), so undo and redo put back only what their step changed.
import type { Workbook } from '../index.ts'
import { BOOK_FIELD_NAMES, BOOK_FIELDS, type BookFieldName, entryOf } from '../workbook/book-fields.ts'
import { isRecord } from '../workbook/plain-data.ts'
import type { ForeignRecord } from '../workbook/records.ts'
import { fresh, share } from './share.ts'

type Plain = { readonly [name: string]: unknown }

/** The records at one moment: those of the workbook itself, and its document properties. */
export interface BookRecords {
  readonly own: Plain
  readonly props: Plain
}

const REMEMBERED: readonly BookFieldName[] = BOOK_FIELD_NAMES.filter(name => BOOK_FIELDS[name].undo === 'steps')

/** The records as they are now, sharing with an earlier copy what reads the same. */
export const recordsOf = (wb: Workbook, earlier?: BookRecords): BookRecords =>
  share({ own: Object.fromEntries(REMEMBERED.map(name => [name, wb[name]])), props: wb.props }, earlier)

type NameOf = (entry: ForeignRecord) => unknown
const byName = (list: unknown, nameOf: NameOf): Map<unknown, ForeignRecord> =>
  new Map((Array.isArray(list) ? list : []).filter(isRecord).map(entry => [nameOf(entry), entry]))

/** A list with the entries that a step changed as they are in `to`; the others stay as they are. */
function entriesBack(now: unknown, to: unknown, from: unknown, nameOf: NameOf): ForeignRecord[] {
  const [target, source] = [byName(to, nameOf), byName(from, nameOf)]
  const list: ForeignRecord[] = []
  for (const [name, entry] of byName(now, nameOf)) {
    const [after, before] = [target.get(name), source.get(name)]
    if (before && !after) continue
    list.push(after && share(before, after) !== after ? fresh(after) : entry)
  }
  const present = byName(list, nameOf)
  let place = 0
  for (const [name, entry] of target) {
    if (!source.has(name) && !present.has(name)) list.splice(place, 0, fresh(entry))
    place++
  }
  return list
}

/** The members of a record that a step changed, as they are in `to`; undefined for those that go. */
function changedBack(now: Plain, to: Plain, from: Plain): Plain {
  const changed = [...new Set([...Object.keys(to), ...Object.keys(from)])].filter(
    name => share(from[name], to[name]) !== to[name],
  )
  const back = (name: string): unknown => {
    const nameOf = entryOf(name)
    if (!nameOf) return fresh(to[name])
    const list = entriesBack(now[name], to[name], from[name], nameOf)
    return list.length > 0 || name in to ? list : undefined
  }
  return Object.fromEntries(changed.map(name => [name, back(name)]))
}

/** Puts back what differs between two moments; `from` is now unless given. */
export function restoreRecords(wb: Workbook, to: BookRecords, from: BookRecords = recordsOf(wb, to)): void {
  if (from === to) return
  Object.assign(wb, changedBack(recordsOf(wb).own, to.own, from.own))
  const props = { ...wb.props, ...changedBack(wb.props, to.props, from.props) }
  for (const [name, value] of Object.entries(props)) if (value === undefined) delete props[name]
  wb.props = props
}
