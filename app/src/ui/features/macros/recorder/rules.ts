// Conditional formats and rules for what may be typed, as macro lines.
import { iconSetName } from '../../../../engine/rules/icon-sets.ts'
import type { ConditionalFormat, RuleStyle, Validation } from '../../../../engine/workbook/records.ts'
import type { RecordedStep } from './step.ts'
import { colorText, textLiteral, trueOrFalse } from './writing.ts'

const OPERATORS: { readonly [op: string]: string } = {
  between: 'xlBetween',
  notBetween: 'xlNotBetween',
  eq: 'xlEqual',
  ne: 'xlNotEqual',
  gt: 'xlGreater',
  lt: 'xlLess',
  ge: 'xlGreaterEqual',
  le: 'xlLessEqual',
}

const ICON_SETS =
  '3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols 3Symbols2 4Arrows 4ArrowsGray 4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Rating 5Quarters 3Stars 3Triangles 5Boxes'.split(
    ' ',
  )
const PERIODS =
  'xlToday xlYesterday xlLast7Days xlThisWeek xlLastWeek xlLastMonth xlTomorrow xlNextWeek xlNextMonth xlThisMonth'.split(
    ' ',
  )
const PERIOD_NAMES = 'today yesterday last7 thisWeek lastWeek lastMonth tomorrow nextWeek nextMonth thisMonth'.split(
  ' ',
)
const TEXT_TESTS: { readonly [op: string]: string } = {
  contains: 'xlContains',
  notContains: 'xlDoesNotContain',
  begins: 'xlBeginsWith',
  ends: 'xlEndsWith',
}

const CONDITIONS = 'Selection.FormatConditions'
const NEWEST = `${CONDITIONS}(${CONDITIONS}.Count)`

/** A limit of a rule: a number, a text or a formula. */
const limitText = (value: number | string): string => {
  const isFormula = typeof value === 'string' && value.startsWith('=')
  if (isFormula) return textLiteral(value)
  return textLiteral(typeof value === 'number' ? `=${value}` : `="${value.replaceAll('"', '""')}"`)
}

/** How a rule is added, and the members that it is given then; null for kinds that macros have no words for. */
function ruleText(rule: ConditionalFormat): { add: string; sets?: readonly string[] } | null {
  const {
    type,
    op = 'between',
    v1 = '',
    v2,
    formula = '',
    text = '',
    period = '',
    n = 10,
    percent,
    deviations,
    equal,
  } = rule
  const add = (what: string): string => `${CONDITIONS}.Add Type:=${what}`
  switch (type) {
    case 'cellIs': {
      const second = v2 === undefined || v2 === '' ? '' : `, Formula2:=${limitText(v2)}`
      return { add: add(`xlCellValue, Operator:=${OPERATORS[op] ?? 'xlEqual'}, Formula1:=${limitText(v1)}${second}`) }
    }
    case 'formula':
      return { add: add(`xlExpression, Formula1:=${textLiteral(formula)}`) }
    case 'text':
      return {
        add: add(
          `xlTextString, String:=${textLiteral(formula || text)}, TextOperator:=${TEXT_TESTS[op] ?? 'xlContains'}`,
        ),
      }
    case 'date': {
      const name = PERIODS[PERIOD_NAMES.indexOf(period)]
      return name ? { add: add(`xlTimePeriod, DateOperator:=${name}`) } : null
    }
    case 'blanks':
      return { add: add('xlBlanksCondition') }
    case 'noBlanks':
      return { add: add('xlNoBlanksCondition') }
    case 'errors':
      return { add: add('xlErrorsCondition') }
    case 'noErrors':
      return { add: add('xlNoErrorsCondition') }
    case 'dup':
    case 'unique':
      return {
        add: `${CONDITIONS}.AddUniqueValues`,
        sets: [`.DupeUnique = ${type === 'dup' ? 'xlDuplicate' : 'xlUnique'}`],
      }
    case 'top':
    case 'bottom':
      return {
        add: `${CONDITIONS}.AddTop10`,
        sets: [
          `.TopBottom = ${type === 'top' ? 'xlTop10Top' : 'xlTop10Bottom'}`,
          `.Rank = ${n}`,
          ...(percent === undefined ? [] : [`.Percent = ${trueOrFalse(percent)}`]),
        ],
      }
    case 'aboveAvg':
    case 'belowAvg': {
      if (deviations) return null
      const kind = `xl${equal ? 'Equal' : ''}${type === 'aboveAvg' ? 'Above' : 'Below'}Average`
      return { add: `${CONDITIONS}.AddAboveAverage`, sets: [`.AboveBelow = ${kind}`] }
    }
    default:
      return scaleText(rule)
  }
}

/** Rules that draw colours, bars and icons. */
function scaleText({
  type,
  colors = [],
  color,
  gradient,
  set,
  limits,
  thresholds,
  icons,
  reverse,
  iconOnly,
}: ConditionalFormat): {
  add: string
  sets?: readonly string[]
} | null {
  if (limits || thresholds || icons) return null
  if (type === 'colorScale') {
    return {
      add: `${CONDITIONS}.AddColorScale ColorScaleType:=${colors.length === 2 ? 2 : 3}`,
      sets: colors.map((own, i) => `.ColorScaleCriteria(${i + 1}).FormatColor.Color = ${colorText(own)}`),
    }
  }
  if (type === 'dataBar') {
    return {
      add: `${CONDITIONS}.AddDatabar`,
      sets: [
        ...(color ? [`.BarColor.Color = ${colorText(color)}`] : []),
        ...(gradient === undefined ? [] : [`.BarFillType = xlDataBarFill${gradient ? 'Gradient' : 'Solid'}`]),
      ],
    }
  }
  if (type !== 'iconSet') return null
  return {
    add: `${CONDITIONS}.AddIconSetCondition`,
    sets: [
      `.IconSet = ActiveWorkbook.IconSets(${ICON_SETS.indexOf(iconSetName(set)) + 1})`,
      ...(reverse ? ['.ReverseOrder = True'] : []),
      ...(iconOnly ? ['.ShowIconOnly = True'] : []),
    ],
  }
}

