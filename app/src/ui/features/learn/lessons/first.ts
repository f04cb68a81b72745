// The first lessons: typing, adding up, and lists.
import type { App } from '../../../app.ts'
import { openMenus } from '../../../widgets/index.ts'
import { activeIn, hasDollars, type Lesson, selected, typedAt, valueAt } from '../lesson.ts'
import { BOOKS } from '../practice.ts'
import {
  boxOf,
  buttonIn,
  cells,
  choice,
  command,
  dialogButton,
  fieldIn,
  fillHandle,
  lastOf,
  type Target,
} from '../targets.ts'

/** In the menu of the filter: the tick that must go, then the one that must come, then OK. */
const nextInFilter: Target = () => {
  const menu = openMenus[0] ?? null
  const isTicked = (name: string): boolean => menu !== null && fieldIn(menu, name)?.matches(':checked') === true
  if (isTicked('Mohawk')) return boxOf(fieldIn(menu, '(Select All)'))
  return boxOf(isTicked('Ilion') ? buttonIn(menu, 'OK') : fieldIn(menu, 'Ilion'))
}

/**
 * The list, which begins in A1, once it is a table. One that was made beside it by mistake doesn't count, nor one whose
 * headings became a record: a later step names its columns.
 */
const listAsTable = ({ sheet }: App) =>
  sheet.tables.find(({ r1, c1, columns }) => r1 === 0 && c1 === 0 && columns[0]?.name === 'Job')

const isFilled = (value: unknown): boolean => Boolean(value)

