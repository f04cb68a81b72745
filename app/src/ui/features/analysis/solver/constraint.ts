// The dialog that adds constraints to a Solver model, one after the other if wanted, or changes one.
import { RELS, type Relation, type SolverConstraint } from '../../../../engine/analysis/solver/model.ts'
import { solverRefs, solverRhs } from '../../../../engine/analysis/solver/problem.ts'
import { parseInput } from '../../../../engine/core/index.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'
import type { App } from '../../../app.ts'
import { sel } from '../../../widgets/dialogs.ts'
import { keepFocus } from '../../../widgets/focus.ts'
import { el } from '../../../widgets/index.ts'

/** What stands on the right of relations that need nothing there. */
const WORDS: { readonly [rel: string]: string } = { int: 'integer', bin: 'binary' }

/**
 * What is typed on the right. A number may have the signs that it has in cells, such as 1,000, which no formula has.
 */
function limitIn(text: string, sheet: Sheet): string {
  const { value } = parseInput(text)
  return typeof value === 'number' && !solverRhs(text, sheet) ? String(value) : text
}

/** What is wrong with a constraint, or null. */
function mistakeIn({ lhs, rel, rhs }: SolverConstraint, sheet: Sheet): string | null {
  const refs = solverRefs(lhs, sheet)
  if (!refs || refs.length === 0) {
    return 'Cell Reference must be a reference to cells on this sheet, like $D$6 or $D$6:$D$8.'
  }
  if (refs.some(ref => ref.sheet !== sheet)) return 'Cell references must be on the active sheet.'
  if (rel in WORDS) return null
  if (rhs === '') return 'Enter the constraint: a number, a cell, or a formula.'
  if (solverRhs(rhs, sheet)) return null
  return 'Constraint must be a number, a simple reference, or a formula with a numeric value.'
}

/** Asks for constraints, or for what takes the place of one; null when there is none. */
export async function askForConstraints(
  app: App,
  sheet: Sheet,
  given: SolverConstraint | null,
): Promise<SolverConstraint[] | null> {
  const boxes = app.refBoxes(sheet)
  const left = boxes.make(given?.lhs, { 'aria-label': 'Cell Reference', autofocus: true })
  const right = boxes.make(given && !(given.rel in WORDS) ? given.rhs : '', { 'aria-label': 'Constraint' })
  const relations = RELS.map(rel => [rel, rel] as const)
  const relation = boxes.other(
    sel(relations, given?.rel === 'dif' ? '<=' : (given?.rel ?? '<='), { 'aria-label': 'Relation' }),
  )
  const follow = (): void => {
    const word = WORDS[relation.value]
    right.disabled = word !== undefined
    if (word) right.value = word
    else if (Object.values(WORDS).includes(right.value)) right.value = ''
  }
  relation.addEventListener('change', follow)
  follow()

  const taken: SolverConstraint[] = []
  /** Takes the constraint in the fields; false when there is something wrong with it. */
  const take = async (): Promise<boolean> => {
    const rel: Relation = RELS.find(known => known === relation.value) ?? '<='
    const constraint = { lhs: left.value.trim(), rel, rhs: WORDS[rel] ?? limitIn(right.value.trim(), sheet) }
    const mistake = mistakeIn(constraint, sheet)
    if (mistake) {
      await keepFocus(() => app.dialogs.alert(mistake, 'Add Constraint'))
      return false
    }
    taken.push(constraint)
    return true
  }
  const another = async (): Promise<false> => {
    if (!(await take())) return false
    left.value = ''
    right.value = ''
    relation.value = '<='
    follow()
    left.focus()
    return false
  }
  const grid = el(
    'div',
    { class: 'sv-con-grid' },
    el('label', null, 'Cell Reference:'),
    el('span'),
    el('label', null, 'Constraint:'),
    left,
    relation,
    right,
  )
  const { promise } = app.dialogs.modal<string>(
    given ? 'Change Constraint' : 'Add Constraint',
    el('div', { class: 'sv-con' }, grid),
    [
      { label: 'OK', primary: true, run: async () => ((await take()) ? undefined : false) },
      { label: 'Add', run: another },
      { label: 'Cancel' },
    ],
    { width: 460, nomask: true, onClose: boxes.release },
  )
  const answer = await promise
  return answer === 'OK' || taken.length > 0 ? taken : null
}
