// The lists of a workbook's XML maps, and how one of them imports.
import type { XmlMap } from '../../../engine/data/xml-map/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import {
  button,
  chk,
  complain,
  field,
  fields,
  group,
  inp,
  radios,
  remark,
  rowList,
  stack,
  withButtons,
} from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { PANE } from './index.ts'

const NO_MAPS = 'This workbook has no XML maps yet. Import an XML file, or add a map in the XML Source pane.'
const ABOUT_ADDING =
  'Add reads the shape of a sample XML file. Quintabel works out the elements from the file itself, as Excel does for files without a schema.'

const line = ({ name, schema, source }: XmlMap): HTMLElement =>
  el(
    'div',
    { class: 'xmlMapLine' },
    el('b', null, name),
    el('span', null, schema.name),
    el('span', { class: 'muted' }, source),
  )

const operations = {
  /** The map of that name, else the one that was looked at last, else the first one. */
  xmlMapToShow(this: App, name?: string | null): XmlMap | null {
    return this.xmlMapNamed(name) ?? this.xmlMapNamed(this.shownXmlMap) ?? this.xmlMaps()[0] ?? null
  },

  async xmlMapsDialog(this: App): Promise<void> {
    const rows = (): [string, HTMLElement][] => this.xmlMaps().map(map => [map.name, line(map)])
    const list = rowList(rows(), this.xmlMapToShow()?.name, () => {}, { class: 'xmlMapList', 'aria-label': 'XML maps' })
    const none = el('p', { class: 'muted' }, 'No XML maps yet.')
    const remove = button('Delete', () => {
      if (list.value === undefined || this.refusesChange(WORKBOOK)) return
      this.wb.props.xmlMaps = this.xmlMaps().filter(({ name }) => name !== list.value)
      this.markDirty()
      show(this.xmlMaps()[0]?.name)
    })
    const show = (selected: string | undefined): void => {
      list.value = selected
      list.show(rows())
      remove.disabled = selected === undefined
      if (selected === undefined) list.element.append(none)
    }
    const add = button('Add...', async () => {
      if (this.refusesChange(WORKBOOK)) return
      const file = await this.xmlReadPick('Select XML Source')
      const map = file && this.xmlAddMap(file.text, file.path)
      if (map) show(map.name)
    })
    show(list.value)
    const body = stack('XML maps in this workbook:', withButtons(list.element, add, remove), remark(ABOUT_ADDING))
    const ok = { label: 'OK', primary: true, value: true }
    if ((await this.dialogs.modal('XML Maps', body, [ok], { width: 480 }).promise) !== true) return
    this.shownXmlMap = list.value ?? null
    await this.xmlSourcePane()
  },

  async xmlMapPropsDialog(this: App, name?: string): Promise<void> {
    const map = this.xmlMapToShow(name)
    if (!map) {
      await this.dialogs.alert(NO_MAPS, 'XML Map Properties')
      return
    }
    const { props } = map
    const box = inp(map.name)
    const [validateLine, validate] = chk(
      "Validate data against schema for import and export (Quintabel checks the element names; it doesn't read .xsd files)",
      props.validate,
    )
    const [widthLine, width] = chk('Adjust column width', props.adjustWidth)
    const [formatLine, format] = chk('Preserve number formatting', props.keepFormat)
    const how = radios(
      [
        ['replace', 'Overwrite existing data with new data'],
        ['append', 'Append new data to existing XML tables'],
      ],
      props.append ? 'append' : 'replace',
    )
    const body = stack(
      fields(field('Name:', box)),
      group('XML schema validation', validateLine),
      group('Data formatting and layout', widthLine, formatLine),
      group('When refreshing or importing data:', how.element),
    )
    const check = (): boolean => {
      const typed = box.value.trim()
      const isTaken = typed !== '' && typed !== map.name && this.xmlMapNamed(typed) !== null
      return isTaken ? complain(box, 'There is already a map with that name.') : true
    }
    if (!(await this.dialogs.form('XML Map Properties', body, { check, width: 440 }))) return
    if (this.refusesChange(WORKBOOK)) return
    map.name = box.value.trim() || map.name
    Object.assign(props, {
      adjustWidth: width.checked,
      keepFormat: format.checked,
      validate: validate.checked,
      append: how.value === 'append',
    })
    this.markDirty()
    if (this.isPaneOpen(PANE)) await this.xmlSourcePane(map.name)
  },
}
type XmlDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends XmlDialogs {}
}

export function installXmlDialogs(app: typeof App): void {
  extend(app, operations)
}
