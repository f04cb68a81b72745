// Makes the ribbon's groups fit the width of the window: first small buttons lose their words, then whole groups
// become one button each, both from the right. Every group is measured once for each look; the rest is adding up.

/** "tight" shows small buttons without words, "folded" is one button that opens the group. */
export type Look = 'normal' | 'tight' | 'folded'

/**
 * The look of each group in a room of some pixels. Widths are asked for only when they matter: most windows
 * are wide enough.
 */
export function looksFor(room: number, widthsOf: (look: Look) => readonly number[]): Look[] {
  const normal = widthsOf('normal')
  const looks = normal.map((): Look => 'normal')
  let width = normal.reduce((sum, one) => sum + one, 0)
  let before = normal
  for (const look of ['tight', 'folded'] as const) {
    if (width <= room) return looks
    const widths = widthsOf(look)
    const after = [...before]
    for (let i = looks.length - 1; i >= 0 && width > room; i--) {
      if (widths[i]! >= before[i]!) continue
      width += widths[i]! - before[i]!
      looks[i] = look
      after[i] = widths[i]!
    }
    before = after
  }
  return looks
}
