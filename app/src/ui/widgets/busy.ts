// The cover over a window that is busy with one long thing: it shows what, holds keyboard and mouse back,
// and lets dialogs through, which may ask something in between.
import type { CellPos } from '../../engine/workbook/selection.ts'
import type { Sheet } from '../../engine/workbook/sheet.ts'
import type { App } from '../app.ts'
import { doAgain } from './again.ts'
import { areKeysKept, doAfterKeptKeys, keepEntryKey, pressKeptKeys } from './early-keys.ts'
import { byId, el } from './index.ts'
import { followPress } from './press.ts'

export interface Cover {
  say(text: string): void
  /** Fills the bar, from 0 to 1. */
  fill(share: number): void
  /** Resolves once what was said last can be seen. */
  painted(): Promise<void>
  close(): void
}

/** How a cover differs from the usual one. */
export interface CoverLook {
  /** Label of the button with which the person gives up. */
  button?: string
  /** What Escape does where the button is for something else than giving up. */
  onEscape?: () => void
  /** It is unknown how far the work is: there is no bar to fill. */
  isEndless?: boolean
  /** Dialogs that are open already belong to the work, and stay usable. */
  isBelow?: boolean
  /** Says what the window waits for only when it is pressed. */
  isQuiet?: boolean
  /** What is typed or clicked for the cells comes once the cover is gone. */
  keepsEntries?: boolean
  /** Takes the keys that are held back in another way, except for those that give up. */
  keep?: ((event: KeyboardEvent) => void) | undefined
}

const GIVE_UP: ReadonlySet<string> = new Set(['Escape', 'Pause', 'Cancel'])

/** A window in the background paints no frames; work goes on without them. */
const LONGEST_FRAME = 100

const nextFrame = (): Promise<void> =>
  new Promise(resolve => {
    const goOn = (): void => void setTimeout(resolve, 0)
    const frame = requestAnimationFrame(() => {
      clearTimeout(late)
      goOn()
    })
    const late = setTimeout(() => {
      cancelAnimationFrame(frame)
      goOn()
    }, LONGEST_FRAME)
  })

let covers = 0
/** Covers that hold back dialogs as well, because these asked for what lasts. */
let coversOfDialogs = 0

/** What lies above the covers and wants them away or back; the last one has its way. */
const wishes: { rest: boolean }[] = []
const areResting = (): boolean => wishes.at(-1)?.rest === true

/**
 * Takes the covers away, so that what a macro shows can be used, or brings them back while it works again. What is
 * returned takes the wish back.
 */
export function restCovers(rest = true): () => void {
  const wish = { rest }
  const show = (): void => void document.body.classList.toggle('coversRest', areResting())
  wishes.push(wish)
  show()
  return () => {
    const at = wishes.indexOf(wish)
    if (at >= 0) wishes.splice(at, 1)
    show()
    void pressKeptKeys()
  }
}

/** Whether the window is covered: its shortcuts rest meanwhile. */
export const isBusy = (): boolean => covers > 0

/** Whether dialogs rest, too. */
export const areDialogsBusy = (): boolean => coversOfDialogs > 0

/** Seeing that the window is covered takes longer than this many milliseconds. */
const UNSEEN = 500

/** The tabs of the sheets. */
const TABS = '#sheetTabs'

/** The sheet whose tab was pressed last under a cover: another record with each press, once its sheet shows. */
let chosen: { sheet: Sheet } | null = null

/** Has a tab, a button or a field that is pressed under a cover pressed afterwards. */
function keepClick(app: App, event: MouseEvent, below: Element): void {
  for (const type of ['mousedown', 'mouseup', 'click']) doAfterKeptKeys(() => doAgain(event, below, type))
  if (!below.closest(TABS)) return
  doAfterKeptKeys(() => {
    chosen = { sheet: app.sheet }
  })
}

