import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { parseAddr } from '../../../../engine/core/index.ts'
import { Workbook } from '../../../../engine/index.ts'
import type { App } from '../../../app.ts'
import { headlessApp, memoryHost } from '../../../testing/headless.ts'
import { notices } from '../../../widgets/index.ts'
import { WORKBOOK } from '../../../window/undo/index.ts'
import { parseRange } from '../../tables/index.ts'

const LIST = ['Item', 'Group', 'Amount', 'Tea', 'East', 30, 'Salt', 'West', 10, 'Rice', 'East', 20, 'Oil', 'North', 40]

/** A window with a list in A1:C5 of its first sheet, and another sheet. */
async function open(): Promise<App> {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  for (const [i, value] of LIST.entries()) wb.setValue(sheet!, Math.floor(i / 3), i % 3, value)
  wb.addSheet('Notes')
  let copied = { text: '', html: '' }
  const host = Object.assign(memoryHost(), {
    clipWrite: async (content: typeof copied) => {
      copied = content
      return true
    },
    clipRead: async () => copied,
  })
  const app = headlessApp(host)
  app.settings.macroSetting = 'enable'
  await app.loadWorkbook(wb, null)
  app.dialogs.confirm = async () => true
  return app
}

const select = (app: App, address: string): void => app.setSelection(parseRange(address)!)
function type(app: App, address: string, text: string): void {
  const { r, c } = parseAddr(address)!
  app.selectCell(r, c)
  app.commitEdit({ r, c, uid: app.sheet.uid }, text)
}

/** What a workbook holds, without what follows its contents. */
function contentsOf({ wb }: App): unknown {
  const { sheets } = wb.serialize()
  return sheets.map(
    ({ cells, styles = [], filter, tables, merges, condFormats = [], validations, pageSetup, freeze, name }) => ({
      cells: cells.map(([r, c, input, style]) => [r, c, input, styles[style]]).sort(),
      rules: condFormats.map(({ id: _id, ...rule }) => rule),
      ...{ filter, tables, merges, validations, pageSetup, freeze, name },
    }),
  )
}

async function recorded(app: App, steps: readonly ((app: App) => unknown)[]): Promise<string> {
  await app.startRecording({ name: 'Macro1' })
  for (const step of steps) await step(app)
  await app.stopRecording()
  return app.vbaModules().at(-1)!.code
}
const linesIn = (code: string): string[] =>
  code
    .split('\n')
    .slice(4, -1)
    .map(line => line.trim())

before(async () => {
  await headlessApp().stopRecording()
})

