// Lists as people make them, at random, through every command that works on lists: no record is torn apart, no
// heading or total becomes one, nothing that is hidden changes, and one undo brings all back. LISTS and
// RECORDS try more and longer ones. Then cash books, through many commands in a row: every balance stays right. And
// entries that move to new rows, also of another month: all is as if they had been deleted and typed again. Last, lists
// that are saved and opened again in between: work goes on there as in those that stayed open.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { randomFrom } from '../../../engine/analysis/random-numbers.ts'
import { MAX_COLS } from '../../../engine/core/index.ts'
import { cellsIn } from '../../../engine/snapshot/cells.ts'
import type { CellValue, Rect } from '../../../engine/types.ts'
import { deserialize } from '../../../engine/workbook/record.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { inputsOf, pasteText, typeRows } from '../../testing/sheet-fixture.ts'

const TOWNS = ['Rome', 'Oslo', 'Gent', 'Cork', 'Ulm']

/**
 * Columns: a name, a town, an amount, twice that amount, perhaps a description over two
 * columns, and a balance or results.
 */
interface RandomList {
  app: App
  /** The first and the last record. */
  first: number
  last: number
  count: number
  isMerged: boolean
  more: 'none' | 'balance' | 'results'
  hasTotal: boolean
}

function randomList(random: () => number, count: number): RandomList {
  const app = headlessApp()
  const { wb, sheet } = app
  const pick = <T>(...choices: readonly T[]): T => choices[Math.floor(random() * choices.length)]!
  const isMerged = random() < 0.2
  const more = pick<RandomList['more']>('none', 'none', 'balance', 'results')
  const titles = pick([], [], ['Members'], ['Members', 'in 2027'])
  const hasPoints = random() < 0.2
  const headings = ['Name', 'Town', 'Amount', 'Twice', 'About', '', 'More']
  const width = more === 'none' ? (isMerged ? 5 : 4) : 7
  let r = 0
  const row = (...inputs: readonly string[]): void => {
    for (const [c, input] of inputs.entries()) if (input !== '') wb.setInput(sheet, r, c, input)
    r++
  }
  const amounts = Array.from({ length: count }, () => Math.floor(random() * 90) + 10)
  wb.batch(() => {
    for (const title of titles) row(title)
    if (hasPoints) row('', 'Points', '100')
    const points = r
    row(
      ...headings.slice(0, isMerged ? width : Math.min(width, 5)),
      ...(more === 'none' || isMerged ? [] : ['Also', 'More']),
    )
    const first = r
    for (const [i, amount] of amounts.entries()) {
      const at = r + 1
      const divided = hasPoints ? `=C${at}*200/C$${points}` : `=C${at}*2`
      const about = isMerged ? [`About ${i}`, ''] : more === 'none' ? [] : [`About ${i}`, `Also ${i}`]
      const balance = i === 0 ? `=C${at}` : `=G${at - 1}+C${at}`
      const last = more === 'balance' ? balance : more === 'results' && i === 0 ? `=C${at}:C${at + count - 1}+1` : ''
      row(`N${i}`, pick(...TOWNS), String(amount), divided, ...about, last)
    }
    if (isMerged) for (let i = 0; i < count; i++) sheet.merges.push({ r1: first + i, c1: 4, r2: first + i, c2: 5 })
  })
  const last = r - 1
  const first = last - count + 1
  const hasTotal = random() < 0.6
  if (hasTotal) {
    if (random() < 0.3) wb.setInput(sheet, r, 0, 'Total')
    wb.setInput(sheet, r, 2, `=SUM(C${first + 1}:C${last + 1})`)
  }
  return { app, first, last, count, isMerged, more, hasTotal }
}

const valuesOf = ({ sheet }: App, r: number, c1: number, c2: number): CellValue[] =>
  Array.from({ length: c2 - c1 + 1 }, (_, i) => sheet.getValue(r, c1 + i))

