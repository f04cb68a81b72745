// Values as cells show them. Each code is compiled once and kept, because this runs for every
// visible cell at every repaint; a call only chooses a section and lays the value out.
import { toStr } from '../core/index.ts'
import type { CellValue } from '../types.ts'
import { type SectionCode, splitSections, type Token, tokenizeSection } from './code.ts'
import { dateLayout } from './date.ts'
import { GENERAL_WIDTH, generalNumber } from './general.ts'
import { type Fill, type Laid, type Layout, numberLayout } from './number.ts'

/** What a cell shows. */
export interface Formatted {
  text: string
  /** Colour that the code gives the text; null or absent when it gives none. */
  color?: string | null
  /** The character of the text that is repeated until the cell is full. */
  fill?: Fill
}

/** A section of a code, ready to lay out values. */
export interface Section extends SectionCode {
  isDate: boolean
  hasText: boolean
  /** A negative number needs a "-": nothing else in the section, nor its place, says that it is one. */
  needsMinus: boolean
  number: Layout
}

/** Shown for dates and times that do not exist. */
const NO_DATE = '#####'

const isGeneral = (code: string | null | undefined): code is '' | 'General' | null | undefined =>
  !code || code === 'General'

/** Literals, and the text for "@". */
const withText = (tokens: readonly Token[], text: string) =>
  tokens.map(t => (t.k === 'lit' ? t.v : t.k === 'at' || t.k === 'general' ? text : '')).join('')

function layoutOf(section: SectionCode, isDate: boolean, hasText: boolean): Layout {
  const { tokens } = section
  if (tokens.length === 1 && tokens[0]!.k === 'general') return value => generalNumber(value)
  if (hasText && !tokens.some(t => t.k === 'ph')) {
    const words = tokens.filter(t => t.k !== 'general')
    return value => withText(words, generalNumber(value))
  }
  if (!isDate) return numberLayout(tokens)
  const date = dateLayout(section)
  return value => date(value) ?? NO_DATE
}

function compileSection(code: string): Section {
  const section = tokenizeSection(code)
  const { tokens } = section
  const isDate = tokens.some(t => t.k === 'date' || t.k === 'elapsed' || t.k === 'ampm')
  const hasText = tokens.some(t => t.k === 'at')
  return { ...section, isDate, hasText, needsMinus: false, number: layoutOf(section, isDate, hasText) }
}

const HOLDS: ReadonlyMap<string, (value: number, limit: number) => boolean> = new Map([
  ['<', (value, limit) => value < limit],
  ['>', (value, limit) => value > limit],
  ['<=', (value, limit) => value <= limit],
  ['>=', (value, limit) => value >= limit],
  ['=', (value, limit) => value === limit],
  ['<>', (value, limit) => value !== limit],
])

/** The section that shows a number; -1 when conditions leave it none. */
function sectionFor(sections: readonly Section[], value: number): number {
  if (sections.some(s => s.cond)) {
    return sections.findIndex(({ cond }, i) => i < 3 && (!cond || HOLDS.get(cond.op)!(value, cond.v)))
  }
  const n = sections.length
  if (value < 0) return n > 1 ? 1 : 0
  return value === 0 && n > 2 ? 2 : 0
}

/** Positive numbers of every kind that the conditions tell apart. */
function positiveSamples(sections: readonly Section[]): number[] {
  const limits = sections.map(s => s.cond?.v ?? 0).filter(v => v > 0)
  const sorted = [0, ...limits.sort((a, b) => a - b)]
  return sorted.flatMap((v, i) => [v, (v + (sorted[i + 1] ?? 2 * v + 2)) / 2]).slice(1)
}

