// The dialogs that change where a query reads its data.
import { ENCODINGS, type QuerySource, type SourceOf } from '../../../../engine/data/query/index.ts'
import { button, complain, field, fields, inp, sel, stack } from '../../../widgets/dialogs.ts'
import { el } from '../../../widgets/index.ts'
import { writtenFields } from '../written-fields.ts'
import type { QueryEditor } from './window.ts'

const TITLE = 'Source'

/** A list to pick one name from; null when cancelled. */
async function pick(editor: QueryEditor, label: string, names: readonly string[], now: string): Promise<string | null> {
  const list = sel(names, now)
  return (await editor.app.dialogs.form(TITLE, fields(field(label, list)), { width: 380 })) ? list.value : null
}

/** The text box for a path, with the button that asks for a file. */
function pathField(editor: QueryEditor, path: string) {
  const box = inp(path, { autofocus: true })
  const browse = async (): Promise<void> => {
    const filters = [{ name: 'All Files', extensions: ['*'] }]
    const chosen = await editor.app.api.dataPick({ title: 'Choose the file', filters })
    if (chosen) box.value = chosen
  }
  return {
    box,
    element: field(
      'File',
      box,
      button('Browse...', () => void browse()),
    ),
  }
}

async function textSource(editor: QueryEditor, source: SourceOf<'text'>): Promise<QuerySource | null> {
  const { box, element } = pathField(editor, source.path)
  const encodings = sel(ENCODINGS, source.encoding ?? 'auto')
  const written = writtenFields(source, source.found?.[0])
  const [delimiter, ...others] = written.fields
  const body = fields(element, delimiter, field('Encoding', encodings), ...others)
  if (!(await editor.app.dialogs.form(TITLE, body, { width: 620 }))) return null
  const { found } = source
  const encoding = encodings.value !== 'auto' && { encoding: encodings.value }
  return { kind: 'text', path: box.value.trim(), ...encoding, ...written.chosen, ...(found && { found }) }
}

async function databaseSource(editor: QueryEditor, source: SourceOf<'sqlite'>): Promise<QuerySource | null> {
  const { box, element } = pathField(editor, source.path)
  const statement = el('textarea', { rows: 3, class: 'qe-formulaBox', 'aria-label': 'SQL statement' })
  statement.value = source.sql ?? ''
  const label = source.item ? `SQL statement (leave it empty to read the table ${source.item})` : 'SQL statement'
  const check = (): boolean =>
    statement.value.trim() !== '' || Boolean(source.item) || complain(statement, 'Type a SQL statement.')
  const body = stack(fields(element), el('b', null, label), el('div', null, statement))
  if (!(await editor.app.dialogs.form(TITLE, body, { check, width: 620 }))) return null
  const { sql: _, ...others } = source
  const sql = statement.value.trim()
  return { ...others, path: box.value.trim(), ...(sql && { sql }) }
}

async function webSource(editor: QueryEditor, source: SourceOf<'web'>): Promise<QuerySource | null> {
  const box = inp(source.url)
  if (!(await editor.app.dialogs.form(TITLE, fields(field('URL', box)), { width: 620 }))) return null
  const url = box.value.trim()
  return { ...source, url: /^https?:\/\//i.test(url) ? url : `https://${url}` }
}

async function fileSource(
  editor: QueryEditor,
  source: SourceOf<'workbook'> | SourceOf<'json'>,
): Promise<QuerySource | null> {
  const { box, element } = pathField(editor, source.path)
  if (!(await editor.app.dialogs.form(TITLE, fields(element), { width: 620 }))) return null
  return { ...source, path: box.value.trim() }
}

/** Asks where the query reads its data; null when it stays as it is. */
export async function askSource(editor: QueryEditor): Promise<QuerySource | null> {
  const { app, draft } = editor
  const { source } = draft
  switch (source.kind) {
    case 'blank':
      return app.enterData(draft)
    case 'table': {
      const names = app.wb.allTables().map(({ t }) => t.name)
      const now = source.item && 'table' in source.item ? source.item.table : ''
      const table = await pick(editor, 'Table in this workbook', names, now)
      return table === null ? null : { ...source, item: { table } }
    }
    case 'query': {
      const { otherQueries: names } = editor
      const query = names.length > 0 ? await pick(editor, 'Start from the query', names, source.query) : null
      return query === null ? null : { kind: 'query', query }
    }
    case 'text':
      return textSource(editor, source)
    case 'sqlite':
      return databaseSource(editor, source)
    case 'web':
      return webSource(editor, source)
    default:
      return fileSource(editor, source)
  }
}
