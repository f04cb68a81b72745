// Colours that diagrams and maps take from the workbook's theme.

/** What of a theme is needed; colours may lack their "#". */
export interface Colored {
  readonly colors: { readonly [role: string]: string | undefined }
}
export type MaybeColored = Colored | null | undefined

const WITHOUT_THEME = ['#4472c4', '#ed7d31', '#a5a5a5', '#ffc000', '#5b9bd5', '#70ad47']

/** A colour with its "#"; nothing stays nothing. */
const hx = (color: string | undefined): string | undefined =>
  color && !color.startsWith('#') ? `#${color}` : color || undefined

/** The six accent colours. */
export const accentsOf = (theme: MaybeColored): string[] =>
  WITHOUT_THEME.map((color, i) => (theme ? (hx(theme.colors[`accent${i + 1}`]) ?? WITHOUT_THEME[0]!) : color))
