// An application object without a page, for tests: everything about the workbook works as in a window,
// and nothing is shown. What a person would have been told is kept as a list of texts.
import type { Bridge, SettingsRecord } from '../../../bridge.ts'
import { addr } from '../../engine/core/index.ts'
import type { Sheet } from '../../engine/index.ts'
import { App, type StartArguments, type WindowParts } from '../app.ts'
import { Backstage } from '../features/backstage/index.ts'
import { Learn } from '../features/learn/index.ts'
import { Printer } from '../features/printing/index.ts'
import { Ribbon } from '../frame/ribbon/index.ts'
import { installAll } from '../install.ts'
import { Editor } from '../sheet/editor/index.ts'
import { Grid } from '../sheet/grid/index.ts'
import { wrapText } from '../sheet/grid/wrap.ts'
import { covering } from '../widgets/busy.ts'
import { Dialogs } from '../widgets/dialogs.ts'
import { messageBars } from '../widgets/message-bars.ts'
import { type NoticeAction, notices } from '../widgets/notices.ts'

installAll(App)
Object.assign(notices, {
  show: () => null,
  reword: (notice: object, text: string) => Object.assign(notice, { text }),
  uncover() {},
})
Object.assign(messageBars, { show() {}, hide() {} })
covering.show = () => ({ say: nothing, fill: nothing, painted: async () => {}, close: nothing })

/** An object of a class that was never constructed: its members are those given and those of the class. */
function bare<T extends object>(type: { prototype: T }, members: object): T {
  const object: T = Object.create(type.prototype)
  for (const [name, value] of Object.entries(members)) {
    Object.defineProperty(object, name, { value, writable: true, configurable: true })
  }
  return object
}

const nothing = (): void => {}

/** Pixels that every letter is wide where there is no page to measure on. */
const LETTER = 7

/** Messages shown since the start, the latest last. */
const told = new WeakMap<App, string[]>()
export const messagesOf = (app: App): readonly string[] => told.get(app) ?? []

/** `show` takes the place of that of `notices` in a test. `said` gives the texts that are still there, the latest last. */
export function keptNotices() {
  const shown: { text: string; run: (() => void) | undefined; isConnected: boolean; remove: () => void }[] = []
  const show = (text: string, _ms: number, action?: NoticeAction) => {
    const notice = { text, run: action?.run, isConnected: true, remove: () => void (notice.isConnected = false) }
    shown.push(notice)
    return notice
  }
  const said = (): string[] => shown.filter(({ isConnected }) => isConnected).map(({ text }) => text)
  return { shown, show, said }
}

const PARTS: WindowParts = {
  grid: app =>
    bare(Grid, {
      app,
      canvas: { focus: nothing, style: {}, clientWidth: 1200, clientHeight: 700 },
      drag: null,
      layout: null,
      pane: null,
      painter: { width: (text: string) => text.length * LETTER, scale: 1 },
      invalidate: nothing,
      render: nothing,
      scrollIntoView: nothing,
      textWidth: (text: string) => text.length * LETTER,
      wrapLines: (text: string, width: number) => wrapText(text, part => part.length * LETTER <= width),
    }),
  editor: app => bare(Editor, { app, active: false, commit: () => true, cancel: nothing }),
  dialogs: app => {
    const messages: string[] = []
    told.set(app, messages)
    const alert = async (text: string) => messages.push(text) && null
    return bare(Dialogs, { app, anyOpen: false, uncover: () => true, alert })
  },
  printer: app => new Printer(app),
  backstage: app => bare(Backstage, { app, isOpen: false, close: nothing }),
  ribbon: app => {
    const still = {
      collapsed: false,
      update: nothing,
      renderTabs: nothing,
      render: nothing,
      hideFloating: nothing,
      followSelection: nothing,
      openTab: nothing,
    }
    const ribbon = bare(Ribbon, { app, cmds: new Map(), ...still })
    ribbon.defineCommands()
    return ribbon
  },
  learn: app => bare(Learn, { app, isOpen: false }),
}

class HeadlessApp extends App {
  override buildChrome(): void {}
  override bindKeys(): void {}
  override refreshUI(): void {}
  override updateTitle(): void {}
  override renderSheetTabs(): void {}
  override openPivotPane(): void {}
  override updateCalcBadge(): void {}
  override tellCircular({ sheet, r, c }: { sheet: Sheet; r: number; c: number }): void {
    told.get(this)!.push(`Circular reference: ${sheet.name}!${addr(r, c)}`)
  }
  override showMacroBar(shown: boolean): void {
    if (shown) told.get(this)!.push('Macros have been disabled.')
    this.macroBar = shown
  }
  override showMacroStatus(): void {}
  override showFound(rows: readonly number[], total: number): void {
    told.get(this)!.push(`${rows.length} of ${total} records found`)
  }
  override async init(): Promise<void> {}
}

/** A host that only keeps settings and what is copied. Tests add the members they need. */
export function memoryHost(settings: SettingsRecord = {}): Bridge {
  let clipboard: object = {}
  const host = {
    clipWrite: async (content: object) => {
      clipboard = content
      return true
    },
    clipRead: async () => ({ ...clipboard }),
    getSettings: async () => structuredClone(settings),
    setSettings: async (record: SettingsRecord) => {
      settings = structuredClone(record)
      return true
    },
  }
  return Object.assign(Object.create(null), host)
}

/** A window's application object without the window. */
export const headlessApp = (api: Bridge = memoryHost(), start: StartArguments = {}): App =>
  new HeadlessApp(api, start, PARTS)
