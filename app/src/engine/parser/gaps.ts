// Blanks and line breaks of formulas, which stay where they were typed. Each node keeps those before its own signs.
import type { Node } from '../types.ts'

/** A node with the blanks before its signs, in their order. */
export function laidOut<T extends Node>(node: T, ...gaps: readonly string[]): T {
  if (gaps.some(gap => gap !== '')) return { ...node, gaps }
  if (!node.gaps) return node
  const { gaps: _, ...plain } = node
  return plain as T
}

/** The blanks before the first sign of a node that is no operator between others. */
export const gapBefore = ({ gaps }: Node): string => gaps?.[0] ?? ''

/** The node with other blanks before its first sign. */
export const withGapBefore = <T extends Node>(node: T, gap: string): T =>
  laidOut(node, gap, ...(node.gaps ?? []).slice(1))
