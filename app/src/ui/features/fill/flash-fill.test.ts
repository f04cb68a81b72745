import assert from 'node:assert/strict'
import { test } from 'node:test'
import { fakeHost } from '../../testing/fake-files.ts'
import { messagesOf } from '../../testing/headless.ts'
import { inputsOf, rect, typeRows } from '../../testing/sheet-fixture.ts'

test('Flash Fill does for the column what its examples show', () => {
  const cases: [rows: string[], active: string, column: string[], notice: string][] = [
    [['red apple|apple, red', 'green pear', 'plum'], 'B1', ['apple, red', 'pear, green', 'plum, plum'], '2'],
    [['red apple|rapple', 'green pear'], 'B2', ['rapple', 'gpear'], '1'],
    [['Lee, Ann|Lee', 'von der Heide, Bo', 'Poe'], 'B1', ['Lee', 'von der Heide', 'Poe'], '2'],
    [['Lee, Ann|Ann', 'Ray, Bo Cy', 'Cy Poe'], 'B1', ['Ann', 'Bo Cy', 'Poe'], '2'],
    [['Elm St 8, 10115 Ulm|Elm St 8', 'Oak Rd 12, 20095 Bonn'], 'B1', ['Elm St 8', 'Oak Rd 12'], '1'],
    [['Red Apple|RA', 'Green Pear'], 'B1', ['RA', 'GP'], '1'],
    [['Red Apple|R.A.', 'Green Pear'], 'B1', ['R.A.', 'G.P.'], '1'],
    [['red apple|RED APPLE', 'green pear'], 'B1', ['RED APPLE', 'GREEN PEAR'], '1'],
    [['ann@x.org|ann', 'bob@y.org'], 'B1', ['ann', 'bob'], '1'],
    [['call 555.123.4567 now|(555) 123-4567', '(123) 456 7890'], 'B1', ['(555) 123-4567', '(123) 456-7890'], '1'],
    // Digits stay the text that the example is, and numbers in the way stay.
    [["A-007|'007", 'B-010|', 'C-1|5', 'D-2'], 'B1', ["'007", "'010", '5', "'2"], '2'],
    // The header is no example.
    [['Name|First', 'Ann Lee|Ann', 'Bob Ray', '', 'Cy Poe'], 'B2', ['First', 'Ann', 'Bob', '', ''], '1'],
    // 3/5/1905 is no year, though as a number it is 1891.
    [
      ['about 1834|1834', '3/5/1905', '3 May 1761', '5-Mar-1905'],
      'B2',
      ['1834', "'3/5/1905", '1761', "'5-Mar-1905"],
      '3',
    ],
    [['Paid 3/5/2026|3/5/2026', 'Paid 3/6/2026'], 'B2', ['3/5/2026', '3/6/2026'], '1'],
    [['4/14/2026|4', '12/31/2025'], 'B2', ['4', '12'], '1'],
    [['4/14/2026|2026', '12/31/2025'], 'B2', ['2026', '2025'], '1'],
    [['14:15|15', '8:30'], 'B2', ['15', '30'], '1'],
    [['AB-123|123', 'CD-045', 'none'], 'B2', ['123', '45', ''], '1'],
    // A number in a text is all of it, and codes keep their zeros.
    [['12kg|12', '7.5kg', '-3.25kg', '1,250kg', '0.5kg'], 'B2', ['12', '7.5', '-3.25', '1250', '0.5'], '4'],
    [['10115 Berlin|10115', '01067 Dresden'], 'B2', ['10115', "'01067"], '1'],
    [["030-99 12|'0309912", "'030.9988", 'tel 0309977'], 'B2', ["'0309912", "'0309988", "'0309977"], '2'],
  ]
  for (const [rows, active, column, count] of cases) {
    const { app, notices } = fakeHost()
    typeRows(app, 'A1', rows)
    app.setSelection(rect(active))
    app.flashFill()
    assert.deepEqual(inputsOf(app, `B1:B${rows.length}`), column)
    assert.deepEqual(notices, [`Flash Fill changed ${count} cells.`])
    app.doUndo()
    assert.notDeepEqual(inputsOf(app, `B1:B${rows.length}`), column)
  }
})

test('Flash Fill finds its source further left, too', () => {
  const { app } = fakeHost()
  typeRows(app, 'A1', ['Full name|First|Last|No', 'Ann Meyer|Ann|Meyer|7', 'Bob Ray Poe|Bob', 'Cy Lee|Cy'])
  app.sheet.filteredRows.add(3)
  app.setSelection(rect('C3'))
  app.flashFill()
  assert.deepEqual(inputsOf(app, 'C1:C4'), ['Last', 'Meyer', 'Poe', ''])
})

test('Flash Fill says what it lacks', () => {
  const cases: [rows: string[], active: string, told: string][] = [
    [['x'], 'A1', 'Flash Fill needs data in the column to the left.'],
    [['x', 'y'], 'B2', 'Type an example of the result in the first cell, then use Flash Fill.'],
    [
      ['x|something else', 'y'],
      'B2',
      "Quintabel couldn't find a pattern to fill. Try typing one or two more examples first.",
    ],
  ]
  for (const [rows, active, told] of cases) {
    const { app, notices } = fakeHost()
    typeRows(app, 'A1', rows)
    app.setSelection(rect(active))
    app.flashFill()
    assert.deepEqual([...notices, ...messagesOf(app)], [told])
    assert.equal(app.undo.undos.length, 0)
  }
})
