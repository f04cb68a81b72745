// The way out of the window: the host's object when the program shows the page, and a substitute when
// the page runs in an ordinary browser.
import type { Bridge, HostBridge } from '../../../../bridge.ts'
import { createSubstitute } from './substitute.ts'

declare global {
  /** Installed by the host before any page code runs. */
  var quintabel: HostBridge | undefined
}

/** Every request the page can make of its host. */
export const api: Bridge = globalThis.quintabel ?? createSubstitute()
