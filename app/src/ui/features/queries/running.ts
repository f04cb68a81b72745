// How queries reach the computer, and what the window does while they run: it says what it is at, stays alive, and can
// be told to stop.

import { pause } from '../../../engine/core/platform.ts'
import { type Failure, type QueryEnv, QueryError, Stopped, type WebAnswer } from '../../../engine/data/query/index.ts'
import type { Workbook } from '../../../engine/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { coverWindow } from '../../widgets/busy.ts'
import type { WaitingChange } from '../../window/act.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { readFile } from '../files/formats.ts'
import { mayRead, webPlace } from './outside-places.ts'

/** What runs while the window is covered. */
export interface Busy {
  /** Queries that run with it end with `Stopped` when the user has had enough. */
  readonly env: QueryEnv
  readonly cancelled: boolean
  /** Lets the window live for a moment, in work that must not end halfway. */
  breathe(): Promise<void>
  say(text: string): void
  /** How much is done, from 0 to 1. */
  fill(share: number): void
}

/** Milliseconds before a box covers what is soon done. */
const SOON = 350
const MORE_ROWS =
  'This database gives more rows than a query can read. Use a SELECT statement with a condition (WHERE) to get fewer.'
const NO_WORKBOOK = 'Pick an Excel workbook (.xlsx, .xlsm, .xls) or an Quintabel workbook (.quinta).'

/** The answer of a request, or the end of the run when the user doesn't wait for it. */
type Wait = <T>(request: Promise<T>) => Promise<T>
const patient: Wait = request => request

async function readWorkbook(app: App, path: string, wait: Wait): Promise<Workbook> {
  const file = await wait(app.api.readFile(path))
  if (!file) throw new QueryError(`Quintabel couldn't open ${path}.`)
  if ('error' in file) throw new QueryError(file.error)
  if (file.kind === 'csv' || file.kind === 'txt') throw new QueryError(NO_WORKBOOK)
  return wait(readFile(app, file, null))
}

function envOf(app: App, wait: Wait, rest?: () => Promise<void>): QueryEnv {
  const { api } = app
  const allowed = async (place: string): Promise<void> => {
    // Whatever the source holds, other work in the window is safe.
    await app.keepBehind()
    if (await mayRead(app, place)) return
    throw rest ? new Stopped() : new QueryError(`You chose not to read ${place}.`)
  }
  return {
    ...(rest && { pause: rest }),
    async readBytes(path) {
      await allowed(path)
      const answer = await wait(api.dataRead(path))
      if (!answer || 'error' in answer) throw new QueryError(answer?.error ?? `Quintabel couldn't read ${path}.`)
      return Uint8Array.fromBase64(answer.base64)
    },
    async readWorkbook(path) {
      await allowed(path)
      return readWorkbook(app, path, wait)
    },
    async fetchUrl(url): Promise<WebAnswer | Failure> {
      await allowed(webPlace(url))
      const answer = await wait(api.dataFetch(url))
      if (!answer || 'error' in answer) return { error: answer?.error ?? "Quintabel couldn't reach that address." }
      return { bytes: Uint8Array.fromBase64(answer.base64), contentType: answer.contentType, url: answer.url }
    },
    async sqlite(path, sql) {
      await allowed(path)
      const answer = await wait(api.dataSqlite({ path, sql }))
      if (!answer) return { error: 'The database could not be read.' }
      return 'cut' in answer && answer.cut ? { error: MORE_ROWS } : answer
    },
  }
}

const operations = {
  /** What queries need of the computer, without a cover over the window. */
  queryEnv(this: App): QueryEnv {
    return envOf(this, patient)
  },

  /**
   * Covers the window while something lasts, and gives what it gives. Escape or Cancel end it: whatever it waits for,
   * it then fails with `Stopped`. With `keepsEntries`, what is typed meanwhile goes into the cells afterwards.
   */
  async queryBusy<T>(this: App, text: string, work: (busy: Busy) => Promise<T>, keepsEntries = false): Promise<T> {
    const stop = Promise.withResolvers<never>()
    stop.promise.catch(() => {})
    let cancelled = false
    const cover = coverWindow(
      this,
      text,
      () => {
        if (cancelled) return
        cancelled = true
        cover.say('Stopping...')
        stop.reject(new Stopped())
      },
      SOON,
      { keepsEntries },
    )
    const rest = async (): Promise<void> => {
      await pause()
      if (cancelled) throw new Stopped()
    }
    try {
      return await work({
        env: envOf(this, request => Promise.race([request, stop.promise]), rest),
        get cancelled() {
          return cancelled
        },
        breathe: pause,
        say(now) {
          if (!cancelled) cover.say(now)
        },
        fill: cover.fill,
      })
    } finally {
      cover.close()
    }
  },

  /** Changes the workbook as one step while requests are waited for; `change` says when it has changed something. */
  async queryChange<T>(this: App, label: string, change: (step: WaitingChange) => Promise<T>): Promise<T | undefined> {
    let result: T | undefined
    await this.actWaiting(label, WORKBOOK, async step => {
      result = await change(step)
    })
    this.queriesChanged()
    return result
  },

  /** Has panes and the ribbon follow a change of queries. */
  queriesChanged(this: App): void {
    this.renderQueriesPane()
    this.grid.invalidate()
    this.refreshUI()
  },
}
type Running = typeof operations
declare module '../../app.ts' {
  interface App extends Running {}
}

export function installQueryRunning(app: typeof App): void {
  extend(app, operations)
}

/** Whether the user stopped what has just failed; there is nothing to tell. */
export const wasStopped = (failure: unknown): boolean => failure instanceof Stopped
