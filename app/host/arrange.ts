// The program's windows among each other: listing, hiding and arranging them, and pairs of windows that
// scroll together.
import type { ArrangeMode, PairState } from '../bridge.ts'
import type { Bounds, Placement } from '../toolkit/index.ts'
import type { Handlers, Host, HostWindow } from './requests.ts'

/** Pixels of a work area in which two windows one above the other both show some rows. */
const ROOM_FOR_TWO = 1000

const CASCADE_SIZE = 0.72
const CASCADE_STEP = 32

/** Where the i-th of n windows goes in a work area. */
export function placeOf(i: number, n: number, mode: ArrangeMode, area: Bounds): Bounds {
  const { left, top, width, height } = area
  if (mode === 'horizontal') {
    const h = Math.floor(height / n)
    return { left, top: top + i * h, width, height: h }
  }
  if (mode === 'vertical') {
    const w = Math.floor(width / n)
    return { left: left + i * w, top, width: w, height }
  }
  if (mode === 'cascade') {
    const w = Math.floor(width * CASCADE_SIZE)
    const h = Math.floor(height * CASCADE_SIZE)
    const shift = (room: number) => (i * CASCADE_STEP) % Math.max(CASCADE_STEP, room)
    return { left: left + shift(width - w), top: top + shift(height - h), width: w, height: h }
  }
  const columns = Math.ceil(Math.sqrt(n))
  const w = Math.floor(width / columns)
  const h = Math.floor(height / Math.ceil(n / columns))
  return { left: left + (i % columns) * w, top: top + Math.floor(i / columns) * h, width: w, height: h }
}

/** How two windows share a work area so that their rows can be compared. */
export const besideMode = ({ height }: Bounds): ArrangeMode => (height < ROOM_FOR_TWO ? 'vertical' : 'horizontal')

async function placeAll(windows: HostWindow[], mode: ArrangeMode, area: Bounds): Promise<void> {
  await Promise.all(windows.map((window, i) => window.view.place(placeOf(i, windows.length, mode, area))))
}

/** Places windows where they can be seen: in front of all others, the first with the keyboard. */
async function showAll(windows: HostWindow[], mode: ArrangeMode, area: Bounds): Promise<void> {
  await placeAll(windows, mode, area)
  for (const window of windows.toReversed()) await window.view.focus()
}

/** Arranging, hiding and pairing windows. */
export function arrange(host: Host): Handlers {
  /** Two records for each pair, one for each of its windows, with the same `sync`. */
  const pairs = new Map<HostWindow, { partner: HostWindow; sync: boolean; before: Placement }>()

  const find = (id: number) => host.windows.find(window => window.id === id)

  const stateOf = (window: HostWindow): PairState | null => {
    const pair = pairs.get(window)
    return pair ? { partner: pair.partner.id, title: pair.partner.title, sync: pair.sync } : null
  }
  const tell = (window: HostWindow) => window.send('winPair', stateOf(window))

  /** Ends a pair. Its windows go back to where they were before it, except for those that stay beside another one. */
  const unpair = async (window: HostWindow, staying: HostWindow[] = []) => {
    const pair = pairs.get(window)
    const back = pair && pairs.get(pair.partner)
    if (!pair || !back) return
    pairs.delete(window)
    pairs.delete(pair.partner)
    tell(pair.partner)
    tell(window)
    const leaving = new Map([[window, pair.before] as const, [pair.partner, back.before] as const])
    for (const window of staying) leaving.delete(window)
    await Promise.all(Array.from(leaving, ([{ view }, before]) => view.putBack(before).catch(() => {})))
  }

  return {
    winList: asking =>
      host.windows.map(window => ({
        id: window.id,
        title: window.title,
        visible: !window.view.hidden,
        self: window === asking,
      })),
    async winFocus(_, id) {
      const window = find(id)
      await window?.view.focus()
      return window !== undefined
    },
    async winHide(window) {
      const next = host.windows.find(other => other !== window && !other.view.hidden)
      if (!next) return { error: 'last' }
      await unpair(window)
      await window.view.hide()
      await next.view.focus()
      return { ok: true }
    },
    async winArrange(window, mode = 'tiled', onlyThis = false) {
      const others = host.windows.filter(other => other !== window && !other.view.hidden)
      const chosen = onlyThis ? others.filter(other => other.doc !== null && other.doc === window.doc) : others
      const list = [window, ...chosen]
      await showAll(list, mode, await window.view.workArea())
      return list.length
    },
    async winSideBySide(window, id) {
      const other = find(id)
      if (!other || other === window) return { error: 'none' }
      const two = [window, other]
      const placementOf = (one: HostWindow) => pairs.get(one)?.before ?? one.view.placement()
      const [before, otherBefore] = await Promise.all([placementOf(window), placementOf(other)])
      await unpair(window, two)
      await unpair(other, two)
      pairs.set(window, { partner: other, sync: true, before })
      pairs.set(other, { partner: window, sync: true, before: otherBefore })
      for (const one of two) one.onEnd(() => void unpair(one))
      const area = await window.view.workArea()
      await showAll(two, besideMode(area), area)
      tell(window)
      tell(other)
      return { ok: true }
    },
    async winSideBySideOff(window) {
      await unpair(window)
      return true as const
    },
    winSyncScroll(window, on) {
      const pair = pairs.get(window)
      const back = pair && pairs.get(pair.partner)
      if (!pair || !back) return false
      pair.sync = back.sync = on
      tell(window)
      tell(pair.partner)
      return true
    },
    async winResetPos(window) {
      const pair = pairs.get(window)
      if (!pair) return false
      const area = await window.view.workArea()
      await placeAll([window, pair.partner], besideMode(area), area)
      return true
    },
    winPairState: stateOf,
    sendScroll(window, step) {
      const pair = pairs.get(window)
      if (pair?.sync) pair.partner.send('winScroll', step)
    },
  }
}
