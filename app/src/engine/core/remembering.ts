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

/** At most this many values are remembered with what was worked out for them. */
const MOST_VALUES = 50_000

/** The same for texts, numbers and other plain values: columns of files repeat dates and words over and over. */
export function rememberingValues<K, T>(workOut: (value: K) => T): (value: K) => T {
  const known = new Map<K, T>()
  return value => {
    const before = known.get(value)
    if (before !== undefined) return before
    const result = workOut(value)
    if (known.size < MOST_VALUES) known.set(value, result)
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
