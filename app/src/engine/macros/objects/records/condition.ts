// One conditional format. Its fill, font and borders are those that the rule gives to cells.
import { iconSetName, iconSetOf } from '../../../rules/icon-sets.ts'
import type { BorderEdge, Rect, Style, StylePatch } from '../../../types.ts'
import type { ConditionalFormat, RuleStyle } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import { mergeStyle } from '../../../workbook/style.ts'
import {
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  scalar,
  type VObject,
} from '../../language/index.ts'
import type { PatchOf } from '../cells.ts'
import { XBorders } from '../formats/borders.ts'
import { XFont } from '../formats/font.ts'
import { XInterior } from '../formats/interior.ts'
import type { StyleTarget } from '../formats/target.ts'
import { XListOf } from '../list.ts'
import { bool, type Member, type Members, type ModelObject, members, noSuch, num, str } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { ICONS, XIconSet } from './icon-sets.ts'
import { colorObject, XIconCriterion, XLimit } from './limits.ts'
import { XLooks } from './looks.ts'
import { OPERATORS } from './validation.ts'

const TYPE_NAMES: ReadonlyMap<string, string> = new Map([
  ['colorScale', 'ColorScale'],
  ['dataBar', 'Databar'],
  ['iconSet', 'IconSetCondition'],
  ['dup', 'UniqueValues'],
  ['unique', 'UniqueValues'],
  ['top', 'Top10'],
  ['bottom', 'Top10'],
  ['aboveAvg', 'AboveAverage'],
  ['belowAvg', 'AboveAverage'],
])

/** Types by what the rules are. */
const TYPES: ReadonlyMap<string, number> = new Map([
  ['cellIs', 1],
  ['formula', 2],
  ['colorScale', 3],
  ['dataBar', 4],
  ['top', 5],
  ['bottom', 5],
  ['iconSet', 6],
  ['dup', 8],
  ['unique', 8],
  ['text', 9],
  ['blanks', 10],
  ['date', 11],
  ['aboveAvg', 12],
  ['belowAvg', 12],
  ['noBlanks', 13],
  ['errors', 16],
  ['noErrors', 17],
])

/** Members that only rules of some types have. */
function only(types: readonly string[], name: string, member: Member<XFormatCondition>): Member<XFormatCondition> {
  const check = (condition: XFormatCondition): void => {
    if (!types.includes(condition.rule.type)) throw noSuch('FormatCondition', name)
  }
  const { read, write } = member
  return {
    ...(read && {
      read(self, rt) {
        check(self)
        return read(self, rt)
      },
    }),
    ...(write && {
      write(self, v, rt, args) {
        check(self)
        return write(self, v, rt, args)
      },
    }),
  }
}
const looks: Member<XFormatCondition> = { read: () => new XLooks(), write: () => undefined }

const move = (first: boolean): Member<XFormatCondition> => ({
  call(condition) {
    const { sheet, rule } = condition
    const others = sheet.condFormats.filter(other => other !== rule)
    if (others.length === sheet.condFormats.length) return
    sheet.condFormats = first ? [rule, ...others] : [...others, rule]
    condition.told()
  },
})

function setIconSet(condition: XFormatCondition, value: MacroValue, rt: Runtime): void {
  const { rule } = condition
  const name = value instanceof XIconSet ? value.name : ICONS[Math.round(num(value, rt)) - 1]
  if (name) rule.set = name
  delete rule.thresholds
  condition.told()
}

/** Changes fields of the rule. */
const changing =
  (fields: (value: MacroValue, rt: Runtime) => Partial<ConditionalFormat>): Member<XFormatCondition>['write'] =>
  (condition, v, rt) => {
    Object.assign(condition.rule, fields(v, rt))
    condition.told()
  }

