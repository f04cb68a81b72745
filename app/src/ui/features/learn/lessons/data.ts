// Lessons on the tools for lists and numbers: from PivotTables to Evaluate Formula.
import { addr } from '../../../../engine/core/index.ts'
import type { SlicerModel } from '../../../../engine/data/slicers/index.ts'
import { objectsOf } from '../../../../engine/drawing/shape/order.ts'
import type { Pivot } from '../../../../engine/workbook/pivot-records.ts'
import type { App } from '../../../app.ts'
import { $, $$ } from '../../../widgets/index.ts'
import { marked } from '../../../widgets/marks.ts'
import { activeIn, hasDollars, isBold, type Lesson, valueAt } from '../lesson.ts'
import type { Pointer } from '../pointer.ts'
import { BOOKS, tableOfJobs } from '../practice.ts'
import {
  boxOf,
  buttonIn,
  cells,
  choice,
  command,
  dialogButton,
  dialogField,
  dialogNamed,
  element,
  fieldIn,
  inPane,
  lastOf,
  outlineButton,
  outlineLevel,
  sheetTab,
  slicerButton,
  type Target,
} from '../targets.ts'

// ---- pivot tables and slicers ----

const PIVOT_PANE = marked('pane', 'pivot')
/** A field in the PivotTable Fields pane. */
const pivotField = (name: string): Target => element(`${PIVOT_PANE} .fieldRow:has([data-key="field ${name}"]) input`)

const FIELD_ROW = `${PIVOT_PANE} .fieldRow`
/** While the list of fields is closed, or belongs to another sheet: what brings it back. */
const backToFields: Target = app => {
  const [own] = app.allPivots()
  if (!own || $(FIELD_ROW)) return null
  if (own.sheet !== app.sheet) return sheetTab(own.sheet.name)(app)
  const { r, c } = own.pv.anchor
  return app.isPaneOpen('pivot') ? cells(addr(r, c))(app) : command('pivotAnalyze', 'pvFieldList')(app)
}
async function showFields(pointer: Pointer): Promise<void> {
  const { app } = pointer
  const [own] = app.allPivots()
  // The pane follows the cells with the next paint, which a busy computer puts off.
  app.refreshPivotTabs()
  if (!own || $(FIELD_ROW)) return
  if (own.sheet !== app.sheet) await pointer.clickOn(sheetTab(own.sheet.name))
  const { r, c } = own.pv.anchor
  await pointer.clickCell(addr(r, c))
  app.refreshPivotTabs()
  if (!app.isPaneOpen('pivot')) await pointer.command('pivotAnalyze', 'pvFieldList')
}

const somePivot =
  (test: (pivot: Pivot) => boolean) =>
  (app: App): boolean =>
    app.allPivots().some(({ pv }) => test(pv))

function slicerState(app: App): SlicerModel | null {
  const found = app.sheet.objects.find(({ kind }) => kind === 'slicer')
  const slicer = found && app.findObj(found.id)
  return slicer?.kind === 'slicer' ? app.slicerModel(slicer) : null
}
/** The slicer lets exactly these items through. */
const letsThrough =
  (...labels: readonly string[]) =>
  (app: App): boolean => {
    const model = slicerState(app)
    const chosen = model?.items.filter(({ selected }) => selected).map(({ label }) => label) ?? []
    return model?.filtered === true && chosen.length === labels.length && labels.every(label => chosen.includes(label))
  }

// ---- subtotals ----

/** The first of the rows of the subtotal lesson that has a text in a column. */
const rowWith = ({ sheet }: App, c: number, text: string): number =>
  Array.from({ length: 14 }, (_, r) => r).find(r => sheet.getValue(r, c) === text) ?? -1
const shows = (app: App, c: number, text: string): boolean => {
  const r = rowWith(app, c, text)
  return r >= 0 && !app.sheet.isRowHidden(r)
}

// ---- macros ----

/** The macro that the user recorded, also under another name than the lesson gives it. */
const recorded = (app: App): string => {
  const names = app.macroList().map(({ label }) => label)
  return names.includes('TidyUp') ? 'TidyUp' : (names[0] ?? '')
}

// ---- the query editor ----

