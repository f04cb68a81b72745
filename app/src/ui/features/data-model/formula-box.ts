// The box for formulas of the data model: coloured, with the names that fit what is being typed, and a line below it
// that says what is wrong or what comes out.
import { KEYWORDS, modelFor, writtenTable } from '../../../engine/data/model/index.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import { CodeBox } from '../../widgets/code-box.ts'
import type { Colorer, Token } from '../../widgets/code-colors.ts'
import type { Completer, Completion } from '../../widgets/code-completion.ts'
import { button } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

// ---- colours ----

const PARTS =
  /(?<com>(?:--|\/\/).*|\/\*.*?(?:\*\/|$))|(?<str>"(?:[^"]|"")*(?:"|$))|(?<name>'(?:[^']|'')*(?:'|$)|\[(?:[^\]]|\]\])*(?:\]|$))|(?<num>(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)|(?<word>[\w.\u00c0-\uffff]+)/gi

function kindOf(groups: { [name: string]: string | undefined }, after: string): Token['kind'] | null {
  if (groups['com']) return 'com'
  if (groups['str']) return 'str'
  if (groups['name']) return 'name'
  if (groups['num']) return 'num'
  if (KEYWORDS.has(groups['word']?.toUpperCase() ?? '')) return 'kw'
  if (/^\s*\(/.test(after)) return 'fn'
  return after.startsWith('[') ? 'name' : null
}

/** Colours a line; a comment in signs of its own goes on until it is closed. */
export const daxColors: Colorer = (line, open) => {
  const tokens: Token[] = []
  let from = 0
  if (open) {
    const end = line.indexOf('*/')
    from = end < 0 ? line.length : end + 2
    tokens.push({ from: 0, to: from, kind: 'com' })
    if (end < 0) return { tokens, open }
  }
  let isOpen = false
  PARTS.lastIndex = from
  for (let found = PARTS.exec(line); found; found = PARTS.exec(line)) {
    const to = found.index + found[0].length
    const kind = kindOf(found.groups ?? {}, line.slice(to))
    if (kind) tokens.push({ from: found.index, to, kind })
    isOpen = found[0].startsWith('/*') && !found[0].endsWith('*/')
  }
  return isOpen ? { tokens, open: 'comment' } : { tokens }
}

// ---- names to choose from ----

const FUNCTIONS =
  'SUM AVERAGE MIN MAX COUNT COUNTA COUNTROWS DISTINCTCOUNT CALCULATE FILTER ALL ALLEXCEPT VALUES DIVIDE IF SWITCH SUMX AVERAGEX MAXX MINX RELATED RELATEDTABLE RANKX TOTALYTD SAMEPERIODLASTYEAR DATEADD DATESYTD SELECTEDVALUE HASONEVALUE BLANK FORMAT TOPN REMOVEFILTERS LOOKUPVALUE CONCATENATEX ISBLANK COALESCE'
    .split(' ')
    .map((name): Completion => ({ label: `${name}(`, icon: 'fx' }))

/** The name that is being typed: of a table with or without a column, of a measure, or of a function. */
const TYPED = /(?:[a-z_'][\w' ]*(?:\[[\w ]*)?|\[[\w ]*)$/i
const LONGEST_NAME = 200
const MOST_NAMES = 8

function modelWords(wb: Workbook): Completion[] {
  const tables = modelFor(wb).allTables.flatMap(({ name, cols }) => {
    const word = writtenTable(name)
    return [
      { label: word, icon: 'table' },
      ...cols.map(column => ({ label: `${word}[${column.replaceAll(']', ']]')}]`, icon: 'textToCols' })),
    ]
  })
  const measures = wb.model?.measures ?? []
  return [...tables, ...measures.map(({ name }) => ({ label: `[${name}]`, icon: 'autosum' }))]
}

/** Offers functions, then what the model of a workbook has. */
export const daxNames =
  (wb: Workbook): Completer =>
  (text, caret) => {
    const run = TYPED.exec(text.slice(Math.max(0, caret - LONGEST_NAME), caret))?.[0]
    const sought = run?.trim().toLowerCase()
    if (!run || !sought) return null
    const fits = ({ label }: Completion): boolean => {
      const name = label.toLowerCase()
      return name.startsWith(sought) || (sought.length > 1 && name.includes(sought))
    }
    const choices = [...FUNCTIONS, ...modelWords(wb)].filter(fits).slice(0, MOST_NAMES)
    return { from: caret - run.length, choices }
  }

// ---- the box ----

/** Pixels; code boxes in dialogs aren't lower. */
const LOWEST = 84

/** What a check found: a sentence, and whether the formula works. */
export interface Finding {
  ok: boolean
  text: string
}

export interface FormulaBox {
  element: HTMLElement
  /** The formula without "=". */
  readonly formula: string
  /** Checks the formula and says what came out; false when something is wrong. */
  check(): boolean
}

/** A box for a formula under its caption; `check` finds out whether it works. */
export function formulaBox(
  wb: Workbook,
  { caption, formula, lines }: { caption: string; formula: string; lines: number },
  check: (formula: string) => Finding,
): FormulaBox {
  const message = el('div', { class: 'formulaMessage', role: 'status' })
  const code = new CodeBox({
    label: 'Formula',
    color: daxColors,
    complete: daxNames(wb),
    onChange: () => message.replaceChildren(),
  })
  code.text = `=${formula}`
  const box: FormulaBox = {
    element: el(
      'div',
      { class: 'formulaField' },
      el(
        'div',
        { class: 'formulaHead' },
        el('b', null, caption),
        button('Check formula', () => void box.check()),
      ),
      el('div', { class: 'formulaFrame', style: { height: `${Math.max(LOWEST, lines * 19 + 10)}px` } }, code.element),
      message,
    ),
    get formula() {
      return code.text.replace(/^\s*=/, '').trim()
    },
    check() {
      const { ok, text } = check(box.formula)
      message.textContent = text
      message.dataset['kind'] = ok ? 'good' : 'bad'
      if (!ok) code.focus()
      return ok
    },
  }
  return box
}
