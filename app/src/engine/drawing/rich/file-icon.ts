// Paints the icon of a file that is kept in the workbook: a page with its type, and its name below.
import { type Corner, polygon, polyline } from './paths.ts'
import { MIDDLE, type Target } from './target.ts'

export interface EmbeddedFile {
  name: string
  /** The whole file, base64; linked files have none. */
  base64?: string | undefined
  /** Where a linked file is. */
  path?: string | undefined
  link?: boolean | undefined
  /** Bytes. */
  size?: number | undefined
}

const OTHER = '#5c6670'
const EXT_COLOR: ReadonlyMap<string, string> = new Map(
  [
    ['#d13438', 'pdf'],
    ['#2b579a', 'doc docx'],
    ['#217346', 'xls xlsx csv'],
    ['#e8772e', 'quinta'],
    ['#d24726', 'ppt pptx'],
    ['#8a6d3b', 'zip'],
    ['#8764b8', 'png jpg'],
    ['#c239b3', 'mp3 mp4'],
  ].flatMap(([color, types]) => types!.split(' ').map(type => [type, color!] as const)),
)

/** A name without characters that can't be seen. Some of them turn what follows around: a program looks like a text. */
export const plainName = (name: string): string => name.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '')

function caption(target: Target, name: string, room: number): string {
  let text = name
  while (text.length > 4 && target.measureText(text).width > room) text = text.slice(0, -2)
  return text === name ? name : `${text.slice(0, -1)}…`
}

/** Paints a file's icon into an area that begins at 0. */
export function drawEmbed(target: Target, file: EmbeddedFile, w: number, h: number, textColor = '#222'): void {
  const name = plainName(file.name)
  const type = name.slice(name.lastIndexOf('.') + 1)
  const width = Math.min(0.5 * w, 0.55 * h)
  const height = 1.25 * width
  const [x, y] = [(w - width) / 2, 6]
  const fold: Corner[] = [
    [x + 0.7 * width, y],
    [x + 0.7 * width, y + 0.3 * width],
    [x + width, y + 0.3 * width],
  ]
  const page: Corner[] = [[x, y], fold[0]!, fold[2]!, [x + width, y + height], [x, y + height]]
  target.setLineDash([])
  target.lineJoin = 'miter'
  polygon(target, page)
  target.fillStyle = '#ffffff'
  target.fill()
  target.strokeStyle = '#9aa0aa'
  target.lineWidth = 1.2
  target.stroke()
  polyline(target, fold)
  target.stroke()

  target.fillStyle = EXT_COLOR.get(type.toLowerCase()) ?? OTHER
  target.fillRect(x - 0.08 * width, y + 0.5 * height, 0.8 * width, 0.28 * height)
  const size = Math.round(0.17 * height)
  target.textAlign = 'center'
  target.textBaseline = 'alphabetic'
  target.fillStyle = '#ffffff'
  target.font = `700 ${size}px "Segoe UI", Carlito, sans-serif`
  const label = [...type.toUpperCase()].slice(0, 4).join('') || 'FILE'
  target.fillText(label, x + 0.32 * width, y + 0.64 * height + size * MIDDLE)

  target.fillStyle = textColor
  target.font = '12px "Segoe UI", Carlito, sans-serif'
  target.fillText(caption(target, file.link ? `${name} (link)` : name, w - 6), w / 2, y + height + 6 + 11)
}
