// Newer versions of the program: found and downloaded in the background, installed when the program ends
// or, with Update Now, at once, after every window has kept its work.
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import packageJson from '../../package.json' with { type: 'json' }
import type { PreparedWindow, UpdateState } from '../bridge.ts'
import { writeReopenFile } from './reopen.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'
import { installUpdate, openFeed, type UpdateFeed } from './update-feed.ts'

const FIRST_CHECK = 8000
const CHECK_EVERY = 14_400_000
const PREPARE_LIMIT = 8000
const FOCUS_LIMIT = 500
const MAX_MESSAGE = 200

const shortReason = (failure: unknown): string =>
  (failure instanceof Error ? failure.message : String(failure)).split('\n', 1)[0]!.slice(0, MAX_MESSAGE)

/** Looking for, downloading and installing updates. */
export function updates(host: Host): Handlers {
  const feed = openFeed(host.folders)
  return feed ? updatesFrom(feed, host) : withoutFeed()
}

/** A copy that was not installed has no updates. */
function withoutFeed(): Handlers {
  const unsupported = (): UpdateState => ({ status: 'unsupported' })
  return { updateCheck: unsupported, updateState: unsupported, updateNow: unsupported, updateInstall() {} }
}

function updatesFrom(feed: UpdateFeed, host: Host): Handlers {
  let state: UpdateState = { status: 'idle' }
  /** The user wants the update now: it installs as soon as it is downloaded. */
  let wanted = false
  let offered: string | undefined
  let installer: string | null = null
  let restarting = false
  let running: Promise<void> | null = null
  const questions = new Map<string, (answer: PreparedWindow | null) => void>()

  const stateForWindows = (): UpdateState => ({ ...state, wanted })
  const tellAll = (asked?: HostWindow) => {
    for (const window of host.windows) {
      window.send('updateStatus', window === asked ? { ...stateForWindows(), prompt: true } : stateForWindows())
    }
  }

  const change = async (status: UpdateState['status'], fields: Partial<UpdateState> = {}) => {
    const version = fields.version ?? state.version
    state = { status, ...(version && { version }), ...fields }
    const offer = (status === 'available' || status === 'ready') && version && version !== offered && !wanted
    if (offer) offered = version
    tellAll(offer ? await windowToAsk(host) : undefined)
  }

  const download = async (version: string) => {
    let percent = -1
    installer = await feed.download(version, share => {
      const now = Math.round(share * 100)
      if (now !== percent) void change('downloading', { percent: (percent = now) })
    })
    await change('ready', { version })
    if (wanted) await restart()
  }

  /** Looks for a newer version and starts its download; only one look at a time. */
  const check = (): Promise<void> => {
    running ??= (async () => {
      try {
        await change('checking')
        const version = await feed.newestVersion()
        if (version && isNewer(version, packageJson.version)) {
          await change('available', { version })
          download(version).catch(failed)
        } else {
          wanted = false
          await change('none')
        }
      } catch (failure) {
        failed(failure)
      } finally {
        running = null
      }
    })()
    return running
  }
  const failed = (failure: unknown) => {
    wanted = false
    void change('error', { message: shortReason(failure) })
  }
  const busy = () => state.status === 'downloading' || state.status === 'ready'

  /** What a window has open; no answer in time means that its work may not be safe. */
  const prepare = (window: HostWindow): Promise<PreparedWindow | null> => {
    const question = randomUUID()
    const shown = { path: window.doc, recover: null, name: window.title }
    return new Promise(resolve => {
      setTimeout(() => resolve({ ...shown, notKept: true }), PREPARE_LIMIT).unref()
      questions.set(question, resolve)
      // A page that does not listen yet has nothing but the file it is opening.
      window.send('updatePrepare', question).then(heard => heard || resolve(window.doc ? shown : null))
    })
  }

  const restart = async () => {
    if (restarting || !installer) return
    restarting = true
    const answers = await Promise.all(host.windows.map(prepare))
    questions.clear()
    const unsafe = answers.find(answer => answer?.notKept)
    if (unsafe) {
      restarting = wanted = false
      const message = `Quintabel did not restart, because the unsaved work in "${unsafe.name}" could not be kept. Save it; the update installs when you close Quintabel.`
      await change('ready', { message })
      return
    }
    const open = answers.filter(answer => answer !== null)
    await writeReopenFile(host, state.version ?? '', open).catch(() => {})
    await host.quit()
  }

  host.onQuit(() => {
    if (installer) installUpdate(installer, restarting)
  })
  const periodic = () => {
    if (!busy()) void check()
  }
  setTimeout(periodic, FIRST_CHECK).unref()
  setInterval(periodic, CHECK_EVERY).unref()

  return {
    updateState: stateForWindows,
    async updateCheck() {
      if (!busy()) await check()
      return stateForWindows()
    },
    async updateNow() {
      wanted = true
      if (state.status === 'ready') {
        await restart()
        return stateForWindows()
      }
      if (state.status !== 'available' && state.status !== 'downloading') await check()
      if (wanted) tellAll()
      return stateForWindows()
    },
    async updateInstall() {
      if (state.status !== 'ready') return
      wanted = true
      await restart()
    },
    updatePrepared(_, question, answer) {
      questions.get(question)?.(answer)
      questions.delete(question)
    },
  }
}

/** The window in front, else the first visible one. One that is too busy to say whether it is in front is not asked. */
async function windowToAsk(host: Host): Promise<HostWindow | undefined> {
  const isFocused = (window: HostWindow) =>
    Promise.race([window.view.focused().catch(() => false), wait(FOCUS_LIMIT, false, { ref: false })])
  const focused = await Promise.all(host.windows.map(isFocused))
  return host.windows.find((_, i) => focused[i]) ?? host.windows.find(window => !window.view.hidden) ?? host.windows[0]
}

/** Whether a version like "1.10.0" comes after another. */
export function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, 'en', { numeric: true }) > 0
}
