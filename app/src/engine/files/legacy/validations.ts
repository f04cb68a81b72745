// Rules of an .xls file for what may be typed into cells.
import type { Rect } from '../../types.ts'
import type { Validation } from '../../workbook/records.ts'
import { dayFrom1904 } from '../package/sheet/validations.ts'
import { readAreas, ruleFormula } from './conditions.ts'
import type { Place } from './formula.ts'
import type { Globals } from './globals.ts'
import { type Fields, fieldsOf } from './records.ts'
import type { RecordReaders, SheetReading } from './sheet-reading.ts'

const UNREAD = 'Some data validation settings could not be read and were left out.'
const NO_FORMULA = "Some data validation settings use formulas Quintabel can't read and were left out."

const TYPES = ['any', 'whole', 'decimal', 'list', 'date', 'time', 'textLength', 'custom']
const STYLES = ['stop', 'warning', 'information'] as const
const OPERATORS = ['between', 'notBetween', 'eq', 'ne', 'gt', 'lt', 'ge', 'le']
/** Rules that compare with limits. */
const COMPARES: ReadonlySet<string> = new Set(['whole', 'decimal', 'date', 'time', 'textLength'])

/** A rule as it was read, with formulas that are decoded for each of its areas. */
export interface ReadValidation {
  settings: Omit<Validation, 'range'>
  /** The allowed entries stand in the rule itself. */
  isWritten: boolean
  formulas: [Uint8Array, Uint8Array]
  areas: Rect[]
}

const readMessage = (fields: Fields): string => fields.text().replace(/^\0$/, '')

function readTokens(fields: Fields): Uint8Array {
  const size = fields.u16()
  return fields.skip(2).take(size)
}

function readValidation(fields: Fields): ReadValidation {
  const flags = fields.u32()
  const bit = (place: number): boolean => ((flags >>> place) & 1) === 1
  const [inputTitle, errorTitle, inputMessage, errorMessage] = [1, 2, 3, 4].map(() => readMessage(fields))
  const formulas: [Uint8Array, Uint8Array] = [readTokens(fields), readTokens(fields)]
  return {
    settings: {
      type: TYPES[flags & 15] ?? 'any',
      op: OPERATORS[(flags >>> 20) & 15] ?? 'between',
      ignoreBlank: bit(8),
      inCellDropdown: !bit(9),
      showInput: bit(18),
      showError: bit(19),
      errorStyle: STYLES[(flags >>> 4) & 7] ?? 'stop',
      inputTitle: inputTitle!,
      inputMessage: inputMessage!,
      errorTitle: errorTitle!,
      errorMessage: errorMessage!,
    },
    isWritten: bit(7),
    formulas,
    areas: readAreas(fields),
  }
}

/** The entries of a list that stand in the rule: a text constant, with a sign that no text holds between them. */
function listItems(tokens: Uint8Array): string {
  if (tokens[0] !== 0x17) return ''
  const fields = fieldsOf(tokens).skip(1)
  const count = fields.u8()
  return fields
    .characters(count, (fields.u8() & 1) === 1)
    .split('\0')
    .join(',')
}

export const VALIDATION_RECORDS: RecordReaders = [
  [
    0x01be,
    (fields, { validations, globals }) => {
      try {
        validations.push(readValidation(fields))
      } catch (failure) {
        globals.warnings.add(UNREAD, failure)
      }
    },
  ],
]

/** The rule for one of its areas: relative references count from there. */
function ruleFor(
  { settings, isWritten, formulas }: ReadValidation,
  range: Rect,
  globals: Globals,
  sheet: number,
): Validation {
  const { type, op } = settings
  const place: Place = { r: range.r1, c: range.c1, sheet }
  const needsSecond = COMPARES.has(type) && (op === 'between' || op === 'notBetween')
  const limitOf = (tokens: Uint8Array): string => {
    const limit = ruleFormula(globals, tokens, place)
    return type === 'date' && globals.date1904 ? dayFrom1904(limit) : limit
  }
  const v1 = isWritten ? '' : limitOf(formulas[0])
  const v2 = needsSecond ? limitOf(formulas[1]) : ''
  return {
    ...settings,
    range,
    v1,
    v2,
    ...(type === 'list' && { source: isWritten ? listItems(formulas[0]) : `=${v1}` }),
    ...(type === 'custom' && { formula: `=${v1}` }),
  }
}

/** Gives the sheet its rules, one for each area. */
export function finishValidations({ validations, data, globals, index }: SheetReading): void {
  for (const rule of validations) {
    if (rule.settings.type === 'any' && !rule.settings.inputMessage) continue
    try {
      data.validations!.push(...rule.areas.map(area => ruleFor(rule, area, globals, index)))
    } catch (failure) {
      globals.warnings.add(NO_FORMULA, failure)
    }
  }
}
