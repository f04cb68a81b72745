// Small pictures of shapes for galleries and panes, in the colour of the text around them.

import type { PathCommand } from '../../../engine/drawing/records.ts'
import { isLine, outlineOf, usualSize } from '../../../engine/drawing/shape/index.ts'
import { arcEnd, arcFrom, curvesOf } from '../../../engine/drawing/shape/outline.ts'

const SVG = 'http://www.w3.org/2000/svg'
const SIDE = 20

/** Commands as the "d" of a page's path element. */
function pathText(cmds: readonly PathCommand[]): string {
  let [x, y] = [0, 0]
  const parts: string[] = []
  const write = (command: PathCommand): void => {
    parts.push(
      command[0] +
        command
          .slice(1)
          .map(at => Math.round(Number(at) * 100) / 100)
          .join(' '),
    )
  }
  for (const command of cmds) {
    if (command[0] === 'A') {
      const arc = arcFrom(x, y, command[1], command[2], command[3], command[4])
      for (const curve of curvesOf(arc)) write(curve)
      ;[x, y] = arcEnd(arc)
      continue
    }
    write(command)
    if (command[0] !== 'Z') [x, y] = command.slice(-2) as [number, number]
  }
  return parts.join('')
}

function element(name: string, attributes: { readonly [name: string]: string | number }): SVGElement {
  const node = document.createElementNS(SVG, name)
  for (const [own, value] of Object.entries(attributes)) node.setAttribute(own, String(value))
  return node
}

/** The outline of a shape in 20 × 20 pixels. */
export function shapeThumb(shape: string): SVGElement {
  const box = element('svg', { width: SIDE, height: SIDE, viewBox: `0 0 ${SIDE} ${SIDE}`, 'aria-hidden': 'true' })
  const usual = usualSize(shape)
  const callout = /Callout/.test(shape)
  const factor = (callout ? 13 : 15) / Math.max(usual.w, usual.h)
  const [w, h] = isLine(shape) ? [14, 14] : [usual.w * factor, Math.max(8, usual.h * factor)]
  const place = `translate(${(SIDE - w) / 2} ${(SIDE - h) / 2 - (callout ? 1 : 0)})`
  const marks = { fill: 'none', stroke: 'currentColor', 'stroke-width': 1.1, 'stroke-linejoin': 'round' }
  const group = element('g', { ...marks, transform: place })
  for (const { cmds, stroke } of outlineOf({ shape }, w, h).paths) {
    if (stroke) group.append(element('path', { d: pathText(cmds) }))
  }
  if (shape === 'arrow' || shape === 'doubleArrow') group.append(element('path', { d: 'M8 14H14V8' }))
  if (shape === 'doubleArrow') group.append(element('path', { d: 'M6 0H0V6' }))
  box.append(group)
  return box
}