/** What the user does, and lines that the macro has then. Run again, it must leave the same workbook behind. */
const CASES: readonly (readonly [
  title: string,
  steps: readonly ((app: App) => unknown)[],
  lines?: readonly string[],
])[] = [
  [
    'formats of the records that a filter leaves',
    [
      app => select(app, 'B2'),
      app => app.filterBySelected(),
      app => select(app, 'A2:C5'),
      app => app.applyStyle({ fill: '#ffc7ce', bold: true }),
      app => app.applyBorder('all'),
      app => app.fontSizeStep(1),
      app => app.fillDir('down'),
    ],
  ],
  [
    'a text with a line break, and a formula as it was understood',
    [app => type(app, 'E1', 'a "b"\nc'), app => type(app, 'E2', '=sum(c2:c5')],
    ['ActiveCell.FormulaR1C1 = "a ""b""" & vbLf & "c"', 'ActiveCell.FormulaR1C1 = "=SUM(RC[-2]:R[3]C[-2])"'],
  ],
  [
    'the last two numbers above it stay two',
    [
      app => app.toggleRelRefs(),
      app => app.moveActive(0, 2),
      app => app.jumpEdge(1, 0),
      app => app.moveActive(1, 0),
      app => app.commitEdit({ r: 5, c: 2, uid: app.sheet.uid }, '=SUM(C4:C5)'),
    ],
    ['ActiveCell.FormulaR1C1 = "=SUM(R[-2]C:R[-1]C)"'],
  ],
  ['what AutoCorrect made of a text', [app => type(app, 'E1', '(c) 2027')], ['ActiveCell.FormulaR1C1 = "© 2027"']],
  [
    'what was undone is not done again, and what was redone is',
    [
      app => select(app, 'A2'),
      app => app.deleteRows(),
      app => app.doUndo(),
      app => type(app, 'E4', 'x'),
      app => app.doUndo(),
      app => app.doRedo(),
    ],
    ['Range("E4").Select', 'ActiveCell.FormulaR1C1 = "x"'],
  ],
  [
    'of several ranges, all are unmerged, and only the last one is merged',
    [
      app => select(app, 'E1:F1'),
      app => app.merge('cells'),
      app => app.selectCell(0, 4),
      app => app.selectCell(2, 4, false, true),
      app => app.selectCell(3, 5, true),
      app => app.merge('cells'),
      app => app.merge('unmerge'),
    ],
    ['Range("E3:F4").Merge', 'Selection.UnMerge'],
  ],
  [
    'a table with a blank record is sorted whole',
    [
      app => select(app, 'A2'),
      app => app.doCreateTable(parseRange('A1:C5')!, true, null),
      app => select(app, 'A3:C3'),
      app => app.clearContents(),
      app => select(app, 'C2'),
      app => app.sortQuick(1),
    ],
    ['ActiveSheet.ListObjects("Table1").Range.Sort Key1:=Range("C1"), Order1:=xlAscending, Header:=xlYes'],
  ],
  [
    'a balance goes on from the record that was inserted above it',
    [
      app => type(app, 'D2', '=C2'),
      app => type(app, 'D3', '=D2+C3'),
      app => select(app, 'D3:D5'),
      app => app.fillDir('down'),
      app => select(app, 'A4'),
      app => app.insertRows(),
      app => type(app, 'C4', '7'),
      app => type(app, 'D4', '=D3+C4'),
    ],
  ],
  [
    'days and prices from another program are no bare numbers',
    [
      app => app.api.clipWrite({ text: '2027-05-09\t$3.50\t12%\t4', html: '', own: '' }),
      app => select(app, 'E1'),
      app => app.paste(),
    ],
    ['Range("H1").Value = 4'],
  ],
  [
    'totals of a table make room for records from another program',
    [
      app => select(app, 'A2'),
      app => app.doCreateTable(parseRange('A1:C5')!, true, null),
      app => app.toggleTotalRow(),
      app => app.api.clipWrite({ text: 'Jam\tEast\t5\nFig\tWest\t6', html: '', own: '' }),
      app => select(app, 'A6'),
      app => app.paste(),
    ],
    ['Range("A6").Value = "Jam"'],
  ],
  [
    'what a filter hides is not filled down',
    [app => select(app, 'B3'), app => app.filterBySelected(), app => select(app, 'C2:C5'), app => app.fillDir('down')],
  ],
  [
    'formats that end up different are written for the cells that got them',
    [
      app => select(app, 'A2:A3'),
      app => app.applyStyle({ size: 20 }),
      app => select(app, 'A1:A3'),
      app => app.fontSizeStep(1),
    ],
    ['Range("A1").Font.Size = 12', 'Range("A2:A3").Font.Size = 22'],
  ],
  [
    'an added sheet is found again whatever it is called',
    [
      app => app.insertSheet(),
      app => type(app, 'A1', 'new'),
      app => app.activateSheet(app.wb.sheets[0]!),
      app => type(app, 'F1', 'old'),
      app => app.activateSheet(app.wb.sheets[1]!),
      app => type(app, 'A2', 'again'),
    ],
    ['Dim newSheet As Worksheet', 'Set newSheet = ActiveSheet', 'newSheet.Select'],
  ],
  [
    'four sort keys',
    [
      app =>
        app.sortRange(parseRange('A1:C5')!, [{ col: 1 }, { col: 2, dir: -1 }, { col: 0 }, { col: 1, dir: -1 }], true),
    ],
  ],
  [
    'rows that a filter hides are spared, on the sheet and in a table',
    [
      app => select(app, 'A1'),
      app => app.doCreateTable(parseRange('A1:C5')!, true, 'TableStyleMedium2'),
      app => app.setFilterCriteria(1, { values: ['East'], blanks: false }),
      app => select(app, 'A2:C5'),
      app => app.clearContents(),
    ],
    ['Selection.SpecialCells(xlCellTypeVisible).ClearContents'],
  ],
  [
    'replacing spares the records that a filter hides, in a selection and on the whole sheet',
    [
      app => select(app, 'B2'),
      app => app.filterBySelected(),
      app => select(app, 'A2:C5'),
      app => app.replaceAll({ what: 'a', with: 'o', lookIn: 'formulas', within: 'sheet' }),
      app => select(app, 'A1'),
      app => app.replaceAll({ what: 't', with: 'd', lookIn: 'formulas', within: 'sheet' }),
    ],
  ],
  [
    'records and columns of a table come and go, and it takes in what is typed below',
    [
      app => select(app, 'A1'),
      app => app.doCreateTable(parseRange('A1:C5')!, true, 'TableStyleMedium2'),
      app => select(app, 'B3:B4'),
      app => app.insertTableRows(),
      app => select(app, 'C6'),
      app => app.deleteTableRows(),
      app => type(app, 'A7', 'Ink'),
      app => app.toggleTotalRow(),
      app => select(app, 'C7'),
      app => app.moveActive(0, 1, false, true),
      app => app.insertTableCols(),
      app => select(app, 'C3'),
      app => app.deleteTableCols(),
    ],
    [
      'Selection.ListObject.ListRows.Add 2',
      'Selection.ListObject.ListRows.Add 2',
      'Selection.ListObject.ListRows(5).Delete',
      'Selection.ListObject.ListRows.Add',
      'Selection.ListObject.ListColumns.Add 1',
      'Selection.ListObject.ListColumns(3).Delete',
    ],
  ],
  [
    'grouped sheets all get what the active one got',
    [
      app => app.setGroup(app.wb.sheets.map(({ uid }) => uid)),
      app => select(app, 'B2:B3'),
      app => app.applyBorder('all', { style: 'double', color: '#ff0000' }),
      app => type(app, 'D1', '=1+1'),
      app => select(app, 'A2:A3'),
      app => app.insertRows(),
      app => select(app, 'A5'),
      app => app.shiftCells(app.range, 'right', true),
      app => select(app, 'D1:D3'),
      app => app.fillDir('down'),
      app => select(app, 'D1:D4'),
      app => app.autoSum(),
      app => select(app, 'A1'),
      app => app.deleteCols(),
    ],
  ],
  [
    'formats taken up by the painter',
    [
      app => app.applyStyle({ bold: true }),
      app => app.formatPainter(),
      app => select(app, 'B2'),
      app => app.applyPainter(),
    ],
    ['Selection.Copy'],
  ],
  [
    'some columns of the records that a filter shows, with what they calculate',
    [
      app => type(app, 'D1', 'Twice'),
      app => type(app, 'D2', '=C2*2'),
      app => type(app, 'D4', '=C4*2'),
      app => select(app, 'A1'),
      app => app.toggleFilter(),
      app => app.setFilterCriteria(1, { values: ['East'], blanks: false }),
      app => select(app, 'A1:A5'),
      app => {
        app.sel.ranges = [...app.sel.ranges, parseRange('D1:D5')!]
      },
      app => app.copy(),
      app => app.activateSheet(app.wb.sheets[1]!),
      app => app.paste(),
    ],
  ],
  [
    'rows inserted after copying are empty, and what was copied can be pasted again',
    [
      app => select(app, 'A5:C5'),
      app => app.copy(),
      app => select(app, 'A3'),
      app => app.insertRows(),
      app => select(app, 'E1'),
      app => app.paste(),
    ],
    ['Application.CutCopyMode = False', 'ActiveSheet.Paste'],
  ],
  [
    'several rows and columns at once',
    [
      app => app.selectCols(1),
      app => app.applyStyle({ italic: true }),
      app => app.selectRows(1),
      app => app.selectRows(3, false, true),
      app => app.applyStyle({ bold: true }),
      app => app.clearFormats(),
      app => app.deleteRows(),
    ],
    ['Rows("2:2,4:4").Select', 'Range("4:4").EntireRow.Delete'],
  ],
  [
    'one entry for a whole column, and a row below the headings, which looks like the records',
    [
      app => select(app, 'A1:C1'),
      app => app.applyStyle({ bold: true }),
      app => select(app, 'A2'),
      app => app.insertRows(),
      app => app.selectCols(5),
      app => app.commitEdit({ r: 0, c: 5, uid: app.sheet.uid }, 'x', { fillSelection: true }),
    ],
    ['Selection.EntireRow.Insert Shift:=xlDown, CopyOrigin:=xlFormatFromRightOrBelow'],
  ],
  [
    'records at both ends of a list, over which its rules go on',
    [
      app => select(app, 'C2:C5'),
      app => app.setValidation({ type: 'whole', op: 'gt', v1: '0' }),
      app => app.cfAdd({ type: 'cellIs', op: 'gt', v1: 20, style: { bold: true } }),
      app => select(app, 'A6'),
      app => app.insertRows(),
      app => select(app, 'A2'),
      app => app.insertRows(),
    ],
  ],
  [
    'borders of whole rows and columns',
    [
      app => app.selectRows(2),
      app => app.applyBorder('all'),
      app => app.selectCols(4),
      app => app.applyBorder('outside'),
    ],
  ],
  [
    'page setup says only what changed',
    [app => app.setPageSetup({ landscape: true, titleRows: '$1:$1' })],
    ['.PrintTitleRows = "$1:$1"', '.Orientation = xlLandscape'],
  ],
]
for (const [title, steps, lines = []] of CASES) {
  test(title, async () => {
    const app = await open()
    const code = await recorded(app, steps)
    const written = linesIn(code)
    assert.deepEqual(
      written.filter(line => lines.includes(line)),
      lines,
      code,
    )
    const other = await open()
    await recorded(other, [])
    other.vbaModules().at(-1)!.code = code
    other.vbaChanged()
    const failures: unknown[] = []
    other.macroError = error => void failures.push(error)
    await other.runMacro('Macro1')
    assert.deepEqual(failures, [], code)
    assert.deepEqual(contentsOf(other), contentsOf(app), code)
  })
}

