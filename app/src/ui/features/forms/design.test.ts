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

test('a frame takes in what it is drawn around, and lies below it', () => {
  const design = newDesign()
  const [inner, outer] = [design.add('optionbutton', 24, 24), design.add('optionbutton', 24, 150)]
  const frame = design.add('frame', 12, 12)
  assert.deepEqual([inner.frame, outer.frame], ['Frame1', undefined])
  assert.deepEqual(design.layers(), [outer, frame, inner])
})

test('controls lie above a page that was made after them, whichever way they came on it', () => {
  const design = newDesign()
  const [covered, moved] = [design.add('textbox', 24, 48), design.add('textbox', 24, 180)]
  const pages = design.add('multipage', 12, 12)
  assert.deepEqual([covered.frame, moved.frame], ['Page1', undefined])
  design.moveTo(moved, 24, 90)
  design.settle(moved)
  const [first, second] = design.pagesOf(pages)
  assert.deepEqual(design.layers(), [pages, first, covered, moved, second])
})

test('pages come and go with their titles, and follow the size of what they stand in', () => {
  const design = newDesign()
  const pages = design.add('multipage', 12, 12)
  const box = design.add('textbox', 24, 48)
  assert.equal(box.frame, 'Page1')
  design.setPages(pages, ['Person', 'Address', 'Notes'])
  design.sizeTo(pages, 300, 180)
  assert.deepEqual(
    design.pagesOf(pages).map(({ name, w }) => [name, w]),
    [1, 2, 3].map(n => [`Page${n}`, 296]),
  )
  design.setPages(pages, ['Notes', 'Person'])
  assert.deepEqual(
    design.pagesOf(pages).map(({ name }) => name),
    ['Page3', 'Page1'],
  )
  assert.ok(design.controls.includes(box) && !design.isBehind(box), 'the page that showed still shows')
  design.remove(pages)
  assert.deepEqual(design.controls, [])
})

test('the Tab key and the keys of buttons can be told', () => {
  const design = newDesign()
  const [ok, box, cancel] = ['commandbutton', 'textbox', 'commandbutton'].map((type, i) => design.add(type, 0, 30 * i))
  ok!['caption'] = 'OK'
  assert.deepEqual([design.roleOf('defaultButton'), design.roleOf('cancelButton')], [ok!.name, undefined])
  design.setTabIndex(box!, 0)
  assert.deepEqual(
    [box, ok, cancel].map(c => design.tabIndex(c!)),
    [0, 1, 2],
  )
  design.record['defaultButton'] = cancel!.name
  assert.equal(design.roleOf('defaultButton'), cancel!.name)
  design.remove(cancel!)
  assert.equal(design.roleOf('defaultButton'), ok!.name)
})