function lookLines({ fill, color, bold, italic, underline, strike, borderColor, numFmt }: RuleStyle): string[] {
  return [
    ...(fill ? [`.Interior.Color = ${colorText(fill)}`] : []),
    ...(color ? [`.Font.Color = ${colorText(color)}`] : []),
    ...(bold ? ['.Font.Bold = True'] : []),
    ...(italic ? ['.Font.Italic = True'] : []),
    ...(underline ? ['.Font.Underline = xlUnderlineStyleSingle'] : []),
    ...(strike ? ['.Font.Strikethrough = True'] : []),
    ...(numFmt ? [`.NumberFormat = ${textLiteral(numFmt)}`] : []),
    ...(borderColor ? ['.Borders.LineStyle = xlContinuous', `.Borders.Color = ${colorText(borderColor)}`] : []),
  ]
}

function conditionLines(rule: ConditionalFormat): string[] {
  const found = ruleText(rule)
  if (!found) return [`' Conditional formatting: ${rule.type} (Quintabel records this kind of rule as a comment)`]
  const sets = [...(found.sets ?? []), ...lookLines(rule.style ?? {}), ...(rule.stop ? ['.StopIfTrue = True'] : [])]
  // The newest rule counts first, as it does in the window.
  if (sets.length === 0) return [found.add, `${NEWEST}.SetFirstPriority`]
  return [found.add, `With ${NEWEST}`, ...[...sets, '.SetFirstPriority'].map(line => `    ${line}`), 'End With']
}

/** The rules that a command added, or that it took them away. */
export function conditionalLines(step: RecordedStep): string[] {
  const { condFormats } = step.sheet
  const before = new Map(step.before(['condFormats'])?.condFormats.map(rule => [rule.id, JSON.stringify(rule)]))
  const added = condFormats.filter(({ id }) => !before.has(id))
  const isChanged = condFormats.some(rule => before.has(rule.id) && before.get(rule.id) !== JSON.stringify(rule))
  if (added.length === 0 && !isChanged) return [`${CONDITIONS}.Delete`]
  const changed = "' Conditional formatting: changed rules (Quintabel couldn't record these changes)"
  return [...added.toReversed().flatMap(conditionLines), ...(isChanged ? [changed] : [])]
}

export function clearRuleLines({ sheet }: RecordedStep): string[] {
  return [sheet.condFormats.length === 0 ? 'Cells.FormatConditions.Delete' : `${CONDITIONS}.Delete`]
}

// ---- validation ----

const TYPES: { readonly [type: string]: string } = {
  whole: 'xlValidateWholeNumber',
  decimal: 'xlValidateDecimal',
  list: 'xlValidateList',
  date: 'xlValidateDate',
  time: 'xlValidateTime',
  textLength: 'xlValidateTextLength',
  custom: 'xlValidateCustom',
}
const ALERTS = {
  stop: 'xlValidAlertStop',
  warning: 'xlValidAlertWarning',
  information: 'xlValidAlertInformation',
} as const
const FLAGS = [
  ['ignoreBlank', 'IgnoreBlank'],
  ['inCellDropdown', 'InCellDropdown'],
  ['showInput', 'ShowInput'],
  ['showError', 'ShowError'],
] as const
const TEXTS = [
  ['inputTitle', 'InputTitle'],
  ['inputMessage', 'InputMessage'],
  ['errorTitle', 'ErrorTitle'],
  ['errorMessage', 'ErrorMessage'],
] as const

export function validationLines(step: RecordedStep): string[] {
  const { validations } = step.sheet
  const before = new Set(step.before(['validations'])?.validations.map(rule => JSON.stringify(rule)))
  // The newest rule stands first.
  const rule: Validation | undefined = validations.find(own => !before.has(JSON.stringify(own)))
  const asked = step.asked.get('setValidation')
  if (!rule || (asked && !asked[0])) return ['Selection.Validation.Delete']
  const { type, op = 'between', v1, v2, source, formula, errorStyle = 'stop' } = rule
  const first = type === 'list' ? source : type === 'custom' ? formula : v1
  const compares = type !== 'list' && type !== 'custom' && type !== 'any'
  const add = [
    `Type:=${TYPES[type] ?? 'xlValidateInputOnly'}`,
    `AlertStyle:=${ALERTS[errorStyle]}`,
    ...(compares ? [`Operator:=${OPERATORS[op] ?? 'xlBetween'}`] : []),
    ...(first === undefined || first === '' ? [] : [`Formula1:=${textLiteral(String(first))}`]),
    ...(compares && v2 !== undefined && v2 !== '' ? [`Formula2:=${textLiteral(String(v2))}`] : []),
  ]
  const lines = [
    '.Delete',
    `.Add ${add.join(', ')}`,
    ...FLAGS.flatMap(([key, member]) => (rule[key] === undefined ? [] : [`.${member} = ${trueOrFalse(rule[key])}`])),
    ...TEXTS.flatMap(([key, member]) => (rule[key] ? [`.${member} = ${textLiteral(rule[key])}`] : [])),
  ]
  return ['With Selection.Validation', ...lines.map(line => `    ${line}`), 'End With']
}
