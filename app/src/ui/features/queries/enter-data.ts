// The Enter Data dialog: a small table typed or pasted as text, one row a line.

import { toDelimited } from '../../../engine/core/delimited.ts'
import { inQuotes } from '../../../engine/core/texts.ts'
import {
  detectDelimiter,
  maxLen,
  numberedName,
  parseCsv,
  type Query,
  type QuerySource,
  type SourceOf,
} from '../../../engine/data/query/index.ts'
import { uniqueColumnNames } from '../../../engine/tables/index.ts'
import type { App } from '../../app.ts'
import { chk, complain, field, fields, inp, ownKeys, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const HINT = 'Type or paste the data: one row per line, with tabs or commas between the columns.'

/** What the text stands for. */
function sourceOf(text: string, hasNames: boolean): SourceOf<'blank'> {
  const all = parseCsv(text, text.includes('\t') ? '\t' : detectDelimiter(text))
  const width = maxLen(all)
  const columns = Array.from({ length: width }, (_, c) => c)
  const names = hasNames ? all[0]! : []
  return {
    kind: 'blank',
    cols: uniqueColumnNames(columns.map(c => names[c] ?? null)),
    rows: all.slice(hasNames ? 1 : 0).map(row => columns.map(c => row[c] || null)),
  }
}

/** The text that stands for typed data; it reads back as the same. */
const textOf = ({ cols = [], rows = [] }: SourceOf<'blank'>): string =>
  // One column has no tab that would tell where its values end.
  cols.length === 1
    ? [cols, ...rows].map(([value]) => inQuotes(value ?? '')).join('\n')
    : toDelimited([cols, ...rows], '\t').replaceAll('\r\n', '\n')

/** Asks for data, beginning with what a query has; null when cancelled. */
export async function enterData(
  app: App,
  old?: Pick<Query, 'source'>,
): Promise<{ name: string; source: QuerySource } | null> {
  const name = inp(numberedName(app.wb, 'Table'))
  const box = el('textarea', { rows: 12, class: 'dataText', placeholder: HINT, 'aria-label': 'Data', autofocus: true })
  if (old?.source.kind === 'blank') box.value = textOf(old.source)
  const [hasNames, isNamed] = chk('The first row has the column names', true)
  ownKeys(box, event => {
    if (event.key !== 'Tab' || event.shiftKey || event.ctrlKey || event.altKey) return false
    box.setRangeText('\t', box.selectionStart, box.selectionEnd, 'end')
    return true
  })
  let source: QuerySource = { kind: 'blank' }
  const check = (): boolean => {
    const text = box.value.trimEnd()
    if (text === '') return complain(box, 'Type some data first.')
    source = sourceOf(text, isNamed.checked)
    return true
  }
  const body = stack(!old && fields(field('Name', name)), box, hasNames)
  if (!(await app.dialogs.form('Enter Data', body, { check, width: 600 }))) return null
  return { name: name.value.trim() || 'Table', source }
}
