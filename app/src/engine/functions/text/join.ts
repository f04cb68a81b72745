// Joining values to one text.
import { ERR, isErr, type XLError } from '../../core/index.ts'
import { inQuotes } from '../../core/texts.ts'
import { def, eachArg, flag, MAX_TEXT, numberIfGiven, takes, toMatrix } from '../../evaluate/services.ts'
import type { Value } from '../../types.ts'
import { text } from './characters.ts'

/** The texts of all values of some arguments, row by row, or the first error among them. */
function textsOf(args: readonly Value[]): string[] | XLError {
  const out: string[] = []
  let failed: XLError | null = null
  for (const arg of args) {
    eachArg(arg, v => {
      const s = text(v)
      if (!isErr(s)) out.push(s)
      else failed = s
      return isErr(s)
    })
    if (failed) return failed
  }
  return out
}

/** One or several texts given as a single argument, such as a list of delimiters. */
export const textList = (v: Value): string[] | XLError => textsOf([toMatrix(v)])

function concat(args: readonly Value[]): Value {
  const texts = textsOf(args)
  return isErr(texts) ? texts : texts.join('')
}
def('CONCAT', concat, { min: 1 })
def('CONCATENATE', concat, { min: 1, lift: 'all' })

/** Joins texts with delimiters taken in turn. */
function joinInTurn(texts: readonly string[], delimiters: readonly string[]): string {
  if (delimiters.length === 1) return texts.join(delimiters[0])
  const last = texts.length - 1
  return texts.map((s, i) => (i < last ? s + (delimiters[i % delimiters.length] ?? '') : s)).join('')
}

def(
  'TEXTJOIN',
  ([delimiter, ignoreEmpty, ...values]) => {
    const delimiters = textList(delimiter)
    if (isErr(delimiters)) return delimiters
    const skipEmpty = flag(ignoreEmpty)
    if (isErr(skipEmpty)) return skipEmpty
    const texts = textsOf(values)
    if (isErr(texts)) return texts
    const joined = joinInTurn(skipEmpty ? texts.filter(s => s !== '') : texts, delimiters)
    return joined.length > MAX_TEXT ? ERR.CALC : joined
  },
  { min: 3 },
)

/** A value as text, and in quotation marks when it is a text itself. */
function bothForms(v: Value): { plain: string; strict: string } | XLError {
  const plain = text(v)
  return isErr(plain) ? plain : { plain, strict: typeof v === 'string' ? inQuotes(v) : plain }
}

def(
  'VALUETOTEXT',
  takes([bothForms, numberIfGiven(0)], ([value, form]) => (form === 1 ? value.strict : value.plain)),
  { lift: 'all' },
)

def(
  'ARRAYTOTEXT',
  takes([toMatrix, numberIfGiven(0)], ([array, form]) => {
    const item = (v: Value): string => {
      const value = bothForms(v)
      return isErr(value) ? value.code : form === 1 ? value.strict : value.plain
    }
    if (form !== 1) return array.flat().map(item).join(', ')
    return `{${array.data.map(row => row.map(item).join(',')).join(';')}}`
  }),
)
