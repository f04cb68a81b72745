// Where colour scales, data bars and icons begin and end.
import { defaultThresholds, iconSetOf } from '../../../rules/icon-sets.ts'
import type { Style, StylePatch } from '../../../types.ts'
import type { ScaleLimit } from '../../../workbook/records.ts'
import { type MacroValue, type Runtime, scalar } from '../../language/index.ts'
import type { PatchOf } from '../cells.ts'
import { XInterior } from '../formats/interior.ts'
import type { StyleTarget } from '../formats/target.ts'
import { arg, type Members, ModelObject, members, num } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import type { XFormatCondition } from './condition.ts'

const LIMITS: readonly ScaleLimit['type'][] = ['num', 'min', 'max', 'percent', 'num', 'percentile', 'min', 'max']
const AUTOMATIC_MIN = 6

/** One colour that is read and written like a fill. */
class ColorTarget extends ModelObject implements StyleTarget {
  readonly #read: () => string | undefined
  readonly #write: (color: string) => void
  constructor(om: ExcelOM, read: () => string | undefined, write: (color: string) => void) {
    super(om)
    this.#read = read
    this.#write = write
  }
  override get members(): Members<ModelObject> {
    return new Map()
  }
  get style(): Style {
    const fill = this.#read()
    return fill ? { fill } : {}
  }
  format(patch: StylePatch | PatchOf): void {
    const { fill } = (typeof patch === 'function' ? patch(this.style, 0, 0) : patch) ?? {}
    if (typeof fill === 'string') this.#write(fill)
  }
  formatEdge(): void {}
}
/** An object with Color, ThemeColor, ColorIndex and TintAndShade. */
export const colorObject = (om: ExcelOM, read: () => string | undefined, write: (color: string) => void): XInterior =>
  new XInterior(new ColorTarget(om, read, write))

const usualLimits = (count: number): ScaleLimit[] =>
  count === 3 ? [{ type: 'min' }, { type: 'percentile', val: 50 }, { type: 'max' }] : [{ type: 'min' }, { type: 'max' }]

/** A value that a limit stands for, as a macro writes it. */
function limitValue(value: MacroValue, rt: Runtime): number | string {
  const v = scalar(value, rt)
  return typeof v === 'string' && v.startsWith('=') ? v : num(v, rt)
}

function setLimit(at: XLimit, change: Partial<ScaleLimit>): void {
  const { condition, place } = at
  const { rule } = condition
  const limits = rule.limits ?? usualLimits(rule.type === 'colorScale' ? (rule.colors?.length ?? 3) : 2)
  rule.limits = limits.map((limit, i) => (i === place ? { ...limit, ...change } : limit))
  condition.told()
}

const LIMIT = members<XLimit>({
  index: { read: ({ place }) => place + 1 },
  type: {
    read: ({ limit }) => (limit ? LIMITS.indexOf(limit.type) : AUTOMATIC_MIN),
    write: (at, v, rt) => setLimit(at, { type: LIMITS[num(v, rt)] ?? 'num' }),
  },
  value: {
    read: ({ limit }) => limit?.val ?? 0,
    write: (at, v, rt) => setLimit(at, { val: limitValue(v, rt) }),
  },
  modify: {
    call(at, args, rt) {
      const type = num(arg(args, 0, 'newtype') ?? 0, rt)
      const value = arg(args, 1, 'newvalue')
      // The automatic ends are what a bar has without limits.
      if (type >= AUTOMATIC_MIN && !at.condition.rule.limits) return
      setLimit(at, { type: LIMITS[type] ?? 'num', ...(value !== undefined && { val: limitValue(value, rt) }) })
    },
  },
  formatcolor: {
    read({ om, condition, place }) {
      const { rule } = condition
      return colorObject(
        om,
        () => rule.colors?.[place],
        color => {
          rule.colors = rule.colors?.with(place, color)
          condition.told()
        },
      )
    },
  },
})

/** An end or the middle of a colour scale or data bar. */
export class XLimit extends ModelObject {
  readonly condition: XFormatCondition
  readonly place: number
  constructor(condition: XFormatCondition, place: number) {
    super(condition.om)
    this.condition = condition
    this.place = place
  }
  override get typeName(): string {
    return 'ColorScaleCriterion'
  }
  override get members(): Members<ModelObject> {
    return LIMIT
  }
  get limit(): ScaleLimit | undefined {
    const { rule } = this.condition
    return (
      rule.limits?.[this.place] ??
      (rule.type === 'colorScale' ? usualLimits(rule.colors?.length ?? 3)[this.place] : undefined)
    )
  }
}

const GREATER = 5
const GREATER_EQUAL = 7

function setThreshold(
  { condition, place }: XIconCriterion,
  change: { type?: string; val?: number | string; gte?: boolean },
): void {
  const { rule } = condition
  const usual = defaultThresholds(iconSetOf(rule.set).icons.length)
  const thresholds = rule.thresholds?.length === usual.length ? rule.thresholds : usual
  // The lowest icon has no limit.
  rule.thresholds = thresholds.map((limit, i) => (i === place - 1 ? Object.assign({ ...limit }, change) : limit))
  condition.told()
}
const ICON = members<XIconCriterion>({
  index: { read: ({ place }) => place + 1 },
  type: {
    read: () => 3,
    write(at, v, rt) {
      const type = num(v, rt)
      setThreshold(at, { type: type === 4 ? 'formula' : (LIMITS[type] ?? 'percent') })
    },
  },
  value: { read: () => 0, write: (at, v, rt) => setThreshold(at, { val: limitValue(v, rt) }) },
  operator: { read: () => GREATER_EQUAL, write: (at, v, rt) => setThreshold(at, { gte: num(v, rt) !== GREATER }) },
})
export class XIconCriterion extends XLimit {
  override get typeName(): string {
    return 'IconCriterion'
  }
  override get members(): Members<ModelObject> {
    return ICON
  }
}
