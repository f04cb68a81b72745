// Notices: short texts that pass by in a corner of the page, some with a button. They refuse and ask nothing.
import { byId, el } from './elements.ts'

/** What a notice offers to do about what it says. */
export interface NoticeAction {
  label: string
  run: () => void
}

/** Milliseconds for a few words that only confirm what was just done: these wait for nobody. */
const CONFIRMING = 3200

/** What tells that somebody is at the computer, and when it was last seen; null as long as nobody watches for it. */
const SIGNS = ['keydown', 'pointerdown', 'pointermove', 'wheel'] as const
let lastSign: number | null = null
/** Notices whose time passed while nobody was there, the oldest first, and how many of them stay. */
const unread = new Map<HTMLElement, () => void>()
const MOST_UNREAD = 5

function watchForPeople(): void {
  const isBack = (): void => {
    lastSign = performance.now()
    const all = [...unread.values()]
    unread.clear()
    for (const passOn of all) passOn()
  }
  lastSign = 0
  for (const type of SIGNS) addEventListener(type, isBack, { capture: true, passive: true })
}

function keepUnread(notice: HTMLElement, passOn: () => void): void {
  unread.set(notice, passOn)
  // What was said again has taken the place of the first time.
  for (const other of unread.keys()) if (!other.isConnected) unread.delete(other)
  if (unread.size <= MOST_UNREAD) return
  const [oldest] = unread.keys()
  unread.delete(oldest!)
  oldest!.remove()
}

/**
 * Takes a notice off the page after a time in milliseconds, but not from under the mouse or the keyboard. Its time
 * starts again when people come back who were away. Those who left soon after it came count as away at first.
 */
function removeAfter(notice: HTMLElement, ms: number, isNew = true): void {
  if (lastSign === null) watchForPeople()
  const since = performance.now() + (isNew ? ms / 2 : 0)
  const passOn = (): void => removeAfter(notice, ms, false)
  setTimeout(() => {
    if (!notice.isConnected) return
    if (notice.matches(':hover, :focus-within')) passOn()
    else if (ms <= CONFIRMING || (lastSign !== null && lastSign > since)) notice.remove()
    else keepUnread(notice, passOn)
  }, ms)
}

/** Where passing notices go: the lower right corner of the page. Without a page something else can take them. */
export const notices = {
  show(text: string, ms: number, action?: NoticeAction, about?: About): HTMLElement | null {
    const act = (): void => {
      notice.remove()
      if (stillSays(notice) !== null) action?.run()
    }
    const button = action && el('button', { type: 'button', onClick: act }, action.label)
    const notice = el('div', { class: 'toast', role: 'status' }, el('span', null, text), button)
    if (about && front) nameSheet(notice, about)
    const all = byId('toasts')
    if (!all.hasChildNodes()) all.classList.remove('high')
    // Said again, it takes the place of the first time.
    for (const shown of [...all.children]) if (shown.textContent === notice.textContent) shown.remove()
    all.append(notice)
    removeAfter(notice, ms)
    return notice
  },
  /** Has a notice say something else. */
  reword(notice: HTMLElement, text: string): void {
    const said = notice.querySelector('span:not(.ofSheet)')!
    if (said.textContent !== text) said.textContent = text
  },
  /** Has the notices step off a place on the page where the user works, which is only asked for when there are any. */
  uncover(placeOf: () => DOMRect): void {
    const all = byId('toasts')
    if (!all.hasChildNodes()) return
    const [place, box] = [placeOf(), all.getBoundingClientRect()]
    const isCovered =
      place.left < box.right && place.right > box.left && place.top < box.bottom && place.bottom > box.top
    if (isCovered) all.classList.toggle('high')
  },
}

/** Shows a passing notice for a time in milliseconds, with a button when it offers something. */
export const toast = (text: string, ms = CONFIRMING, action?: NoticeAction): void => void notices.show(text, ms, action)

// ---- notices that speak of the workbook ----

