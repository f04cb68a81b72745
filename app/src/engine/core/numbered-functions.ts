// SUBTOTAL and AGGREGATE name the function that they stand for by its number.

/** These functions, from number 1 on. */
export const NUMBERED_FUNCTIONS: readonly string[] = [
  'AVERAGE',
  'COUNT',
  'COUNTA',
  'MAX',
  'MIN',
  'PRODUCT',
  'STDEV.S',
  'STDEV.P',
  'SUM',
  'VAR.S',
  'VAR.P',
  'MEDIAN',
  'MODE.SNGL',
  'LARGE',
  'SMALL',
  'PERCENTILE.INC',
  'QUARTILE.INC',
  'PERCENTILE.EXC',
  'QUARTILE.EXC',
]
/** SUBTOTAL has no higher number. */
export const MOST_OF_SUBTOTAL = 11
/** From this number on functions take one array and a number k. */
export const FIRST_WITH_K = 14

const OLDER_NAMES: ReadonlyMap<string, string> = new Map([
  ['STDEV', 'STDEV.S'],
  ['STDEVP', 'STDEV.P'],
  ['VAR', 'VAR.S'],
  ['VARP', 'VAR.P'],
  ['MODE', 'MODE.SNGL'],
  ['PERCENTILE', 'PERCENTILE.INC'],
  ['QUARTILE', 'QUARTILE.INC'],
])

/** The number that AGGREGATE has for a function; 0 for all others. */
export const functionNumber = (name: string): number => NUMBERED_FUNCTIONS.indexOf(OLDER_NAMES.get(name) ?? name) + 1

/** The same for SUBTOTAL. */
export function subtotalNumber(name: string): number {
  const number = functionNumber(name)
  return number <= MOST_OF_SUBTOTAL ? number : 0
}

/** Whether a function takes any number of references, and AGGREGATE can take its place. */
export function takesReferences(name: string): boolean {
  const number = functionNumber(name)
  return number > 0 && number < FIRST_WITH_K
}

/** The functions that go by these numbers. They pass over others of their kind. */
export const BY_NUMBER: ReadonlySet<string> = new Set(['SUBTOTAL', 'AGGREGATE'])

/** Whether a function takes any number of references, and looks at all their cells in the same way. */
export const takesParts = (name: string): boolean => takesReferences(name) || BY_NUMBER.has(name)
