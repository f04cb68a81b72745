// The outlines of countries and US states, with everything that people call them. They come from Natural Earth and the
// US Census Bureau; `data/maps.ts` makes the file.
import shipped from './data/outlines.json' with { type: 'json' }

export interface Outline {
  /** What it is called here; values are stored under it. */
  n: string
  /** Its official number as text. */
  id: string
  /** Polygons of rings of coordinates, x and y in turn. */
  p: readonly (readonly (readonly number[])[])[]
  /** Codes and further names. */
  names: readonly string[]
}

type Shipped = [name: string, id: string, polygons: number[][][], names: string[]]
const outline = ([n, id, p, names]: Shipped): Outline => ({ n, id, p, names })

/** In degrees: longitudes and latitudes. */
export const WORLD: readonly Outline[] = (shipped.world as Shipped[]).map(outline)
/** In units of a finished map of 975 × 610, with y pointing down. */
export const US: readonly Outline[] = (shipped.us as Shipped[]).map(outline)
/** Codes and names of countries that are too small for the map. */
export const WITHOUT_OUTLINE: readonly (readonly string[])[] = shipped.others
