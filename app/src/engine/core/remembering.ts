// Things worked out once for all the formulas that ask about the same list.

/** Makes a function that works something out once for each list or other object, for as long as that is in use. */
export function remembering<K extends object, T>(workOut: (about: K) => T): (about: K) => T {
  const known = new WeakMap<K, T>()
  return about => {
    let result = known.get(about)
    if (result === undefined) {
      result = workOut(about)
      known.set(about, result)
    }
    return result
  }
}

/** At most this many records stay in a list: formulas down a table would add one each without end. */
const MOST = 8

/** The first record of a list that fits, or a new one, for which the oldest may have to go. */
export function recent<T>(records: T[], fits: (record: T) => boolean, make: () => T): T {
  const known = records.find(fits)
  if (known !== undefined) return known
  const record = make()
  records.unshift(record)
  if (records.length > MOST) records.length = MOST
  return record
}
