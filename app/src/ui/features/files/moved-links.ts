// Links to files, when the document goes to another folder. What it names from its own folder is named by its whole
// path then: beside the new place may be another file with the same name. What lies beside or below the new place needs
// no folder: both go on together when they are copied.
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import type { Workbook } from '../../../engine/index.ts'
import { withMembers } from '../../../engine/workbook/object-moves.ts'
import { extensionOf, folderOf, pathFrom, placeFrom } from './paths.ts'

type Change = (target: string) => string

/** Cells, persons, pages, and files that are named from the user's own folder. */
const NO_FILE = /^(?:$|[#~]|www\.|[a-z][a-z\d+.-]+:)/i

/**
 * Passes the targets of a workbook's links to other workbooks, and those of its cells and drawings, through `change`.
 */
function changeLinks({ props, sheets }: Workbook, change: Change): void {
  if (props.links) {
    props.links = props.links.map(link =>
      // Without an extension it is no file, but what stands for one that the document doesn't name.
      extensionOf(link.target) ? { ...link, target: change(link.target) } : link,
    )
  }
  for (const sheet of sheets) {
    const links = [...sheet.links].map(([key, target]) => [key, change(target)] as const)
    if (links.some(([key, target]) => target !== sheet.links.get(key))) sheet.links = new Map(links)
    for (const o of withMembers(sheet.objects as DrawingObject[])) if (o.link) o.link = change(o.link)
  }
}

/** Targets that have their whole paths only because their workbook has no place yet. */
const withoutPlace = new WeakMap<Workbook, ReadonlySet<string>>()

/**
 * Has the links of a document lead to the same files from another place; null stands for none. Returns what takes this
 * back when the document stays where it is.
 */
export function keepLinks(wb: Workbook, from: string | null, to: string | null): () => void {
  const waiting = from === null ? withoutPlace.get(wb) : undefined
  const stays = from === null ? to === null || !waiting : to !== null && folderOf(from) === folderOf(to)
  if (stays) return () => {}
  const before = new Map<string, string>()
  changeLinks(wb, target => {
    if (NO_FILE.test(target) || (waiting && !waiting.has(target))) return target
    const now = pathFrom(to, placeFrom(from, target))
    before.set(now, target)
    return now
  })
  if (to === null) withoutPlace.set(wb, new Set(before.keys()))
  return () => changeLinks(wb, target => before.get(target) ?? target)
}

/**
 * Notes which files of queries lie below the folder that a document is written to. They are found there again when all
 * of it was copied to another computer, where their whole paths lead nowhere.
 */
export function noteFilesBeside({ queries }: Workbook, from: string | null, to: string): void {
  const isMoved = from !== null && folderOf(from) !== folderOf(to)
  // The records stay: queries may be refreshed meanwhile.
  for (const query of queries) {
    const { source } = query
    if (!('path' in source)) continue
    const beside = pathFrom(to, source.path)
    if (beside !== source.path) query.source = { ...source, beside }
    else if (isMoved) {
      const { beside: _, ...left } = source
      query.source = left
    }
  }
}
