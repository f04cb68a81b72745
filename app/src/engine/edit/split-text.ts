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

/** A text between quotation marks, in which a doubled one stands for itself. */
const QUOTED = /"((?:[^"]|"")*)"/y

function atSeparators(text: string, separators: ReadonlySet<string>, consecutive: boolean): string[] {
  const fields: string[] = []
  const isEnd = (at: number): boolean => at >= text.length || separators.has(text[at]!)
  // Columns that are aligned with blanks begin with some.
  let at = consecutive && separators.has(' ') ? text.length - text.trimStart().length : 0
  for (;;) {
    QUOTED.lastIndex = at
    const quoted = QUOTED.exec(text)
    let end = at
    if (quoted && isEnd(QUOTED.lastIndex)) {
      end = QUOTED.lastIndex
      fields.push(quoted[1]!.replaceAll('""', '"'))
    } else {
      while (!isEnd(end)) end++
      fields.push(text.slice(at, end))
    }
    if (end >= text.length) return fields
    at = end + 1
    if (!consecutive) continue
    while (at < text.length && isEnd(at)) at++
    if (at >= text.length) return fields
  }
}

/** The fields of a text. Quotation marks around a whole field keep separators in it, and are dropped. */
export function splitText(text: string, options: SplitOptions): string[] {
  if (options.fixed) return atPlaces(text, options.breaks ?? [])
  const { tab, comma, semicolon, space, other, consecutive = false } = options
  const separators = new Set([tab && '\t', comma && ',', semicolon && ';', space && ' ', other].filter(ch => !!ch))
  return separators.size === 0 ? [text] : atSeparators(text, separators as Set<string>, consecutive)
}