const EDITOR = '.surface.qe'
const queryColumn = (name: string): Target => element(`${EDITOR} .qe-cn[title="${name}"]`)
/** A button on one of the editor's tabs, or that tab while another one shows. */
const queryTool =
  (tab: string, text: string): Target =>
  () => {
    const editor = $(EDITOR)
    const own = editor && buttonIn($('.qe-tabs', editor), tab)
    return boxOf(own?.ariaSelected === 'true' ? buttonIn($('.qe-strip', editor!), text) : own)
  }

// ---- dialogs ----

const SOLVER = 'Solver Parameters'
const RESULTS = 'Solver Results'
const EVALUATE = 'Evaluate Formula'

/** What a field of the Solver Parameters dialog holds, without dollar signs. */
function solverField(label: string): string {
  const field = fieldIn(dialogNamed(SOLVER), label)
  return field instanceof HTMLInputElement ? field.value.replaceAll('$', '').toUpperCase() : ''
}
/** Whether both resources are limited. */
function hasLimits(): boolean {
  const dialog = dialogNamed(SOLVER)
  const constraints = dialog ? $$('.sv-cons .row', dialog).map(row => row.textContent.replaceAll('$', '')) : []
  const atMost = constraints.filter(text => text.includes('<='))
  return (
    atMost.some(text => /D5:D6/.test(text)) || ['D5', 'D6'].every(cell => atMost.some(text => text.startsWith(cell)))
  )
}

