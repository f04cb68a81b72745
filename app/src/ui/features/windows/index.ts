// Several windows of the program: one that is compared with another scrolls along with it. They scroll by the same
// number of rows and columns, each from where it is.
import type { PairState } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'

const state: {
  /** The window that this one is compared with, as the host says. */
  winPair: PairState | null
} = { winPair: null }

interface Seen {
  uid: number
  top: number
  left: number
}
/** Where each window's sheet stood after the last picture; a scroll that another window asked for is noted at once. */
const lastSeen = new WeakMap<App, Seen>()

function seenNow({ sheet, grid }: App): Seen {
  const { top, left } = grid.view
  return { uid: sheet.uid, top, left }
}

const operations = {
  ...state,
  setPair(this: App, pair: PairState | null): void {
    this.winPair = pair
    this.ribbon.update()
  },
  /** Listens to the window that this one is compared with. */
  initWindowLinks(this: App): void {
    const { api } = this
    if (!api.onWinPair) return
    api.onWinPair(pair => this.setPair(pair))
    api.onWinScroll?.(({ dTop, dLeft }) => {
      const { grid } = this
      if (dTop) grid.setTop(grid.view.top + dTop)
      if (dLeft) grid.setLeft(grid.view.left + dLeft)
      // Noted before the next picture, or it would be sent back.
      lastSeen.set(this, seenNow(this))
    })
    api.winPairState?.().then(
      pair => this.setPair(pair),
      () => {},
    )
  },
  /** Tells the other window how far this one has scrolled since its last picture. */
  afterRenderSync(this: App): void {
    if (this.capturing) return
    const before = lastSeen.get(this)
    const now = seenNow(this)
    lastSeen.set(this, now)
    if (!this.winPair?.sync || before?.uid !== now.uid) return
    const step = { dTop: now.top - before.top, dLeft: now.left - before.left }
    if (step.dTop || step.dLeft) this.api.sendScroll?.(step)
  },
}
type WindowLinks = typeof operations
declare module '../../app.ts' {
  interface App extends WindowLinks {}
}

export function installWindows(app: typeof App): void {
  extend(app, operations)
  extendLater(
    app,
    [
      'arrangeAllDialog',
      'hideWindow',
      'resetWindowPos',
      'switchWindowsMenu',
      'toggleSideBySide',
      'toggleSyncScroll',
      'unhideWindowDialog',
    ],
    async () => {
      const { installWindowDialogs } = await import('./dialogs.ts')
      installWindowDialogs(app)
    },
  )
}
