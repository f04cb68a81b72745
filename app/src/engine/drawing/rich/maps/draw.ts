// Paints countries or US states in colours between that of the lowest and that of the highest value.
import { mix } from '../../../core/colors.ts'
import { accentsOf, type MaybeColored } from '../colors.ts'
import { MIDDLE, type Target } from '../target.ts'
import { US, WORLD } from './outlines.ts'
import type { Region, RegionMatch } from './region-names.ts'

export interface MapLook {
  title?: string | undefined
  /** Colours of the lowest and the highest value, as #rrggbb. */
  low?: string | undefined
  high?: string | undefined
}

/** Colours of a map's texts, of regions without a value, and of what lies behind and between them. */
export interface Ground {
  text: string
  region: string
  fill: string
}
const WHITE: Ground = { text: '#404040', region: '#ebebe8', fill: '#ffffff' }

/** Colours of the lowest and the highest value unless others are chosen; a theme has its own for the highest. */
export const LOWEST = '#dbe5f1'
export const HIGHEST = '#2f5597'
const FONTS = 'Calibri, Carlito, sans-serif'

interface Drawn {
  n: string
  rings: readonly (readonly number[])[]
}
interface Plane {
  outlines: readonly Drawn[]
  x: number
  y: number
  w: number
  h: number
}

/** A country's point on the plane: north is up, and what is far from the equator is squeezed a little. */
const projected = (ring: readonly number[]): number[] =>
  ring.map((value, i) => (i % 2 === 0 ? value * Math.cos((ring[i + 1]! * Math.PI) / 360) * 0.9 + 180 : 90 - value))

function planeOf(region: Region): Plane {
  const outlines =
    region === 'us'
      ? US.map(({ n, p }) => ({ n, rings: p.flat() }))
      : WORLD.filter(({ n }) => n !== 'Antarctica').map(({ n, p }) => ({ n, rings: p.flat().map(projected) }))
  const edges = [Infinity, Infinity, -Infinity, -Infinity] as [number, number, number, number]
  for (const { rings } of outlines) {
    for (const ring of rings) {
      for (let i = 0; i < ring.length; i += 2) {
        const [x, y] = [ring[i]!, ring[i + 1]!]
        edges[0] = Math.min(edges[0], x)
        edges[1] = Math.min(edges[1], y)
        edges[2] = Math.max(edges[2], x)
        edges[3] = Math.max(edges[3], y)
      }
    }
  }
  const [x, y, right, bottom] = edges
  return { outlines, x, y, w: right - x, h: bottom - y }
}
const planes = new Map<Region, Plane>()
function plane(region: Region): Plane {
  const known = planes.get(region) ?? planeOf(region)
  planes.set(region, known)
  return known
}

/** A number beside the legend, short: 2.5M, 1.0K, 12.5. */
export function legendLabel(value: number): string {
  const size = Math.abs(value)
  if (size >= 1e6) return `${(value / 1e6).toFixed(1)}M`
  if (size >= 1000) return `${(value / 1000).toFixed(1)}K`
  return String(Math.round(value * 100) / 100)
}

function paintTitle(target: Target, title: string, w: number): void {
  target.textAlign = 'center'
  let size = 16
  const setFont = (): void => void (target.font = `600 ${size}px ${FONTS}`)
  setFont()
  while (size > 8 && target.measureText(title).width > w - 8) {
    size--
    setFont()
  }
  target.fillText(title, w / 2, 20)
}

/** Paints a map into an area that begins at 0. */
export function drawMap(
  target: Target,
  { title, low, high }: MapLook,
  w: number,
  h: number,
  { region, data }: Pick<RegionMatch, 'data' | 'region'>,
  theme?: MaybeColored,
  ground = WHITE,
): void {
  const band = title ? 28 : 0
  // As behind charts: lines between cells can't be told from borders.
  target.fillStyle = ground.fill
  target.fillRect(0, 0, w, h)
  target.textBaseline = 'alphabetic'
  target.fillStyle = ground.text
  if (title) paintTitle(target, title, w)

  const numbers = [...data.values()].filter(value => typeof value === 'number')
  const lowest = numbers.reduce((least, value) => Math.min(least, value), Infinity)
  const highest = numbers.reduce((most, value) => Math.max(most, value), -Infinity)
  const colors = { text: ground.text, low: low || LOWEST, high: high || (theme ? accentsOf(theme)[0]! : HIGHEST) }
  const colorOf = (value: unknown): string => {
    if (typeof value !== 'number') return ground.region
    return mix(colors.low, colors.high, highest === lowest ? 1 : (value - lowest) / (highest - lowest))
  }

  const { outlines, ...box } = plane(region)
  const [roomW, roomH] = [w - 78, h - band - 8]
  const scale = Math.max(0, Math.min(roomW / box.w, roomH / box.h))
  const left = 4 + (roomW - box.w * scale) / 2 - box.x * scale
  const top = band + 4 + (roomH - box.h * scale) / 2 - box.y * scale
  target.setLineDash([])
  target.lineWidth = 0.6
  target.lineJoin = 'round'
  target.strokeStyle = ground.fill
  for (const { n, rings } of outlines) {
    target.beginPath()
    for (const ring of rings) {
      target.moveTo(left + ring[0]! * scale, top + ring[1]! * scale)
      for (let i = 2; i < ring.length; i += 2) target.lineTo(left + ring[i]! * scale, top + ring[i + 1]! * scale)
      target.closePath()
    }
    target.fillStyle = colorOf(data.get(n))
    target.fill()
    target.stroke()
  }
  if (numbers.length > 0)
    paintLegend(target, w - 64, band + 14, Math.min(160, h - band - 40), colors, [highest, lowest])
}

function paintLegend(
  target: Target,
  x: number,
  y: number,
  length: number,
  colors: { low: string; high: string; text: string },
  [highest, lowest]: readonly [number, number],
): void {
  if (length <= 0) return
  const shades = target.createLinearGradient(0, y, 0, y + length)
  shades.addColorStop(0, colors.high)
  shades.addColorStop(1, colors.low)
  target.fillStyle = shades
  target.fillRect(x, y, 12, length)
  target.strokeStyle = '#bbb'
  target.lineWidth = 0.6
  target.beginPath()
  target.moveTo(x + 0.5, y + 0.5)
  target.lineTo(x + 12.5, y + 0.5)
  target.lineTo(x + 12.5, y + length + 0.5)
  target.lineTo(x + 0.5, y + length + 0.5)
  target.closePath()
  target.stroke()
  target.fillStyle = colors.text
  target.font = `11px ${FONTS}`
  target.textAlign = 'left'
  target.fillText(legendLabel(highest), x + 16, y + 4 + 11 * MIDDLE)
  target.fillText(legendLabel(lowest), x + 16, y + length - 4 + 11 * MIDDLE)
}
