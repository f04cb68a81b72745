// Styles from saved records: only what is formatting gets in. Colours are checked most strictly,
// because printed pages and tooltips put them into style sheets.

import { isColor } from '../core/colors.ts'
import { BORDER_STYLES } from '../styles/border-lines.ts'
import { PATTERNS } from '../styles/fills.ts'
import type { BorderSide, Style } from '../types.ts'
import { isRecord } from './plain-data.ts'
import { EMPTY_STYLE, internStyle } from './style.ts'

type Check = (value: unknown) => boolean

const isText: Check = value => typeof value === 'string'
const isFlag: Check = value => typeof value === 'boolean'
const isNumber: Check = value => typeof value === 'number' && Number.isFinite(value)
const isColorIfAny: Check = value => value === undefined || value === null || isColor(value)

const isOneOf =
  (...words: readonly string[]): Check =>
  value =>
    typeof value === 'string' && words.includes(value)
const isEdgeStyle = isOneOf(...BORDER_STYLES)
const isPatternType = isOneOf(...PATTERNS)

const SIDES: { [side in BorderSide]: true } = { t: true, b: true, l: true, r: true, dd: true, du: true }

const isBorders: Check = value =>
  isRecord(value) &&
  Object.entries(value).every(
    ([side, edge]) =>
      Object.hasOwn(SIDES, side) && isRecord(edge) && isEdgeStyle(edge.style) && isColorIfAny(edge.color),
  )

const isPattern: Check = value => isRecord(value) && isPatternType(value.type) && isColorIfAny(value.color)

const isGradient: Check = value =>
  isRecord(value) &&
  Array.isArray(value.stops) &&
  value.stops.every(stop => isRecord(stop) && isNumber(stop.pos) && isColor(stop.color))

const isWords: Check = value =>
  isRecord(value) &&
  isText(value.text) &&
  isText(value.xml) &&
  Array.isArray(value.runs) &&
  value.runs.every(
    run =>
      isRecord(run) &&
      isNumber(run.n) &&
      (run.look === undefined ||
        (isRecord(run.look) &&
          Object.entries(run.look).every(([key, own]) => key !== 'words' && KNOWN.get(key)?.(own)))),
  )

const CHECKS: { [key in keyof Style]-?: Check } = {
  numFmt: isText,
  font: isText,
  size: isNumber,
  bold: isFlag,
  italic: isFlag,
  strike: isFlag,
  sup: isFlag,
  sub: isFlag,
  underline: isOneOf('single', 'double', 'singleAccounting', 'doubleAccounting'),
  color: isColor,
  fill: isColor,
  pattern: isPattern,
  gradient: isGradient,
  borders: isBorders,
  hAlign: isOneOf('left', 'center', 'right', 'fill', 'justify', 'centerAcross'),
  vAlign: isOneOf('top', 'middle', 'bottom', 'justify'),
  wrap: isFlag,
  shrink: isFlag,
  indent: isNumber,
  rotate: isNumber,
  locked: isFlag,
  hidden: isFlag,
  words: isWords,
  rich: isNumber,
  xf: isNumber,
}
const KNOWN = new Map<string, Check>(Object.entries(CHECKS))

/** The shared style of a saved record, without what is damaged in it; the plain style for an empty one. */
export function savedStyle(data: unknown): Style | undefined {
  if (!isRecord(data)) return undefined
  const usable = Object.entries(data).filter(([key, value]) => KNOWN.get(key)?.(value))
  return internStyle(Object.fromEntries(usable)) ?? EMPTY_STYLE
}
