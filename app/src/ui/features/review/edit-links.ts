// Edit Links: the other workbooks that this one takes values from, to read again, to find elsewhere or to forget.
import { breakLink, linksOf, updateLinkedCells } from '../../../engine/review/book-links.ts'
import type { LinkRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { button, remark, rowList, stack, withButtons } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { WORKBOOK } from '../../window/undo/index.ts'

const TITLE = 'Edit Links'
const NOT_READ = 'Values kept from when the file was saved'
const ABOUT =
  'Quintabel keeps the values these cells had when the workbook was last saved in Excel. Update Values reads them again from the source workbook for cells that point straight at one cell.'
const NONE_UPDATED =
  'Only cells that point straight at one cell of the other workbook can be updated; the rest keep their saved values.'
const BREAKING =
  "Breaking links keeps the values the cells show now and forgets where they came from. This can't be undone with Edit Links.\n\nBreak the link?"

const nameOf = (path: string): string => path.split(/[\\/]/).at(-1) ?? path

/** Where a linked workbook is: files name it from their own folder if it is near, and with the signs of another system. */
function placeOf({ filePath }: App, target: string): string {
  const isHere = /^(?:[a-z]:|[\\/]|[a-z]+:)/i.test(target)
  const folder = isHere || !filePath ? '' : filePath.slice(0, filePath.length - nameOf(filePath).length)
  const path = folder + target
  return /^[a-z]:|^\\\\/i.test(path) ? path : path.replaceAll('\\', '/')
}

/** Whether a path from a file may be looked at: one on another computer tells that computer who asks. */
async function mayReach(app: App, path: string): Promise<boolean> {
  if (!/^(?:[\\/]{2}|(?!file:)[a-z]{2,}:)/i.test(path)) return true
  const question = `This workbook's values come from another computer:\n\n${path}\n\nOnly go there if you trust where this workbook comes from.`
  return app.dialogs.confirm(question, TITLE, 'Go There')
}

const cantFind = (target: string): string => `Quintabel can't find "${target}".`

const operations = {
  editLinks(this: App): void {
    const { api, dialogs } = this
    if (this.editor.active && !this.editor.commit()) return
    if (linksOf(this.wb).length === 0) {
      void dialogs.alert('This workbook has no links to other workbooks.', TITLE)
      return
    }
    const rows = (): [number, HTMLElement][] =>
      linksOf(this.wb).map(({ target, cells, status }, i) => [
        i,
        el(
          'span',
          { class: 'linkRow', title: target },
          el('span', null, nameOf(target)),
          el('span', null, String(cells.length)),
          el('span', null, status ?? NOT_READ),
        ),
      ])
    const list = rowList<number>(rows(), 0, () => {}, { class: 'bookLinks', 'aria-label': 'Linked workbooks' })
    const redraw = (): void => list.show(rows())
    const picked = (): LinkRecord | undefined => linksOf(this.wb)[list.value ?? 0]
    /** Says what became of a link that may have been read for a while; undo may have replaced its record. */
    const say = ({ target }: LinkRecord, status: string): void => {
      const now = linksOf(this.wb).find(link => link.target === target)
      if (now) now.status = status
      redraw()
    }

    const update = async (): Promise<void> => {
      const link = picked()
      const { wb } = this
      if (!link) return
      const path = placeOf(this, link.target)
      if (!(await mayReach(this, path))) return
      const file = await api.readFile(path).catch(() => null)
      if (!file || 'error' in file) {
        say(link, 'Source not found')
        void dialogs.alert(`${cantFind(link.target)} Use Change Source to point to where it is now.`)
        return
      }
      const source = await this.workbookFromFile(file).catch(() => null)
      if (!source || wb !== this.wb) {
        say(link, "Can't read the source")
        return
      }
      let count = 0
      const isDone = this.act('Update Values', WORKBOOK, () => {
        const now = linksOf(wb).find(({ target }) => target === link.target)
        count = now ? updateLinkedCells(wb, now, source) : 0
        return true
      })
      if (!isDone) return
      const time = new Date()
      say(link, `Updated ${time.getHours()}:${String(time.getMinutes()).padStart(2, '0')}`)
      const updated = `Updated ${count} cell${count === 1 ? '' : 's'} from ${nameOf(link.target)}.`
      toast(count > 0 ? updated : NONE_UPDATED, 5000)
    }
    const changeSource = async (): Promise<void> => {
      const link = picked()
      const file = link && (await api.openDialog({}))
      if (!link || !file || 'error' in file || !linksOf(this.wb).includes(link)) return
      if (this.refusesChange(WORKBOOK)) return
      Object.assign(link, { target: file.path, status: 'Source changed' })
      this.markDirty()
      redraw()
    }
    const openSource = async (): Promise<void> => {
      const link = picked()
      if (!link) return
      const path = placeOf(this, link.target)
      if (!(await mayReach(this, path))) return
      if (await api.exists(path)) void api.newWindow(path)
      else void dialogs.alert(cantFind(link.target))
    }
    const breakIt = async (): Promise<void> => {
      const link = picked()
      if (!link || !(await dialogs.confirm(BREAKING, TITLE, 'Break Links'))) return
      this.act('Break Link', WORKBOOK, () => breakLink(this.wb, link))
      list.value = 0
      redraw()
    }

    const buttons = [
      button('Update Values', () => void update()),
      button('Change Source...', () => void changeSource()),
      button('Open Source', () => void openSource()),
      button('Break Link', () => void breakIt()),
    ]
    const heads = el('div', { class: 'linkRow heads' }, [
      el('b', null, 'Source'),
      el('b', null, 'Cells'),
      el('b', null, 'Status'),
    ])
    const body = stack(withButtons(stack(heads, list.element), ...buttons), remark(ABOUT))
    dialogs.modal(TITLE, body, [{ label: 'Close', primary: true }], { width: 720 })
  },
}
type EditLinks = typeof operations
declare module '../../app.ts' {
  interface App extends EditLinks {}
}

export function installEditLinks(app: typeof App): void {
  extend(app, operations)
}
