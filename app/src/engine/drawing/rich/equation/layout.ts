// Gives each part of an equation its place. One pass measures all texts and makes boxes that only draw: sizes, gaps
// and lines are shares of the font's size, so an equation looks the same at any.
import { type Corner, curve, polyline } from '../paths.ts'
import type { Measured, Target } from '../target.ts'
import type { MathDelimited, MathFraction, MathNode, MathRow, MathScripts, MathSymbol } from './nodes.ts'

/** A part of an equation that is laid out. */
export interface MathBox {
  /** Pixels: its width, and how far it reaches above and below the baseline. */
  w: number
  a: number
  d: number
  /** Draws it with its left end at x and its baseline at y, in the colour that the target fills with. */
  draw(x: number, y: number, target: Target): void
}

const TEXT_FONTS = '"Times New Roman", "Liberation Serif", "Nimbus Roman", Tinos, FreeSerif, serif'
/** The fonts of equations, the best first. */
const MATH_FONTS = `"Cambria Math", "STIX Two Math", "Latin Modern Math", Cambria, ${TEXT_FONTS}`
/** Those have no italic and no bold letters: browsers would slant the upright ones. */
const LETTER_FONTS = `Cambria, "STIX Two Text", "Latin Modern Roman", ${TEXT_FONTS}`

/** Pixels between an equation and the edges of its picture. */
export const MATH_PADDING = 6

interface Look {
  size: number
  bold: boolean
}
/** Space before and behind a text, as shares of the size. */
interface Space {
  before: number
  after: number
}
const NONE: Space = { before: 0, after: 0 }
const OPERATOR: Space = { before: 0.22, after: 0.22 }
const ITALIC: Space = { before: 0.04, after: 0.04 }
/** Between the name of a function and its neighbours. */
const FUNCTION = 0.17
/** What fonts leave beside the ink of an operator; signs from other fonts that leave more stand too far apart. */
const BEARING = 0.06
/** Height of minus signs and fraction lines above the baseline: large operators have their middle there, too. */
const AXIS = 0.28

const SIGNS = new Set('+−±∓')

const isSymbol = (node: MathNode | undefined): node is MathSymbol => node?.t === 'sym'
const isOperator = (node: MathNode | undefined): boolean => isSymbol(node) && node.op === true
const isBlank = (node: MathNode): boolean => isSymbol(node) && node.v !== '' && node.v.trim() === ''
const isFunction = (node: MathNode | undefined): boolean =>
  node?.t === 'fn' || (node?.t === 'scripts' && node.base.t === 'fn')
const isComma = (node: MathNode | undefined): boolean => isSymbol(node) && (node.v === ',' || node.v === ';')

/** The space around a sign among its neighbours. */
function spaceOf(node: MathSymbol, before: MathNode | undefined, after: MathNode | undefined): Space {
  if (!node.op) return node.italic ? ITALIC : NONE
  if (isComma(node)) {
    const isInNumber = node.v === ',' && !node.apart && isSymbol(before) && before.num && isSymbol(after) && after.num
    return isInNumber ? NONE : { before: 0, after: 0.22 }
  }
  // A sign, not an operation: -b, a = -b, 2+ of an ion.
  const isSign = !before || !after || isOperator(before) || isBlank(before)
  return SIGNS.has(node.v) && isSign ? NONE : OPERATOR
}

/** The space that two neighbours need between them: names of functions, and slanted letters before a root. */
function gapBetween(before: MathNode, after: MathNode): number {
  if (isOperator(before) || isOperator(after)) return 0
  if (!isFunction(before) && !isFunction(after)) return after.t === 'sqrt' ? 0.08 : 0
  return isFunction(before) && after.t === 'delim' && after.l !== '|' ? 0 : FUNCTION
}

/** The space that a font leaves on both sides of a text's ink; 0 where that can't be measured. */
const bearings = ({ width, actualBoundingBoxLeft: left, actualBoundingBoxRight: right }: Measured): [number, number] =>
  left === undefined || right === undefined ? [0, 0] : [-left, width - right]

/** The one sign that a group holds. */
function onlySymbol(node: MathNode): MathSymbol | null {
  if (node.t === 'row') return node.items.length === 1 ? onlySymbol(node.items[0]!) : null
  return isSymbol(node) && node.v !== '' ? node : null
}

/** A sum or an integral. */
interface LargeBox extends MathBox {
  /** How far its ink reaches above and below the baseline. */
  top: number
  bottom: number
}

/** An accent takes the place of the dot of an i. Few fonts have a j without its dot. */
function withoutDot(letter: MathNode): MathNode {
  const only = onlySymbol(letter)
  return only?.v === 'i' ? { ...only, v: 'ı' } : letter
}

