// Worksheet functions as macros call them: WorksheetFunction.Sum(...), which raises an error where the function gives
// one, and Application.Sum(...), which returns it.
import { ERR, isErr, RangeRef } from '../../core/index.ts'
import { CellContext, callFunction } from '../../evaluate/index.ts'
import { FUNCS } from '../../evaluate/registry.ts'
import type { Node, Value } from '../../types.ts'
import { EMPTY, type MacroArgs, type MacroValue, type Runtime, VObject } from '../language/index.ts'
import { argNode, refNodes, resultToMacro } from './function-values.ts'
import { err1004, noSuch } from './model-object.ts'
import { XRange } from './range/range.ts'
import type { ExcelOM } from './root.ts'

/** Functions whose result is a reference, which macros get as a range. */
const GIVE_REFERENCES: ReadonlySet<string> = new Set(['INDEX', 'OFFSET', 'INDIRECT'])

/** CountIf and its like: the value of a blank cell looks for 0 there, as the cell itself does. */
const WITH_CRITERIA = /.IFS?$/
const ZERO: Node = { t: 'num', v: 0 }

/** Names that macros write otherwise than formulas do. */
const functionName = (member: string): string => member.toUpperCase().replaceAll('_', '.')

/** Whether a member's name is that of a worksheet function. */
export const isWorksheetFunction = (member: string): boolean => FUNCS.has(functionName(member))

/**
 * The arguments as a formula has them; a range of several areas is as many arguments where a function takes any number.
 */
function nodesOf(name: string, args: MacroArgs, rt: Runtime): Node[] | null {
  const { min = 0, max = Number.POSITIVE_INFINITY } = FUNCS.get(name) ?? {}
  const takesMany = max > 30
  const takesCriteria = WITH_CRITERIA.test(name)
  const nodes: Node[] = []
  for (const value of args) {
    if (value instanceof XRange && value.areas.length > 1) {
      if (!takesMany) return null
      nodes.push(...refNodes(value))
    } else nodes.push(value === EMPTY && takesCriteria ? ZERO : argNode(value, rt))
  }
  // The value of a blank cell is still an argument where the function needs one: CountIf(list, cell.Value).
  while (nodes.length > min && nodes.at(-1)?.t === 'empty') nodes.pop()
  return nodes
}

function resultOf(om: ExcelOM, name: string, args: MacroArgs, rt: Runtime): Value {
  const nodes = nodesOf(name, args, rt)
  if (!nodes) return ERR.VALUE
  om.fresh()
  try {
    return callFunction(name, nodes, new CellContext(om.wb, om.activeSheet, 0, 0))
  } catch {
    return ERR.VALUE
  }
}

/** Calls a worksheet function by the member's name. `strict` raises an error where the function gives one. */
export function callWorksheetFunction(
  om: ExcelOM,
  member: string,
  args: MacroArgs,
  strict: boolean,
  rt: Runtime,
): MacroValue {
  const name = functionName(member)
  if (!FUNCS.has(name)) throw noSuch('WorksheetFunction', member)
  const value = resultOf(om, name, args, rt)
  const result = value instanceof RangeRef && value.isCell && !GIVE_REFERENCES.has(name) ? value.value(0, 0) : value
  if (strict && isErr(result)) {
    const shown = member[0]!.toUpperCase() + member.slice(1)
    throw err1004(`Unable to get the ${shown} property of the WorksheetFunction class`)
  }
  return resultToMacro(om, result, GIVE_REFERENCES.has(name))
}

export class XWorksheetFunction extends VObject {
  readonly om: ExcelOM
  constructor(om: ExcelOM) {
    super()
    this.om = om
  }
  override get typeName(): string {
    return 'WorksheetFunction'
  }
  override get udfSafe(): boolean {
    return true
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroValue {
    return callWorksheetFunction(this.om, name, args, true, rt)
  }
}
