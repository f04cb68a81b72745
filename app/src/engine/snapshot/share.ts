// Copies that share what did not change. Undo looks at everything a sheet keeps beside its cells twice per
// keystroke; almost always nothing there has changed, and then nothing is copied.

type Plain = { readonly [field: string]: unknown }

// Lists and records are copied; anything else (texts, numbers, bytes, frozen styles) is a value.
const isList = (data: unknown): data is readonly unknown[] => Array.isArray(data) && !Object.isFrozen(data)
const isRecord = (data: unknown): data is Plain =>
  typeof data === 'object' &&
  data !== null &&
  Object.getPrototypeOf(data) === Object.prototype &&
  !Object.isFrozen(data)

function shareList(data: readonly unknown[], earlier: readonly unknown[]): readonly unknown[] {
  let copy: unknown[] | null = data.length === earlier.length ? null : []
  for (let i = 0; i < data.length; i++) {
    const shared = share(data[i], earlier[i])
    if (!copy && shared !== earlier[i]) copy = earlier.slice(0, i)
    copy?.push(shared)
  }
  return copy ?? earlier
}

function shareRecord(data: Plain, earlier: Plain): Plain {
  const fields = Object.keys(data)
  const before = Object.keys(earlier)
  let differs = fields.length !== before.length
  const copy: { [field: string]: unknown } = {}
  for (let i = 0; i < fields.length; i++) {
    const field = fields[i]!
    const shared = share(data[field], earlier[field])
    copy[field] = shared
    differs ||= field !== before[i] || shared !== earlier[field]
  }
  return differs ? copy : earlier
}

/**
 * An independent copy of plain data that shares every part with an earlier copy which reads the same.
 * The earlier copy itself comes back when nothing changed. Copies are never written to.
 */
export function share<T>(data: T, earlier: unknown): T
export function share(data: unknown, earlier: unknown): unknown {
  if (isList(data)) return shareList(data, isList(earlier) ? earlier : [])
  return isRecord(data) ? shareRecord(data, isRecord(earlier) ? earlier : {}) : data
}

/** A copy to write to. */
export function fresh<T>(data: T): T
export function fresh(data: unknown): unknown {
  if (isList(data)) return data.map(item => fresh(item))
  if (!isRecord(data)) return data
  return Object.fromEntries(Object.entries(data).map(([field, value]) => [field, fresh(value)]))
}