export const DATA_LESSONS: readonly Lesson[] = [
  {
    id: 'pivot',
    title: 'Summarize with a PivotTable',
    mins: 2,
    intro: 'A PivotTable adds up a long list in any way you like, without a formula.',
    data: BOOKS.pivot,
    steps: [
      {
        say: 'Click any cell of the list, such as **B3**.',
        target: cells('B3'),
        done: activeIn('A1:D8'),
        show: pointer => pointer.clickCell('B3'),
      },
      {
        say: 'Click **PivotTable** on the **Insert** tab, then **OK**. A new sheet opens, with the list of fields beside it.',
        target: lastOf(command('insert', 'pivotTable'), dialogButton('Create PivotTable', 'OK')),
        needs: 1,
        done: somePivot(() => true),
        show: async pointer => {
          await pointer.command('insert', 'pivotTable')
          await pointer.button('OK')
        },
      },
      {
        say: 'Tick **Town** in the list of fields. Each town gets a row.',
        target: lastOf(backToFields, pivotField('Town')),
        needs: 2,
        done: somePivot(({ rows }) => rows.includes('Town')),
        show: async pointer => {
          await showFields(pointer)
          await pointer.clickOn(pivotField('Town'))
        },
      },
      {
        say: 'Tick **Amount**. The amounts are added up for each town, with a total below.',
        target: lastOf(backToFields, pivotField('Amount')),
        needs: 2,
        done: somePivot(({ vals }) => vals.some(({ f }) => f === 'Amount')),
        show: async pointer => {
          await showFields(pointer)
          await pointer.clickOn(pivotField('Amount'))
        },
      },
      {
        say: 'Drag **Date** from the list into the **Columns** box below it. Now you see the towns month by month.',
        target: lastOf(backToFields, element(`${PIVOT_PANE} .pivotArea[aria-label="Columns"]`)),
        needs: 2,
        done: somePivot(({ cols }) => cols.includes('Date')),
        show: async pointer => {
          await showFields(pointer)
          const field = await pointer.until(() => boxOf($(`${PIVOT_PANE} .fieldRow:has([data-key="field Date"])`)))
          const box = await pointer.until(() => boxOf($(`${PIVOT_PANE} .pivotArea[aria-label="Columns"]`)))
          const to = { x: box.x + box.w / 2, y: box.y + box.h / 2 }
          await pointer.drag([{ x: field.x + 40, y: field.y + field.h / 2 }, { x: to.x, y: to.y - 6 }, to])
        },
      },
      { say: 'When the list changes, click **Refresh** on the **PivotTable Analyze** tab, and the totals follow.' },
    ],
  },
  {
    id: 'slicer',
    title: 'Filter with a slicer',
    mins: 1,
    intro: 'A slicer is a set of buttons on the sheet that filter a table with one click.',
    data: BOOKS.slicer,
    setup: tableOfJobs,
    steps: [
      {
        say: 'Click a cell of the table. Then click **Slicer** on the **Insert** tab, tick **Town** and click **OK**.',
        target: lastOf(command('insert', 'slicer'), dialogField('Insert Slicers', 'Town')),
        done: app => slicerState(app) !== null,
        show: async pointer => {
          await pointer.clickCell('B3')
          await pointer.command('insert', 'slicer')
          await pointer.tick('Town')
          await pointer.button('OK')
        },
      },
      {
        say: 'Click **Ilion** on the slicer. The table shows only the jobs there.',
        target: slicerButton('Ilion'),
        needs: 1,
        done: letsThrough('Ilion'),
        show: pointer => pointer.clickOn(slicerButton('Ilion')),
      },
      {
        say: 'Hold **Ctrl** and click **Mohawk**, to see the jobs there as well.',
        target: slicerButton('Mohawk'),
        needs: 1,
        done: letsThrough('Ilion', 'Mohawk'),
        show: pointer => pointer.clickOn(slicerButton('Mohawk'), { ctrl: true }),
      },
      {
        say: 'Click the crossed-out funnel at the top right of the slicer. All jobs are back.',
        target: slicerButton(),
        needs: 1,
        done: app => slicerState(app)?.filtered === false,
        show: pointer => pointer.clickOn(slicerButton()),
      },
      {
        say: 'While the slicer is selected, its own tab changes its colors and columns. PivotTables can have slicers too, and a **Timeline** for dates.',
        show: async pointer => {
          const { x, y } = pointer.drawn(objectsOf(pointer.app.sheet).find(({ kind }) => kind === 'slicer'))
          await pointer.clickAt({ x: x + 24, y: y + 14 })
          await pointer.pause(1500)
        },
      },
    ],
  },
  {
    id: 'subtotal',
    title: 'Add subtotals',
    mins: 2,
    intro: 'Subtotals add up each part of a sorted list. This one is sorted by town.',
    data: BOOKS.subtotal,
    steps: [
      {
        say: 'Click a town in the first column, such as **A3**.',
        target: cells('A3'),
        done: activeIn('A2:A8'),
        show: pointer => pointer.clickCell('A3'),
      },
      {
        say: 'Click **Subtotal** on the **Data** tab, then **OK**. It already proposes to add up Amount for each Town.',
        target: lastOf(command('data', 'subtotal'), dialogButton('Subtotal', 'OK')),
        needs: 1,
        done: app => rowWith(app, 0, 'Grand Total') >= 0,
        show: async pointer => {
          await pointer.command('data', 'subtotal')
          await pointer.button('OK')
        },
      },
      {
        say: 'Click the small **2** at the top left corner of the sheet. Only the totals stay.',
        target: outlineLevel(2),
        needs: 2,
        done: app => shows(app, 0, 'Ilion Total') && !shows(app, 1, 'Panel upgrade'),
        show: pointer => pointer.clickOn(outlineLevel(2)),
      },
      {
        say: 'Click the **+** beside **Ilion Total** to open only that town.',
        target: outlineButton('Ilion Total', 2),
        needs: 2,
        done: app => shows(app, 1, 'Panel upgrade'),
        show: pointer => pointer.clickOn(outlineButton('Ilion Total', 2)),
      },
      {
        say: 'The small **3** opens everything again. **Remove All** in the Subtotal dialog takes the subtotals away.',
      },
    ],
  },
  {
    id: 'getData',
    title: 'Clean up a list with Power Query',
    mins: 2,
    intro: 'Power Query keeps the steps that tidy a list, and does them again whenever the list changes.',
    data: BOOKS.getData,
    steps: [
      {
        say: 'Click any cell of the list, such as **B3**.',
        target: cells('B3'),
        done: app => activeIn('B1:D6')(app) || activeIn('A2:A6')(app),
        show: pointer => pointer.clickCell('B3'),
      },
      {
        say: 'Click **From Table/Range** on the **Data** tab, then **OK**. The Power Query Editor opens with the list.',
        target: lastOf(command('data', 'fromTable'), dialogButton('Create Table', 'OK')),
        needs: 1,
        done: app => app._queryEditor !== null,
        show: async pointer => {
          await pointer.command('data', 'fromTable')
          await pointer.button('OK')
          await pointer.until(() => $(`${EDITOR} .qe-cn`), 'the editor')
        },
      },
      {
        say: 'Right-click the heading **Notes** and pick **Remove**. The editor keeps this as a step, at the right.',
        target: lastOf(queryColumn('Notes'), choice('Remove')),
        needs: 2,
        done: ({ _queryEditor: editor }) =>
          editor?.view.table?.cols.every(({ name }) => name !== 'Notes') === true && editor.columns.length > 0,
        show: async pointer => {
          await pointer.clickOn(queryColumn('Notes'), { button: 2 })
          await pointer.pick('Remove')
        },
      },
      {
        say: 'Click the heading **Town**. On the **Transform** tab, click **Format** and pick **Capitalize Each Word**.',
        target: app =>
          (app._queryEditor?.selCols.includes('Town') ? queryTool('Transform', 'Format') : queryColumn('Town'))(app),
        needs: 2,
        done: ({ _queryEditor: editor }) =>
          editor?.draft.steps.some(
            step => step.type === 'text' && step.fn === 'proper' && step.cols.includes('Town'),
          ) === true,
        show: async pointer => {
          const editor = () => $(EDITOR)
          await pointer.clickOn(queryColumn('Town'))
          await pointer.button('Transform', editor)
          await pointer.button('Format', editor)
          await pointer.pick('Capitalize Each Word')
        },
      },
      {
        say: "Click **Close & Load** on the editor's **Home** tab. The clean list goes to a new sheet.",
        target: queryTool('Home', 'Close & Load'),
        needs: 2,
        done: ({ wb }) => wb.queries.some(({ rows = 0 }) => rows > 0),
        show: async pointer => {
          const editor = () => $(EDITOR)
          await pointer.button('Home', editor)
          await pointer.button('Close & Load', editor)
          await pointer.until(() => pointer.app.wb.queries.some(({ rows = 0 }) => rows > 0))
        },
      },
      {
        say: 'When the first list changes, click **Refresh All** on the **Data** tab: every step is done again.',
        show: async pointer => {
          await pointer.clickOn(sheetTab('Practice'))
          for (const [cell, text] of [
            ['A7', 'Wiring repair'],
            ['B7', 'MOHAWK'],
            ['C7', '300'],
          ] as const) {
            await pointer.clickCell(cell)
            await pointer.type(text, { enter: true })
          }
          await pointer.command('data', 'refreshAll')
          const { load } = pointer.app.wb.queries[0] ?? {}
          const sheet = pointer.app.wb.sheets.find(({ tables }) =>
            tables.some(({ name }) => load?.to === 'table' && 'table' in load && name === load.table),
          )
          if (sheet) await pointer.clickOn(sheetTab(sheet.name))
          await pointer.pause(1500)
        },
      },
    ],
  },
  {
    id: 'macros',
    title: 'Record and run a macro',
    mins: 2,
    intro: 'A macro does again what you did once. Here you tidy one week, and let the macro tidy the next.',
    data: BOOKS.macros,
    steps: [
      {
        say: 'Click **Record Macro** on the **View** tab, type **TidyUp** as its name and click **OK**.',
        target: lastOf(command('view', 'recordMacro'), dialogField('Record Macro', 'Macro name')),
        done: app => app.recorder !== null,
        show: async pointer => {
          await pointer.command('view', 'recordMacro')
          await pointer.fill('Macro name', 'TidyUp')
          await pointer.button('OK')
        },
      },
      {
        say: 'Select **A1** to **C1** and click **Bold** on the **Home** tab.',
        target: cells('A1:C1'),
        needs: 1,
        done: app => app.sheet.name === 'Week 1' && ['A1', 'B1', 'C1'].every(cell => isBold(app, cell)),
        show: async pointer => {
          await pointer.select('A1', 'C1')
          await pointer.command('home', 'bold')
        },
      },
      {
        say: 'Select **C2** to **C6** and click **Accounting Number Format**, the button with the banknote.',
        target: cells('C2:C6'),
        needs: 1,
        done: app => app.sheet.name === 'Week 1' && ['C2', 'C3', 'C4', 'C5', 'C6'].every(cell => hasDollars(app, cell)),
        show: async pointer => {
          await pointer.select('C2', 'C6')
          await pointer.command('home', 'accounting')
        },
      },
      {
        say: 'Click **Stop Recording** on the **View** tab. What you did is now the macro TidyUp.',
        target: command('view', 'recordMacro'),
        done: app => app.recorder === null && app.macroList().length > 0,
        show: pointer => pointer.command('view', 'recordMacro'),
      },
      {
        say: 'Click the sheet tab **Week 2**, below the sheet.',
        target: sheetTab('Week 2'),
        done: app => app.sheet.name === 'Week 2',
        show: pointer => pointer.clickOn(sheetTab('Week 2')),
      },
      {
        say: 'Click **View Macros** on the **View** tab, pick **TidyUp** and click **Run**.',
        target: lastOf(command('view', 'viewMacros'), dialogButton('Macro', 'Run')),
        done: app => app.sheet.name === 'Week 2' && isBold(app, 'A1') && hasDollars(app, 'C2'),
        show: async pointer => {
          await pointer.command('view', 'viewMacros')
          await pointer.fill('Macro name', recorded(pointer.app))
          await pointer.button('Run')
          await pointer.until(() => isBold(pointer.app, 'A1') && hasDollars(pointer.app, 'C2'), "the macro's work")
        },
      },
      {
        say: '**Alt+F11** shows the code that was recorded. To keep macros in a file for other programs, save it as **.xlsm**.',
        show: async pointer => {
          await pointer.command('view', 'viewMacros')
          await pointer.fill('Macro name', recorded(pointer.app))
          await pointer.button('Edit')
          await pointer.until(() => $('.surface'), 'the code')
          await pointer.pause(3000)
          await pointer.button('Close', () => $('.surface'))
        },
      },
    ],
  },
  {
    id: 'analyzeData',
    title: 'Find what stands out with Analyze Data',
    mins: 2,
    intro: 'Analyze Data looks through a list for you and answers questions in plain words.',
    data: BOOKS.analyzeData,
    steps: [
      {
        say: 'Click any cell below the headings, such as **B3**.',
        target: cells('B3'),
        done: activeIn('A2:D25'),
        show: pointer => pointer.clickCell('B3'),
      },
      {
        say: 'Click **Analyze Data** on the **Home** tab. The pane shows what stands out, each with a small chart.',
        target: command('home', 'analyzeData'),
        needs: 1,
        done: app => app.isPaneOpen('analyze') && 'insights' in app.azState,
        show: pointer => pointer.command('home', 'analyzeData'),
      },
      {
        say: 'Type a question into the box, such as **total amount by month**, and press **Enter**.',
        target: inPane('analyze', 'Ask a question'),
        needs: 2,
        done: ({ azState }) =>
          'answer' in azState &&
          azState.answer !== null &&
          'kind' in azState.answer &&
          azState.answer.kind === 'groups',
        show: async pointer => {
          await pointer.clickOn(inPane('analyze', 'Ask a question'))
          await pointer.type('total amount by month', { enter: true })
        },
      },
      {
        say: 'Click **Insert PivotChart** under the answer. A PivotTable and its chart go onto a new sheet.',
        target: inPane('analyze', 'Insert PivotChart'),
        needs: 2,
        done: app => app.sheet.pivots.length > 0 && app.sheet.charts.length > 0,
        show: pointer => pointer.clickOn(inPane('analyze', 'Insert PivotChart')),
      },
      {
        say: 'Two more tools on the **Home** tab: **Sensitivity** labels a workbook, for example as Confidential, and **Dictate** types what you say.',
        show: async pointer => {
          await pointer.command('home', 'sensitivity')
          await pointer.pick('Confidential')
        },
      },
    ],
  },
  {
    id: 'solver',
    title: 'Find the best mix with Solver',
    mins: 2,
    intro:
      'How many chairs and tables bring the most profit, with the wood and the hours that there are? Solver finds out.',
    data: BOOKS.solver,
    steps: [
      {
        say: 'Click **D3**, the total profit. Solver will make it as large as it can.',
        target: cells('D3'),
        done: activeIn('D3'),
        show: pointer => pointer.clickCell('D3'),
      },
      {
        say: 'Click **Solver** on the **Data** tab. **Set Objective** already reads $D$3, and **Max** is chosen.',
        target: command('data', 'solver'),
        needs: 1,
        done: () => solverField('Set Objective') === 'D3',
        show: async pointer => {
          await pointer.command('data', 'solver')
          await pointer.until(() => dialogNamed(SOLVER))
        },
      },
      {
        say: 'Click into **By Changing Variable Cells**, then select **B2** to **C2** on the sheet, or type **B2:C2**.',
        target: dialogField(SOLVER, 'By Changing Variable Cells'),
        needs: 2,
        done: () => solverField('By Changing Variable Cells') === 'B2:C2',
        show: async pointer => {
          await pointer.fillIn('By Changing Variable Cells', 'B2', 'C2')
        },
      },
      {
        say: 'Click **Add**. Select **D5** to **D6**, keep **<=**, click into **Constraint**, select **F5** to **F6** and click **OK**: no more wood and hours than there are.',
        target: lastOf(dialogButton(SOLVER, 'Add'), dialogButton('Add Constraint', 'OK')),
        needs: 2,
        done: hasLimits,
        show: async pointer => {
          await pointer.clickOn(dialogButton(SOLVER, 'Add'))
          await pointer.fillIn('Cell Reference', 'D5', 'D6')
          await pointer.fillIn('Constraint', 'F5', 'F6')
          await pointer.button('OK')
        },
      },
      {
        say: 'Choose **Simplex LP** under **Select a Solving Method** and click **Solve**.',
        target: dialogField(SOLVER, 'Select a Solving Method'),
        needs: 2,
        done: () => dialogNamed(RESULTS) !== null,
        show: async pointer => {
          await pointer.choose('Select a Solving Method', 'Simplex LP')
          await pointer.button('Solve')
          await pointer.until(() => dialogNamed(RESULTS), 'the results')
        },
      },
      {
        say: 'Keep the answer: click **OK**. 24 chairs and 14 tables bring the most profit.',
        target: dialogButton(RESULTS, 'OK'),
        needs: 5,
        done: app =>
          dialogNamed(RESULTS) === null &&
          Math.abs(Number(valueAt(app, 'B2')) - 24) < 0.001 &&
          Math.abs(Number(valueAt(app, 'C2')) - 14) < 0.001,
        show: pointer => pointer.button('OK'),
      },
      {
        say: '**Data Analysis**, beside Solver, has 19 more tools, from a histogram to a regression.',
        show: async pointer => {
          await pointer.command('data', 'dataAnalysis')
          await pointer.pause(2200)
          await pointer.button('Cancel')
        },
      },
    ],
  },
  {
    id: 'evaluate',
    title: 'Watch a formula work',
    mins: 2,
    intro: 'Evaluate Formula works out a long formula one part at a time, so you see where a number comes from.',
    data: BOOKS.evaluate,
    steps: [
      {
        say: 'Click **D6**. Its formula takes 10% off bills above 1,000.',
        target: cells('D6'),
        done: activeIn('D6'),
        show: pointer => pointer.clickCell('D6'),
      },
      {
        say: 'Click **Evaluate Formula** on the **Formulas** tab.',
        target: command('formulas', 'evaluateFormula'),
        needs: 1,
        done: () => dialogNamed(EVALUATE) !== null,
        show: async pointer => {
          await pointer.command('formulas', 'evaluateFormula')
          await pointer.until(() => dialogNamed(EVALUATE))
        },
      },
      {
        say: 'Click **Evaluate** again and again, until the button says **Restart**. Each click works out the underlined part.',
        target: dialogButton(EVALUATE, 'Evaluate'),
        needs: 2,
        done: () => buttonIn(dialogNamed(EVALUATE), 'Restart') !== null,
        show: async pointer => {
          for (let clicks = 0; clicks < 12 && buttonIn(dialogNamed(EVALUATE), 'Evaluate'); clicks++) {
            await pointer.clickOn(dialogButton(EVALUATE, 'Evaluate'))
          }
        },
      },
      {
        say: 'The bill is 1,012.50. For cells that you want to keep an eye on, there is the **Watch Window** on the same tab.',
        show: async pointer => {
          if (dialogNamed(EVALUATE)) await pointer.button('Close')
        },
      },
    ],
  },
]