/**
 * Everything on the sheet, as undo has to bring it back: where it is scrolled, and in what
 * order cells came, is left out.
 */
function stateOf({ wb }: App): string[] {
  const { cells, view: _, ...others } = wb.serialize().sheets[0]!
  return [
    ...cells.map(cell => JSON.stringify(cell)).sort(),
    ...Object.entries(others).map(entry => JSON.stringify(entry)),
  ]
}

/** What each record says, by its name; its places and the balance apart. */
function recordsOf({ app, first, last }: RandomList): Map<string, string> {
  const records = new Map<string, string>()
  for (let r = first; r <= last; r++) {
    const [name, ...values] = valuesOf(app, r, 0, 5)
    if (name !== null) records.set(String(name), values.join())
  }
  return records
}

type Check = (list: RandomList, random: () => number) => Promise<void> | void

const same = (a: unknown, b: unknown, what: string): void => assert.deepEqual(a, b, what)

function sameState(app: App, before: readonly string[], what: string): void {
  const [was, now] = [new Set(before), new Set(stateOf(app))]
  same([[...now.difference(was)], [...was.difference(now)]], [[], []], what)
}

/** Rows above the records and below them. */
const around = ({ app, first, last }: RandomList): unknown => [
  Array.from({ length: first }, (_, r) => valuesOf(app, r, 0, 6)),
  valuesOf(app, last + 1, 0, 3),
]

const COMMANDS: { readonly [name: string]: Check } = {
  sort(list, random) {
    const { app, first, last, more } = list
    const before = [recordsOf(list), around(list)]
    const [column, direction] = [Math.floor(random() * 4), random() < 0.5 ? 1 : -1] as const
    app.selectCell(first + Math.floor(random() * list.count), column)
    app.sortQuick(direction)
    same([recordsOf(list), around(list)], before, 'records')
    for (let r = first; r < last; r++) {
      const [a, b] = [app.sheet.getValue(r, column), app.sheet.getValue(r + 1, column)]
      const isInOrder =
        typeof a === 'number' && typeof b === 'number'
          ? (b - a) * direction >= 0
          : new Intl.Collator('en').compare(String(a), String(b)) * direction <= 0
      assert.ok(isInOrder, `${a} before ${b}`)
    }
    if (more === 'none') return
    let balance = 0
    for (let r = first; r <= last; r++) {
      const amount = Number(app.sheet.getValue(r, 2))
      balance += amount
      assert.equal(app.sheet.getValue(r, 6), more === 'balance' ? balance : amount + 1)
    }
  },
  filter(list, random) {
    const { app, first, last } = list
    app.selectCell(first, Math.floor(random() * 3))
    app.toggleFilter()
    same([app.sheet.filter?.r1, app.sheet.filter?.r2], [first - 1, last], 'filtered rows')
    app.setFilterCriteria(1, { values: ['Rome', 'Ulm'], blanks: false })
    for (let r = 0; r <= last + 1; r++) {
      const isShown = r < first || r > last || ['Rome', 'Ulm'].includes(String(app.sheet.getValue(r, 1)))
      assert.equal(!app.sheet.isRowFiltered(r), isShown, `row ${r + 1}`)
    }
    app.doUndo()
  },
  async 'commands on what a filter shows'(list, random) {
    const { app, first, last } = list
    app.selectCell(first, 0)
    app.toggleFilter()
    app.setFilterCriteria(1, { values: ['Rome'], blanks: false })
    const { sheet } = app
    const rows = Array.from({ length: last - first + 1 }, (_, i) => first + i)
    const hidden = (): unknown => rows.filter(r => sheet.isRowFiltered(r)).map(r => valuesOf(app, r, 0, 5))
    const shown = rows.filter(r => !sheet.isRowFiltered(r))
    const before = hidden()
    const names = shown.map(r => sheet.getValue(r, 0))
    if (shown.length > 0) {
      const state = stateOf(app)
      const cells = { r1: shown[0]!, c1: 0, r2: shown.at(-1)!, c2: 2 }
      const all: [what: string, run: () => unknown][] = [
        ['Delete', () => app.clearContents()],
        ['Fill Down', () => app.fillDir('down')],
        ['Replace All', () => app.replaceAll({ what: 'N', with: 'M', within: 'sheet', lookIn: 'formulas' })],
        [
          'cut',
          async () => {
            await app.cut()
            app.selectCell(last + 5, 9)
            await app.paste()
            same(
              shown.map((_, i) => sheet.getValue(last + 5 + i, 9)),
              names,
              'cut records',
            )
          },
        ],
        [
          'copy',
          async () => {
            await app.copy()
            app.selectCell(shown[0]!, 9)
            await app.paste()
            same(
              shown.map(r => sheet.getValue(r, 9)),
              names,
              'copies beside the records',
            )
          },
        ],
      ]
      const [what, run] = all[Math.floor(random() * all.length)]!
      app.setSelection(cells)
      await run()
      if (!list.isMerged || what !== 'Fill Down') same(hidden(), before, `hidden records after ${what}`)
      app.doUndo()
      sameState(app, state, `${what} undone`)
    }
    app.doUndo()
    app.doUndo()
  },
  'Remove Duplicates'(list) {
    const { app, first, last } = list
    const before = recordsOf(list)
    /** The first record of each town stays. */
    const towns = new Set([...before.values()].map(values => values.split(',')[0]))
    app.removeDuplicates({ r1: first - 1, c1: 0, r2: last, c2: list.isMerged ? 5 : 3 }, [1], true)
    const left = [...recordsOf(list)].filter(([name]) => name.startsWith('N'))
    assert.equal(left.length, towns.size)
    if (list.isMerged) for (const [name, values] of left) assert.equal(values, before.get(name))
  },
  table(list) {
    const { app, first, last } = list
    if (list.isMerged || list.more === 'results') return
    const before = [recordsOf(list), around(list)]
    app.selectCell(last, 1)
    const target = app.sortTarget()!
    same([target.g.r1, target.g.r2, target.header], [first - 1, last, true], 'cells of the table')
    app.doCreateTable(target.g, target.header, null)
    same([recordsOf(list), around(list)], before, 'records')
  },
}

