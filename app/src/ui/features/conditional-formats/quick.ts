// The short dialogs for the usual rules: one line that reads as a sentence, with one of the offered formats.
import { isDateFormat } from '../../../engine/format/index.ts'
import type { RuleStyle } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, num, refPicker, sel, sentence, stack } from '../../widgets/dialogs.ts'
import { rulesOf } from './operations.ts'
import { CF_STYLES, checkLimit, FIRST_STYLE, formatIn, limitOf, limitText, type NewRule, PERIODS } from './rule.ts'
import { wantedText } from './wanted-text.ts'

/** What a line holds before its list of formats, and the rule that it stands for. */
interface Line {
  parts: (string | HTMLElement)[]
  build(): NewRule
  /** Whether the rule can work; says below its field what is wrong. */
  check?(): boolean
}
interface QuickRule {
  title: string
  text: string
  line(app: App): Line
}

/** The average, smallest and largest number of the selection, as they would be typed there; empty without numbers. */
function suggested(app: App): { average: string; low: string; high: string } {
  const numbers = app.sheet.iterValues(app.clipRange(app.range)).flatMap(([, , v]) => (typeof v === 'number' ? v : []))
  if (numbers.length === 0) return { average: '', low: '', high: '' }
  let [sum, low, high] = [0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const value of numbers) {
    sum += value
    low = Math.min(low, value)
    high = Math.max(high, value)
  }
  const numFmt = formatIn(app.sheet, app.sel.ranges)
  const places = isDateFormat(numFmt) && numbers.every(Number.isInteger) ? 1 : numFmt?.includes('%') ? 10_000 : 100
  const average = Math.round((sum / numbers.length) * places) / places
  return { average: limitText(average, numFmt), low: limitText(low, numFmt), high: limitText(high, numFmt) }
}

function valueBox(app: App, value: string, name = 'Value'): [HTMLElement, HTMLInputElement] {
  const [element, box] = refPicker(app, value, { formula: true, title: 'Value' })
  box.ariaLabel = name
  return [element, box]
}

const compared = (title: string, words: string, op: string): QuickRule => ({
  title,
  text: `Format cells that are ${words}:`,
  line(app) {
    const [element, box] = valueBox(app, suggested(app).average)
    const check = (): boolean => checkLimit(box, op === 'eq' ? 'blank' : 'order')
    return { parts: [element], build: () => ({ type: 'cellIs', op, v1: limitOf(box.value) }), check }
  },
})

const ranked = (title: string, type: 'top' | 'bottom', percent: boolean): QuickRule => ({
  title,
  text: `Format cells that rank in the ${type.toUpperCase()}:`,
  line() {
    const count = num(10, { min: 1, step: 1, 'aria-label': 'Count' })
    const parts = percent ? [count, '%'] : [count]
    return { parts, build: () => ({ type, n: Number(count.value), percent }) }
  },
})

const averaged = (title: string, words: string, type: string): QuickRule => ({
  title,
  text: `Format cells that are ${words}:`,
  line: () => ({ parts: ['for the selected range'], build: () => ({ type }) }),
})

const QUICK_RULES = {
  gt: compared('Greater Than', 'GREATER THAN', 'gt'),
  lt: compared('Less Than', 'LESS THAN', 'lt'),
  eq: compared('Equal To', 'EQUAL TO', 'eq'),
  between: {
    title: 'Between',
    text: 'Format cells that are BETWEEN:',
    line(app) {
      const { low, high } = suggested(app)
      const [first, firstBox] = valueBox(app, low, 'First value')
      const [second, secondBox] = valueBox(app, high, 'Second value')
      const build = (): NewRule => ({
        type: 'cellIs',
        op: 'between',
        v1: limitOf(firstBox.value),
        v2: limitOf(secondBox.value),
      })
      const check = (): boolean => checkLimit(firstBox, 'order') && checkLimit(secondBox, 'order')
      return { parts: [first, 'and', second], build, check }
    },
  },
  contains: {
    title: 'Text That Contains',
    text: 'Format cells that contain the text:',
    line(app) {
      const wanted = wantedText(app, undefined, suggested(app).average)
      const build = (): NewRule => ({ type: 'text', op: 'contains', ...wanted.read() })
      return { parts: [wanted.element], build, check: wanted.check }
    },
  },
  date: {
    title: 'A Date Occurring',
    text: 'Format cells that contain a date occurring:',
    line() {
      const period = sel(PERIODS, 'yesterday', { 'aria-label': 'Period' })
      return { parts: [period], build: () => ({ type: 'date', period: period.value }) }
    },
  },
  dup: {
    title: 'Duplicate Values',
    text: 'Format cells that contain:',
    line() {
      const kinds = [
        ['dup', 'Duplicate'],
        ['unique', 'Unique'],
      ] as const
      const kind = sel(kinds, 'dup', { 'aria-label': 'Kind' })
      return { parts: [kind, 'values'], build: () => ({ type: kind.value }) }
    },
  },
  top: ranked('Top 10 Items', 'top', false),
  topPct: ranked('Top 10%', 'top', true),
  bottom: ranked('Bottom 10 Items', 'bottom', false),
  bottomPct: ranked('Bottom 10%', 'bottom', true),
  aboveAvg: averaged('Above Average', 'ABOVE AVERAGE', 'aboveAvg'),
  belowAvg: averaged('Below Average', 'BELOW AVERAGE', 'belowAvg'),
} satisfies { readonly [kind: string]: QuickRule }

const CUSTOM = 'custom'

const operations = {
  /** The list of formats that are offered for a rule, at one of them. */
  cfStyleSelect(first = 0): HTMLSelectElement {
    const offered = CF_STYLES.map(([label], i) => [i, label] as const)
    return sel([...offered, [CUSTOM, 'Custom Format...']], first, { 'aria-label': 'Format' })
  },
  /** The format that is chosen in such a list; `custom` is the user's own. */
  cfStyleFrom(list: HTMLSelectElement, custom?: RuleStyle): RuleStyle {
    return { ...(list.value === CUSTOM ? (custom ?? FIRST_STYLE) : CF_STYLES[Number(list.value)]![1]) }
  },

  /** Gives the selected cells one of the usual rules. */
  async cfQuick(this: Dialogs, kind: keyof typeof QUICK_RULES): Promise<void> {
    const { app } = this
    if (app.refusesChange(rulesOf(app.sheet, app.sel.ranges))) return
    const { title, text, line } = QUICK_RULES[kind]
    const { parts, build, check }: Line = line(app)
    const formats = this.cfStyleSelect()
    let custom: RuleStyle | undefined
    formats.addEventListener('change', () => {
      if (formats.value !== CUSTOM) return
      void this.cfFormatPicker(custom ?? FIRST_STYLE, style => {
        custom = style
      })
    })
    const body = stack(text, sentence(...parts, 'with', formats))
    if (await this.form(title, body, { check: () => check?.() }))
      app.cfAdd({ ...build(), style: this.cfStyleFrom(formats, custom) })
  },
}
type QuickRules = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends QuickRules {}
}

export function installQuickRules(): void {
  extend(Dialogs, operations)
}
