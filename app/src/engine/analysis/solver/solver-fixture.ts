// Models on sheets for tests, written as people see them.
import { parseAddr } from '../../core/index.ts'
import { Workbook } from '../../index.ts'
import type { CellValue } from '../../types.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { newModel, RELS, type SolverConstraint, type SolverModel, type SolverOptions } from './model.ts'

export interface Cells {
  readonly [address: string]: string | number
}
export interface Wanted extends Partial<Omit<SolverModel, 'cons' | 'opts'>> {
  /** As "$B$1 <= 5", "$B$1 int" or "$B$1 bin". */
  readonly cons?: readonly string[]
  readonly opts?: Partial<SolverOptions>
}

function constraintOf(text: string): SolverConstraint {
  const [lhs = '', word = '', ...rest] = text.split(' ')
  const rel = RELS.find(known => known === word) ?? '<='
  return { lhs, rel, rhs: rel === 'int' ? 'integer' : rel === 'bin' ? 'binary' : rest.join(' ') }
}

export function modelWith({ cons = [], opts, ...wanted }: Wanted): SolverModel {
  const model = { ...newModel(), ...wanted, cons: cons.map(constraintOf) }
  Object.assign(model.opts, opts)
  return model
}

/** A sheet with these inputs, the first of a new workbook. */
export function sheetWith(cells: Cells): Sheet {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [address, input] of Object.entries(cells)) {
    const { r, c } = parseAddr(address)!
    wb.setInput(sheet, r, c, String(input))
  }
  return sheet
}

export function valueAt(sheet: Sheet, address: string): CellValue {
  const { r, c } = parseAddr(address.replaceAll('$', ''))!
  return sheet.getValue(r, c)
}

/** Two products that need wood and hours. */
export const MIX: Cells = {
  B1: 'Chairs',
  C1: 'Tables',
  A2: 'Amount',
  A3: 'Profit',
  B3: 45,
  C3: 80,
  D3: '=SUMPRODUCT(B2:C2,B3:C3)',
  A5: 'Wood',
  B5: 5,
  C5: 20,
  D5: '=SUMPRODUCT(B$2:C$2,B5:C5)',
  F5: 400,
  A6: 'Hours',
  B6: 10,
  C6: 15,
  D6: '=SUMPRODUCT(B$2:C$2,B6:C6)',
  F6: 450,
}
export const MIX_MODEL: Wanted = { obj: '$D$3', vars: '$B$2:$C$2', cons: ['$D$5:$D$6 <= $F$5:$F$6'], method: 'simplex' }
