// The notes of cells, which macros call comments.
import { KC, KEY, KR } from '../../../core/index.ts'
import type { CellNote } from '../../../workbook/records.ts'
import type { Sheet } from '../../../workbook/sheet.ts'
import type { MacroArgs, MacroResult, Runtime, VObject } from '../../language/index.ts'
import { XListOf } from '../list.ts'
import { arg, bool, type Members, type ModelObject, members, num, str, udfBlocked } from '../model-object.ts'
import type { XRange } from '../range/range.ts'
import type { ExcelOM } from '../root.ts'
import { SheetObject } from '../sheet-object.ts'
import { XLooks } from './looks.ts'

/** Reads the text, or changes it: all of it, or from some character on. */
function text(comment: XComment, args: MacroArgs, rt: Runtime): MacroResult {
  const given = arg(args, 0, 'text')
  const before = comment.note?.text ?? ''
  if (given === undefined) return before
  if (comment.om.udfMode) throw udfBlocked()
  const added = str(given, rt)
  const start = arg(args, 1, 'start')
  let whole = added
  if (start !== undefined) {
    const at = Math.max(0, Math.round(num(start, rt)) - 1)
    const overwrite = bool(arg(args, 2, 'overwrite') ?? true, rt)
    whole = before.slice(0, at) + added + before.slice(overwrite ? at + added.length : at)
  }
  comment.change({ text: whole })
  return ''
}

const MEMBERS = members<XComment>({
  text: { call: text },
  author: { read: ({ note }) => note?.author ?? '' },
  visible: {
    read: ({ note }) => note?.shown === true,
    write: (comment, v, rt) => comment.change({ shown: bool(v, rt) }),
  },
  delete: {
    call({ om, sheet, key }) {
      sheet.comments.delete(key)
      om.changed(sheet, 'notes')
    },
  },
  parent: { read: ({ om, sheet, key }) => om.cellRange(sheet, KR(key), KC(key)) },
  shape: { read: () => new XLooks() },
})

class XComment extends SheetObject {
  readonly key: number
  constructor(om: ExcelOM, sheet: Sheet, key: number) {
    super(om, sheet)
    this.key = key
  }
  get note(): CellNote | undefined {
    return this.sheet.comments.get(this.key)
  }
  override get typeName(): string {
    return 'Comment'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  override same(other: VObject): boolean {
    return other instanceof XComment && other.sheet === this.sheet && other.key === this.key
  }
  /** Changes the note; a cell without one gets it. */
  change(changes: Partial<CellNote>): void {
    const { om, sheet, key } = this
    const before = this.note ?? { text: '', author: om.env.userName(), note: true }
    sheet.comments.set(key, { ...before, ...changes })
    om.changed(sheet, 'notes')
  }
}

/** The note of the first cell of a range, or Nothing. */
export function noteOf({ om, sheet, first }: XRange): XComment | null {
  const key = KEY(first.r1, first.c1)
  return sheet.comments.has(key) ? new XComment(om, sheet, key) : null
}

/** All notes of a sheet. */
export const notesOn = (om: ExcelOM, sheet: Sheet): XListOf =>
  new XListOf(
    'Comments',
    Array.from(sheet.comments.keys(), key => new XComment(om, sheet, key)),
  )
