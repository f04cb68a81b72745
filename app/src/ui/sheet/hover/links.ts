// Links of cells: places in the workbook, addresses on the web, and files. A workbook can come from
// anywhere, so whatever is not an ordinary address is opened only after a question, and programs never.

import { isRunnableName } from '../../../../runnable.ts'
import { KEY } from '../../../engine/core/index.ts'
import { evaluate } from '../../../engine/evaluate/index.ts'
import { deref } from '../../../engine/evaluate/services.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'

/** Where a formula leads that is a call of HYPERLINK as a whole; else null. */
function linkOfFormula(cell: Cell): string | null {
  const { f: tree, sheet } = cell
  if (tree?.t !== 'fn' || tree.name !== 'HYPERLINK' || !tree.args[0]) return null
  try {
    const target = deref(evaluate(tree.args[0], sheet.wb.ctxFor(cell)))
    return typeof target === 'string' ? target : null
  } catch {
    return null
  }
}

/** Addresses that only show a page or begin a message. */
const HARMLESS = /^(?:https?|mailto):/i

/** Where a cell leads, by its link or its formula; null when it has neither. */
export function linkOf(sheet: Sheet, r: number, c: number): string | null {
  const link = sheet.links.size > 0 ? sheet.links.get(KEY(r, c)) : undefined
  if (link !== undefined) return link
  const cell = sheet.getCell(r, c)
  return cell?.isFormula ? linkOfFormula(cell) : null
}

/** The target of a link when it is a web or mail address, which other programs can follow, too; else null. */
export function webAddress(target: unknown): string | null {
  const address = typeof target === 'string' ? target.trim() : ''
  return HARMLESS.test(address) ? address : null
}
/** The same of a cell's link or formula. */
export const webAddressOf = (sheet: Sheet, r: number, c: number): string | null => webAddress(linkOf(sheet, r, c))

/** Whether opening a target could start a program: a file of such a kind, or an address only programs answer to. */
function runsProgram(target: string): boolean {
  const scheme = /^([a-z][a-z\d+.-]+):/i.exec(target)?.[1]?.toLowerCase()
  if (scheme !== undefined && scheme !== 'file') return true
  // Behind "?" and "#" stands no file in an address, but part of the name in a path.
  return [target, target.split(/[?#]/)[0]!].some(path => isRunnableName(decode(path)))
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Opens a link: goes to a place of the workbook, or has the system open anything else. */
export async function openLink(app: App, link: string): Promise<void> {
  if (link.startsWith('#')) {
    const place = link.slice(1)
    // A text that means no place must not become the name of one.
    if (app.parseRefText(place)) app.goToReference(place)
    else await app.dialogs.alert("Reference isn't valid.")
    return
  }
  const target = link.trim()
  if (!HARMLESS.test(target)) {
    if (runsProgram(target)) {
      await app.dialogs.alert(`Quintabel doesn't open links that can start a program:\n\n${target}`)
      return
    }
    const question = `This link opens a file or place outside the workbook:\n\n${target}\n\nOnly open it if you trust where this workbook comes from.`
    if (!(await app.dialogs.confirm(question, undefined, 'Open'))) return
  }
  await app.api.openExternal(target)
}
