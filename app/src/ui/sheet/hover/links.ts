// Links of cells: places in the workbook, addresses on the web, and files. A workbook can come from
// anywhere, so whatever is not an ordinary address is opened only after a question, and programs never.

import { isRunnableName } from '../../../../runnable.ts'
import { KEY } from '../../../engine/core/index.ts'
import { evaluate } from '../../../engine/evaluate/index.ts'
import { deref } from '../../../engine/evaluate/services.ts'
import { someNode } from '../../../engine/parser/index.ts'
import type { Node } from '../../../engine/types.ts'
import type { Cell } from '../../../engine/workbook/cell.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'

const call = (name: string, ...args: Node[]): Node => ({ t: 'fn', name, args })
const place = (v: number): Node => ({ t: 'num', v })

/** Functions that hand one of their arguments on, and what calculates the place of that one. */
const CHOOSING: { readonly [name: string]: (args: readonly Node[]) => Node } = {
  IF: args => call('IF', ...args.map((arg, i) => (i > 0 ? place(i) : arg))),
  IFS: args => call('IFS', ...args.map((arg, i) => (i % 2 > 0 ? place(i) : arg))),
  CHOOSE: ([chosen]) => chosen!,
  SWITCH: args =>
    call('SWITCH', ...args.map((arg, i) => (i > 0 && (i % 2 === 0 || i === args.length - 1) ? place(i) : arg))),
  IFERROR: ([first]) => call('IF', call('ISERROR', first!), place(1), place(0)),
  IFNA: ([first]) => call('IF', call('ISNA', first!), place(1), place(0)),
}

/** Where a formula leads whose result is that of HYPERLINK as a whole, perhaps under a condition; else null. */
function linkOfFormula(cell: Cell): string | null {
  const isLink = (node: Node): boolean => node.t === 'fn' && node.name === 'HYPERLINK'
  if (!cell.f || !someNode(cell.f, isLink)) return null
  const resultOf = (node: Node): unknown => deref(evaluate(node, cell.sheet.wb.ctxFor(cell)))
  try {
    let tree: Node | undefined = cell.f
    while (tree && !isLink(tree)) {
      if (tree.t === 'paren') tree = tree.a
      else if (tree.t === 'fn' && Object.hasOwn(CHOOSING, tree.name)) {
        tree = tree.args[Math.trunc(Number(resultOf(CHOOSING[tree.name]!(tree.args))))]
      } else return null
    }
    const target = tree?.t === 'fn' && tree.args[0] ? resultOf(tree.args[0]) : null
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
