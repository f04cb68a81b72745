// Conversations about cells. Files keep them beside the notes that stand for them in older programs, and only there
// say who wrote what.
import { KEY } from '../../../core/index.ts'
import { kid, kids, parse, textOf, unx } from '../../../core/xml.ts'
import type { CellNote } from '../../../workbook/records.ts'
import { relationshipOf, type SheetReading } from '../reading.ts'
import { decodeRef } from '../references.ts'

/** Names of the people who take part, by their ids. */
function people({ get, relsOf }: SheetReading): Map<string, string> {
  const book = relationshipOf(relsOf(''), 'officeDocument')?.target ?? 'xl/workbook.xml'
  const lists = [...relsOf(book).values()].filter(({ type }) => type.endsWith('/person'))
  const persons = lists.flatMap(({ target }) => kids(parse(get(target) ?? ''), 'person'))
  return new Map(persons.map(({ attrs }) => [attrs.get('id') ?? '', unx(attrs.get('displayName') ?? '')]))
}

/** The conversations of a sheet as notes, by their cells: the author began, and each reply begins with its writer. */
export function conversations(sheet: SheetReading): Map<number, CellNote> {
  const notes = new Map<number, CellNote>()
  const part = relationshipOf(sheet.rels, 'threadedComment')?.target
  const xml = part === undefined ? null : sheet.get(part)
  if (xml === null) return notes
  const names = people(sheet)
  for (const comment of kids(parse(xml), 'threadedComment')) {
    const at = decodeRef(comment.attrs.get('ref') ?? '')
    if (!at) continue
    const name = names.get(comment.attrs.get('personId') ?? '') ?? ''
    const text = unx(textOf(kid(comment, 'text')))
    const begun = notes.get(KEY(at.r, at.c))
    if (begun) begun.text += `\n${name || 'Reply'}: ${text}`
    else notes.set(KEY(at.r, at.c), { text, author: name })
  }
  return notes
}
