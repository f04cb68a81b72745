// Makes the shipped outlines of countries and US states for map charts, with the names and codes that people use for
// them. Run `node data/maps.ts` after a new version of the packages `world-atlas` and `us-atlas`. The names come from
// the package `i18n-iso-countries`, which only this script reads: install it for the moment with
// `npm install --no-save i18n-iso-countries`, or name the folder that it is in as an argument.
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { feature, type Topology } from 'topojson-client'

type Point = [x: number, y: number]

/** Display name, code, polygons of rings of coordinates in turn, and further names. */
type Shipped = [name: string, id: string, polygons: number[][][], names: string[]]

const read = (path: string): unknown => JSON.parse(readFileSync(createRequire(import.meta.url).resolve(path), 'utf8'))

/** The polygons of each outline of an atlas. */
function outlines(path: string, object: string): { id: string; name: string; polygons: Point[][][] }[] {
  const atlas = read(path) as Topology
  return feature(atlas, atlas.objects[object]).features.map(({ id, properties, geometry: { type, coordinates } }) => ({
    id: String(id ?? ''),
    name: String(properties?.name),
    polygons: (type === 'Polygon' ? [coordinates] : coordinates) as Point[][][],
  }))
}

const areaOf = (ring: readonly Point[]): number =>
  ring.reduce((sum, [x, y], i) => {
    const [nx, ny] = ring[(i + 1) % ring.length]!
    return sum + x * ny - nx * y
  }, 0) / 2

/** Countries across the 180th meridian go on at the right instead of beginning again at the left. */
function inOnePiece(ring: Point[]): Point[] {
  const crosses = ring.some(([x], i) => i > 0 && Math.abs(x - ring[i - 1]![0]) > 180)
  return crosses ? ring.map(([x, y]) => [x < 0 ? x + 360 : x, y]) : ring
}

/**
 * A ring without points that can't be told apart, as numbers in turn. Outer rings run one way and holes the other, so
 * that both ways of filling give the same.
 */
function flat(ring: Point[], isHole: boolean, unit: number): number[] {
  const rounded = ring.map(([x, y]): Point => [Math.round(x / unit), Math.round(y / unit)])
  const points = rounded.filter(([x, y], i) => i === 0 || x !== rounded[i - 1]![0] || y !== rounded[i - 1]![1])
  if (points.length < 4) return []
  if (areaOf(points) > 0 === isHole) points.reverse()
  return points.flat().map(value => Number((value * unit).toFixed(1)))
}

const flatAll = (polygons: Point[][][], unit: number): number[][][] =>
  polygons
    .map(rings => rings.map((ring, i) => flat(inOnePiece(ring), i > 0, unit)).filter(ring => ring.length > 0))
    .filter(rings => rings.length > 0)

// ---- names ----

const folder = process.argv[2]
const names = createRequire(folder ? pathToFileURL(join(folder, 'index.js')) : import.meta.url)
const codes = names('i18n-iso-countries/codes.json') as [two: string, three: string, id: string][]
const english = names('i18n-iso-countries/langs/en.json') as { countries: { [code: string]: string | string[] } }

const namesOf = ([two, three]: readonly string[]): string[] => [two!, three!, ...[english.countries[two!] ?? []].flat()]
const byId = new Map(codes.map(code => [code[2], namesOf(code)]))

const world = outlines('world-atlas/countries-110m.json', 'countries').map(({ id, name, polygons }): Shipped => {
  // Without a number of its own, Kosovo has its names all the same.
  const further = byId.get(id) ?? [...byId.values()].find(known => known.includes(name)) ?? []
  return [name, id, flatAll(polygons, 0.1), further.filter(known => known !== name)]
})
const drawn = new Set(world.flatMap(([name, , , further]) => [name, ...further]))
const us = outlines('us-atlas/states-albers-10m.json', 'states')
  .filter(({ id }) => Number(id) <= 56)
  .map(({ id, name, polygons }): Shipped => [name, id, flatAll(polygons, 0.5), []])

const shipped = { world, us, others: [...byId.values()].filter(known => !known.some(name => drawn.has(name))) }
writeFileSync(
  new URL('../app/src/engine/drawing/rich/maps/data/outlines.json', import.meta.url),
  `${JSON.stringify(shipped)}\n`,
)
console.log(`${world.length} countries, ${us.length} states, ${shipped.others.length} countries without an outline`)
