// The dialogs around tracked changes: turning tracking on, listing changes, deciding on them one by one, and sharing.

import { addr } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import {
  hasProtectionPassword,
  isProtectionPassword,
  newProtectionPassword,
} from '../../../engine/encryption/protection.ts'
import {
  acceptChange,
  changesOf,
  listChanges,
  placeOf,
  rejectAlone,
  rejectChange,
  textsOf,
} from '../../../engine/review/tracked-changes.ts'
import type { TrackedChange, TrackRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, inp, labelOf, num, remark, sentence, stack } from '../../widgets/dialogs.ts'
import { el, showMenu, showMenuBelow, toast } from '../../widgets/index.ts'
import { changeFollowers, SHEETS, WORKBOOK } from '../../window/undo/index.ts'
import { mayShow } from './finding-places.ts'

const WRONG = 'The password you supplied is not correct.'
const LOSES_LIST = 'Turning this off empties the list of changes.'
/** Undo remembers this many steps. */
const MOST_STEPS = 100

const trackOf = (app: App): TrackRecord => app.wb.props.track ?? { changes: [] }

interface Sharing {
  on: boolean
  highlight?: boolean
  days?: number
  protect?: TrackRecord['protect']
}

/** Turns tracking and sharing on or off as one step; off, the list is emptied and nothing is protected any more. */
function setTracking(app: App, label: string, { on, ...more }: Sharing): boolean {
  const isDone = app.act(label, WORKBOOK, () => {
    const { props } = app.wb
    const { changes, protect: _, ...others } = trackOf(app)
    props.track = on ? { ...trackOf(app), ...more, on } : { ...others, ...more, on, changes: changes.slice(0, 0) }
    if (on) props['shared'] = true
    else delete props['shared']
  })
  app.updateTitle()
  app.grid.invalidate()
  return isDone === true
}

/** Whether a list that is about to be emptied may go. */
async function mayEmpty(app: App): Promise<boolean> {
  const { length } = changesOf(app.wb)
  if (length === 0) return true
  const question = `${LOSES_LIST} It has ${counted(length, 'entry', 'entries')}.\n\nTurn it off?`
  return app.dialogs.confirm(question, 'Track Changes', 'Turn Off')
}

/** Decides on this many changes from the one at hand on; returns how many cells had to stay as they are. */
type Decide = (count: number) => number

/** Decides on all changes. Each is a step of its own, as far as undo remembers; the first takes those before along. */
function decideAll(app: App, label: string, decide: Decide): number {
  let stayed = 0
  const decideFirst = (count: number) => (): void => {
    stayed += decide(count)
  }
  const many = Math.max(1, changesOf(app.wb).length - MOST_STEPS + 1)
  const isDone = app.act(label, WORKBOOK, decideFirst(many))
  while (isDone && changesOf(app.wb).length > 0 && app.act(label, WORKBOOK, decideFirst(1)));
  return stayed
}

const tellStayed = (count: number): void => {
  const stayed = counted(count, 'cell stays as it is', 'cells stay as they are')
  if (count > 0) toast(`${stayed}: changed since, or locked.`, 5000)
}

const shown = (text: string | null): string => text ?? '<blank>'

const isSameChange = (a: TrackedChange, b: TrackedChange): boolean =>
  a.who === b.who && a.at === b.at && a.sheet === b.sheet && a.r === b.r && a.c === b.c && a.toInput === b.toInput

/** One walk through the changes, from the first on. */
class ChangeReview {
  private readonly app: App
  private readonly text = el('div', { class: 'changeText', role: 'status' })
  private i = 0
  /** The change that the text tells of. */
  private told: TrackedChange | undefined

  constructor(app: App) {
    this.app = app
  }

