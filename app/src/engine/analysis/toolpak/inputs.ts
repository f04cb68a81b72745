// Reads the values of input ranges as the tools need them: as groups (a column or row each), or as one variable.
import { bad } from './out.ts'

/** A cell of the data as the sheet shows it; an error value arrives as the text "error". */
export type InputValue = number | string | boolean | null
/** An input range, row by row. */
export type InputData = readonly (readonly InputValue[])[]

/** What the user said about the shape of the data, and how its cells are shown. */
export interface DataShape {
  byRows?: boolean
  labels?: boolean
  /** The number format of a cell that is shown as a date or time; nothing for others. */
  formatAt?: (r: number, c: number) => string | undefined
}

/** One variable of the data: its name and its numbers, without blanks. */
export interface Variable {
  label: string
  values: number[]
  /** The number format of dates and times. */
  format: string | undefined
}
export interface Group extends Variable {
  /** Every value after the label, blanks included. */
  raw: InputValue[]
}

const NO_RANGE = 'Input range must be a contiguous reference.'
export const NOT_ONE_LINE = 'Input range must be a single row or column.'
export const NOT_NUMBERS = 'Input range contains non-numeric data.'

export const blank = (value: InputValue | undefined): value is null | '' | undefined =>
  value === null || value === '' || value === undefined

/** The text of a label cell, or the default when it is blank. */
export const labelText = (value: InputValue | undefined, byDefault: string): string =>
  blank(value) ? byDefault : String(value)

/** A value that must be a number. */
export const numberOf = (value: InputValue | undefined, message = NOT_NUMBERS): number =>
  typeof value === 'number' ? value : bad(message)

/** The numbers of a line from a position on; blanks are left out, anything else ends the tool. */
export function numbersIn(line: readonly InputValue[], from: number): number[] {
  const numbers: number[] = []
  for (let i = from; i < line.length; i++) {
    const value = line[i]
    if (!blank(value)) numbers.push(numberOf(value))
  }
  return numbers
}

type Place = (i: number) => [r: number, c: number]

/** Reads a line whose i-th cell stands at the given place of the data. */
function readLine(line: InputValue[], place: Place, shape: DataShape, byDefault: string): Group {
  const from = shape.labels ? 1 : 0
  const first = shape.formatAt ? line.findIndex((value, i) => i >= from && typeof value === 'number') : -1
  return {
    label: shape.labels ? labelText(line[0], byDefault) : byDefault,
    values: numbersIn(line, from),
    format: first < 0 ? undefined : shape.formatAt?.(...place(first)),
    raw: line.slice(from),
  }
}

/** The groups of the data: its columns, or its rows. Names given by default have a blank ("Column 1") or none. */
export function groupsOf(data: InputData, shape: DataShape, space = ' '): Group[] {
  const width = data[0]?.length
  if (!width) bad(NO_RANGE)
  if (shape.byRows) return data.map((line, r) => readLine([...line], i => [r, i], shape, `Row${space}${r + 1}`))
  return Array.from({ length: width }, (_, c) => {
    const column = data.map(row => row[c] ?? null)
    return readLine(column, i => [i, c], shape, `Column${space}${c + 1}`)
  })
}

/** The cells of a range that is one row or one column. */
export function lineOf(data: InputData, message = NOT_ONE_LINE): InputValue[] {
  const [first] = data
  if (!first) bad(NO_RANGE)
  if (data.length === 1) return [...first]
  if (first.length > 1) bad(message)
  return data.map(row => row[0] ?? null)
}

/** The variable in a single row or column. */
export function variable(data: InputData, shape: DataShape, byDefault: string): Group {
  return readLine(lineOf(data), data.length === 1 ? i => [0, i] : i => [i, 0], shape, byDefault)
}

/** One variable from a row, a column or a whole block, which is read row by row below its labels. */
export function variableOrBlock(data: InputData, shape: DataShape): Variable {
  if (data.length <= 1 || data[0]!.length <= 1) return variable(data, shape, 'Column1')
  const from = shape.labels ? 1 : 0
  const values: number[] = []
  for (let r = from; r < data.length; r++) for (const x of numbersIn(data[r]!, 0)) values.push(x)
  const first = data[from]?.findIndex(value => typeof value === 'number') ?? -1
  return { label: 'Column1', values, format: first < 0 ? undefined : shape.formatAt?.(from, first) }
}