const LISTS = Number(process.env['LISTS'] ?? 60)
for (const [what, check] of Object.entries(COMMANDS)) {
  test(`random lists: ${what}`, async () => {
    for (let seed = 1; seed <= LISTS; seed++) {
      const random = randomFrom(seed)
      const count = Number(process.env['RECORDS'] ?? 2 + Math.floor(random() * 12))
      const list = randomList(random, count)
      const { app } = list
      const before = stateOf(app)
      const steps = app.undo.undos.length
      try {
        await check(list, random)
        while (app.undo.undos.length > steps) app.doUndo()
        sameState(app, before, 'undone')
      } catch (failure) {
        throw new Error(`List ${seed}, in ${JSON.stringify({ ...list, app: 0 })}`, { cause: failure })
      }
    }
  })
}

// ---- cash books ----

/** How people write a running balance; the first record may begin otherwise. */
const BALANCES: readonly ((r: number, first: number) => string)[] = [
  (r, first) => (r === first ? `=B${r}-C${r}` : `=D${r - 1}+B${r}-C${r}`),
  (r, first) => (r === first ? '=[@In]-[@Out]' : `=D${r - 1}+[@In]-[@Out]`),
  (r, first) => `=SUM(B$${first}:B${r})-SUM(C$${first}:C${r})`,
  () => '=SUM(INDEX([In],1):[@In])-SUM(INDEX([Out],1):[@Out])',
]

