// The XML Source pane: the elements of a map as a tree, with the cells that show them. A double-click or Enter maps an
// element at the active cell.
import { addr } from '../../../engine/core/index.ts'
import {
  coversTexts,
  exportProblem,
  hasValue,
  mapElement,
  mappedPaths,
  plainName,
  planMapping,
  schemaNodes,
  unmapElement,
  type XmlMap,
  type XmlMapping,
  type XmlPlace,
  type XmlSchemaNode,
} from '../../../engine/data/xml-map/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, type RowList, remark, rowList, sel } from '../../widgets/dialogs.ts'
import { $, el, toast } from '../../widgets/index.ts'
import { leaveWithEscape, paneHeader } from '../../widgets/panes.ts'
import { OCCUPIED } from '../../window/messages.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { sentenceOf } from './files.ts'
import { PANE } from './index.ts'

const TITLE = 'XML Source'
const WIDTH = 300
const HOW_TO =
  'To map elements, select a cell on the sheet, then double-click an element. Repeating elements (⋮) map as a list with a column for each item.'
const PICK_FIRST = 'Pick an element in the list first.'

function markOf(node: XmlSchemaNode): string {
  if (node.attr) return '@'
  if (node.repeats) return '⋮'
  return hasValue(node) ? '▪' : '▸'
}

export class XmlSourcePane {
  readonly element = el('section', { class: 'xmlPane', 'aria-label': TITLE })
  private readonly app: App
  private list: RowList<string> | null = null
  /** What was drawn. */
  private drawn = ''

  constructor(app: App) {
    this.app = app
    leaveWithEscape(app, this.element)
  }

  private get state(): string {
    const maps = this.app.xmlMaps().map(({ name, schema, cells, lists }) => [name, schema.name, cells, lists])
    return JSON.stringify([maps, this.app.shownXmlMap, this.app.wb.sheets.map(({ name }) => name)])
  }
  /** Shows the maps as they are now. */
  follow(): void {
    if (this.drawn !== this.state) this.render()
  }

  render(): void {
    const { app, element } = this
    const map = app.xmlMapToShow()
    const hadFocus = element.contains(document.activeElement)
    const scrolled = this.list?.element.scrollTop ?? 0
    const selected = this.list?.value
    app.shownXmlMap = map?.name ?? null
    this.drawn = this.state
    this.list = map && this.tree(map, selected)
    element.replaceChildren(
      paneHeader(TITLE, () => app.closeXmlSource()),
      el('div', null, 'XML maps in this workbook:'),
      map ? this.chooser(map) : el('div', { class: 'muted' }, 'None yet.'),
      this.list?.element ?? el('div', { class: 'xmlTree' }),
      this.buttons(map),
      remark(HOW_TO),
    )
    if (!this.list) return
    this.list.element.scrollTop = scrolled
    if (hadFocus) ($<HTMLElement>(':checked', this.list.element) ?? $<HTMLElement>('select', element))?.focus()
  }

  private chooser(map: XmlMap): HTMLElement {
    const { app } = this
    const names = app.xmlMaps().map(({ name }) => name)
    return sel(names, map.name, {
      'aria-label': 'XML map',
      onChange: ({ currentTarget }: Event) => {
        if (currentTarget instanceof HTMLSelectElement) void app.xmlSourcePane(currentTarget.value)
      },
    })
  }

  private placeText({ sheet, r, c }: XmlPlace): string {
    const name = this.app.wb.sheetByUid(sheet)?.name
    return name === undefined ? addr(r, c) : `${name}!${addr(r, c)}`
  }

