// Dictation: for each window that listens, a hidden process of the system's own speech recogniser, whose
// reports go to that window's page.
import { type ChildProcess, spawn } from 'node:child_process'
import type { DictationEvent } from '../../bridge.ts'
import { scriptArgs } from '../../toolkit/index.ts'
import type { Handlers, Host, HostWindow } from '../requests.ts'
import { LISTENER_SCRIPT } from './listener-script.ts'

const LANGUAGE_TAG = /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i

/** Last part kept of what a listener complains of. */
const COMPLAINTS = 2000

/** A line of the listener, when it is a report. */
function reportIn(line: string): DictationEvent | null {
  try {
    const report = JSON.parse(line)
    return typeof report?.type === 'string' ? report : null
  } catch {
    return null
  }
}

function startListener(culture: string): ChildProcess {
  return spawn('powershell.exe', scriptArgs(LISTENER_SCRIPT), {
    env: { ...process.env, DICTATION_CULTURE: culture, DICTATION_SOUND: '' },
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  })
}

/** Dictation into the cells of a window. Only Windows has a recogniser that works without the network. */
export function voice(host: Host, platform: string = process.platform): Handlers {
  const listeners = new Map<HostWindow, ChildProcess>()
  const known = new WeakSet<HostWindow>()

  const stop = (window: HostWindow): void => {
    const listener = listeners.get(window)
    listeners.delete(window)
    listener?.kill()
  }

  /** Passes on what a listener reports, for as long as it is the window's own. */
  const follow = (window: HostWindow, listener: ChildProcess): void => {
    const tell = (event: DictationEvent) => {
      if (listeners.get(window) === listener) void window.send('dictate', event)
    }
    let failed = false
    let line = ''
    const read = (text: string) => {
      const lines = (line + text).split('\n')
      line = lines.pop() ?? ''
      for (const report of lines.map(reportIn)) {
        if (!report) continue
        failed ||= report.type === 'error'
        tell(report)
      }
    }
    // The streams decode by themselves: a letter may come in two pieces.
    listener.stdout?.setEncoding('utf8').on('data', read)
    let complaints = ''
    listener.stderr?.setEncoding('utf8').on('data', (text: string) => {
      complaints = (complaints + text).slice(-COMPLAINTS)
    })
    listener.once('error', ({ message }) => {
      tell({ type: 'error', code: 'start', message })
      if (listeners.get(window) === listener) listeners.delete(window)
    })
    listener.once('close', code => {
      read('\n')
      if (code !== 0 && !failed) {
        const message = complaints.trim().split(/\r?\n/).slice(-3).join(' ')
        tell({ type: 'error', code: 'failed', message })
      }
      tell({ type: 'end' })
      if (listeners.get(window) === listener) listeners.delete(window)
    })
  }

  host.onQuit(() => {
    for (const window of [...listeners.keys()]) stop(window)
  })

  return {
    dictateStart(window, options) {
      if (platform !== 'win32') return { error: 'unsupported' }
      stop(window)
      if (!known.has(window)) window.onEnd(() => stop(window))
      known.add(window)
      const culture = options?.culture ?? Intl.DateTimeFormat().resolvedOptions().locale
      try {
        const listener = startListener(LANGUAGE_TAG.test(culture) ? culture : 'en-US')
        listeners.set(window, listener)
        follow(window, listener)
        return { ok: true }
      } catch (failure) {
        return { error: 'start', message: failure instanceof Error ? failure.message : String(failure) }
      }
    },
    dictateStop(window) {
      stop(window)
      return true as const
    },
  }
}