/** A table of money in and out with a balance, the share of each amount and its change, and sums beside it. */
function cashBook(random: () => number): App {
  const app = headlessApp()
  const { wb, sheet } = app
  const top = Math.floor(random() * 3)
  const [first, last] = [top + 2, top + 7 + Math.floor(random() * 5)]
  const balance = BALANCES[Math.floor(random() * BALANCES.length)]!
  const write = (r: number, inputs: readonly string[]): void => {
    for (const [c, input] of inputs.entries()) if (input !== '') wb.setInput(sheet, r - 1, c, input)
  }
  write(top + 1, ['Id', 'In', 'Out', 'Balance', 'Share', 'Change'])
  const area = { r1: top, c1: 0, r2: last - 1, c2: 5 }
  app.doCreateTable(area, true, null)
  for (let r = first; r <= last; r++) {
    const amounts = [random() < 0.8 ? `${1 + Math.floor(random() * 90)}` : '', random() < 0.3 ? '7' : '']
    write(r, [`r${r}`, ...amounts, balance(r, first), '=[@In]/(SUM([In])+1)', r === first ? '' : `=B${r}-B${r - 1}`])
  }
  wb.setInput(sheet, 0, 9, `=SUM(B${first}:B${last})`)
  wb.setInput(sheet, 1, 9, '=SUM(Table1[Out])')
  return app
}

/** Cells of a cash book that say something else than its amounts do. */
function wrongIn(app: App): string[] {
  const { sheet } = app
  const { r1, r2 } = sheet.tables[0]!
  const at = (r: number, c: number): number => Number(sheet.getValue(r, c))
  const rows = Array.from({ length: r2 - r1 }, (_, i) => r1 + 1 + i)
  const [all, out] = [1, 2].map(c => rows.reduce((sum, r) => sum + at(r, c), 0)) as [number, number]
  let balance = 0
  const expected = rows.flatMap((r, i): [r: number, c: number, value: number][] => {
    balance += at(r, 1) - at(r, 2)
    const change = i === 0 ? at(r, 5) : at(r, 1) - at(r - 1, 1)
    return [
      [r, 3, balance],
      [r, 4, at(r, 1) / (all + 1)],
      [r, 5, change],
    ]
  })
  const sums = [...sheet.cells.values()].filter(({ c, isFormula }) => c === 9 && isFormula)
  for (const { r, input } of sums) expected.push([r, 9, input?.includes('Out') ? out : all])
  return expected.flatMap(([r, c, value]) =>
    Math.abs(at(r, c) - value) < 1e-9
      ? []
      : [`R${r + 1}C${c + 1} ${sheet.getCell(r, c)?.input} is ${at(r, c)}, not ${value}`],
  )
}

/** The records of the table, and a random one of them. */
interface Records {
  last: number
  any(): number
}
const row = (r: number): Rect => ({ r1: r, c1: 0, r2: r, c2: 5 })

const ON_RECORDS: { readonly [name: string]: (app: App, records: Records, random: () => number) => unknown } = {
  type: (app, { last }) => {
    for (const [c, text] of ['new', '12'].entries()) app.commitEdit({ uid: app.sheet.uid, r: last + 1, c }, text)
  },
  change: (app, { any }) => app.commitEdit({ uid: app.sheet.uid, r: any(), c: 1 }, '50'),
  paste: (app, { last }) => pasteText(app, `A${last + 2}`, 'x\t5\t1\ny\t6'),
  insert(app, { any }) {
    const r = any()
    app.selectRows(r)
    app.insertRows()
    app.commitEdit({ uid: app.sheet.uid, r, c: 1 }, '30')
  },
  delete(app, { any }) {
    app.selectRows(any())
    app.deleteRows()
  },
  sort(app, { any }, random) {
    app.selectCell(any(), Math.floor(random() * 3))
    app.sortQuick(random() < 0.5 ? 1 : -1)
  },
  async 'copy below'(app, { any, last }) {
    app.setSelection(row(any()))
    await app.copy()
    app.selectCell(last + 1, 0)
    await app.paste()
  },
  async 'move below'(app, { any, last }) {
    const r = any()
    app.setSelection(row(r))
    await app.cut()
    app.selectCell(last + 1, 0)
    await app.paste()
    app.selectRows(r)
    app.deleteRows()
  },
  async 'move an amount'(app, { any }, random) {
    const [from, to] = [any(), any()].map(r => ({ ...row(r), c1: 1, c2: 1 })) as [Rect, Rect]
    const c = random() < 0.5 ? 1 : 2
    await app.moveRange(from, { ...to, c1: c, c2: c }, false)
  },
  async 'copy or cut what a filter shows'(app, { last }, random) {
    app.selectCell(last, 0)
    app.setFilterCriteria(2, { values: ['7'], blanks: false })
    const shown = Array.from({ length: last + 1 }, (_, r) => r).filter(
      r => r > app.sheet.tables[0]!.r1 && !app.sheet.isRowHidden(r),
    )
    if (shown.length === 0) return
    app.setSelection({ ...row(shown[0]!), r2: shown.at(-1)! })
    await app.copy(random() < 0.5)
    app.selectCell(last + 1, 0)
    await app.paste()
  },
  undo: app => app.doUndo(),
}

