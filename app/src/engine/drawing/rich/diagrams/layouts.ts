// The layouts of diagrams by their groups, and the texts that new ones begin with.

export const SMARTART = [
  {
    group: 'List',
    layouts: [
      ['basicBlockList', 'Basic Block List'],
      ['verticalBulletList', 'Vertical Bullet List'],
      ['verticalBoxList', 'Vertical Box List'],
    ],
  },
  {
    group: 'Process',
    layouts: [
      ['basicProcess', 'Basic Process'],
      ['chevronProcess', 'Basic Chevron Process'],
      ['stepUpProcess', 'Step Up Process'],
    ],
  },
  {
    group: 'Cycle',
    layouts: [
      ['basicCycle', 'Basic Cycle'],
      ['radialCycle', 'Basic Radial'],
    ],
  },
  { group: 'Hierarchy', layouts: [['orgChart', 'Organization Chart']] },
  {
    group: 'Relationship',
    layouts: [
      ['basicVenn', 'Basic Venn'],
      ['balance', 'Counterbalance Arrows'],
    ],
  },
  { group: 'Matrix', layouts: [['basicMatrix', 'Basic Matrix']] },
  { group: 'Pyramid', layouts: [['basicPyramid', 'Basic Pyramid']] },
] as const satisfies readonly { group: string; layouts: readonly (readonly [id: string, name: string])[] }[]

type DiagramLayout = (typeof SMARTART)[number]['layouts'][number][0]

const DEFAULT_SAMPLE = 'Plan\nBuild\nTest\nShip'

const SA_SAMPLE: { readonly [layout in DiagramLayout]?: string } = {
  orgChart: 'Director\n\tHead of Sales\n\tHead of Operations\n\t\tPlant Manager\n\tHead of Finance',
  basicMatrix: 'Strengths\nWeaknesses\nOpportunities\nThreats',
  basicVenn: 'Fast\nGood\nCheap',
  basicPyramid: 'Vision\nStrategy\nProjects\nDaily Work',
  balance: 'Costs\nBenefits',
}
const samples: ReadonlyMap<string, string> = new Map(Object.entries(SA_SAMPLE))

/** The text that a new diagram of a layout begins with. */
export const sampleOf = (layout: string): string => samples.get(layout) ?? DEFAULT_SAMPLE

/** First-level entries that a layout has room for, where it doesn't grow with them. */
export const MOST_ENTRIES: ReadonlyMap<string, number> = new Map([
  ['basicVenn', 4],
  ['basicMatrix', 4],
  ['balance', 2],
])
/** Layouts that also show the entries below the first level. */
export const SHOWS_ALL_LEVELS: ReadonlySet<string> = new Set(['verticalBulletList', 'verticalBoxList', 'orgChart'])
