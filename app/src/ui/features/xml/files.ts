// XML files: read through the host, imported into mapped cells and lists as one step, and written from them.
import { counted } from '../../../engine/core/texts.ts'
import {
  exportFrom,
  exportProblem,
  isMapped,
  layOut,
  listsOf,
  newMap,
  planImport,
  readDocument,
  schemaOf,
  unknownLeaves,
  unmappedLeaves,
  valueText,
  writeImport,
  type XmlDocument,
  type XmlImported,
  type XmlMap,
  XmlMapError,
  type XmlSchemaNode,
  xmlFileText,
  xmlMapsOf,
} from '../../../engine/data/xml-map/index.ts'
import { writeHeader } from '../../../engine/workbook/table-operations.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { coverWindow } from '../../widgets/busy.ts'
import { listBox, stack } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { fileNameOf } from '../files/paths.ts'
import { noteOlderRows } from '../notices/index.ts'

const IMPORT = 'Import XML'
const EXPORT = 'Export XML'
const NOTHING_MAPPED =
  'Nothing in this workbook is mapped to XML. Import an XML file, or map elements in the XML Source pane, first.'
const XML_FILES = { name: 'XML Files', extensions: ['xml'] }
const ALL_FILES = { name: 'All Files', extensions: ['*'] }
/** Longer texts and lists take a moment: the window says so. */
const LONG = 2_000_000
const MANY_ROWS = 20_000

interface XmlFile {
  path: string
  text: string
}

/** The sentence of what went wrong with an XML file or map. Anything else is a mistake of the program. */
export function sentenceOf(failure: unknown): string {
  if (failure instanceof XmlMapError) return failure.message
  throw failure
}

// ---- column widths ----

const MEASURED_ROWS = 300
const LETTER = 7.2
/** Pixels beside a text, and beside a header with its filter button. */
const [ROOM, HEADER_ROOM] = [14, 30]
const WIDEST = 400

/** Makes the columns of a map's lists as wide as their headers and first rows need. */
function fitColumns({ wb }: App, map: XmlMap): void {
  for (const { sheet, list, columns, first, rows } of listsOf(wb, map)) {
    for (const c of columns) {
      const width = (r: number): number => valueText(sheet.getValue(r, c)).length * LETTER
      let widest = Math.max(width(list.r) + HEADER_ROOM, sheet.defaultColW)
      for (let row = 0; row < Math.min(rows, MEASURED_ROWS); row++) {
        widest = Math.max(widest, width(first + row) + ROOM)
      }
      sheet.colWidths.set(c, Math.round(Math.min(widest, WIDEST)))
    }
  }
}

/** A file as it is imported: with the map of its kind, if there is one, and the values that this map doesn't know. */
interface Incoming {
  path: string
  document: XmlDocument
  schema: XmlSchemaNode
  known: XmlMap | undefined
  unknown: readonly string[]
}

function incoming(app: App, { path, text }: XmlFile): Incoming {
  const document = readDocument(text)
  const schema = schemaOf(document)
  const known = app.xmlMaps().find(map => map.schema.name === schema.name && isMapped(map))
  return { path, document, schema, known, unknown: known ? unknownLeaves(known.schema, schema) : [] }
}

/** Imports a document through the map of its kind, or through a new one that is laid out at the active cell. */
function importDocument(
  app: App,
  { path, document, schema, known }: Incoming,
): { map: XmlMap; result: XmlImported } | null {
  const { wb, sheet } = app
  const map = known ?? newMap(xmlMapsOf(wb), schema, path)
  const names = known ? [] : layOut(map, sheet, app.sel.active)
  const plan = planImport(wb, map, document.root, known?.props.append)
  const replaced = known && !map.props.append ? plan.lists : []
  const tellOlder = replaced.map(({ place: { sheet, list, columns, rows }, count }) => {
    const [c1, c2] = [Math.min(...columns), Math.max(...columns)]
    return noteOlderRows(sheet, { r1: list.r, c1, r2: list.r + Math.max(rows, count), c2 })
  })
  const result = app.act(IMPORT, WORKBOOK, () => {
    if (!known) xmlMapsOf(wb).push(map)
    for (const { r, c, text: name } of names) writeHeader(sheet, r, c, name)
    const written = writeImport(plan)
    if (map.props.adjustWidth) fitColumns(app, map)
    return written
  })
  if (!result) return null
  for (const tell of tellOlder) tell()
  return { map, result }
}

/** What an import did, and what of the file has no place yet. */
function noticeOf({ path, known, unknown }: Incoming, map: XmlMap, { cells, rows }: XmlImported): string {
  const what = rows > 0 ? counted(rows, 'row') : counted(cells, 'value')
  const notice = `Imported ${what} from ${fileNameOf(path)} with ${map.name}.`
  if (unknown.length > 0) return `${notice} The map doesn't know ${listed(unknown)}.`
  const left = known ? 0 : unmappedLeaves(map)
  if (left === 0) return notice
  return `${notice} ${counted(left, 'element')} of the file ${left === 1 ? 'is' : 'are'} not mapped: see Developer > Source.`
}