  open(): void {
    const accept: Decide = count => {
      acceptChange(this.app.wb, this.i, count)
      return 0
    }
    const reject: Decide = count => rejectChange(this.app.wb, this.i, count)
    const buttons = [
      { label: 'Accept', run: () => this.decide('Accept Change', accept) },
      { label: 'Reject', run: () => this.decide('Reject Change', () => rejectAlone(this.app.wb, this.i)) },
      { label: 'Accept All', run: () => this.decideAll('Accept Change', accept) },
      { label: 'Reject All', run: () => this.decideAll('Reject Change', reject) },
      { label: 'Close', primary: true },
    ]
    const { promise } = this.app.dialogs.modal('Accept or Reject Changes', this.text, buttons, {
      width: 480,
      beside: true,
    })
    reviews.add(this)
    void promise.finally(() => reviews.delete(this))
    this.show()
  }

  /** Has the text tell of the change that the buttons decide on after people undid something or typed meanwhile. */
  follow(): void {
    const { told } = this
    const i = told ? changesOf(this.app.wb).findIndex(change => isSameChange(change, told)) : -1
    if (i >= 0) this.i = i
    this.tell()
  }

  /** Goes to the cell of the change at hand and says what became of it. */
  private show(): void {
    const { app } = this
    this.tell()
    const cell = this.told && placeOf(this.told)
    const sheet = cell && app.wb.getSheet(this.told!.sheet)
    if (sheet && mayShow(sheet)) app.goToCell(sheet, cell.r, cell.c)
  }
  private tell(): void {
    const { app, text } = this
    const changes = changesOf(app.wb)
    this.i = Math.max(0, Math.min(this.i, changes.length - 1))
    const change = changes[this.i]
    this.told = change
    if (!change) {
      text.textContent = "You've reviewed every change."
      return
    }
    const { sheet: name, who, at } = change
    const cell = placeOf(change)
    const [from, to] = textsOf(app.wb, change)
    const place = cell ? `cell ${name}!${addr(cell.r, cell.c)}` : `a deleted cell of ${name}`
    text.textContent = `Change ${this.i + 1} of ${changes.length} made by ${who || 'someone'}, ${new Date(at).toLocaleString()}:\nChanged ${place} from '${shown(from)}' to '${shown(to)}'.`
  }

  /** Decides on the change at hand; the dialog stays open. */
  private decide(label: string, decide: Decide): false {
    let stayed = 0
    if (changesOf(this.app.wb).length > 0) {
      this.app.act(label, WORKBOOK, () => {
        stayed = decide(1)
      })
    }
    tellStayed(stayed)
    this.show()
    return false
  }
  private decideAll(label: string, decide: Decide): false {
    this.i = 0
    if (changesOf(this.app.wb).length > 0) tellStayed(decideAll(this.app, label, decide))
    this.show()
    return false
  }
}

/** The reviews that are open. */
const reviews = new Set<ChangeReview>()