const MEMBERS = members<XFormatCondition>({
  interior: { read: condition => new XInterior(condition) },
  font: { read: condition => new XFont(condition) },
  borders: {
    call(condition, args, rt) {
      const borders = new XBorders(condition)
      return args.length > 0 || args.named ? borders.defaultGet(args, rt) : borders
    },
  },
  numberformat: {
    read: ({ style }) => style.numFmt ?? 'General',
    write: (condition, v, rt) => condition.format({ numFmt: String(scalar(v, rt)) }),
  },
  type: { read: ({ rule }) => TYPES.get(rule.type) ?? 1 },
  operator: { read: ({ rule }) => OPERATORS.indexOf(rule.op ?? 'between') + 1 },
  text: {
    read: ({ rule }) => (rule.type === 'text' ? rule.formula : undefined) ?? rule.text ?? '',
    write: changing((v, rt) => {
      const text = str(v, rt)
      return /^=./.test(text) ? { formula: text } : { text, formula: undefined }
    }),
  },
  stopiftrue: { read: ({ rule }) => rule.stop === true, write: changing((v, rt) => ({ stop: bool(v, rt) })) },
  formula1: { read: ({ rule }) => String((rule.type === 'formula' ? rule.formula : rule.v1) ?? '') },
  formula2: { read: ({ rule }) => String(rule.v2 ?? '') },
  appliesto: { read: ({ om, sheet, rule }) => om.range(sheet, rule.ranges) },
  iconset: {
    read: ({ om, rule }) => (rule.type === 'iconSet' ? new XIconSet(om, iconSetName(rule.set)) : undefined),
    write: only(['iconSet'], 'iconset', { write: setIconSet }).write,
  },
  reverseorder: {
    read: ({ rule }) => rule.reverse === true,
    write: only(['iconSet'], 'reverseorder', { write: changing((v, rt) => ({ reverse: bool(v, rt) })) }).write,
  },
  showicononly: { read: ({ rule }) => rule.iconOnly === true, write: changing((v, rt) => ({ iconOnly: bool(v, rt) })) },
  iconcriteria: only(['iconSet'], 'iconcriteria', {
    read: condition =>
      new XListOf(
        'IconCriteria',
        iconSetOf(condition.rule.set).icons.map((_, i) => new XIconCriterion(condition, i)),
      ),
  }),
  colorscalecriteria: only(['colorScale'], 'colorscalecriteria', {
    read: condition =>
      new XListOf(
        'ColorScaleCriteria',
        (condition.rule.colors ?? []).map((_, i) => new XLimit(condition, i)),
      ),
  }),
  minpoint: only(['dataBar'], 'minpoint', { read: condition => new XLimit(condition, 0) }),
  maxpoint: only(['dataBar'], 'maxpoint', { read: condition => new XLimit(condition, 1) }),
  barcolor: only(['dataBar'], 'barcolor', {
    read: condition =>
      colorObject(
        condition.om,
        () => condition.rule.color,
        color => {
          condition.rule.color = color
          condition.told()
        },
      ),
  }),
  barfilltype: only(['dataBar'], 'barfilltype', {
    read: ({ rule }) => (rule.gradient === false ? 0 : 1),
    write: changing((v, rt) => ({ gradient: num(v, rt) !== 0 })),
  }),
  // What people highlight by a few clicks, as it is recorded.
  dupeunique: only(['dup', 'unique'], 'dupeunique', {
    read: ({ rule }) => (rule.type === 'dup' ? 1 : 0),
    write: changing((v, rt) => ({ type: num(v, rt) === 1 ? 'dup' : 'unique' })),
  }),
  topbottom: only(['top', 'bottom'], 'topbottom', {
    read: ({ rule }) => (rule.type === 'top' ? 1 : 0),
    write: changing((v, rt) => ({ type: num(v, rt) === 1 ? 'top' : 'bottom' })),
  }),
  rank: only(['top', 'bottom'], 'rank', {
    read: ({ rule }) => rule.n ?? 10,
    write: changing((v, rt) => ({ n: num(v, rt) })),
  }),
  percent: only(['top', 'bottom'], 'percent', {
    read: ({ rule }) => rule.percent === true,
    write: changing((v, rt) => ({ percent: bool(v, rt) })),
  }),
  abovebelow: only(['aboveAvg', 'belowAvg'], 'abovebelow', {
    read: ({ rule }) => (rule.type === 'aboveAvg' ? 0 : 1) + (rule.equal ? 2 : 0),
    // 0 and 1 are above and below, 2 and 3 the same with the average itself, 4 and 5 by standard deviations.
    write(condition, v, rt) {
      const { rule } = condition
      const n = num(v, rt)
      rule.type = n % 2 === 0 ? 'aboveAvg' : 'belowAvg'
      delete rule.equal
      delete rule.deviations
      if (n === 2 || n === 3) rule.equal = true
      if (n > 3) rule.deviations = 1
      condition.told()
    },
  }),
  numstddev: only(['aboveAvg', 'belowAvg'], 'numstddev', {
    read: ({ rule }) => rule.deviations ?? 0,
    write: changing((v, rt) => ({ deviations: num(v, rt) })),
  }),
  priority: { write: () => undefined },
  showvalue: looks,
  direction: looks,
  barborder: looks,
  axisposition: looks,
  axiscolor: looks,
  negativebarformat: looks,
  setfirstpriority: move(true),
  setlastpriority: move(false),
  delete: {
    call(condition) {
      const { sheet, rule } = condition
      sheet.condFormats = sheet.condFormats.filter(other => other !== rule)
      condition.told()
    },
  },
})

const ONE_CELL: Rect = { r1: 0, c1: 0, r2: 0, c2: 0 }

export class XFormatCondition extends SheetObject implements StyleTarget {
  readonly rule: ConditionalFormat
  constructor(om: ExcelOM, sheet: Sheet, rule: ConditionalFormat) {
    super(om, sheet)
    this.rule = rule
  }
  override get typeName(): string {
    return TYPE_NAMES.get(this.rule.type) ?? 'FormatCondition'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override same(other: VObject): boolean {
    return other instanceof XFormatCondition && other.rule === this.rule
  }
  override unknown(name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    throw noSuch('FormatCondition', name)
  }
  override unknownWrite(name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    throw noSuch('FormatCondition', name)
  }
  told(): void {
    this.om.changed(this.sheet, 'style')
  }

  // ---- as something that Interior, Font and Borders format ----

  /** Rules draw one thin line around each cell. */
  get style(): Style {
    const { borderColor, ...style }: RuleStyle = this.rule.style ?? {}
    if (!borderColor) return style
    const edge: BorderEdge = { style: 'thin', color: borderColor }
    return { ...style, borders: { l: edge, t: edge, b: edge, r: edge } }
  }
  format(patch: StylePatch | PatchOf): void {
    const { rule } = this
    const change = typeof patch === 'function' ? patch(this.style, 0, 0) : patch
    const { borderColor, ...style }: RuleStyle = rule.style ?? {}
    rule.style = { ...(change ? mergeStyle(style, change) : style), ...(borderColor && { borderColor }) }
    this.told()
  }
  formatEdge(cellsOf: (area: Readonly<Rect>) => Rect, patch: PatchOf): void {
    const { r1, c1, r2, c2 } = cellsOf(ONE_CELL)
    if (r1 > r2 || c1 > c2) return
    const [edge] = Object.values(patch(this.style, 0, 0)?.borders ?? {})
    const { borderColor: _before, ...style }: RuleStyle = this.rule.style ?? {}
    this.rule.style = edge ? { ...style, borderColor: edge.color ?? '#000000' } : style
    this.told()
  }
}
