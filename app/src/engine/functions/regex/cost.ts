// Whether the platform's own matcher, which tries every way to match, is sure to be quick.
import type { RegexNode } from './syntax.ts'

/** At most how many ways a part can match at one place of a text of n characters. */
function ways(node: RegexNode, n: number): number {
  switch (node.t) {
    case 'sequence':
      return node.items.reduce((product, item) => product * ways(item, n), 1)
    case 'either':
      return node.options.reduce((sum, option) => sum + ways(option, n), 0)
    case 'repeat': {
      const rounds = Math.min(node.max, n)
      const choices = ways(node.item, n)
      return choices > 1 ? (choices + 1) ** rounds : rounds - Math.min(node.min, rounds) + 1
    }
    case 'group':
    case 'look':
      return ways(node.item, n)
    default:
      return 1
  }
}

/** Work that takes a few milliseconds at worst. */
const QUICK = 5_000_000

/** At most how much text a search may have for the platform to be quick; longer texts are ours. */
export function quickLength(root: RegexNode, patternLength: number): number {
  let n = 1 << 20
  while (n > 0 && n * ways(root, n) * patternLength > QUICK) n >>= 1
  return n
}