/** The document of a map. The window says so where that takes a moment. */
async function textOf(app: App, map: XmlMap): Promise<string> {
  const rows = listsOf(app.wb, map).reduce((sum, list) => sum + list.rows, 0)
  const cover =
    rows > MANY_ROWS ? coverWindow(app, `Exporting ${map.name}...`, undefined, 0, { keepsEntries: true }) : null
  await cover?.painted()
  try {
    return exportFrom(app.wb, map)
  } finally {
    cover?.close()
  }
}

const MOST_NAMED = 3
const listed = (paths: readonly string[]): string =>
  paths.length > MOST_NAMED
    ? `${paths.slice(0, MOST_NAMED).join(', ')} and ${paths.length - MOST_NAMED} more`
    : paths.join(', ')

const operations = {
  /** The XML maps of the workbook. */
  xmlMaps(this: App): XmlMap[] {
    return xmlMapsOf(this.wb)
  },
  xmlMapNamed(this: App, name: string | null | undefined): XmlMap | null {
    return this.xmlMaps().find(map => map.name === name) ?? null
  },

  /** Asks for an XML file and reads it; null when cancelled, or when it can't be read, which the user is told. */
  async xmlReadPick(this: App, title: string): Promise<XmlFile | null> {
    const path = await this.api.dataPick({ title, filters: [XML_FILES, ALL_FILES] })
    if (!path) return null
    const answer = await this.api.dataRead(path)
    if (answer && !('error' in answer)) return { path, text: xmlFileText(Uint8Array.fromBase64(answer.base64)) }
    await this.dialogs.alert(answer?.error || "Quintabel couldn't read that file.", title)
    return null
  },

  /** Adds a map of documents like this one; null when the text is none, which the user is told. */
  xmlAddMap(this: App, text: string, path: string): XmlMap | null {
    const maps = this.xmlMaps()
    try {
      maps.push(newMap(maps, schemaOf(readDocument(text)), path))
    } catch (failure) {
      void this.dialogs.alert(sentenceOf(failure), 'XML Maps')
      return null
    }
    this.markDirty()
    return maps.at(-1)!
  },

  async xmlImport(this: App): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    const file = await this.xmlReadPick(IMPORT)
    if (!file) return
    const cover =
      file.text.length > LONG
        ? coverWindow(this, `Importing ${fileNameOf(file.path)}...`, undefined, 0, { keepsEntries: true })
        : null
    await cover?.painted()
    try {
      const read = incoming(this, file)
      if (read.known?.props.validate && read.unknown.length > 0) {
        const text = `The map ${read.known.name} doesn't know ${listed(read.unknown)}. These values will be left out.`
        if (!(await this.dialogs.confirm(text, IMPORT, 'Import'))) return
      }
      const done = importDocument(this, read)
      if (!done) return
      const { map, result } = done
      this.grid.invalidate()
      this.refreshUI()
      if (this.isPaneOpen('xml')) void this.xmlSourcePane(map.name)
      toast(noticeOf(read, map, result), 6000)
    } catch (failure) {
      void this.dialogs.alert(sentenceOf(failure), IMPORT)
    } finally {
      cover?.close()
    }
  },

  /** Writes a document of a map; asks which one where several show something. Gives its text. */
  async xmlExport(this: App, name?: string): Promise<string | null> {
    if (this.editor.active && !this.editor.commit()) return null
    const candidates = this.xmlMaps().filter(isMapped)
    if (candidates.length === 0) {
      await this.dialogs.alert(NOTHING_MAPPED, EXPORT)
      return null
    }
    let map = this.xmlMapNamed(name) ?? candidates[0]!
    if (!this.xmlMapNamed(name) && candidates.length > 1) {
      const list = listBox(
        candidates.map(candidate => candidate.name),
        map.name,
        Math.min(candidates.length, 6),
        { 'aria-label': 'XML maps' },
      )
      if (!(await this.dialogs.form(EXPORT, stack('Export using this XML map:', list), { width: 320 }))) return null
      map = candidates[list.selectedIndex] ?? map
    }
    const problem = exportProblem(map)
    if (problem) {
      await this.dialogs.alert(problem, EXPORT)
      return null
    }
    const text = await textOf(this, map)
    const suggested = `${(map.source || map.schema.name).replace(/\.xml$/i, '')}.xml`
    const path = await this.api.saveDialog({ title: EXPORT, defaultPath: suggested, filters: [XML_FILES] })
    if (!path) return null
    const answer = await this.api.writeFile({ path, text })
    if (answer && !('error' in answer)) toast(`Exported ${fileNameOf(path)}.`)
    else await this.dialogs.alert(answer?.error || 'The file could not be written.', EXPORT)
    return text
  },
}
type Files = typeof operations
declare module '../../app.ts' {
  interface App extends Files {}
}

export function installXmlFiles(app: typeof App): void {
  extend(app, operations)
}