class Layout {
  private readonly context: Target
  private readonly family: string

  constructor(context: Target, family: string) {
    this.context = context
    this.family = family
  }

  private font(size: number, italic: boolean, bold: boolean): string {
    const family = (italic || bold) && this.family === MATH_FONTS ? LETTER_FONTS : this.family
    return `${italic ? 'italic ' : ''}${bold ? '700 ' : ''}${size}px ${family}`
  }

  private text(v: string, size: number, look: { italic?: boolean; bold?: boolean } = {}, space = NONE): MathBox {
    const font = this.font(size, look.italic === true, look.bold === true)
    this.context.font = font
    const measured = v === '' ? { width: 0 } : this.context.measureText(v)
    let [before, after] = [space.before * size, space.after * size]
    if (space === OPERATOR) {
      const [left, right] = bearings(measured)
      before -= Math.max(0, left - BEARING * size)
      after -= Math.max(0, right - BEARING * size)
    }
    return {
      w: measured.width + before + after,
      a: 0.78 * size,
      d: 0.24 * size,
      draw(x, y, target) {
        if (v === '') return
        target.font = font
        target.textAlign = 'left'
        target.textBaseline = 'alphabetic'
        target.fillText(v, x + before, y)
      },
    }
  }

  node(node: MathNode, look: Look): MathBox {
    const { size, bold } = look
    switch (node.t) {
      case 'row':
        return node.items.length === 0 ? placeholder(size) : this.row(node, look)
      case 'sym':
        return this.symbol(node, look, spaceOf(node, undefined, undefined))
      case 'text':
      case 'fn':
        return this.text(node.v, size, { bold })
      case 'style':
        return this.node(node.body, { size, bold: node.bold })
      case 'bigop':
        return this.large(node.v, 1.45 * size, size)
      case 'frac':
        return this.fraction(node, look)
      case 'scripts':
        return this.scripts(node, look)
      case 'sqrt':
        return this.root(node.body, node.index, look)
      case 'delim':
        return this.delimited(node, look)
      case 'accent':
        return node.wide ? this.wideAccent(node.a, node.body, look) : this.accent(node.a, node.body, look)
    }
  }

  /** A large operator among letters of a size. It is moved to their middle as far as its height allows. */
  private large(v: string, own: number, size: number): LargeBox {
    const font = this.font(own, false, false)
    this.context.font = font
    const measured = this.context.measureText(v)
    const [left, right] = bearings(measured)
    const [before, after] = [0.12 * size, 0.16 * size]
    const [a, d] = [0.78 * own, 0.24 * own]
    const { actualBoundingBoxAscent: up = a, actualBoundingBoxDescent: down = d } = measured
    const drop = Math.max(up - a, Math.min((up - down) / 2 - AXIS * size, d - down))
    return {
      w: before + measured.width - left - right + after,
      a,
      d,
      top: up - drop,
      bottom: down + drop,
      draw(x, y, target) {
        target.font = font
        target.textAlign = 'left'
        target.textBaseline = 'alphabetic'
        target.fillText(v, x + before - left, y + drop)
      },
    }
  }

  private symbol(node: MathSymbol, { size, bold }: Look, space: Space): MathBox {
    return this.text(node.v, size, { bold, italic: node.italic === true && !bold }, space)
  }

  private row({ items }: MathRow, look: Look): MathBox {
    const boxes: { box: MathBox; x: number }[] = []
    let w = 0
    items.forEach((node, i) => {
      const before = items[i - 1]
      if (before) w += gapBetween(before, node) * look.size
      if (before && isSymbol(node) && node.v === '′') w += this.leanOf(before, look)
      const box = isSymbol(node) ? this.symbol(node, look, spaceOf(node, before, items[i + 1])) : this.node(node, look)
      boxes.push({ box, x: w })
      w += box.w
    })
    return {
      w,
      a: Math.max(0, ...boxes.map(({ box }) => box.a)),
      d: Math.max(0, ...boxes.map(({ box }) => box.d)),
      draw: (left, y, target) => {
        for (const { box, x } of boxes) box.draw(left + x, y, target)
      },
    }
  }