test('counted from the active cell, a macro works elsewhere', async () => {
  const app = await open()
  await app.toggleRelRefs()
  const code = await recorded(app, [
    app => type(app, 'E2', '=C2*2'),
    app => app.fillDrag(parseRange('E2')!, parseRange('E2:E3')!, false),
    app => select(app, 'E2:F3'),
    app => app.applyStyle({ bold: true }),
  ])
  const other = await open()
  await recorded(other, [])
  other.vbaModules().at(-1)!.code = code
  other.vbaChanged()
  select(other, 'A2')
  await other.runMacro('Macro1')
  const { sheet } = other
  assert.deepEqual([sheet.getValue(3, 4), sheet.getStyle(3, 5).bold, sheet.getValue(1, 4)], [40, true, null])
})

const down = (app: App): void => app.moveActive(1, 0)
const enter = (app: App, text: string): void => void app.commitEdit({ ...app.sel.active, uid: app.sheet.uid }, text)

/**
 * What the user does with the list, lines of the macro, and what it leaves where the list is
 * longer and another cell is selected.
 */
const NEXT_WEEK: readonly (readonly [
  title: string,
  steps: readonly ((app: App) => unknown)[],
  lines: readonly string[],
  cells: { readonly [address: string]: string | number | null },
])[] = [
  [
    'Ctrl with an arrow key leads to the end of the data, and keys go on from there',
    [app => app.selectCell(0, 0), app => app.jumpEdge(1, 0), down, app => enter(app, 'Jam')],
    ['Selection.End(xlDown).Select'],
    { A6: 'Ink', A7: 'Pen', A8: 'Jam' },
  ],
  [
    'a total below the data sums up all of them',
    [app => app.selectCell(0, 2), app => app.jumpEdge(1, 0), down, app => enter(app, '=SUM(C2:C5)')],
    ['Selection.End(xlDown).Select'],
    { C8: 106 },
  ],
  [
    'also where a blank row parts it from them',
    [app => app.selectCell(0, 2), app => app.jumpEdge(1, 0), down, down, app => enter(app, '=SUM(C2:C5)')],
    ['Selection.End(xlDown).Select'],
    { C8: null, C9: 106 },
  ],
  [
    'below the last cell of the sheet',
    [app => app.jumpLast(), down, app => enter(app, '9')],
    ['ActiveCell.SpecialCells(xlLastCell).Select'],
    { C6: 5, C7: 1, C8: 9 },
  ],
  [
    'from a cell to the last one of the sheet',
    [app => app.selectCell(1, 0), app => app.jumpLast(true), app => app.clearContents()],
    ['Range("A2").Select', 'Range(Selection, ActiveCell.SpecialCells(xlLastCell)).Select'],
    { A1: 'Item', A2: null, C7: null },
  ],
  [
    'with Shift it selects the data',
    [
      app => app.selectCell(0, 0),
      app => app.jumpEdge(1, 0, true),
      app => app.jumpEdge(0, 1, true),
      app => app.moveActive(-1, 0, true),
      app => app.copy(),
      app => select(app, 'E1'),
      app => app.paste(),
      app => app.clearFormats(),
    ],
    ['Range(Selection, Selection.End(xlDown)).Select', 'Range(Selection, Selection.End(xlToRight)).Select'],
    { G6: 5, E7: null },
  ],
  [
    'the records that a filter leaves, and none that it hides',
    [
      app => select(app, 'B3'),
      app => app.filterBySelected(),
      app => app.selectCell(0, 0),
      app => app.jumpEdge(1, 0, true),
      app => app.clearContents(),
    ],
    ['Range(Selection, Selection.End(xlDown)).Select'],
    { A2: 'Tea', A3: null, A5: 'Oil', A6: null, A7: null },
  ],
  [
    'from the headings down to the first record that a filter leaves',
    [
      app => select(app, 'B5'),
      app => app.filterBySelected(),
      app => app.selectCell(0, 0),
      down,
      app => app.jumpEdge(0, 1, true),
      app => app.applyStyle({ bold: true }),
      app => app.clearAllFilters(),
      app => app.selectCell(0, 0),
      app => app.jumpEdge(1, 0),
      app => app.selectAll(),
      app => app.copy(),
      app => select(app, 'E1'),
      app => app.paste(),
    ],
    [
      'Do: ActiveCell.Offset(1, 0).Select: Loop While ActiveCell.EntireRow.Hidden',
      'With ActiveCell',
      '.CurrentRegion.Select',
    ],
    { E7: 'Pen' },
  ],
  [
    'totals below the numbers that the data decided',
    [app => app.selectCell(1, 2), app => app.jumpEdge(1, 0, true), app => app.autoSum()],
    [],
    { C6: 5, C8: 106 },
  ],
  [
    'totals in the blank cells that were selected below the list',
    [
      app => app.selectCell(0, 1),
      app => app.jumpEdge(1, 0),
      app => app.moveActive(1, 0),
      app => app.moveActive(0, 1, true),
      app => app.autoSum(),
    ],
    ['Selection.Cells(1, 2).FormulaR1C1 = "=SUM(R[" & 2 - Selection.Row & "]C:R[-1]C)"'],
    { C6: 5, C8: 106 },
  ],
  [
    'the same, counted from the active cell',
    [
      app => app.toggleRelRefs(),
      app => app.jumpEdge(1, 0),
      app => app.moveActive(1, 0),
      app => app.moveActive(0, 1),
      app => app.moveActive(0, 1, true),
      app => app.autoSum(),
    ],
    [
      'Selection.Cells(1, 2).FormulaR1C1 = "=SUM(R[" & Selection.Cells(1, 2).Offset(-1, 0).End(xlUp).Row + 1 - Selection.Row & "]C:R[-1]C)"',
    ],
    { C6: 5 },
  ],
  ['totals of whole columns', [app => app.selectCols(2), app => app.autoSum()], [], { C6: 5, C8: 106 }],
  [
    'records below a table, and formulas in its columns',
    [
      app => app.doCreateTable({ r1: 0, c1: 0, r2: app.sheet.usedBounds().r2, c2: 2 }, true, null),
      app => app.selectCell(0, 0),
      app => app.jumpEdge(1, 0),
      down,
      app => enter(app, 'Jam'),
      app => app.selectCell(1, 3),
      app => enter(app, '=C2*2'),
    ],
    ['ActiveSheet.ListObjects("Table1").ListColumns(4).DataBodyRange.FormulaR1C1 = "=RC[-1]*2"'],
    { A8: 'Jam', D7: 2, D8: 0 },
  ],
  [
    'all records that a filter leaves, from the first one that shows',
    [
      app => select(app, 'B3'),
      app => app.filterBySelected(),
      app => app.selectFirst(1, 0),
      app => app.jumpEdge(1, 0, true),
      app => app.deleteRows(),
    ],
    ['Do While ActiveCell.EntireRow.Hidden: ActiveCell.Offset(1, 0).Select: Loop'],
    { A2: 'Tea', A3: 'Rice', A4: 'Oil', A5: null },
  ],
  [
    'the last cell that shows',
    [app => select(app, 'B2'), app => app.filterBySelected(), app => app.jumpLast(), app => enter(app, '9')],
    [],
    { C2: 30, C4: 9, C7: 1 },
  ],
  [
    'the records that a filter leaves, also when they stood together',
    [
      app => select(app, 'B2'),
      app => app.sortQuick(1),
      app => app.filterBySelected(),
      app => select(app, 'A2:A3'),
      app => app.deleteRows(),
    ],
    ['Selection.SpecialCells(xlCellTypeVisible).EntireRow.Delete'],
    { A2: 'Oil', A5: 'Pen' },
  ],
  [
    'a total of all that stands above it, counted from the active cell',
    [
      app => app.toggleRelRefs(),
      app => app.jumpEdge(1, 0),
      app => app.moveActive(1, 0),
      app => enter(app, '=COUNTA(A2:A5)'),
      app => app.moveActive(1, 0),
      app => app.commitEdit({ r: 6, c: 0, uid: app.sheet.uid }, '=COUNTA(A2:A5)*10'),
    ],
    [
      'ActiveCell.FormulaR1C1 = "=COUNTA(R[" & ActiveCell.Offset(-1, 0).End(xlUp).Row + 1 - ActiveCell.Row & "]C:R[-1]C)"',
    ],
    { B8: 6, B9: 60 },
  ],
  [
    'the list that a sort found by itself',
    [app => select(app, 'C3'), app => app.sortQuick(1)],
    ['Range("A1").CurrentRegion.Sort Key1:=Range("C1"), Order1:=xlAscending, Header:=xlYes'],
    { A2: 'Pen', A3: 'Ink', A7: 'Oil' },
  ],
  [
    'a formula that is filled as far as the data beside it, and its results',
    [
      app => app.selectCell(1, 3),
      app => enter(app, '=C2*2'),
      app => app.fillDownDoubleClick(),
      app => app.copy(),
      app => app.paste('values'),
    ],
    ['Selection.Copy'],
    { D6: 10, D7: 2, D8: null },
  ],
  [
    'all of the list around a column that was filled',
    [
      app => app.selectCell(1, 3),
      app => enter(app, '=C2*2'),
      app => app.fillDownDoubleClick(),
      app => app.selectAll(),
      app => app.clearContents(),
    ],
    ['ActiveCell.CurrentRegion.Select', 'Range("D2").Activate'],
    { A1: null, A6: null, D7: null },
  ],
  [
    'the list that a dialog has shown as selected',
    [
      app => select(app, 'C3'),
      app => {
        const selected = app.selSnapshot()
        app.setSelection(parseRange('A1:C5')!, { r: 2, c: 2 })
        app.restoreSel(selected)
        app.sortRange(parseRange('A1:C5')!, [{ col: 2, dir: 1 }], true)
      },
    ],
    ['Range("C3").Select', 'Range("A1").CurrentRegion.Sort Key1:=Range("C1"), Order1:=xlAscending, Header:=xlYes'],
    { A2: 'Pen', A3: 'Ink', A7: 'Oil' },
  ],
  [
    'a filter that begins with the value of a cell',
    [app => select(app, 'B2'), app => app.filterBySelected()],
    ['Selection.AutoFilter', 'ActiveSheet.Range("$A$1:$C$5").AutoFilter Field:=2, Criteria1:="East"'],
    { A1: 'Item' },
  ],
  [
    'a cell that was selected before and clicked again is the one that is meant',
    [app => app.selectCell(0, 0), app => app.clearContents()],
    ['Range("A1").Select', 'Selection.ClearContents'],
    { A1: null, B2: 'East' },
  ],
  [
    'a record that is entered below a list goes on in its row after a look at another sheet',
    [
      app => app.selectCell(0, 0),
      app => app.jumpEdge(1, 0),
      app => app.moveActive(1, 0),
      app => app.commitEdit({ r: 5, c: 0, uid: app.sheet.uid }, 'Pea'),
      app => app.activateSheet(app.wb.sheets[1]!),
      app => type(app, 'B2', 'seen'),
      app => app.activateSheet(app.wb.sheets[0]!),
      app => app.moveActive(0, 1),
      app => app.commitEdit({ r: 5, c: 1, uid: app.sheet.uid }, 'South'),
    ],
    [
      'Selection.End(xlDown).Select',
      'ActiveCell.Offset(1, 0).Range("A1").Select',
      'ActiveCell.Offset(0, 1).Range("A1").Select',
    ],
    { A8: 'Pea', B8: 'South', B6: 'West' },
  ],
  [
    'a macro of one sheet is for any sheet, unless its tab was clicked',
    [app => app.activateSheet(app.sheet), app => app.selectCell(0, 0), app => app.clearContents()],
    ['Sheets("Sheet1").Select', 'Range("A1").Select', 'Selection.ClearContents'],
    { A1: null },
  ],
  [
    'where nothing was chosen, it is what is selected then',
    [app => app.clearContents()],
    ['Selection.ClearContents'],
    { A1: 'Item', B2: null },
  ],
]
for (const [title, steps, lines, cells] of NEXT_WEEK) {
  test(title, async () => {
    const code = await recorded(await open(), steps)
    assert.deepEqual(
      linesIn(code).filter(line => lines.includes(line)),
      lines,
      code,
    )
    const app = await open()
    for (const [i, value] of ['Ink', 'West', 5, 'Pen', 'West', 1].entries()) {
      app.wb.setValue(app.sheet, 5 + Math.floor(i / 3), i % 3, value)
    }
    await recorded(app, [])
    app.vbaModules().at(-1)!.code = code
    app.vbaChanged()
    select(app, 'B2')
    await app.runMacro('Macro1')
    for (const [address, expected] of Object.entries(cells)) {
      const [cell, name = 'Sheet1'] = address.split('!').toReversed()
      const { r, c } = parseAddr(cell!)!
      assert.equal(app.wb.getSheet(name)!.getValue(r, c), expected, `${address}\n${code}`)
    }
  })
}