/** Has the cells that are pressed and dragged over under a cover selected afterwards. */
function keepCells(app: App, event: MouseEvent, start: CellPos): void {
  const { grid, sheet } = app
  const before = chosen
  /** The cell that the mouse meant; null on a sheet that the work shows by itself. */
  const meant = (mouse: MouseEvent, cell: CellPos): CellPos | null => {
    if (app.sheet === sheet) return cell
    return chosen !== before && chosen?.sheet === app.sheet ? grid.cellUnder(mouse) : null
  }
  const select = (mouse: MouseEvent, cell: CellPos, extending: boolean): void =>
    doAfterKeptKeys(() => {
      const at = meant(mouse, cell)
      if (!at) return
      // A formula that was begun meanwhile takes the cell as its next reference.
      if (app.editor.canPoint()) {
        app.editor.pointTo(at, extending)
        return
      }
      if (!app.editor.commit()) return
      grid.canvas.focus()
      app.selectCell(at.r, at.c, extending)
    })
  select(event, start, event.shiftKey)
  followPress({
    end(release) {
      const last = release && grid.cellUnder(release)
      if (!last || (last.r === start.r && last.c === start.c)) return
      select(release, last, true)
      // The cover may be gone by then.
      void pressKeptKeys()
    },
  })
}

/**
 * Has the cell or sheet that is pressed under a cover selected afterwards, so that what is typed next goes there. A
 * user who goes on working, or can't have seen the cover yet, means all else, too.
 */
function keepPress(app: App, event: MouseEvent, goesOn: boolean): void {
  const cell = app.grid.cellUnder(event)
  if (cell) {
    keepCells(app, event, cell)
    return
  }
  const below = document.elementsFromPoint(event.clientX, event.clientY).find(element => !element.closest('.cover'))
  // The right button presses nothing.
  if (below && event.button === 0 && (goesOn || below.closest(TABS))) keepClick(app, event, below)
}

function showCover(app: App, text: string, cancel?: () => void, after = 0, look: CoverLook = {}): Cover {
  const { button = 'Cancel', isEndless = false, isBelow = false, isQuiet = false, keepsEntries = false } = look
  const keep = keepsEntries ? keepEntryKey : look.keep
  const message = el('div', { role: 'status' }, text)
  const bar = el('progress', { max: 1, value: 0 })
  const late = after > 0 && { animation: `appear 1ms ${after}ms both` }
  const box = el('div', { class: 'coverBox', style: late }, el('div', { class: 'spinner' }), message, !isEndless && bar)
  if (cancel)
    box.append(el('div', { class: 'dialogFooter' }, el('button', { type: 'button', onClick: cancel }, button)))
  const isOnTop = !isBelow && app.dialogs.anyOpen
  const cover = el('div', { class: ['cover', isOnTop && 'onTop', isEndless && 'low'].filter(Boolean).join(' ') }, box)
  box.hidden = isQuiet
  const since = performance.now()
  cover.addEventListener('pointerdown', event => {
    box.hidden = false
    const goesOn = areKeysKept() || event.timeStamp - since < UNSEEN
    if (keepsEntries && event.target === cover) keepPress(app, event, goesOn)
  })
  const hold = (event: KeyboardEvent): void => {
    if (areResting() || (!isOnTop && app.dialogs.anyOpen)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (cancel && GIVE_UP.has(event.key)) (look.onEscape ?? cancel)()
    else keep?.(event)
  }
  covers++
  if (isOnTop) coversOfDialogs++
  addEventListener('keydown', hold, true)
  byId('dialogs').before(cover)
  return {
    say(now) {
      message.textContent = now
    },
    fill(share) {
      bar.value = share
    },
    painted: nextFrame,
    close() {
      if (!cover.isConnected) return
      cover.remove()
      removeEventListener('keydown', hold, true)
      covers--
      if (isOnTop) coversOfDialogs--
      void pressKeptKeys()
    },
  }
}

/** How a window is covered. Tests without a page have it show nothing. */
export const covering: { show: typeof showCover } = { show: showCover }

/**
 * Covers the window until the cover is closed; dialogs that are open then are covered, later ones are not. With
 * `cancel` the person may give up, by button or Escape. The box with the text shows `after` some milliseconds.
 */
export const coverWindow: typeof showCover = (...asked) => covering.show(...asked)
