// What commands were asked to do. An undo step tells what changed; only the arguments of its command tell what was
// meant, such as "Replace All" instead of the cells that held the text that day.
import type { App } from '../../../app.ts'
import { wrapEach } from '../../../compose.ts'

/** The operations whose arguments a recording needs. */
const NAMES = [
  'applyCellStyle',
  'applyStyle',
  'autofitCols',
  'autofitRows',
  'doCreateTable',
  'duplicateSheet',
  'fillDir',
  'fillDownDoubleClick',
  'fillDrag',
  'freeze',
  'insertSheet',
  'insertTableRows',
  'merge',
  'moveRange',
  'moveSheet',
  'paste',
  'removeDuplicates',
  'replaceAll',
  'replaceOne',
  'setValidation',
  'shiftCells',
  'sortRange',
] as const
type AskedName = (typeof NAMES)[number]

/** Arguments of the commands that run now. */
export class Asked {
  private readonly running = new Map<AskedName, readonly unknown[]>()
  /** Those of commands that ended since the last step began: some are parts of others. */
  private readonly ended = new Map<AskedName, readonly unknown[]>()

  /** Whether one of the commands runs. What is selected meanwhile, it selects. */
  get isRunning(): boolean {
    return this.running.size > 0
  }
  /** Call it when a step begins. */
  forget(): void {
    this.ended.clear()
  }
  /** The arguments of an operation while it runs, also while it waits for an answer; undefined otherwise. */
  get<K extends AskedName>(name: K): Parameters<App[K]> | undefined {
    // Only what `note` was given for the name is there.
    return (this.running.get(name) ?? this.ended.get(name)) as Parameters<App[K]> | undefined
  }
  /** Runs an operation and keeps its arguments until it has ended, also when it fails. */
  during(name: AskedName, args: readonly unknown[], run: () => unknown): unknown {
    const before = this.running.get(name)
    const end = (): void => {
      this.ended.set(name, args)
      if (before) this.running.set(name, before)
      else this.running.delete(name)
    }
    this.running.set(name, args)
    let result: unknown
    try {
      result = run()
    } catch (failure) {
      end()
      throw failure
    }
    if (result instanceof Promise) return result.finally(end)
    end()
    return result
  }
}

/** Has the operations note their arguments, in windows that record. */
export function noteArguments(app: typeof App, askedIn: (app: App) => Asked | null): void {
  wrapEach(app, NAMES, 'recorder', (window, name, run, args) => {
    const asked = askedIn(window)
    return asked ? asked.during(name, args, run) : run()
  })
}