  private fraction({ num, den, noLine }: MathFraction, look: Look): MathBox {
    const { size } = look
    const small = { ...look, size: Math.max(9, 0.86 * size) }
    const [over, under] = [this.node(num, small), this.node(den, small)]
    const [axis, gap, line] = [AXIS * size, 0.12 * size, Math.max(1, 0.05 * size)]
    const w = Math.max(over.w, under.w) + 0.3 * size
    return {
      w,
      a: axis + gap + over.d + over.a,
      d: gap - axis + under.a + under.d + line,
      draw(x, y, target) {
        over.draw(x + (w - over.w) / 2, y - axis - gap - over.d, target)
        under.draw(x + (w - under.w) / 2, y - axis + gap + under.a + line, target)
        if (!noLine) target.fillRect(x + 0.08 * size, y - axis, w - 0.16 * size, line)
      },
    }
  }

  private scripts(node: MathScripts, look: Look): MathBox {
    const { size } = look
    const { base } = node
    const small = { ...look, size: Math.max(8, 0.62 * size) }
    const sup = node.sup && this.node(node.sup, small)
    const sub = node.sub && this.node(node.sub, small)
    if (base.t === 'bigop') {
      const sign = this.large(base.v, 1.45 ** 2 * size, size)
      return base.integral ? besideIntegral(sign, sup, sub, size) : limits(sign, sup, sub, size)
    }
    const box = this.node(base, look)
    if (base.t === 'fn' && base.limits) return limits({ ...box, top: box.a, bottom: box.d }, sup, sub, size)
    return besides(box, sup, sub, size, sup ? this.leanOf(base, look) : 0)
  }

  private root(body: MathNode, index: MathNode | undefined, look: Look): MathBox {
    const { size } = look
    const inner = this.node(body, look)
    const small = index && this.node(index, { ...look, size: Math.max(8, 0.55 * size) })
    const [pad, line, hook] = [0.12 * size, Math.max(1, 0.05 * size), 0.55 * size]
    const overhang = small ? Math.max(0, small.w - 0.4 * hook) : 0
    const [up, down] = [inner.a + pad + line, inner.d + 0.05 * size]
    const end = hook + inner.w + 0.1 * size
    return {
      w: overhang + end,
      a: up + (small ? Math.max(0, small.a + small.d - 0.4 * up) : 0),
      d: down,
      draw(left, y, target) {
        const x = left + overhang
        strokeLine(target, line, [
          [x, y - 0.35 * (up + down) + down],
          [x + 0.25 * hook, y - 0.42 * (up + down) + down],
          [x + 0.55 * hook, y + down],
          [x + hook, y - up],
          [x + end, y - up],
        ])
        small?.draw(left, y - 0.45 * up, target)
        inner.draw(x + hook + 0.05 * size, y, target)
      },
    }
  }

  private delimited({ l, r, body }: MathDelimited, look: Look): MathBox {
    const { size } = look
    const inner = this.node(body, look)
    const stretches = Math.max(inner.a + inner.d, size) > 1.15 * size
    const more = stretches ? 0.05 * size : 0
    const width = (stretches ? 0.42 : 0.36) * size
    const bracket = (sign: string): ((x: number, y: number, target: Target) => void) => {
      const outline = stretches ? OUTLINES.get(sign) : undefined
      if (outline) {
        return (x, y, target) => {
          const [top, bottom] = [y - inner.a - more, y + inner.d + more]
          strokeLine(target, Math.max(1, 0.055 * size), outline(x, top, bottom, width))
        }
      }
      const text = this.text(sign, size)
      return (x, y, target) => text.draw(x + (width - text.w) / 2, y, target)
    }
    const [open, close] = [bracket(l), bracket(r)]
    const start = l ? width : 0
    return {
      w: start + inner.w + (r ? width : 0),
      a: Math.max(inner.a, 0.78 * size) + more,
      d: Math.max(inner.d, 0.24 * size) + more,
      draw(x, y, target) {
        if (l) open(x, y, target)
        inner.draw(x + start, y, target)
        if (r) close(x + start + inner.w, y, target)
      },
    }
  }

  /** How far a slanted letter such as f leans over what stands behind its upper end. */
  private leanOf(node: MathNode, { size, bold }: Look): number {
    const only = onlySymbol(node)
    if (!only?.italic || bold) return 0
    this.context.font = this.font(size, true, false)
    const [, right] = bearings(this.context.measureText(only.v))
    return Math.max(0, -right - ITALIC.after * size)
  }

  /** How high the ink of letters reaches; null for anything else, and where that can't be measured. */
  private inkOf(body: MathNode, look: Look): number | null {
    if (body.t === 'row' && body.items.length > 0) {
      const heights = body.items.map(item => this.inkOf(item, look))
      return heights.every(height => height !== null) ? Math.max(...heights) : null
    }
    if (!isSymbol(body) || body.v === '') return null
    const { size, bold } = look
    this.context.font = this.font(size, body.italic === true && !bold, bold)
    return this.context.measureText(body.v).actualBoundingBoxAscent ?? null
  }

