import assert from 'node:assert/strict'
import { test } from 'node:test'
import { withProcedure } from '../../../engine/macros/code/procedures.ts'
import type { MacroModule } from '../../../engine/workbook/macro-project.ts'
import { FormDesign, renamedIn } from './design.ts'

const newDesign = (): FormDesign => new FormDesign({ name: 'UserForm1' } as MacroModule)

test('controls stay on the grid, and those in a frame go with it', () => {
  const design = newDesign()
  const frame = design.add('frame', 50, 50)
  const box = design.add('checkbox', 70, 70)
  assert.deepEqual([box.name, box.frame, box.x], ['CheckBox1', 'Frame1', 72])
  design.moveTo(frame, -20, 60)
  assert.deepEqual([frame.x, box.x, box.y], [0, 24, 84])
  design.moveTo(box, 240, 12)
  design.settle(box)
  assert.equal(box.frame, undefined)
  design.sizeTo(box, 3, 40)
  design.resize(10, 10)
  assert.deepEqual([box.w, box.h, design.w, design.h], [12, 42, 120, 80])
})

test('a new name must be free; frames, roles and event procedures follow it', () => {
  const design = newDesign()
  const frame = design.add('frame', 0, 0)
  const button = design.add('commandbutton', 10, 10)
  design.record['defaultButton'] = button.name
  assert.equal(design.rename(button, 'frame1') || design.rename(button, '2nd'), false)
  assert.ok(design.rename(button, 'btnOk') && design.rename(frame, 'Box'))
  assert.deepEqual([design.record['defaultButton'], button.frame], ['btnOk', 'Box'])
  assert.equal(
    renamedIn('Sub commandbutton1_Click()\nSub CommandButton10_Click()', 'CommandButton1', 'btnOk'),
    'Sub btnOk_Click()\nSub CommandButton10_Click()',
  )
  const made = withProcedure('Option Explicit\n', 'btnOk_Click')
  assert.deepEqual(made, { code: 'Option Explicit\n\nPrivate Sub btnOk_Click()\n    \nEnd Sub\n', line: 4 })
  assert.deepEqual(withProcedure(made.code, 'BTNOK_Click'), made)
})
