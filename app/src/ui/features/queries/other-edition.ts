// Queries keep the whole paths of their files. Who copies a folder with a workbook and its data, for next
// year, would go on reading the data of the first folder without a word. Only the user knows which ones are
// meant, so a notice names both.
import { type Query, type QuerySource, queryUses } from '../../../engine/data/query/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { keepTrue, notices } from '../../widgets/index.ts'
import { fileNameOf, folderOf, placeFrom } from '../files/paths.ts'

/** The queries of a list and all those that they use. */
function withUsed(wb: Workbook, list: readonly Query[]): Set<Query> {
  const met = new Set(list)
  for (const query of met) {
    for (const name of queryUses(query)) {
      const used = wb.queries.find(other => other.name === name)
      if (used) met.add(used)
    }
  }
  return met
}

const pathOf = (source: QuerySource): string => ('path' in source ? source.path : '')

/** The last two names of a path: data may lie in a folder beside their workbook. */
const FOLDER_AND_NAME = /[^\\/]+[\\/][^\\/]+$/

/**
 * Where another file of the same name lies in the workbook's folder, or in a folder there; null for data from that
 * folder, or for the same data. One folder may have several paths.
 */
async function fileBeside({ api, filePath }: App, path: string): Promise<string | null> {
  if (!filePath || path === '') return null
  const folder = folderOf(filePath)
  if (path.toLowerCase().startsWith(folder.toLowerCase())) return null
  const read = await api.stat(path)
  for (const name of [FOLDER_AND_NAME.exec(path)?.[0], fileNameOf(path)]) {
    const other = name ? await api.stat(folder + name) : null
    if (name && other) return other.size === read?.size && other.mtime === read.mtime ? null : name
  }
  return null
}

/** Paths on other computers: merely looking there tells these who is here. */
const ELSEWHERE = /^[\\/]{2}/

/**
 * Has queries whose files are gone from their whole paths read those that lie where these lay, seen from the workbook:
 * its folder was copied to another computer, or renamed. Returns a sentence for each file.
 */
export async function readBeside({ api, wb, filePath }: App, queries: readonly Query[]): Promise<string[]> {
  const notes: string[] = []
  for (const { id, name, source } of filePath ? withUsed(wb, queries) : []) {
    if (!('path' in source) || !source.beside || !source.path.endsWith(source.beside)) continue
    const path = placeFrom(filePath, source.beside)
    if (path === source.path || ELSEWHERE.test(source.path) || ELSEWHERE.test(source.beside)) continue
    if (!(await api.stat(path)) || (await api.stat(source.path))) continue
    const query = wb.queries.find(other => other.id === id)
    if (query) query.source = { ...source, path }
    notes.push(`"${name}" reads ${path} now: ${source.path} is not there.`)
  }
  return notes
}

/** Files that a workbook's user has been told of. */
const told = new WeakMap<Workbook, Set<string>>()

/**
 * Says, once for each file, when refreshed queries read one from elsewhere while its namesake lies beside the workbook.
 */
export async function tellOtherEditions(app: App, refreshed: readonly Query[]): Promise<void> {
  const { wb } = app
  const known = told.get(wb) ?? new Set()
  told.set(wb, known)
  for (const { id, name, source } of withUsed(wb, refreshed)) {
    const path = pathOf(source)
    if (known.has(path)) continue
    const other = await fileBeside(app, path)
    if (other === null) continue
    known.add(path)
    const change = async (): Promise<void> => {
      const query = app.findQuery(id)
      await (query && (await app.openQueryEditor(query)))?.editSource()
    }
    const text = `"${name}" has read ${path}. The folder of this workbook has ${other}, too. To read that one, change the source of the query.`
    const notice = notices.show(text, 30_000, { label: 'Change source', run: () => void change() })
    const isRead = (): boolean => wb.queries.some(query => query.id === id && pathOf(query.source) === path)
    keepTrue(notice, () => (isRead() ? text : null))
  }
}
