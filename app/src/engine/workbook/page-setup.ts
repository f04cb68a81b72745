// How a sheet goes on paper.
import type { Sheet } from './sheet.ts'

/** Inches. */
export interface Margins {
  top: number
  bottom: number
  left: number
  right: number
  header: number
  footer: number
}

export interface PageSetup {
  landscape: boolean
  paper: string
  margins: Margins
  /** Percent; used when the sheet is not made to fit pages. */
  scale: number
  /** Pages that the sheet is made to fit on; null for as many as it needs. */
  fitWide: number | null
  fitTall: number | null
  /** Percent at which the program that saved the file had fitted the sheet; null where none did. */
  fittedScale: number | null
  gridlines: boolean
  headings: boolean
  /** The centre section, or "left|center|right". */
  header: string
  footer: string
  /** Rows such as "$1:$3" and columns such as "$A:$B" that every page repeats. */
  titleRows: string
  titleCols: string
  centerH: boolean
  centerV: boolean
  order: 'down' | 'over'
  /** Number of the first page; empty for 1. */
  firstPage: string
  blackWhite: boolean
}

/** A change of some of it; margins that are not given stay. */
export type PageSetupChange = Partial<Omit<PageSetup, 'margins'>> & { margins?: Partial<Margins> }

export const PAGE_DEFAULTS: Readonly<PageSetup> = {
  landscape: false,
  paper: 'Letter',
  margins: { top: 0.75, bottom: 0.75, left: 0.7, right: 0.7, header: 0.3, footer: 0.3 },
  scale: 100,
  fitWide: null,
  fitTall: null,
  fittedScale: null,
  gridlines: false,
  headings: false,
  header: '',
  footer: '',
  titleRows: '',
  titleCols: '',
  centerH: false,
  centerV: false,
  order: 'down',
  firstPage: '',
  blackWhite: false,
}

/** A sheet's page setup, whole: files and macros store only some of its fields. */
export function pageSetupOf({ pageSetup }: Pick<Sheet, 'pageSetup'>): PageSetup {
  const margins = { ...PAGE_DEFAULTS.margins, ...(typeof pageSetup?.margins === 'object' ? pageSetup.margins : {}) }
  return { ...PAGE_DEFAULTS, ...pageSetup, margins }
}
