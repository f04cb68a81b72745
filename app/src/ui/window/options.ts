// What the user has chosen: the options of the Options dialog, and the settings, one record for all
// windows in which every feature keeps its own choices. Features add their members with
// `declare module './options.ts' { interface Settings { … } }` and check what they read back.
import type { SettingsRecord } from '../../../bridge.ts'
import { isRecord } from '../../engine/workbook/plain-data.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'
import { byId } from '../widgets/index.ts'

export interface Options {
  userName: string
  fontName: string
  fontSize: number
  /** Sheets of a new blank workbook. */
  sheetsInNew: number
  enterDirection: 'down' | 'right' | 'up' | 'left'
  moveAfterEnter: boolean
  /** Minutes between recovery copies; 0 turns them off. */
  autoRecoverMinutes: number
  autoSave: boolean
  darkCells: boolean
  showFormulaBar: boolean
  showStatusBar: boolean
  /** Colour of the grid lines; empty for the theme's. */
  gridColor: string
  r1c1: boolean
  autoComplete: boolean
  /** Length of the list of recent files; 0 means 25. */
  recentCount: number
  ribbonCollapsed: boolean
  /** Commands on the Quick Access Toolbar. */
  qat?: string[]
  /** The Developer tab is shown. */
  showDeveloper?: boolean
  /** The status bar counts what is hard to read for people with disabilities; absent means it does. */
  a11yStatus?: boolean
  /** Rulers of the Page Layout view; absent means shown. */
  showRuler?: boolean
}

export const DEFAULT_OPTIONS: Readonly<Options> = {
  userName: '',
  fontName: 'Calibri',
  fontSize: 11,
  sheetsInNew: 1,
  enterDirection: 'down',
  moveAfterEnter: true,
  autoRecoverMinutes: 10,
  autoSave: false,
  darkCells: false,
  showFormulaBar: true,
  showStatusBar: true,
  gridColor: '',
  r1c1: false,
  autoComplete: true,
  recentCount: 25,
  ribbonCollapsed: false,
}

export interface RecentFile {
  path: string
  name: string
  /** Milliseconds since 1970. */
  time: number
}

export interface Settings {
  /** Newest first. */
  recent: RecentFile[]
  pinned: RecentFile[]
  options: Partial<Options>
  /** Date of the legal notice last shown. */
  legalSeen?: string
  /** The hint about lessons was shown. */
  learnTip?: boolean
  /** The program's version at the last start. */
  lastVersion?: string
  /** Files and addresses that queries were made from, the newest first. */
  recentSources?: RecentSource[]
}

export interface RecentSource {
  src: { kind: string; path?: string; url?: string }
  label: string
  /** Milliseconds since 1970. */
  at: number
}

type Plain = { readonly [member: string]: unknown }

const isRecentFile = (data: unknown): data is RecentFile =>
  isRecord(data) && typeof data.path === 'string' && typeof data.name === 'string' && typeof data.time === 'number'

const filesOf = (data: unknown): RecentFile[] => (Array.isArray(data) ? data.filter(isRecentFile) : [])

/** Stored options over the defaults; a value of another type than the default's counts as damaged. */
function optionsOf(stored: unknown): Options {
  if (!isRecord(stored)) return { ...DEFAULT_OPTIONS }
  const defaults: Plain = { ...DEFAULT_OPTIONS }
  const usable = Object.entries(stored).filter(
    ([name, value]) => !Object.hasOwn(defaults, name) || typeof value === typeof defaults[name],
  )
  return { ...DEFAULT_OPTIONS, ...Object.fromEntries(usable) }
}

/** Settings and options as a window starts with them, from the stored record or from nothing. */
export function readSettings(stored: SettingsRecord = {}): { settings: Settings; options: Options } {
  const options = optionsOf(stored.options)
  const recent = filesOf(stored.recent).slice(0, options.recentCount || 25)
  return { settings: { ...stored, recent, pinned: filesOf(stored.pinned), options }, options }
}

// ---- writing beside other windows ----

const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b)

/** What tells the entries of a list apart: the path of files, the whole entry of anything else. */
const entryKey = (entry: unknown): unknown =>
  isRecord(entry) && typeof entry.path === 'string' ? entry.path : JSON.stringify(entry)

const isList = (data: unknown): data is unknown[] =>
  Array.isArray(data) &&
  data.every(entry => typeof entry === 'string' || (isRecord(entry) && typeof entry.path === 'string'))

