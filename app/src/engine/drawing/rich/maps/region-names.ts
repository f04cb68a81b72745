// Finds out which countries or states the names of a list mean, however they are written.
import type { MapRow } from './map-values.ts'
import { type Outline, US, WITHOUT_OUTLINE, WORLD } from './outlines.ts'

export type Region = 'us' | 'world'

export interface RegionMatch {
  region: Region
  /** Values by the names of the outlines, in the order of the list. */
  data: Map<string, unknown>
  /** Names without an outline on this map, as they stand in the list. */
  unmatched: string[]
  /** Those among them that are countries, too small for the map. */
  missing: string[]
  /** Outlines that several names of the list mean; they have the value of the last one. */
  repeated: string[]
}

/** What else countries are called, by the name of their outline. */
const ALIAS: { readonly [name: string]: readonly string[] } = {
  'United States of America': ['usa', 'us', 'united states', 'america'],
  'United Kingdom': [
    'uk',
    'great britain',
    'britain',
    'england',
    'united kingdom of great britain and northern ireland',
  ],
  Ireland: ['republic of ireland'],
  China: ['prc', 'pr china'],
  Taiwan: ['taiwan, china', 'taiwan province of china', 'republic of china', 'chinese taipei'],
  'N. Cyprus': ['northern cyprus'],
  Russia: ['russian federation'],
  'South Korea': ['korea'],
  Czechia: ['czech republic'],
  "Côte d'Ivoire": ['ivory coast', 'cote d ivoire'],
  'Dem. Rep. Congo': ['drc', 'congo (kinshasa)', 'congo-kinshasa', 'dr congo', 'congo dr'],
  Congo: ['congo (brazzaville)', 'congo-brazzaville', 'congo republic'],
  'Bosnia and Herz.': ['bosnia'],
  'United Arab Emirates': ['uae'],
  'Dominican Rep.': ['dominican republic'],
  'Central African Rep.': ['central african republic'],
  'S. Sudan': ['south sudan'],
  'W. Sahara': ['western sahara'],
  'Solomon Is.': ['solomon islands'],
  'Eq. Guinea': ['equatorial guinea'],
  eSwatini: ['eswatini', 'swaziland'],
  Macedonia: ['north macedonia', 'macedonia, fyr', 'fyrom', 'former yugoslav republic of macedonia'],
  'Falkland Is.': ['falkland islands'],
  Myanmar: ['burma'],
  Netherlands: ['holland', 'kingdom of the netherlands'],
  'Timor-Leste': ['east timor'],
  Vietnam: ['viet nam'],
  Laos: ['lao pdr'],
  Libya: ['libyan arab jamahiriya'],
  Kyrgyzstan: ['kyrgyz republic'],
  Slovakia: ['slovak republic'],
  Egypt: ['egypt, arab rep.'],
  Iran: ['islamic republic of iran'],
  Venezuela: ['venezuela, rb', 'bolivarian republic of venezuela'],
  Bolivia: ['plurinational state of bolivia'],
  Yemen: ['yemen, rep.'],
  Turkey: ['türkiye'],
  'Puerto Rico': ['puerto rico (us)'],
  Palestine: [
    'west bank and gaza',
    'palestinian territories',
    'palestinian territory',
    'occupied palestinian territory',
  ],
  'North Korea': ["korea, dem. people's rep.", 'dprk'],
}

const STATE_CODES =
  'AL:Alabama AK:Alaska AZ:Arizona AR:Arkansas CA:California CO:Colorado CT:Connecticut DE:Delaware FL:Florida ' +
  'GA:Georgia HI:Hawaii ID:Idaho IL:Illinois IN:Indiana IA:Iowa KS:Kansas KY:Kentucky LA:Louisiana ME:Maine ' +
  'MD:Maryland MA:Massachusetts MI:Michigan MN:Minnesota MS:Mississippi MO:Missouri MT:Montana NE:Nebraska NV:Nevada ' +
  'NH:New_Hampshire NJ:New_Jersey NM:New_Mexico NY:New_York NC:North_Carolina ND:North_Dakota OH:Ohio OK:Oklahoma ' +
  'OR:Oregon PA:Pennsylvania RI:Rhode_Island SC:South_Carolina SD:South_Dakota TN:Tennessee TX:Texas UT:Utah ' +
  'VT:Vermont VA:Virginia WA:Washington WV:West_Virginia WI:Wisconsin WY:Wyoming DC:District_of_Columbia'

/** Names of states by their codes of two letters. */
const STATE_ABBR: ReadonlyMap<string, string> = new Map(
  STATE_CODES.split(' ').map(entry => {
    const [code, name] = entry.split(':')
    return [code!, name!.replaceAll('_', ' ')]
  }),
)

const FULL = new Map([
  ['rep', 'republic'],
  ['dem', 'democratic'],
  ['st', 'saint'],
  ['fed', 'federal'],
  ['federation', 'federal'],
  ['n', 'north'],
  ['s', 'south'],
  ['w', 'west'],
])
const SMALL = new Set(['the', 'of', 'and'])
/** What official names begin with. */
const STYLE = /^(?:(?:federal )?republic|kingdom|state|commonwealth) /

