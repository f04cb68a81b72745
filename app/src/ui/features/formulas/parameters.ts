// What the arguments of a function are called, read from the catalogue's text: "rate, value1, [value2], ...".
// Where there may be more of them, the names go on counting, pairs in turn.

export interface Parameter {
  name: string
  isOptional: boolean
}

export interface Parameters {
  /** How many are named before the list goes on. */
  count: number
  /** There may be more. */
  isEndless: boolean
  /** The parameter at a place, from 0. */
  at(place: number): Parameter
}

const numberIn = ({ name }: Parameter): string | undefined => /\d+/.exec(name)?.[0]
const countOn = (name: string, by: number): string => name.replace(/\d+/, digits => String(Number(digits) + by))

function readList(args: string): Parameter[] {
  let depth = 0
  return args.split(/, */).flatMap(item => {
    if (item.startsWith('[')) depth++
    const isOptional = depth > 0
    if (item.endsWith(']')) depth--
    const name = item.replace(/[[\]]/g, '')
    return name === '' ? [] : [{ name, isOptional }]
  })
}

export function parametersOf(args: string): Parameters {
  const list = readList(args)
  const gap = list.findIndex(({ name }) => name === '...')
  if (gap < 0) return { count: list.length, isEndless: false, at: place => list[place]! }

  const first = gap > 0 ? list.slice(0, gap) : [{ name: 'value1', isOptional: false }]
  // What is called by the same number comes again together: criteria_range1, criteria1.
  const number = numberIn(first.at(-1)!)
  const again = first.slice(first.findLastIndex(parameter => numberIn(parameter) !== number) + 1)
  const last = list[gap + 1]
  const at = (place: number): Parameter => {
    const further = place - first.length
    if (further < 0) return first[place]!
    const round = Math.floor(further / again.length)
    const name = countOn(again[further % again.length]!.name, round + 1)
    const mayEnd = last && further % again.length === 0
    return mayEnd
      ? { name: `${last.name} or ${name}`, isOptional: round > 0 || last.isOptional }
      : { name, isOptional: true }
  }
  return { count: first.length + (last ? 1 : 0), isEndless: true, at }
}