/** My list with what others added since, and without what they removed. */
function mergeLists(base: readonly unknown[], mine: readonly unknown[], stored: readonly unknown[]): unknown[] {
  const before = new Map(base.map(entry => [entryKey(entry), entry]))
  const own = new Set(mine.map(entryKey))
  const there = new Set(stored.map(entryKey))
  const kept = mine.filter(entry => {
    const key = entryKey(entry)
    return there.has(key) || !before.has(key) || !same(before.get(key), entry)
  })
  const merged = [...kept, ...stored.filter(entry => !own.has(entryKey(entry)) && !before.has(entryKey(entry)))]
  return merged.every(isRecentFile) ? merged.sort((a, b) => b.time - a.time) : merged
}

/**
 * The stored record with this window's changes laid over it: only members that changed since `base`
 * are touched, so that windows never undo each other's settings.
 */
export function mergeSettings(base: Plain, mine: Plain, stored: Plain): SettingsRecord {
  const merged: SettingsRecord = { ...stored }
  for (const member of new Set([...Object.keys(base), ...Object.keys(mine)])) {
    const [before, now, there] = [base[member], mine[member], stored[member]]
    if (same(before, now)) continue
    if (now === undefined) delete merged[member]
    else if (member === 'options' && isRecord(before) && isRecord(now) && isRecord(there)) {
      merged[member] = mergeSettings(before, now, there)
    } else if (isList(now) && isList(there) && isList(before ?? [])) {
      merged[member] = mergeLists(isList(before) ? before : [], now, there)
    } else merged[member] = now
  }
  return merged
}

/** Milliseconds that a window waits for its settings before it closes. */
const PATIENCE = 2000

/** Runs a reading and writing of the stored record while no other window does the same. */
const inTurn = <T>(write: () => Promise<T>): Promise<T> =>
  'locks' in navigator ? navigator.locks.request('quintabel-settings', write) : write()

const plainCopy = (settings: Settings): Plain => structuredClone({ ...settings })

const operations = {
  /** Reads what is stored; false when it cannot be read, and the window goes on with what it has. */
  async loadSettings(this: App): Promise<boolean> {
    try {
      const read = readSettings(await this.api.getSettings())
      this.settings = read.settings
      this.options = read.options
      this.storedSettings = plainCopy(read.settings)
      return true
    } catch {
      return false
    }
  },
  /** Stores what changed in settings and options. Callers need not wait: writes keep their order. */
  async saveSettings(this: App): Promise<void> {
    this.settings.options = this.options
    await inTurn(async () => {
      const mine = plainCopy(this.settings)
      const stored = await this.api.getSettings()
      await this.api.setSettings(mergeSettings(this.storedSettings, mine, stored))
      this.storedSettings = mine
    }).catch(() => {
      // The changes stay in memory and go out with the next write that succeeds.
    })
  },
  /**
   * Learns which files other windows have opened, pinned or taken off the list since. Gives all that is stored; null when
   * it can't be read.
   */
  knowRecentFiles(this: App): Promise<SettingsRecord | null> {
    return inTurn(async () => {
      const stored = await this.api.getSettings()
      const merged = mergeSettings(this.storedSettings, plainCopy(this.settings), stored)
      const { recent, pinned } = readSettings(merged).settings
      Object.assign(this.settings, { recent, pinned })
      this.storedSettings = { ...this.storedSettings, recent: filesOf(stored.recent), pinned: filesOf(stored.pinned) }
      return stored
    }).catch(() => null)
  },
  /** Resolves when everything is stored that was to be, or when that takes too long to wait for. */
  async settingsSaved(): Promise<void> {
    await Promise.race([inTurn(async () => {}), new Promise(resolve => void setTimeout(resolve, PATIENCE))])
  },
  /** Brings the window in line with the options. */
  applyOptions(this: App): void {
    const { options } = this
    byId('formulaBar').hidden = !options.showFormulaBar
    byId('statusBar').hidden = !options.showStatusBar
    byId('autoSave').setAttribute('aria-checked', String(options.autoSave))
    if (this.ribbon.collapsed !== options.ribbonCollapsed) this.ribbon.setCollapsed(options.ribbonCollapsed)
    this.renderQat()
    this.ribbon.renderTabs()
    this.ribbon.render()
    this.updateStatus()
    this.grid.invalidate()
  },
  /** Puts a file first in the list of recent files. */
  addRecent(this: App, path: string): void {
    const name = path.split(/[\\/]/).at(-1) ?? path
    const others = this.settings.recent.filter(file => file.path !== path)
    const recent = [{ path, name, time: Date.now() }, ...others]
    this.settings.recent = recent.slice(0, this.options.recentCount || 25)
    void this.saveSettings()
  },
}
type OptionOperations = typeof operations
declare module '../app.ts' {
  interface App extends OptionOperations {}
}

export function installOptions(app: typeof App): void {
  extend(app, operations)
}
