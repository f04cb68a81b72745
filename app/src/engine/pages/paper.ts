// Sheets of paper, in pixels of the screen at 100% zoom: an inch has 96 of them.
import type { PageSetup } from '../workbook/page-setup.ts'

/** Pixels of an inch. */
export const INCH = 96

/** Width and height in inches, by the names that page setups use. */
export const PAPERS: ReadonlyMap<string, readonly [width: number, height: number]> = new Map([
  ['Letter', [8.5, 11]],
  ['Legal', [8.5, 14]],
  ['Tabloid', [11, 17]],
  ['Executive', [7.25, 10.5]],
  ['A3', [11.69, 16.54]],
  ['A4', [8.27, 11.69]],
  ['A5', [5.83, 8.27]],
  ['B5', [6.93, 9.84]],
])

/** A page and the part of it between the margins, in pixels. */
export interface PageSize {
  w: number
  h: number
  left: number
  top: number
  /** Never less than a few pixels, however wide the margins are. */
  roomW: number
  roomH: number
}

/** Room that is left even where margins take the whole page. */
const LEAST_ROOM = 24

const usable = (inches: number): number => (Number.isFinite(inches) && inches > 0 ? inches * INCH : 0)

/** Width and height in inches of a page as it is turned. */
export function paperIn({ paper, landscape }: Pick<PageSetup, 'paper' | 'landscape'>): [width: number, height: number] {
  const [short, long] = PAPERS.get(paper) ?? PAPERS.get('Letter')!
  return landscape ? [long, short] : [short, long]
}

export function pageSizeOf({ paper, landscape, margins }: PageSetup): PageSize {
  const [w, h] = paperIn({ paper, landscape }).map(inches => inches * INCH) as [number, number]
  const left = Math.min(usable(margins.left), w - LEAST_ROOM)
  const top = Math.min(usable(margins.top), h - LEAST_ROOM)
  return {
    w,
    h,
    left,
    top,
    roomW: Math.max(LEAST_ROOM, w - left - usable(margins.right)),
    roomH: Math.max(LEAST_ROOM, h - top - usable(margins.bottom)),
  }
}

/** Papers by their number in files. */
export const PAPER2: ReadonlyMap<number, string> = new Map([
  [1, 'Letter'],
  [3, 'Tabloid'],
  [5, 'Legal'],
  [7, 'Executive'],
  [8, 'A3'],
  [9, 'A4'],
  [11, 'A5'],
  [13, 'B5'],
])