/** Whether a section says itself that its numbers are negative, by a sign or brackets. */
const hasSign = ({ tokens }: Section): boolean => tokens.some(t => t.k === 'lit' && /[-\u2012-\u2015\u2212(]/.test(t.v))

/** Whether a section shows the same words for all its numbers, such as "low". */
const hasOnlyWords = ({ tokens }: Section): boolean => tokens.every(t => t.k === 'lit' || t.k === 'fill')

/** Positive, negative and zero numbers, and texts. What stands behind them shows nothing. */
const MOST_SECTIONS = 4

/** After this many codes all are forgotten: those that are still in use are soon compiled again. */
const MOST_COMPILED = 5000
const compiled = new Map<string, Section[]>()

/** The sections of a code, compiled at its first use. Shared: to be read only. */
export function compile(code: string | null | undefined): readonly Section[] {
  const key = code || 'General'
  let sections = compiled.get(key)
  if (!sections) {
    sections = splitSections(key).slice(0, MOST_SECTIONS).map(compileSection)
    for (const value of positiveSamples(sections)) sections.at(sectionFor(sections, value))!.needsMinus = true
    // A condition takes numbers of any size: only the second of two plain sections stands for the minus.
    if (sections.some(s => s.cond)) {
      for (const section of sections) {
        section.needsMinus = !hasOnlyWords(section) && (section.needsMinus || !hasSign(section))
      }
    }
    if (compiled.size >= MOST_COMPILED) compiled.clear()
    compiled.set(key, sections)
  }
  return sections
}

function layNumber(sections: readonly Section[], value: number): Formatted {
  const i = sectionFor(sections, value)
  const section = sections.at(i)!
  const magnitude = i > 0 && value < 0 && !section.needsMinus
  const laid: Laid = section.number(magnitude ? -value : value, section.needsMinus)
  const { color } = section
  return typeof laid === 'string' ? { text: laid, color } : { text: laid.text, color, fill: laid.fill }
}

function layText(sections: readonly Section[], value: string): Formatted {
  const section = sections.length > 3 ? sections[3] : sections.find(s => s.hasText)
  return section ? { text: withText(section.tokens, value), color: section.color } : { text: value }
}

/**
 * The text that a value shows under a number-format code; without a code, General. Every code gives
 * some text. `maxLen` is the width in characters of a number under General, 11 when absent.
 */
export function formatValue(
  value: CellValue | undefined,
  code?: string | null,
  options?: { maxLen?: number },
): Formatted {
  if (typeof value === 'number') {
    if (isGeneral(code)) return { text: generalNumber(value, options?.maxLen ?? GENERAL_WIDTH) }
    return Number.isFinite(value) ? layNumber(compile(code), value) : { text: generalNumber(value) }
  }
  if (typeof value === 'string') return isGeneral(code) ? { text: value } : layText(compile(code), value)
  // A format that hides texts, such as ;;; hides what a check box writes into its cell, too.
  if (typeof value === 'boolean' && !isGeneral(code) && compile(code)[3]?.tokens.length === 0) return { text: '' }
  return { text: String(toStr(value)) }
}

/**
 * The text of a value where its format's colours don't show: a loss that differs from a gain by its colour alone gets a
 * minus.
 */
export function uncoloredText(
  value: CellValue | undefined,
  code?: string | null,
  options?: { maxLen?: number },
): string {
  const { text, color } = formatValue(value, code, options)
  if (!color || typeof value !== 'number' || value >= 0 || !/[1-9]/.test(text)) return text
  return text.trim() === formatValue(-value, code).text.trim() ? text.replace(/\S/, '-$&') : text
}

/** The end of a December: no other day has a longer date. */
export const LONGEST_DATE = 45_656.99

/** Whether a code shows numbers as dates or times. */
export const isDateFormat = (code: string | null | undefined): boolean =>
  !isGeneral(code) && compile(code).some(s => s.isDate)

/** Whether a code shows numbers as percentages. */
export const isPercentFormat = (code: string | null | undefined): boolean =>
  !isGeneral(code) && compile(code).some(s => s.tokens.some(({ k }) => k === 'pct'))

/** Whether a number format shows a time of day or a number of hours, and no date. */
export const isTimeFormat = (code: string | null | undefined): boolean => {
  const section = isGeneral(code) ? undefined : compile(code).find(s => s.isDate)
  const shown = (section?.tokens ?? []).flatMap(t => (t.k === 'date' || t.k === 'elapsed' ? [t.v[0]] : []))
  return shown.includes('h') && !shown.some(letter => letter === 'y' || letter === 'm' || letter === 'd')
}
