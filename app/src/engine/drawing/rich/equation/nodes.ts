// The tree that an equation's text means.

/** Things side by side. One that is empty is shown as a place to fill in. */
export interface MathRow {
  t: 'row'
  items: MathNode[]
}
/** One sign or number. */
export interface MathSymbol {
  t: 'sym'
  v: string
  /** It is a number. */
  num?: boolean
  italic?: boolean
  /** An operator or a relation, with space on both sides. */
  op?: boolean
  /** A blank was typed behind it: this comma is none of a number. */
  apart?: boolean
}
export interface MathScripts {
  t: 'scripts'
  base: MathNode
  sup?: MathNode
  sub?: MathNode
}
export interface MathDelimited {
  t: 'delim'
  /** Brackets; an empty text is none. */
  l: string
  r: string
  body: MathNode
}
export interface MathFraction {
  t: 'frac'
  num: MathNode
  den: MathNode
  /** One stands over the other without a line. */
  noLine?: boolean
}

export type MathNode =
  | MathRow
  | MathSymbol
  | MathScripts
  | MathDelimited
  | MathFraction
  /** Upright words, and unknown commands. */
  | { t: 'text'; v: string }
  /** The name of a function. `limits`: its scripts stand below and above it. */
  | { t: 'fn'; v: string; limits?: boolean }
  | { t: 'style'; bold: boolean; body: MathNode }
  | { t: 'bigop'; v: string; integral?: boolean }
  | { t: 'sqrt'; body: MathNode; index?: MathNode }
  /** `wide`: a line over all of the body. */
  | { t: 'accent'; a: string; wide?: boolean; body: MathNode }
