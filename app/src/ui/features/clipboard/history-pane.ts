// The Clipboard pane: everything that was copied in this window, to paste it again.

import { pasteInto } from '../../../engine/edit/blocks/index.ts'
import { copyOf } from '../../../engine/workbook/plain-data.ts'
import type { CellPos } from '../../../engine/workbook/selection.ts'
import { areaPassing, unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { widenForNumbers } from '../../sheet/fitting/columns.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el, showMenuBelow } from '../../widgets/index.ts'
import { paneHeader } from '../../widgets/panes.ts'
import { cellsOf } from '../../window/undo/index.ts'
import { type ClipItem, MAX_CLIPS } from './history.ts'
import { canPasteInto } from './paste-cells.ts'

const PANE = 'clipboard'
const NONE = 'Copy cells, pictures, shapes or charts and they collect here. Click an item to paste it.'

const ICONS: { readonly [kind in ClipItem['kind']]: string } = {
  cells: 'paste',
  objects: 'shapes',
  chart: 'chartCol',
  picture: 'picture',
}

/** Pastes copied cells with their first one at a place; gives the rows that they took, 0 when that was refused. */
function pasteCells(app: App, { snap }: Extract<ClipItem, { kind: 'cells' }>, at: CellPos | null): number {
  const { sheet } = app
  const { r1, c1, r2, c2 } = snap.rect
  const rows = r2 - r1 + 1
  const passed = unseenRows(sheet)
  const area = areaPassing(passed, at ?? app.sel.active, rows, c2 - c1 + 1)
  if (!canPasteInto(app, sheet, area)) return 0
  const isPasted = app.act('Paste', cellsOf(sheet, [area]), () => {
    pasteInto(snap.block, sheet, area, 'all', { passed })
    widenForNumbers(app, sheet, area)
  })
  if (!isPasted) return 0
  if (!at) app.setSelection(area)
  return area.r2 - area.r1 + 1
}

/** Pastes as the window does, and leaves what it would paste next as it was. */
function pasteDrawings(app: App, item: Extract<ClipItem, { kind: 'objects' | 'chart' }>): void {
  const { objClip, objClipFresh, chartClip, chartClipFresh } = app
  try {
    if (item.kind === 'objects') {
      app.objClip = copyOf([...item.objs])
      app.pasteObjs()
    } else {
      app.chartClip = copyOf(item.chart)
      app.pasteChart()
    }
  } finally {
    Object.assign(app, { objClip, objClipFresh, chartClip, chartClipFresh })
  }
}

function entry(app: App, item: ClipItem): HTMLElement {
  const paste = (): void => void app.pasteClip(item).then(() => app.grid.canvas.focus())
  const remove = (): void => {
    app.clips = app.clips.filter(other => other !== item)
    void app.renderClipPane()
  }
  const thumb = 'thumb' in item && item.thumb
  const more = el('button', {
    type: 'button',
    class: 'tool',
    title: 'Paste or delete',
    'aria-label': `Paste or delete ${item.label}`,
    html: icon('chevDown'),
    onClick: () =>
      showMenuBelow(
        [
          { label: 'Paste', run: paste },
          { label: 'Delete', run: remove },
        ],
        more,
      ),
  })
  const content = thumb ? el('img', { src: thumb, alt: item.label }) : el('span', { class: 'clipLabel' }, item.label)
  const main = el('button', { type: 'button', class: 'clipMain', title: 'Click to paste', onClick: paste }, [
    el('span', { class: 'clipIcon', html: icon(ICONS[item.kind]) }),
    content,
  ])
  return el('div', { class: 'clipEntry', role: 'listitem' }, main, more)
}

let pane: HTMLElement | null = null

const operations = {
  /** Pastes something that was copied, at the active cell or at `at`; gives the rows that copied cells took. */
  async pasteClip(this: App, item: ClipItem, at: CellPos | null = null): Promise<number> {
    if (this.editor.active && !this.editor.commit()) return 0
    if (item.kind === 'cells') return pasteCells(this, item, at)
    if (item.kind === 'picture') await this.insertPictureFromSrc(item.src, null, 'Paste Picture')
    else pasteDrawings(this, item)
    return 0
  },
  /** Pastes everything, the oldest first; blocks of cells one below the other. */
  async pasteAllClips(this: App): Promise<void> {
    const { r, c } = this.sel.active
    let row = r
    for (const item of this.clips.toReversed()) row += await this.pasteClip(item, { r: row, c })
    if (this.clips.length > 0) this.selectCell(r, c)
  },
  async toggleClipPane(this: App): Promise<void> {
    if (this.isPaneOpen(PANE)) this.closePane(PANE)
    else {
      const onKeydown = ({ key }: KeyboardEvent): void => {
        if (key === 'Escape') this.grid.canvas.focus()
      }
      pane = el('aside', { class: 'clipPane', 'aria-label': 'Clipboard', onKeydown })
      const onClose = (): void => {
        pane = null
        this.refreshUI()
        this.grid.canvas.focus()
      }
      this.openPane({ id: PANE, element: pane, width: 260, side: 'left', onClose })
      await this.renderClipPane()
    }
    this.refreshUI()
  },
  /** Shows what was copied, if the pane is open. */
  async renderClipPane(this: App): Promise<void> {
    if (!pane) return
    const { clips } = this
    const tool = (label: string, does: () => void): HTMLElement =>
      el('button', { type: 'button', class: 'tool', disabled: clips.length === 0, onClick: does }, label)
    const clear = (): void => {
      this.clips = []
      void this.renderClipPane()
    }
    pane.replaceChildren(
      paneHeader(`Clipboard (${clips.length} of ${MAX_CLIPS})`, () => this.closePane(PANE)),
      el('div', { class: 'clipTools' }, [
        tool('Paste All', () => void this.pasteAllClips().then(() => this.grid.canvas.focus())),
        tool('Clear All', clear),
      ]),
      clips.length > 0
        ? el(
            'div',
            { role: 'list' },
            clips.map(item => entry(this, item)),
          )
        : el('div', { class: 'muted clipNone' }, NONE),
    )
  },
}
type ClipPane = typeof operations
declare module '../../app.ts' {
  interface App extends ClipPane {}
}

export function installClipPane(app: typeof App): void {
  extend(app, operations)
}