export const FIRST_LESSONS: readonly Lesson[] = [
  {
    id: 'basics',
    title: 'Type in a cell',
    mins: 1,
    intro: 'A sheet is made of cells. Each one holds a word, a number or a formula.',
    data: BOOKS.basics,
    steps: [
      {
        say: 'Click cell **A2**, under the word Name.',
        target: cells('A2'),
        done: activeIn('A2'),
        show: pointer => pointer.clickCell('A2'),
      },
      {
        say: 'Type your first name and press **Enter**.',
        target: cells('A2'),
        done: app => isFilled(valueAt(app, 'A2')),
        show: async pointer => {
          await pointer.clickCell('A2')
          await pointer.type('Maria', { enter: true })
        },
      },
      {
        say: 'Click **B2**, type a phone number and press **Enter**.',
        target: cells('B2'),
        done: app => isFilled(valueAt(app, 'B2')),
        show: async pointer => {
          await pointer.clickCell('B2')
          await pointer.type('555-0142', { enter: true })
        },
      },
      {
        say: 'To change a cell, click it and type over what it holds. To change only a part of it, **double-click** the cell.',
      },
    ],
  },
  {
    id: 'columnMath',
    title: 'Make a column do math',
    mins: 2,
    intro: 'A formula works out a number from other cells, and does it again when they change.',
    data: BOOKS.supplies,
    steps: [
      {
        say: 'Click **D2**. The total for the wire goes there.',
        target: cells('D2'),
        done: activeIn('D2'),
        show: pointer => pointer.clickCell('D2'),
      },
      {
        say: 'Type **=B2*C2** and press **Enter**. That is the quantity times the price.',
        target: cells('D2'),
        done: app => ['=B2*C2', '=C2*B2'].includes(typedAt(app, 'D2')),
        show: async pointer => {
          await pointer.clickCell('D2')
          await pointer.type('=B2*C2', { enter: true })
        },
      },
      {
        say: 'Click **D2** again. The small square at its lower right corner is the fill handle.',
        target: fillHandle('D2'),
        done: activeIn('D2'),
        show: pointer => pointer.clickCell('D2'),
      },
      {
        say: 'Drag the small square down to **D6**, or just double-click it.',
        target: cells('D2:D6'),
        done: app => typedAt(app, 'D6').includes('B6'),
        show: async pointer => {
          await pointer.clickCell('D2')
          const { x, y, w, h } = pointer.cell('D2')
          const last = pointer.cell('D6')
          await pointer.drag([
            { x: x + w - 1, y: y + h - 1 },
            { x: x + w / 2, y: last.y + last.h / 2 },
          ])
        },
      },
      {
        say: 'Each row has its own formula now: click **D4** and look at the bar above the sheet. Change a quantity, and its total follows.',
      },
    ],
  },
  {
    id: 'autoSum',
    title: 'Add up a column',
    mins: 1,
    intro: 'AutoSum writes the formula that adds up the numbers above a cell.',
    data: BOOKS.autoSum,
    steps: [
      {
        say: 'Click **D7**, just under the numbers.',
        target: cells('D7'),
        done: activeIn('D7'),
        show: pointer => pointer.clickCell('D7'),
      },
      {
        say: 'Click **AutoSum** on the **Home** tab, or press **Alt+=**.',
        target: command('home', 'autosum'),
        needs: 1,
        done: app => (app.editor.active ? app.editor.input.value.toUpperCase() : typedAt(app, 'D7')).includes('SUM('),
        show: async pointer => {
          await pointer.clickCell('D7')
          await pointer.command('home', 'autosum')
        },
      },
      {
        say: 'The cells that will be added up have a frame. Press **Enter** to keep the formula.',
        target: cells('D7'),
        needs: 2,
        done: app => !app.editor.active && typedAt(app, 'D7').includes('SUM(D2:D6)'),
        show: pointer => pointer.key('Enter'),
      },
      { say: 'The arrow beside **AutoSum** has more: the average, the count, the largest and the smallest number.' },
    ],
  },
  {
    id: 'money',
    title: 'Show numbers as money',
    mins: 1,
    intro: 'A number format changes how a number looks. The number itself stays the same.',
    data: BOOKS.money,
    steps: [
      {
        say: 'Select **C2** to **D6**: press the mouse button on C2, drag to D6 and let go.',
        target: cells('C2:D6'),
        done: selected('C2:D6'),
        show: pointer => pointer.select('C2', 'D6'),
      },
      {
        say: 'Click **Accounting Number Format** on the **Home** tab, the button with the banknote.',
        target: command('home', 'accounting'),
        needs: 1,
        done: app => hasDollars(app, 'C2') || hasDollars(app, 'D6'),
        show: pointer => pointer.command('home', 'accounting'),
      },
      { say: 'The buttons beside it show more or fewer decimals.' },
    ],
  },
  {
    id: 'chart',
    title: 'Make a chart',
    mins: 2,
    intro: 'A chart shows at a glance what a list of numbers hides.',
    data: BOOKS.chart,
    steps: [
      {
        say: 'Select **A1** to **C7**: the months, the numbers and the headings.',
        target: cells('A1:C7'),
        done: selected('A1:C7'),
        show: pointer => pointer.select('A1', 'C7'),
      },
      {
        say: 'On the **Insert** tab, click the button with the **columns** and pick **Clustered Column**.',
        target: lastOf(command('insert', 'chartColumn'), choice('Clustered Column')),
        needs: 1,
        done: app => app.sheet.charts.length > 0,
        show: async pointer => {
          await pointer.command('insert', 'chartColumn')
          await pointer.pick('Clustered Column')
        },
      },
      {
        say: 'Drag the chart by its middle to move it, and by a corner to make it larger or smaller.',
        show: async pointer => {
          const { x, y, w, h } = pointer.drawn(pointer.app.sheet.charts[0])
          const middle = { x: x + w / 2, y: y + 8 }
          await pointer.drag([middle, { x: middle.x + 60, y: middle.y + 30 }])
          const corner = { x: x + 60 + w, y: y + 30 + h }
          await pointer.drag([corner, { x: corner.x + 50, y: corner.y + 30 }])
        },
      },
      {
        say: 'Change a number, such as **B3**, press **Enter** and watch the chart follow. While the chart is selected, the **Chart Design** tab changes how it looks.',
        target: cells('B3'),
        show: async pointer => {
          await pointer.clickCell('B3')
          await pointer.type('9000', { enter: true })
        },
      },
    ],
  },
  {
    id: 'sort',
    title: 'Sort a list',
    mins: 1,
    intro: 'Sorting puts the rows of a list in order, and keeps each row together.',
    data: BOOKS.supplies,
    steps: [
      {
        say: 'Click any item in the first column, such as **A3**.',
        target: cells('A3'),
        done: activeIn('A2:A6'),
        show: pointer => pointer.clickCell('A3'),
      },
      {
        say: 'Click **Sort A to Z** on the **Data** tab.',
        target: command('data', 'sortAZ'),
        needs: 1,
        done: app => valueAt(app, 'A2') === 'Boxes',
        show: pointer => pointer.command('data', 'sortAZ'),
      },
      {
        say: 'Every quantity and price moved along with its item. **Sort Z to A**, just below, turns the order around.',
      },
    ],
  },
  {
    id: 'filter',
    title: 'Filter to see only some rows',
    mins: 2,
    intro: "A filter hides the rows that you don't need now. Nothing is deleted.",
    data: BOOKS.filter,
    steps: [
      {
        say: 'Click **A1**, the top of the list.',
        target: cells('A1'),
        done: activeIn('A1:C6'),
        show: pointer => pointer.clickCell('A1'),
      },
      {
        say: 'Click **Filter** on the **Data** tab. Each heading gets a small button.',
        target: command('data', 'filter'),
        needs: 1,
        done: app => app.sheet.filter !== null,
        show: pointer => pointer.command('data', 'filter'),
      },
      {
        say: 'Click the small button in **B1**. Take away the tick at **(Select All)**, tick **Ilion** and click **OK**.',
        target: lastOf(cells('B1'), nextInFilter),
        needs: 2,
        done: ({ sheet }) => sheet.filteredRows.size > 0 || sheet.hiddenRows.size > 0,
        show: async pointer => {
          const { x, y, w, h } = pointer.cell('B1')
          await pointer.clickAt({ x: x + w - 9, y: y + h / 2 })
          await pointer.tick('(Select All)')
          await pointer.tick('Ilion')
          await pointer.button('OK', () => openMenus[0] ?? null)
        },
      },
      {
        say: 'Only the rows that pass the filter show, and the bar at the bottom says how many there are. **Clear** on the **Data** tab, the crossed-out funnel, brings all rows back.',
      },
    ],
  },
  {
    id: 'table',
    title: 'Make a table',
    mins: 2,
    intro: 'A table is a list that looks after itself: it grows, fills in formulas and adds up.',
    data: BOOKS.table,
    steps: [
      {
        say: 'Click any cell of the list, such as **B3**.',
        target: cells('B3'),
        done: activeIn('A1:D6'),
        show: pointer => pointer.clickCell('B3'),
      },
      {
        say: 'Click **Table** on the **Insert** tab, or press **Ctrl+T**. Then click **OK**.',
        target: lastOf(command('insert', 'table'), dialogButton('Create Table', 'OK')),
        needs: 1,
        done: app => listAsTable(app) !== undefined,
        show: async pointer => {
          await pointer.command('insert', 'table')
          await pointer.button('OK')
        },
      },
      {
        say: 'Click **E1**, right beside the table, type **Amount** and press **Enter**. The table takes the column in.',
        target: cells('E1'),
        needs: 2,
        done: app => (listAsTable(app)?.c2 ?? 0) >= 4,
        show: async pointer => {
          await pointer.clickCell('E1')
          await pointer.type('Amount', { enter: true })
        },
      },
      {
        say: 'Click **E2**, type **=[@Hours]*[@Rate]** and press **Enter**. The whole column is filled in.',
        target: cells('E2'),
        needs: 2,
        done: app => typedAt(app, 'E6').startsWith('='),
        show: async pointer => {
          await pointer.clickCell('E2')
          await pointer.type('=[@Hours]*[@Rate]', { enter: true })
        },
      },
      {
        say: 'Click a cell of the table. The **Table Design** tab appears: tick **Total Row** there.',
        target: lastOf(cells('B3'), command('tableDesign', 'tblTotals')),
        needs: 2,
        done: app => listAsTable(app)?.totals === true,
        show: async pointer => {
          await pointer.clickCell('B3')
          await pointer.command('tableDesign', 'tblTotals')
        },
      },
    ],
  },
]
