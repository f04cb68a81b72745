// Number formats: values as cells show them, and what the ribbon and dialogs ask about a code.
export { formatOfOperation } from './arithmetic.ts'
export {
  compile,
  type Formatted,
  formatValue,
  isDateFormat,
  isPercentFormat,
  isTimeFormat,
  LONGEST_DATE,
  type Section,
  uncoloredText,
} from './format.ts'
export { generalNumber } from './general.ts'
export {
  countsHours,
  type FormatKind,
  finerFormat,
  hoursFormat,
  kindOfFormat,
  showsDays,
  showsMinutes,
  showsTimes,
  smallestPart,
  summaryFormat,
  withDecimals,
  withFinerFractions,
  withHours,
} from './kinds.ts'
export type { Fill } from './number.ts'
export { adjustDecimals, BUILTIN_FORMATS, CUSTOM_FORMATS, formatCategory, TEXT_FORMAT } from './offered.ts'
export { typedNumber } from './typed.ts'
