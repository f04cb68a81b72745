// The conditional formats of a range.
import { overlaps } from '../../../core/rects.ts'
import { BAR_COLOR } from '../../../rules/conditions.ts'
import { clearConditions, conditionFor } from '../../../rules/placing.ts'
import type { ConditionalFormat } from '../../../workbook/records.ts'
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, scalar, VDate } from '../../language/index.ts'
import { arg, fail, type Member, type Members, ModelObject, members, num, str } from '../model-object.ts'
import type { XRange } from '../range/range.ts'
import { XFormatCondition } from './condition.ts'
import { OPERATORS } from './validation.ts'

type Rule = Omit<ConditionalFormat, 'id' | 'ranges'>

/** What a limit is compared with: a number, a text, or a formula with its "=". */
function limitOf(value: MacroValue | undefined, rt: Runtime): number | string {
  const plain = scalar(value, rt)
  if (plain instanceof VDate) return plain.v
  const given = str(plain, rt)
  const text = given.replace(/^=/, '')
  const quoted = /^"((?:[^"]|"")*)"$/.exec(text)
  if (quoted) return quoted[1]!.replaceAll('""', '"')
  const n = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isNaN(n) ? given : n
}

const TEXT_TESTS: readonly string[] = ['contains', 'notContains', 'begins', 'ends']
const PERIODS: readonly string[] =
  'today yesterday last7 thisWeek lastWeek lastMonth tomorrow nextWeek nextMonth thisMonth'.split(' ')

/** Rules by the number of their type, where they are more than a comparison. */
const KINDS: ReadonlyMap<number, (args: MacroArgs, rt: Runtime) => Rule> = new Map<
  number,
  (args: MacroArgs, rt: Runtime) => Rule
>([
  [
    2,
    (args, rt) => {
      const formula = str(arg(args, 2, 'formula1'), rt)
      return { type: 'formula', formula: formula.startsWith('=') ? formula : `=${formula}` }
    },
  ],
  [3, () => colorScale(3)],
  [4, () => DATA_BAR],
  [5, () => ({ type: 'top', n: 10 })],
  [6, () => ICONS],
  [8, () => ({ type: 'unique' })],
  [
    9,
    (args, rt) => {
      const text = str(arg(args, 4, 'string'), rt)
      const op = TEXT_TESTS[num(arg(args, 5, 'textoperator') ?? 0, rt)] ?? 'contains'
      return { type: 'text', op, ...(/^=./.test(text) ? { formula: text } : { text }) }
    },
  ],
  [10, () => ({ type: 'blanks' })],
  [11, (args, rt) => ({ type: 'date', period: PERIODS[num(arg(args, 6, 'dateoperator') ?? 0, rt)] ?? 'today' })],
  [12, () => ({ type: 'aboveAvg' })],
  [13, () => ({ type: 'noBlanks' })],
  [16, () => ({ type: 'errors' })],
  [17, () => ({ type: 'noErrors' })],
])

const LOW = '#f8696b'
const MIDDLE = '#ffeb84'
const HIGH = '#63be7b'
const colorScale = (colors: number): Rule => ({
  type: 'colorScale',
  colors: colors === 2 ? [LOW, HIGH] : [LOW, MIDDLE, HIGH],
})
const DATA_BAR: Rule = { type: 'dataBar', color: BAR_COLOR }
const ICONS: Rule = { type: 'iconSet', set: '3TrafficLights1' }

function comparison(args: MacroArgs, rt: Runtime): Rule {
  const op = OPERATORS[num(arg(args, 1, 'operator') ?? 1, rt) - 1] ?? 'between'
  const rule: Rule = { type: 'cellIs', op, v1: limitOf(arg(args, 2, 'formula1'), rt) }
  const second = arg(args, 3, 'formula2')
  if (second !== undefined && str(second, rt) !== '') rule.v2 = limitOf(second, rt)
  return rule
}

/** Adds a rule below all others. */
function add({ range }: XFormatConditions, rule: Rule): XFormatCondition {
  const { om, sheet, areas, first } = range
  const added = conditionFor(areas, rule, { r: first.r1, c: first.c1 })
  sheet.condFormats = [...sheet.condFormats, added]
  om.changed(sheet, 'style')
  return new XFormatCondition(om, sheet, added)
}
const adding = (rule: Rule): Member<XFormatConditions> => ({ call: conditions => add(conditions, rule) })

const MEMBERS = members<XFormatConditions>({
  count: { read: ({ rules }) => rules.length },
  item: { call: (conditions, args, rt) => conditions.defaultGet(args, rt) },
  delete: {
    call({ range: { om, sheet, areas } }) {
      // Elsewhere the rules go on.
      for (const area of areas) clearConditions(sheet, area)
      om.changed(sheet, 'style')
    },
  },
  add: {
    call(conditions, args, rt): MacroResult {
      const type = Math.round(num(arg(args, 0, 'type') ?? 0, rt))
      return add(conditions, (KINDS.get(type) ?? comparison)(args, rt))
    },
  },
  addcolorscale: {
    call: (conditions, args, rt) => add(conditions, colorScale(num(arg(args, 0, 'colorscaletype') ?? 3, rt))),
  },
  adddatabar: adding(DATA_BAR),
  addiconsetcondition: adding(ICONS),
  adduniquevalues: adding({ type: 'unique' }),
  addtop10: adding({ type: 'top', n: 10 }),
  addaboveaverage: adding({ type: 'aboveAvg' }),
})

export class XFormatConditions extends ModelObject {
  readonly range: XRange
  constructor(range: XRange) {
    super(range.om)
    this.range = range
  }
  override get typeName(): string {
    return 'FormatConditions'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** The rules that the range meets, the first that counts first. */
  get rules(): ConditionalFormat[] {
    const { sheet, areas } = this.range
    return sheet.condFormats.filter(({ ranges }) => ranges.some(own => areas.some(area => overlaps(own, area))))
  }
  override defaultGet(args: MacroArgs, rt: Runtime | null): MacroValue {
    const index = scalar(arg(args, 0, 'index'), rt)
    const rule = this.rules[Math.round(num(index, rt)) - 1]
    if (!rule) throw fail.subscript()
    return new XFormatCondition(this.om, this.range.sheet, rule)
  }
  override items(): Iterable<MacroValue> {
    return this.rules.map(rule => new XFormatCondition(this.om, this.range.sheet, rule))
  }
}
