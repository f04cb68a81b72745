// Edit Links: the other workbooks that this one takes values from, to read again, to find elsewhere or to forget.

import { counted } from '../../../engine/core/texts.ts'
import type { Change } from '../../../engine/edit/obstacles.ts'
import {
  breakLink,
  type LinkUpdate,
  linkedCells,
  linksOf,
  updateLinkedCells,
} from '../../../engine/review/book-links.ts'
import type { LinkRecord } from '../../../engine/workbook/records.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, type RowList, remark, rowList, stack, withButtons } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { fileNameOf, pathFrom, placeFrom } from '../files/paths.ts'
import { endWaitingNotices } from './outdated.ts'

const TITLE = 'Edit Links'
const NOT_READ = 'Values kept from when the file was saved'
const ABOUT =
  'These cells calculate with the values that the source workbook had when it was last read. Update Values reads it again.'
const BREAKING =
  "Breaking links keeps the values the cells show now and forgets where they came from. This can't be undone with Edit Links.\n\nBreak the link?"

/** What became of the cells, for the list of links and in a sentence. */
function outcomeOf({ updated, all, missing }: LinkUpdate, target: string): { status: string; notice: string } {
  const time = new Date()
  const at = `${time.getHours()}:${String(time.getMinutes()).padStart(2, '0')}`
  const file = fileNameOf(target)
  if (updated === all)
    return { status: `Updated ${at}`, notice: `Updated ${counted(all, 'cell')} from ${file} as it was last saved.` }
  const names = missing.map(name => `"${name}"`).join(', ')
  const reason = names ? `${file} has no sheet ${names}` : "their formulas can't be worked out here"
  return {
    status: names ? `No sheet ${names}` : `${updated} of ${counted(all, 'cell')} ${at}`,
    notice: `Updated ${updated} of ${counted(all, 'cell')} from ${file} as it was last saved. The others keep their saved values: ${reason}.`,
  }
}

/** Whether a path from a file may be looked at: one on another computer tells that computer who asks. */
async function mayReach(app: App, path: string): Promise<boolean> {
  if (!/^(?:[\\/]{2}|(?!file:)[a-z]{2,}:)/i.test(path)) return true
  const question = `This workbook's values come from another computer:\n\n${path}\n\nOnly go there if you trust where this workbook comes from.`
  return app.dialogs.confirm(question, TITLE, 'Go There')
}

const cantFind = (target: string): string => `Quintabel can't find "${target}".`

/** The linked workbooks as a list, with what can be done about the selected one. */
class LinkList {
  private readonly app: App
  private readonly list: RowList<number>

  constructor(app: App) {
    this.app = app
    this.list = rowList<number>(this.rows(), 0, () => {}, { class: 'bookLinks', 'aria-label': 'Linked workbooks' })
  }

  private rows(): [number, HTMLElement][] {
    const { wb } = this.app
    return linksOf(wb).map((link, i) => {
      const { target, status = NOT_READ } = link
      const texts = [fileNameOf(target), String(linkedCells(wb, link).length), status].map(text =>
        el('span', null, text),
      )
      return [i, el('span', { class: 'linkRow', title: target }, texts)]
    })
  }
  private redraw(): void {
    this.list.show(this.rows())
  }
  private get picked(): LinkRecord | undefined {
    return linksOf(this.app.wb)[this.list.value ?? 0]
  }
  /** Says what became of a link that may have been read for a while; undo may have replaced its record. */
  private say({ target }: LinkRecord, status: string): void {
    const now = linksOf(this.app.wb).find(link => link.target === target)
    if (now) now.status = status
    this.redraw()
  }

  /** The content of the dialog. */
  element(): HTMLElement {
    const heads = ['Source', 'Cells', 'Status'].map(head => el('b', null, head))
    const buttons = [
      button('Update Values', () => void this.update()),
      button('Change Source...', () => void this.changeSource()),
      button('Open Source', () => void this.openSource()),
      button('Break Link', () => void this.breakPicked()),
    ]
    const table = stack(el('div', { class: 'linkRow heads' }, heads), this.list.element)
    return stack(withButtons(table, ...buttons), remark(ABOUT))
  }

  private async update(): Promise<void> {
    const { app, picked: link } = this
    const { wb, api } = app
    const path = link && placeFrom(app.filePath, link.target)
    if (!path || !(await mayReach(app, path))) return
    const file = await api.readFile(path).catch(() => null)
    if (!file || 'error' in file) {
      this.say(link, 'Source not found')
      void app.dialogs.alert(`${cantFind(link.target)} Use Change Source to point to where it is now.`)
      return
    }
    const source = await app.workbookFromFile(file).catch(() => null)
    if (!source || wb !== app.wb) {
      this.say(link, "Can't read the source")
      return
    }
    this.take(link, source)
  }
  /** Takes the values over from the other workbook. */
  private take({ target }: LinkRecord, source: Workbook): void {
    const { app } = this
    let outcome = { status: '', notice: '' }
    const isDone = app.act('Update Values', WORKBOOK, () => {
      const now = linksOf(app.wb).find(link => link.target === target)
      if (!now) return
      outcome = outcomeOf(updateLinkedCells(app.wb, now, source), now.target)
      now.status = outcome.status
    })
    if (!isDone) return
    this.redraw()
    endWaitingNotices()
    toast(outcome.notice, 8000)
  }

  private async changeSource(): Promise<void> {
    const { app, picked: link } = this
    if (!link || app.refusesChange(WORKBOOK)) return
    const file = await app.api.openDialog({})
    if (file && 'error' in file) void app.dialogs.alert(file.error)
    if (!file || 'error' in file || !linksOf(app.wb).includes(link)) return
    Object.assign(link, { target: pathFrom(app.filePath, file.path), status: 'Source changed' })
    app.markDirty()
    this.redraw()
    // The cells would go on with the values of the earlier source.
    const { wb } = app
    const source = await app.workbookFromFile(file).catch(() => null)
    if (source && wb === app.wb) this.take(link, source)
  }

  private async openSource(): Promise<void> {
    const { app, picked: link } = this
    const path = link && placeFrom(app.filePath, link.target)
    if (!path || !(await mayReach(app, path))) return
    if (await app.api.exists(path)) void app.api.newWindow(path)
    else void app.dialogs.alert(cantFind(link.target))
  }

  private async breakPicked(): Promise<void> {
    const { app, picked: link } = this
    if (!link || !(await app.dialogs.confirm(BREAKING, TITLE, 'Break Links'))) return
    let names: readonly string[] = []
    const changes = linkedCells(app.wb, link).map(({ sheet, r, c }): Change => {
      return { type: 'contents', sheet, rects: [{ r1: r, c1: c, r2: r, c2: c }] }
    })
    app.act('Break Link', { ...WORKBOOK, changes }, () => {
      names = breakLink(app.wb, link)
    })
    if (names.length > 0) toast(`Names that read this workbook are deleted: ${names.join(', ')}.`, 5000)
    this.list.value = 0
    this.redraw()
  }
}

const operations = {
  /** Shows the other workbooks that this one takes values from. */
  editLinks(this: App): void {
    const { dialogs, editor, wb } = this
    if (editor.active && !editor.commit()) return
    if (linksOf(wb).length === 0) {
      void dialogs.alert('This workbook has no links to other workbooks.', TITLE)
      return
    }
    dialogs.modal(TITLE, new LinkList(this).element(), [{ label: 'Close', primary: true }], { width: 720 })
  },
}
type EditLinks = typeof operations
declare module '../../app.ts' {
  interface App extends EditLinks {}
}

export function installEditLinks(app: typeof App): void {
  extend(app, operations)
}