test('random cash books: balances, shares and sums say what the amounts do, whatever happens to the records', async () => {
  for (let seed = 1; seed <= LISTS; seed++) {
    const random = randomFrom(seed)
    const app = cashBook(random)
    app.dialogs.confirm = async () => true
    app.undo.clear()
    const done: string[] = []
    for (let step = 0; step < 8; step++) {
      const { r1, r2 } = app.sheet.tables[0]!
      app.selectCell(r1, 0)
      if (app.sheet.filteredRows.size > 0) app.clearAllFilters()
      if (r2 - r1 < 5) break
      const records = { last: r2, any: () => r1 + 1 + Math.floor(random() * (r2 - r1)) }
      const names = Object.keys(ON_RECORDS)
      const name = names[Math.floor(random() * names.length)]!
      done.push(name)
      await ON_RECORDS[name]!(app, records, random)
      same(wrongIn(app), [], `Cash book ${seed}: ${done.join(', ')}`)
    }
  }
})

// ---- entries that move ----

/** Lists of entries: what is typed, in which columns, and what a column calculates from it. */
const LISTS_OF_ENTRIES: readonly {
  headings: string
  entry: (i: number, amount: number) => string
  typed: Pick<Rect, 'c1' | 'c2'>
  calculated: number
  formula: (r: number) => string
}[] = [
  {
    headings: 'Day|What|In|Out|Balance',
    entry: (i, amount) => (amount % 2 === 0 ? `${i}|Pay|${amount}|` : `${i}|Shop||${amount}`),
    typed: { c1: 0, c2: 3 },
    calculated: 4,
    formula: r => (r === 2 ? '=C2-D2' : `=E${r - 1}+C${r}-D${r}`),
  },
  {
    headings: 'Time|Minutes|Item',
    entry: (i, amount) => `|${amount}|i${i}`,
    typed: { c1: 1, c2: 2 },
    calculated: 0,
    formula: r => (r === 2 ? '0.375' : `=A${r - 1}+B${r - 1}/1440`),
  },
  {
    headings: 'Name|One|Two|Sum',
    entry: (i, amount) => `n${i}|${amount}|${i}`,
    typed: { c1: 0, c2: 2 },
    calculated: 3,
    formula: r => `=SUM(B${r}:C${r})`,
  },
]