test('code that was typed into the module meanwhile stays', async () => {
  const app = await open()
  await app.startRecording({ name: 'First', key: 'Q', description: 'Two\nlines' })
  const module = app.vbaModules().at(-1)!
  module.code += '\n\nSub Own()\nEnd Sub'
  type(app, 'E1', '1')
  await app.stopRecording()
  await recorded(app, [])
  assert.deepEqual(module.code.match(/^Sub \w+/gm), ['Sub First', 'Sub Own', 'Sub Macro1'])
  assert.match(module.code, /' Two\n' lines\n'\n' Keyboard Shortcut: Ctrl\+Shift\+Q\n/)
  assert.equal(app.vbaProgram()?.shortcuts.get('ctrl+shift+q'), 'First')
})

test('nothing is added to macros that could not be read or are locked', async () => {
  for (const part of [
    { raw: new Uint8Array(9), locked: false },
    { raw: null, locked: true },
  ]) {
    const app = await open()
    const told: unknown[] = []
    app.dialogs.alert = async text => {
      told.push(text)
      return null
    }
    const vba = { name: 'VBAProject', id: null, modules: [], dirty: false, ...part }
    app.wb.vba = vba
    await app.startRecording({ name: 'Macro1' })
    await app.createMacro('Own', false)
    assert.deepEqual([app.recorder, app.wb.vba, vba.modules.length, told.length], [null, vba, 0, 2])
    await app.startRecording({ name: 'Macro1', personal: true })
    assert.ok(app.recorder)
  }
})

test('who did something that no macro can repeat hears of it', async t => {
  const said = t.mock.method(notices, 'show', () => null)
  const lastWords = async (...steps: ((app: App) => unknown)[]): Promise<string> => {
    await recorded(await open(), steps)
    return String(said.mock.calls.at(-1)!.arguments[0])
  }
  assert.doesNotMatch(await lastWords(app => type(app, 'E1', 'x')), /can't repeat/)
  assert.match(
    await lastWords(...['Subtotal', 'Insert Chart'].map(label => (app: App) => app.act(label, WORKBOOK, () => true))),
    /can't repeat all of this: Subtotal, Insert Chart\./,
  )
})
