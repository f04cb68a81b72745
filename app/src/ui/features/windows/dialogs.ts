// Arranging, hiding and comparing the windows of the program. The host owns them; this asks it.
import type { ArrangeMode, Bridge, HostOnlyRequests, WindowEntry } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, group, listBox, radios, stack } from '../../widgets/dialogs.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { showMenuBelow, toast } from '../../widgets/index.ts'

const ALONE = 'Open another workbook first (File > Open or New), then click View Side by Side to compare the two.'
const LAST =
  "This is the only Quintabel window that is showing, so it can't be hidden. Open another workbook first, then hide this one."
const NO_HOST = 'This works in the Quintabel app for Windows, where each workbook has its own window.'
const UNPAIRED = 'Turn on View Side by Side first.'

const MODES: readonly (readonly [ArrangeMode, string])[] = [
  ['tiled', 'Tiled'],
  ['horizontal', 'Horizontal'],
  ['vertical', 'Vertical'],
  ['cascade', 'Cascade'],
]

const nameOf = ({ title }: WindowEntry): string => title.replace(/ - Quintabel$/, '')

type WindowRequests = Pick<
  HostOnlyRequests,
  | 'winArrange'
  | 'winFocus'
  | 'winHide'
  | 'winList'
  | 'winResetPos'
  | 'winSideBySide'
  | 'winSideBySideOff'
  | 'winSyncScroll'
>
const hasWindows = (api: Bridge): api is Bridge & WindowRequests => api.winList !== undefined

/** The host when it has windows to arrange; the user is told otherwise. */
function hostOf({ api, dialogs }: App): WindowRequests | null {
  if (hasWindows(api)) return api
  void dialogs.alert(NO_HOST)
  return null
}

/** Lets the user choose one of some windows; null when given up. */
async function choose(
  app: App,
  title: string,
  question: string,
  windows: readonly WindowEntry[],
): Promise<WindowEntry | null> {
  const list = listBox(
    windows.map(window => [window.id, nameOf(window)]),
    windows[0]?.id,
    6,
    { 'aria-label': question },
  )
  const buttons = [
    { label: 'OK', primary: true, value: 'ok' },
    { label: 'Cancel', value: 'cancel' },
  ]
  const { close, promise } = app.dialogs.modal(title, group(question, list), buttons, { width: 360 })
  list.addEventListener('dblclick', () => close('ok'))
  return (await promise) === 'ok' ? (windows[list.selectedIndex] ?? null) : null
}

const operations = {
  /** Asks how the windows are to share the screen, and arranges them. */
  async arrangeAllDialog(this: App): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    const mode = radios(MODES, 'tiled')
    const [label, onlyThis] = chk('Windows of active workbook only')
    const body = stack(group('Arrange', mode.element), label)
    if (await this.dialogs.form('Arrange Windows', body, { width: 300 })) {
      await host.winArrange(mode.value, onlyThis.checked)
    }
  },
  /** Puts this window beside another one to compare them, or ends that. */
  async toggleSideBySide(this: App): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    if (this.winPair) {
      await host.winSideBySideOff()
      this.setPair(null)
      return
    }
    const others = (await keysWaitFor(host.winList())).filter(({ visible, self }) => visible && !self)
    if (others.length === 0) {
      await this.dialogs.alert(ALONE)
      return
    }
    const [only] = others
    const other =
      others.length === 1 ? only : await choose(this, 'Compare Side by Side', 'Compare side by side with:', others)
    if (!other) return
    const answer = await host.winSideBySide(other.id)
    if ('error' in answer) await this.dialogs.alert('That window is no longer open.')
  },
  /** Has the two windows scroll together, or each for itself. */
  async toggleSyncScroll(this: App): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    if (this.winPair) await host.winSyncScroll(!this.winPair.sync)
    else toast(UNPAIRED)
  },
  /** Puts the two windows side by side again. */
  async resetWindowPos(this: App): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    if (this.winPair) await host.winResetPos()
    else toast(UNPAIRED)
  },
  async hideWindow(this: App): Promise<void> {
    const answer = await hostOf(this)?.winHide()
    if (answer && 'error' in answer) await this.dialogs.alert(LAST)
  },
  async unhideWindowDialog(this: App): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    const hidden = (await keysWaitFor(host.winList())).filter(({ visible }) => !visible)
    if (hidden.length === 0) {
      await this.dialogs.alert('There are no hidden windows.')
      return
    }
    const window = await choose(this, 'Unhide', 'Unhide workbook:', hidden)
    if (window) await host.winFocus(window.id)
  },
  /** Lists the windows in a menu, to go to one of them. */
  async switchWindowsMenu(this: App, anchor: HTMLElement | null): Promise<void> {
    const host = hostOf(this)
    if (!host) return
    const items = (await keysWaitFor(host.winList())).map((window, i) => ({
      label: `${i + 1} ${nameOf(window)}${window.visible ? '' : ' (hidden)'}`,
      checked: window.self,
      run: () => void host.winFocus(window.id),
    }))
    showMenuBelow(items, anchor, { x: 400 })
  },
}
type WindowDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends WindowDialogs {}
}

export function installWindowDialogs(app: typeof App): void {
  extend(app, operations)
}