/**
 * A name in the form in which two of them are compared: "Congo, Dem. Rep." is "The Democratic Republic of the Congo".
 */
function nameForm(name: string): string {
  const text = name.normalize('NFD').replace(/\p{M}/gu, '').trim().toLowerCase()
  const turned = text.replace(/^([^,(]+)[,(]\s*([^,()]+)\)?$/, '$2 $1')
  const words = turned.replace(/['’.]/g, '').split(/[^\p{L}\p{N}]+/u)
  const telling = words.filter(word => word !== '' && !SMALL.has(word)).map(word => FULL.get(word) ?? word)
  return telling.join(' ') || text
}

/** Outlines by the forms of their names. What stands first wins: own names over codes, codes over nicknames. */
function indexOf(outlines: readonly Outline[], more: Iterable<readonly [string, string]>): Map<string, string> {
  const index = new Map<string, string>()
  const add = (name: string, outline: string): void => {
    const form = nameForm(name)
    if (!index.has(form)) index.set(form, outline)
  }
  for (const { n } of outlines) add(n, n)
  for (const { n, names } of outlines) for (const name of names) add(name, n)
  for (const [name, n] of more) add(name, n)
  return index
}

const countries = indexOf(
  WORLD,
  Object.entries(ALIAS).flatMap(([n, names]) => names.map(name => [name, n] as const)),
)
/** How newspapers shorten the names of states: other than by two letters. */
const STATE_SHORT =
  'Ala:AL Ariz:AZ Ark:AR Calif:CA Colo:CO Conn:CT Del:DE Fla:FL Ill:IL Ind:IN Kan:KS Mass:MA Mich:MI Minn:MN Miss:MS ' +
  'Mont:MT Neb:NE Nev:NV Okla:OK Ore:OR Penn:PA Tenn:TN Tex:TX Wash:WA WVa:WV Wis:WI Wyo:WY'
const shortStates = STATE_SHORT.split(' ').map(entry => {
  const [short, code] = entry.split(':')
  return [short!, STATE_ABBR.get(code!)!] as const
})

const states = indexOf(US, [
  ...STATE_ABBR,
  ...shortStates,
  ['Washington DC', 'District of Columbia'],
  ['Washington, DC', 'District of Columbia'],
])
const MORE_SMALL = [
  'Cabo Verde',
  'China, Hong Kong SAR',
  'China, Macao SAR',
  'Faeroe Islands',
  'Holy See',
  'Hong Kong SAR',
  'Hong Kong SAR, China',
  'Macao SAR',
  'Macao SAR, China',
  'Macau',
  'Micronesia',
  'Micronesia, Fed. Sts.',
  'Sint Maarten',
  'Saint Martin',
  'Vatican',
  'Vatican City',
]
const small = new Set([...WITHOUT_OUTLINE.flat(), ...MORE_SMALL].map(nameForm))

/**
 * The outline of a name, also with what it is: "Kingdom of Spain", "New York State". Some lists give two: "Myanmar
 * (Burma)".
 */
function outlineOf(index: ReadonlyMap<string, string>, text: string): string | undefined {
  const form = nameForm(text)
  const found = index.get(form) ?? index.get(form.replace(STYLE, '').replace(/ state$/, ''))
  const both = found === undefined ? /^([^()]+)\(([^()]+)\)\s*$/.exec(text) : null
  if (!both) return found
  const [first, second] = both.slice(1).map(name => index.get(nameForm(name)))
  return first === second ? first : undefined
}

/** Finds the outlines of a list of names with their values: either countries or US states, whatever fits better. */
export function matchRegions(rows: readonly MapRow[]): RegionMatch {
  const found = rows.map(([text, value, isLeftOut]) => ({
    text,
    value,
    isLeftOut,
    us: outlineOf(states, text),
    world: outlineOf(countries, text),
  }))
  const count = (region: Region): number => found.filter(row => row[region] !== undefined).length
  const [inUs, inWorld] = [count('us'), count('world')]
  // CA and DE can be both. A list of nothing but such codes is one of states.
  const hasCode = found.some(({ text, us, world }) => us && world && /^\s*[a-z]{2}\s*$/i.test(text))
  const region = inUs > inWorld || (inUs === inWorld && hasCode) ? 'us' : 'world'
  const data = new Map<string, unknown>()
  const repeated = new Set<string>()
  const shown = found.filter(row => !row.isLeftOut)
  for (const row of shown) {
    const outline = row[region]
    if (outline === undefined) continue
    if (data.has(outline)) repeated.add(outline)
    data.set(outline, row.value)
  }
  const others = shown.filter(row => row[region] === undefined)
  return {
    region,
    data,
    unmatched: others.map(({ text }) => text),
    repeated: [...repeated],
    missing: region === 'us' ? [] : others.map(({ text }) => text).filter(text => small.has(nameForm(text))),
  }
}
