// Texts split into fields, at separators or at fixed places.

export interface SplitOptions {
  /** Fields begin at `breaks` instead of at separators. */
  fixed?: boolean
  /** Characters after which a new field begins, ascending. */
  breaks?: readonly number[]
  tab?: boolean
  comma?: boolean
  semicolon?: boolean
  space?: boolean
  /** One more separator. */
  other?: string
  /** Separators side by side count as one. */
  consecutive?: boolean
}

function atPlaces(text: string, breaks: readonly number[]): string[] {
  const ends = [...breaks, text.length]
  return ends.map((end, i) => text.slice(i === 0 ? 0 : ends[i - 1], Math.max(end, ends[i - 1] ?? 0)).trim())
}

function atSeparators(text: string, separators: ReadonlySet<string>, consecutive: boolean): string[] {
  const fields = ['']
  let quoted = false
  for (const ch of text) {
    if (ch === '"') quoted = !quoted
    else if (!quoted && separators.has(ch)) fields.push('')
    else fields[fields.length - 1] += ch
  }
  return consecutive ? fields.filter((field, i) => i === 0 || field !== '') : fields
}

/** The fields of a text; quotes keep separators in a field, and are dropped. */
export function splitText(text: string, options: SplitOptions): string[] {
  if (options.fixed) return atPlaces(text, options.breaks ?? [])
  const { tab, comma, semicolon, space, other, consecutive = false } = options
  const separators = new Set([tab && '\t', comma && ',', semicolon && ';', space && ' ', other].filter(ch => !!ch))
  return separators.size === 0 ? [text] : atSeparators(text, separators as Set<string>, consecutive)
}