/** What notices say of the workbook as it is now; null once that is over. */
const standing = new Map<HTMLElement, () => string | null>()
const stillSays = (notice: HTMLElement): string | null | undefined => standing.get(notice)?.()

/**
 * Keeps a notice true that speaks of how things are. `now` says it again after each change, whatever made that: the
 * notice follows its words, and goes once they are null. Its button does nothing then, either.
 */
export function keepTrue(notice: HTMLElement | null, now: () => string | null): void {
  if (notice) standing.set(notice, now)
}
/** Whether `refreshNotices` may have anything to do. */
export const hasStandingNotices = (): boolean => standing.size > 0

/** Has these notices say what is true now; call it once a change is made and all its results are there. */
export function refreshNotices(): void {
  for (const notice of standing.keys()) {
    const text = notice.isConnected ? stillSays(notice) : null
    if (text) notices.reword(notice, text)
    else {
      notice.remove()
      standing.delete(notice)
    }
  }
}

interface SheetName {
  readonly name: string
}
/** What a notice is about that speaks of cells. */
interface About {
  readonly sheet: SheetName | null
  /** Whether it spoke of a change that is undone. */
  readonly isUndone?: () => boolean
}
/** The sheet that shows; null without a page. */
let front: SheetName | null = null
const ofCells = new Map<HTMLElement, About>()

/** Has a notice begin with the name of its sheet, as long as another one shows: that has such cells, too. */
function nameSheet(notice: HTMLElement, { sheet }: About): void {
  const named = notice.querySelector('.ofSheet')
  if (!sheet || sheet === front) named?.remove()
  else if (!named) notice.prepend(el('span', { class: 'ofSheet' }, `On "${sheet.name}": `))
}

/** Call it whenever another sheet may show, with all of its workbook: what was said of one that is gone goes, too. */
export function noteSheet(sheet: SheetName, all: readonly SheetName[]): void {
  front = sheet
  for (const [notice, about] of ofCells) {
    if (about.sheet && !all.includes(about.sheet)) notice.remove()
    if (notice.isConnected) nameSheet(notice, about)
    else ofCells.delete(notice)
  }
}

function showOfCells(text: string, ms: number, action: NoticeAction | undefined, about: About): HTMLElement | null {
  const notice = notices.show(text, ms, action, about)
  if (notice) ofCells.set(notice, about)
  return notice
}

/** Says something about cells of a sheet, such as which rows a total leaves out. */
export const toastOfCells = (sheet: SheetName, text: string, ms: number, action?: NoticeAction): HTMLElement | null =>
  showOfCells(text, ms, action, { sheet })

let changes: readonly object[] = []
/** Call it with the changes that can be undone, the latest last: what is said next is about that one. */
export function noteChanges(all: readonly object[]): void {
  changes = all
}

/**
 * Says something about the change that was just made to the sheet that shows. It goes when that is undone: it would be
 * untrue then, and who followed its advice to undo would undo more. Without a `sheet` it is about the whole workbook.
 */
export const toastOfChange = (
  text: string,
  ms: number,
  action?: NoticeAction,
  sheet: SheetName | null = front,
): HTMLElement | null => {
  const all = changes
  const change = all.at(-1)
  return showOfCells(text, ms, action, { sheet, isUndone: () => !change || !all.includes(change) })
}

/** Says what is wrong since the change that was just made, if `now` finds anything, for as long as it does. */
export function tellWrong(now: () => string | null, ms: number, action?: NoticeAction): void {
  const text = now()
  if (text !== null) keepTrue(toastOfChange(text, ms, action), now)
}

/** Takes away what was said about changes that are undone; call it when one is. */
export function endToastsOfChanges(): void {
  for (const [notice, { isUndone }] of ofCells) if (isUndone?.()) notice.remove()
}

let hint: HTMLElement | null = null
/** Says how to go on in a mode that has begun. The hint goes with the next one, or when its mode ends. */
export function showHint(text: string, ms = 6000): void {
  endHint()
  hint = notices.show(text, ms)
}
/** Takes the hint away; call it when a mode ends. */
export function endHint(): void {
  hint?.remove()
  hint = null
}
