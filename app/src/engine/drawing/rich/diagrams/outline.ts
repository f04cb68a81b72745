// The text of a diagram: one entry a line. Entries that are set in belong to the one above.

export interface DiagramItem {
  text: string
  /** 0 for entries of the first level. */
  level: number
}

/** The entries of a text. A tab or two blanks before an entry set it in by one level. */
export function smartArtItems(text: string): DiagramItem[] {
  return text.split('\n').flatMap(line => {
    const entry = line.trim()
    if (entry === '') return []
    const [tabs] = /^\t*/.exec(line)!
    const [blanks] = /^ */.exec(line)!
    return [{ text: entry, level: tabs.length || Math.floor(blanks.length / 2) }]
  })
}

/** An entry and those below it. */
export interface DiagramNode {
  text: string
  level: number
  children: DiagramNode[]
}

/** The entries as trees: each hangs below the nearest one before it that is less set in. */
export function treesOf(items: readonly DiagramItem[]): DiagramNode[] {
  const roots: DiagramNode[] = []
  const above: DiagramNode[] = []
  for (const item of items) {
    const node: DiagramNode = { ...item, children: [] }
    while (above.length > 0 && above.at(-1)!.level >= item.level) above.pop()
    const siblings = above.at(-1)?.children ?? roots
    siblings.push(node)
    above.push(node)
  }
  return roots
}
