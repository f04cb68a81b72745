// What equations, diagrams and maps are painted on: a canvas has all of it, and so has paper.

/** A gradient under way. */
export interface Gradient {
  addColorStop(offset: number, color: string): void
}

/** The part of a canvas's context that the painters here use. Curves are drawn as short lines, see `paths.ts`. */
export interface Target {
  fillStyle: string | object
  strokeStyle: string | object
  lineWidth: number
  lineCap: 'butt' | 'round' | 'square'
  lineJoin: 'bevel' | 'miter' | 'round'
  globalAlpha: number
  font: string
  textAlign: 'center' | 'end' | 'left' | 'right' | 'start'
  direction: 'inherit' | 'ltr' | 'rtl'
  textBaseline: 'alphabetic' | 'bottom' | 'hanging' | 'ideographic' | 'middle' | 'top'
  save(): void
  restore(): void
  translate(x: number, y: number): void
  rotate(angle: number): void
  setLineDash(dash: number[]): void
  beginPath(): void
  closePath(): void
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  arc(x: number, y: number, radius: number, from: number, to: number, isBack?: boolean): void
  fill(): void
  stroke(): void
  fillRect(x: number, y: number, w: number, h: number): void
  fillText(text: string, x: number, y: number): void
  measureText(text: string): Measured
  createLinearGradient(x1: number, y1: number, x2: number, y2: number): Gradient
}

/** The measures of a text that are used. Only browsers know how far its ink reaches. */
export interface Measured {
  width: number
  actualBoundingBoxLeft?: number
  actualBoundingBoxRight?: number
  actualBoundingBoxAscent?: number
  actualBoundingBoxDescent?: number
}

/** From the middle of a line of text down to its baseline, as a share of the font's size. */
export const MIDDLE = 0.32
