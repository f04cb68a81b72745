import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject } from '../../../drawing/records.ts'
import { macroBook } from '../testing.ts'

const control = (name: string, record: object, more: object = {}): DrawingObject =>
  ({
    ...{ kind: 'control', id: name, name, anchor: { r: 4, c: 1, dx: 0, dy: 0 }, w: 100, h: 20 },
    ...{ control: record, ...more },
  }) as unknown as DrawingObject

const CASES: readonly (readonly [about: string, code: string, expected: readonly string[]])[] = [
  [
    'a check box for neither writes an error into its cell',
    'With ActiveSheet.CheckBoxes(1): ?.Value: .Value = 2: ?.Value: .Value = True: ?Range("B2"): End With',
    ['-4146 ', ' 2 ', 'True'],
  ],
  [
    'entries from cells give way to those that a macro adds',
    'With ActiveSheet.DropDowns("drop").ControlFormat\n?.ListCount & .List(1)\n.AddItem "new"\n?.ListCount & .ListFillRange\n.AddItem "last": .AddItem "first", 1: ?.List(0) & .List(2)\n.ListIndex = 1\n?Range("C2").Value\nEnd With',
    ['2South', '1', 'firstlast', ' 1 '],
  ],
  [
    'lists count from 0, also where the chosen entry counts from 1',
    'With ActiveSheet.DropDowns("drop")\n.ListIndex = 2: ?.List(.ListIndex - 1) & .List(0) & UBound(.List)\nEnd With\nWith ActiveSheet.box\n.ListIndex = 1: ?.List(.ListIndex): Range("F1:F2").Value = .List: ?Range("F2")\nEnd With',
    ['SouthNorth1', 'South', 'South'],
  ],
  [
    'a range is no link for macros',
    'ActiveSheet.ScrollBars(1) = 900: ?ActiveSheet.ScrollBars(1).Value & Range("D1")',
    ['900'],
  ],
  [
    'all controls of a kind can be set at once, and found by their own names',
    'ActiveSheet.OptionButtons.Enabled = False: ?ActiveSheet.OptionButtons(2).Enabled: ?ActiveSheet.optB.Caption',
    ['False', 'Second'],
  ],
  [
    'choosing an option button leaves its neighbours',
    'ActiveSheet.OptionButtons(2).Value = xlOn: ?ActiveSheet.OptionButtons(1).Value & ActiveSheet.OptionButtons(2).Value',
    ['-41461'],
  ],
  [
    'shapes lead to their controls',
    'With ActiveSheet.Shapes("tick"): ?.Type & .OLEFormat.Object.Value: .Visible = False: End With: ?ActiveSheet.OLEObjects("TICK").Visible',
    ['12True', 'False'],
  ],
]

test('controls of a sheet', async t => {
  for (const [about, code, expected] of CASES) {
    await t.test(about, () => {
      const { wb, run } = macroBook({ H1: 'North', H2: 'South' })
      wb.sheets[0]!.objects = [
        control('Check Box 1', { type: 'checkbox', linked: '$B$2' }),
        control('Drop', { type: 'combo', items: 'H1:H2', linked: 'C2' }),
        control('Scroll Bar 1', { type: 'scroll', linked: 'D1:E2' }),
        control('optA', { type: 'option', value: 1 }),
        control('optB', { type: 'option', value: 0 }, { text: 'Second' }),
        control('box', { type: 'combobox', items: 'H1:H2', activeX: true }),
        control('tick', { type: 'checkbox', activeX: true, value: 1 }),
      ]
      assert.deepEqual(run(code), expected)
    })
  }
})