/** The sheets of two months after entries went to new rows, which then got their formulas: moved, or typed again. */
async function withNewPlace(seed: number, isMoved: boolean): Promise<string[][]> {
  const random = randomFrom(seed)
  for (let i = 0; i < 5; i++) random()
  const upTo = (count: number): number => Math.floor(random() * count)
  const { headings, entry, typed, calculated, formula } = LISTS_OF_ENTRIES[upTo(3)]!
  const app = headlessApp()
  const months = [app.sheet, app.wb.addSheet('June')]
  const sizes = months.map(() => 5 + upTo(5))
  for (const [i, sheet] of months.entries()) {
    app.activateSheet(sheet)
    typeRows(app, 'A1', [headings, ...Array.from({ length: sizes[i]! }, (_, at) => entry(at, 1 + upTo(90)))])
    for (let r = 1; r <= sizes[i]!; r++) app.wb.setInput(sheet, r, calculated, formula(r + 1))
  }
  const [may] = months
  const there = upTo(2)
  const count = 1 + upTo(2)
  const rows = (r1: number): Rect => ({ ...typed, r1, r2: r1 + count - 1 })
  // Between two records, or below the last one.
  const to = 2 + upTo(sizes[there]!)
  let from = 2 + upTo(sizes[0]! - count)
  if (there === 0 && to > from && to < from + count) from = to
  app.activateSheet(months[there]!)
  if (to <= sizes[there]!) {
    app.setSelection({ r1: to, c1: 0, r2: to + count - 1, c2: MAX_COLS - 1 })
    app.insertRows()
    if (there === 0 && from >= to) from += count
  }
  app.activateSheet(may!)
  app.setSelection(rows(from))
  if (isMoved) {
    await app.cut()
    app.activateSheet(months[there]!)
    app.selectCell(to, typed.c1)
    await app.paste()
  } else {
    const inputs = cellsIn(may!, rows(from)).map(({ r, c, input }) => ({ r: r - from + to, c, input: input! }))
    app.clearContents()
    app.activateSheet(months[there]!)
    for (const { r, c, input } of inputs) app.commitEdit({ uid: app.sheet.uid, r, c }, input)
  }
  app.setSelection({ r1: to - 1, c1: calculated, r2: to + count - 1, c2: calculated })
  app.fillDir('down')
  return months.map(sheet => {
    app.activateSheet(sheet)
    return inputsOf(app, 'A1:E14')
  })
}

test('entries that move to new rows count there alone, as if they had been deleted and typed again', async () => {
  for (let seed = 1; seed <= LISTS; seed++) {
    same(await withNewPlace(seed, true), await withNewPlace(seed, false), `Entries ${seed}`)
  }
})

// ---- workbooks that are opened again ----

/** What people do to the records of a plain list, of which some were inserted and may lack their balance. */
const ON_LISTS: readonly ((app: App, r: number, random: () => number) => unknown)[] = [
  (app, r) => {
    app.selectRows(r)
    app.insertRows()
  },
  (app, r) => {
    app.selectRows(r)
    app.insertRows()
    for (const [c, text] of ['new', 'Rome', '12'].entries()) app.commitEdit({ uid: app.sheet.uid, r, c }, text)
  },
  (app, r) => {
    app.selectRows(r)
    app.deleteRows()
  },
  (app, r, random) => {
    app.selectCell(r, Math.floor(random() * 3))
    app.sortQuick(random() < 0.5 ? 1 : -1)
  },
  (app, r) => {
    app.setSelection({ r1: r - 1, c1: 3, r2: r, c2: 6 })
    app.fillDir('down')
  },
]

test('work that goes on after a workbook was opened again comes to the same as in one that stayed open', async () => {
  for (let seed = 1; seed <= LISTS; seed++) {
    const list = randomList(randomFrom(seed), 8)
    const step = (app: App, i: number): void => {
      const random = randomFrom(seed * 100 + i)
      const change = ON_LISTS[Math.floor(random() * ON_LISTS.length)]!
      change(app, list.first + 1 + Math.floor(random() * 5), random)
    }
    for (let i = 0; i < 3; i++) step(list.app, i)
    const again = headlessApp()
    await again.loadWorkbook(deserialize(structuredClone(list.app.wb.serialize())))
    for (let i = 3; i < 6; i++) {
      for (const app of [list.app, again]) step(app, i)
      const [open, opened] = [list.app, again].map(app => inputsOf(app, 'A1:G20'))
      same(opened, open, `List ${seed}, step ${i}`)
    }
  }
})