const operations = {
  trackChangesMenu(this: App, anchor: HTMLElement | null): void {
    const items = [
      { label: 'Highlight Changes...', run: () => void this.highlightChangesDialog() },
      {
        label: 'Accept or Reject Changes...',
        disabled: changesOf(this.wb).length === 0,
        run: () => this.acceptRejectDialog(),
      },
    ]
    if (anchor) showMenuBelow(items, anchor)
    else showMenu(items, 300, 200, { label: 'Track Changes' })
  },

  async highlightChangesDialog(this: App): Promise<void> {
    const { dialogs } = this
    const track = trackOf(this)
    const [onLabel, on] = chk('Track changes while editing. This also shares your workbook.', this.tracking())
    const [highlightLabel, highlight] = chk('Highlight changes on screen', track.highlight !== false)
    const [listLabel, list] = chk('List changes on a new sheet')
    const note =
      'Quintabel keeps who changed which cell, when, and what it was before. Changes are kept in .quinta files.'
    const check = async (): Promise<boolean> => {
      if (on.checked || !this.tracking()) return true
      if (!trackOf(this).protect) return mayEmpty(this)
      await dialogs.alert('Sharing and Track Changes are protected. Click Review > Unprotect Shared Workbook first.')
      return false
    }
    const body = stack(onLabel, highlightLabel, listLabel, remark(note))
    if (!(await dialogs.form('Highlight Changes', body, { width: 460, check }))) return
    // What is listed must be there still.
    if (list.checked) this.listChangesSheet()
    setTracking(this, 'Track Changes', { on: on.checked, highlight: highlight.checked })
  },
  /** Writes the changes on a sheet named History. */
  listChangesSheet(this: App): void {
    if (changesOf(this.wb).length === 0) {
      toast('There are no changes to list yet.')
      return
    }
    const name = this.act('List Changes', SHEETS, () => listChanges(this.wb).name)
    if (name) toast(`The ${name} sheet lists the changes.`)
  },

  /** Goes through the changes one by one, beside the sheet that has them. */
  acceptRejectDialog(this: App): void {
    if (changesOf(this.wb).length === 0) void this.dialogs.alert('There are no changes to review.')
    else new ChangeReview(this).open()
  },

  async shareWorkbookDialog(this: App): Promise<void> {
    const { dialogs, options, wb } = this
    const isShared = wb.props['shared'] === true
    const [label, on] = chk('Use the old shared workbooks feature (it keeps a history of changes)', isShared)
    const { days } = trackOf(this)
    const box = num(days ?? 30, { min: 1, max: 32_767, step: 1, class: 'short' })
    const check = async (): Promise<boolean> => {
      if (on.checked || !isShared) return true
      if (!trackOf(this).protect) return mayEmpty(this)
      await dialogs.alert('Sharing is protected with a password. Use Unprotect Shared Workbook first.')
      return false
    }
    const note =
      'Quintabel workbooks stay on your PC, so only one person edits at a time. Sharing here keeps the change history, like Track Changes.'
    const body = stack(
      label,
      el('b', null, 'Who has this workbook open now:'),
      el('div', null, `${options.userName || 'You'} (Exclusive) - ${new Date().toLocaleString()}`),
      sentence(labelOf(box, 'Keep change history for:'), box, 'days'),
      remark(note),
    )
    if (!(await dialogs.form('Share Workbook (Legacy)', body, { width: 480, check }))) return
    const chosen = Math.min(32_767, Math.max(1, Math.trunc(Number(box.value)) || 30))
    // Changes are dropped after some days only when the user has chosen that.
    const isSet = days !== undefined || chosen !== 30
    setTracking(this, 'Share Workbook', { on: on.checked, ...(isSet && { days: chosen }) })
  },

  /** Keeps sharing and tracking from being turned off, or lets it again. */
  async protectShareDialog(this: App): Promise<void> {
    const { dialogs } = this
    const { protect } = trackOf(this)
    if (protect) {
      const check = async (password: string): Promise<string | null> =>
        (await isProtectionPassword(protect, password)) ? null : WRONG
      const isOpen =
        !hasProtectionPassword(protect) ||
        (await dialogs.password('Unprotect Sharing', 'Password:', { check })) !== null
      const isDone =
        isOpen &&
        this.act('Unprotect Shared Workbook', WORKBOOK, () => {
          const { protect: _, ...others } = trackOf(this)
          this.wb.props.track = others
        })
      if (isDone) toast('Sharing is no longer protected.')
      return
    }
    const [label, on] = chk('Sharing with track changes', true)
    const box = inp('', { type: 'password', autocomplete: 'off' })
    const note =
      'This turns on sharing and change tracking, and stops anyone from turning them off without the password.'
    const body = stack(label, remark(note), labelOf(box, 'Password (optional):'), box)
    if (!(await dialogs.form('Protect Shared Workbook', body, { width: 400 })) || !on.checked) return
    const record = box.value === '' ? { none: true } : { ...newProtectionPassword(box.value) }
    if (setTracking(this, 'Protect Shared Workbook', { on: true, protect: record })) {
      toast('Sharing and Track Changes are on and protected.')
    }
  },
}
type TrackingDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends TrackingDialogs {}
}

export function installTrackingDialogs(app: typeof App): void {
  extend(app, operations)
  const follow = (): void => {
    for (const review of reviews) review.follow()
  }
  changeFollowers.push({ end: follow })
}
