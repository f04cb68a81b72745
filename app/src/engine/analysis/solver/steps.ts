// Long searches in steps: they yield often, so that the window can answer in between.

/** A search that yields after every small piece of work. */
export type Steps<T> = Generator<void, T, void>

/** What ends a search from outside. */
export interface Watch {
  /** Milliseconds since 1970. */
  readonly deadline: number
  /** It was asked to stop. */
  readonly stopped: boolean
}

export const FREE: Watch = { deadline: Number.POSITIVE_INFINITY, stopped: false }

/** Why a search must end now, or null. */
export function endedBy(watch: Watch): 'time' | 'stopped' | null {
  if (watch.stopped) return 'stopped'
  return Date.now() > watch.deadline ? 'time' : null
}

/** Runs a search to its end at once. */
export function finish<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}