  private accent(sign: string, letter: MathNode, look: Look): MathBox {
    const { size } = look
    const body = withoutDot(letter)
    const inner = this.node(body, look)
    const room = 0.28 * size
    const mark = this.text(sign, 0.8 * size)
    // The mark's own font is still set.
    const below = this.context.measureText(sign).actualBoundingBoxDescent ?? 0
    const ink = this.inkOf(body, look)
    const lift = ink === null ? inner.a - 0.6 * room : ink + 0.09 * size + below
    // Over slanted letters it stands a little to the right.
    const shift = onlySymbol(body)?.italic && !look.bold ? 0.05 * size : 0
    return {
      w: inner.w,
      a: inner.a + room,
      d: inner.d,
      draw(x, y, target) {
        inner.draw(x, y, target)
        mark.draw(x + (inner.w - mark.w) / 2 + shift, y - lift, target)
      },
    }
  }

  /** A line or an arrow over all of the body. */
  private wideAccent(sign: string, body: MathNode, look: Look): MathBox {
    const { size } = look
    const inner = this.node(body, look)
    const room = 0.28 * size
    const ink = this.inkOf(body, look)
    const lift = ink === null ? inner.a + 0.35 * room : ink + 0.14 * size
    // Over a narrow letter there is still an arrow.
    const more = sign === '→' ? Math.max(0, 0.36 * size - (inner.w - 4)) / 2 : 0
    return {
      w: inner.w,
      a: inner.a + room,
      d: inner.d,
      draw(x, y, target) {
        inner.draw(x, y, target)
        const [end, top] = [x + inner.w - 2 + more, y - lift]
        const line = Math.max(1, 0.05 * size)
        strokeLine(target, line, [
          [x + 2 - more, top],
          [end, top],
        ])
        if (sign !== '→') return
        strokeLine(target, line, [
          [end - 4, top - 3],
          [end, top],
          [end - 4, top + 3],
        ])
      },
    }
  }
}

/** Draws a line in the colour of the letters. */
function strokeLine(target: Target, width: number, corners: readonly Corner[]): void {
  target.strokeStyle = target.fillStyle
  target.lineWidth = width
  target.setLineDash([])
  polyline(target, corners)
  target.stroke()
}

/** An empty group: a place to fill in. */
const placeholder = (size: number): MathBox => ({
  w: 0.5 * size,
  a: 0.7 * size,
  d: 0.2 * size,
  draw(x, y, target) {
    const [left, top, right, bottom] = [x + 1, y - 0.65 * size, x + 1 + 0.45 * size, y + 0.15 * size]
    target.save()
    target.strokeStyle = 'rgba(128,128,128,.7)'
    target.lineWidth = 1
    target.setLineDash([2, 2])
    target.beginPath()
    target.moveTo(left, top)
    target.lineTo(right, top)
    target.lineTo(right, bottom)
    target.lineTo(left, bottom)
    target.closePath()
    target.stroke()
    target.restore()
  },
})

const heightOf = (box: MathBox | undefined): number => (box ? box.a + box.d : 0)

/** Scripts above and below their base. */
function limits(base: LargeBox, sup: MathBox | undefined, sub: MathBox | undefined, size: number): MathBox {
  const inner = Math.max(base.w, sup?.w ?? 0, sub?.w ?? 0)
  const gap = 0.08 * size
  return {
    w: inner + 0.1 * size,
    a: base.a + (sup ? heightOf(sup) + gap : 0),
    d: base.d + (sub ? heightOf(sub) + gap : 0),
    draw(x, y, target) {
      const middle = ({ w }: MathBox): number => x + (inner - w) / 2
      base.draw(middle(base), y, target)
      sup?.draw(middle(sup), y - base.top - gap - sup.d, target)
      sub?.draw(middle(sub), y + base.bottom + gap + sub.a, target)
    },
  }
}

/** How high and how low scripts behind something stand, and the size of it all. */
function sidePlaces(base: MathBox, sup: MathBox | undefined, sub: MathBox | undefined, size: number) {
  const up = sup ? Math.max(0.55 * base.a, sup.d + 0.35 * size) : 0
  const down = sub ? Math.max(0.18 * size, sub.a - 0.35 * size) : 0
  const a = Math.max(base.a, sup ? up + sup.a : 0)
  const d = Math.max(base.d, sub ? down + sub.d : 0)
  return { up, down, a, d }
}