  private tree(map: XmlMap, selected: string | undefined): RowList<string> {
    const { app } = this
    const places = mappedPaths(map)
    const rows = schemaNodes(map.schema).map(({ node, depth }): [string, HTMLElement] => {
      const place = places.get(node.path)
      const text = place ? this.placeText(place) : ''
      const line = el(
        'div',
        {
          class: places.has(node.path) ? 'xmlNode mapped' : 'xmlNode',
          title: text ? `${node.path} → ${text}` : node.path,
          style: { paddingLeft: `${6 + 14 * depth}px` },
          onDblclick: () => void app.xmlMapElement(map, node.path),
        },
        el('span', { class: 'xmlMark', 'aria-hidden': 'true' }, markOf(node)),
        el('span', { class: 'xmlName' }, plainName(node)),
        text && el('span', { class: 'xmlPlace' }, text),
      )
      return [node.path, line]
    })
    const list = rowList(rows, selected, () => {}, { class: 'xmlTree', 'aria-label': 'Elements' })
    list.element.addEventListener('keydown', event => {
      if (event.key !== 'Enter' || list.value === undefined) return
      event.preventDefault()
      void app.xmlMapElement(map, list.value)
    })
    return list
  }

  private buttons(map: XmlMap | null): HTMLElement {
    const { app } = this
    /** Does something with the selected element. */
    const withSelected = (run: (map: XmlMap, path: string) => unknown, otherwise?: string) => (): void => {
      const path = this.list?.value
      if (map && path !== undefined) void run(map, path)
      else if (otherwise) toast(otherwise)
    }
    const verify = (): void => {
      if (map) void app.dialogs.alert(exportProblem(map) ?? `${map.name} is exportable.`, 'Verify Map for Export')
    }
    return el(
      'div',
      { class: 'xmlButtons' },
      button(
        'Map to Active Cell',
        withSelected((own, path) => app.xmlMapElement(own, path), PICK_FIRST),
        { title: 'Double-clicking an element does this too' },
      ),
      button(
        'Remove Mapping',
        withSelected((own, path) => app.xmlUnmap(own, path)),
      ),
      button('XML Maps...', () => void app.xmlMapsDialog()),
      button('Map Properties...', () => void app.xmlMapPropsDialog(map?.name)),
      button('Verify Map for Export', verify),
    )
  }
}

const operations = {
  /** Opens the XML Source pane, or draws it again, for a map: the named one, else the one looked at last. */
  xmlSourcePane(this: App, name?: string): void {
    if (this.editor.active && !this.editor.commit()) return
    this.xmlPane ??= new XmlSourcePane(this)
    const pane = this.xmlPane
    if (!this.isPaneOpen(PANE)) {
      const follow = (): void => pane.follow()
      const onClose = (): void => this.grid.invalidate()
      this.openPane({ id: PANE, element: pane.element, width: WIDTH, group: 'data', follow, onClose })
      this.grid.invalidate()
    }
    if (name !== undefined) this.shownXmlMap = name
    pane.render()
    this.refreshUI()
  },

  /** Maps an element at the active cell. */
  async xmlMapElement(this: App, map: XmlMap, path: string): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    let mapping: XmlMapping | null
    try {
      mapping = planMapping(this.wb, map, path, this.sheet, this.sel.active)
    } catch (failure) {
      void this.dialogs.alert(sentenceOf(failure), TITLE)
      return
    }
    if (!mapping || (coversTexts(mapping) && !(await this.dialogs.confirm(OCCUPIED, TITLE)))) return
    this.act('Map XML Element', WORKBOOK, () => mapElement(mapping))
    this.grid.invalidate()
    await this.xmlSourcePane(map.name)
  },

  /** Takes an element out of a map; its cells keep what they show. */
  async xmlUnmap(this: App, map: XmlMap, path: string): Promise<void> {
    if (!mappedPaths(map).has(path)) return
    this.act('Remove XML Mapping', WORKBOOK, () => unmapElement(map, path))
    await this.xmlSourcePane(map.name)
  },
}
type Pane = typeof operations
declare module '../../app.ts' {
  interface App extends Pane {}
}

export function installXmlPane(app: typeof App): void {
  extend(app, operations)
}
