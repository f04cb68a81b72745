// The lines that cells may have around them, by their names in files.

export interface BorderLine {
  label: string
  /** In pixels, which don't grow with the zoom. A double line is two of them. */
  width: number
  /** Lengths of dashes and gaps in turn. */
  dash?: readonly number[]
}

const DASH_DOT = [6, 2, 1, 2]
const DASH_DOT_DOT = [6, 2, 1, 2, 1, 2]

export const BORDER_LINES = {
  thin: { label: 'Thin', width: 1 },
  hair: { label: 'Hair', width: 1, dash: [1, 1] },
  dotted: { label: 'Dotted', width: 1, dash: [1, 2] },
  dashed: { label: 'Dashed', width: 1, dash: [4, 2] },
  dashDot: { label: 'Dash Dot', width: 1, dash: DASH_DOT },
  dashDotDot: { label: 'Dash Dot Dot', width: 1, dash: DASH_DOT_DOT },
  medium: { label: 'Medium', width: 2 },
  mediumDashed: { label: 'Medium Dashed', width: 2, dash: [4, 2] },
  mediumDashDot: { label: 'Medium Dash Dot', width: 2, dash: DASH_DOT },
  mediumDashDotDot: { label: 'Medium Dash Dot Dot', width: 2, dash: DASH_DOT_DOT },
  slantDashDot: { label: 'Slanted Dash Dot', width: 2, dash: [8, 1, 3, 1] },
  thick: { label: 'Thick', width: 3 },
  double: { label: 'Double', width: 1 },
} as const satisfies { readonly [style: string]: BorderLine }

export type BorderStyle = keyof typeof BORDER_LINES
export const BORDER_STYLES = Object.keys(BORDER_LINES) as BorderStyle[]