/** Scripts behind their base; `lean`: how much further right the upper one stands. */
function besides(
  base: MathBox,
  sup: MathBox | undefined,
  sub: MathBox | undefined,
  size: number,
  lean: number,
): MathBox {
  const { up, down, a, d } = sidePlaces(base, sup, sub, size)
  return {
    w: base.w + Math.max(sup ? lean + sup.w : 0, sub?.w ?? 0) + 0.06 * size,
    a,
    d,
    draw(x, y, target) {
      base.draw(x, y, target)
      sup?.draw(x + base.w + lean, y - up, target)
      sub?.draw(x + base.w, y + down, target)
    },
  }
}

/** Scripts at both ends of an integral. It leans to the right, so the lower one begins further left. */
function besideIntegral(sign: LargeBox, sup: MathBox | undefined, sub: MathBox | undefined, size: number): MathBox {
  const { up, down, a, d } = sidePlaces(sign, sup, sub, size)
  const [over, under] = [sign.w - 0.1 * size, sign.w - 0.35 * size]
  const high = sup ? Math.max(up, Math.min(sign.top - 0.4 * size, a - sup.a)) : 0
  const low = sub ? Math.max(down, Math.min(sign.bottom, d - sub.d)) : 0
  return {
    w: Math.max(sign.w, sup ? over + sup.w + 0.2 * size : 0, sub ? under + sub.w + 0.2 * size : 0),
    a,
    d,
    draw(x, y, target) {
      sign.draw(x, y, target)
      sup?.draw(x + over, y - high, target)
      sub?.draw(x + under, y + low, target)
    },
  }
}

// ---- brackets that grow ----

type Outline = (x: number, top: number, bottom: number, width: number) => Corner[]

const round =
  (start: (x: number, bend: number) => number, control: (x: number, bend: number) => number): Outline =>
  (x, top, bottom, width) => {
    const bend = 0.6 * width
    const first: Corner = [start(x, bend), top]
    return [first, ...curve(first, [control(x, bend), (top + bottom) / 2], [start(x, bend), bottom])]
  }

const curly =
  (side: 1 | -1): Outline =>
  (x, top, bottom, width) => {
    const [bend, center, middle, height] = [0.6 * width, x + width / 2, (top + bottom) / 2, bottom - top]
    const [out, near] = [center + (side * bend) / 2, center - (side * bend) / 4]
    const tip: Corner = [center - (side * bend) / 2, middle]
    const upper: Corner = [center, middle - 0.12 * height]
    const lower: Corner = [center, middle + 0.12 * height]
    return [
      [out, top],
      ...curve([out, top], [near, top], upper),
      ...curve(upper, [center, middle], tip),
      ...curve(tip, [center, middle], lower),
      ...curve(lower, [near, bottom], [out, bottom]),
    ]
  }

const angle =
  (side: 1 | -1): Outline =>
  (x, top, bottom, width) => {
    const [center, half] = [x + width / 2, side * 0.3 * width]
    return [
      [center + half, top],
      [center - half, (top + bottom) / 2],
      [center + half, bottom],
    ]
  }

const OUTLINES: ReadonlyMap<string, Outline> = new Map([
  [
    '(',
    round(
      (x, bend) => x + bend + 2,
      (x, bend) => x - 0.3 * bend,
    ),
  ],
  [
    ')',
    round(
      x => x + 2,
      (x, bend) => x + 1.6 * bend,
    ),
  ],
  [
    '[',
    (x, top, bottom, width) => {
      const end = x + 0.6 * width + 2
      return [
        [end, top],
        [x + 3, top],
        [x + 3, bottom],
        [end, bottom],
      ]
    },
  ],
  [
    ']',
    (x, top, bottom, width) => {
      const end = x + 0.6 * width
      return [
        [x + 2, top],
        [end, top],
        [end, bottom],
        [x + 2, bottom],
      ]
    },
  ],
  [
    '|',
    (x, top, bottom, width) => [
      [x + width / 2, top],
      [x + width / 2, bottom],
    ],
  ],
  ['⟨', angle(1)],
  ['⟩', angle(-1)],
  ['{', curly(1)],
  ['}', curly(-1)],
] satisfies [string, Outline][])

/** Lays out an equation in a font of some size in pixels. The context only measures texts. */
export function layoutMath(context: Target, tree: MathNode, size = 24, family: string = MATH_FONTS): MathBox {
  return new Layout(context, family).node(tree, { size, bold: false })
}

/** Size of the picture of a laid out equation in whole pixels. */
export const pictureSize = ({ w, a, d }: MathBox): { w: number; h: number } => ({
  w: Math.ceil(w + 2 * MATH_PADDING),
  h: Math.ceil(a + d + 2 * MATH_PADDING),
})
