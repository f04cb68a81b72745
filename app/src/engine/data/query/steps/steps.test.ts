import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ERR } from '../../../core/index.ts'
import { Workbook } from '../../../index.ts'
import type { CellValue } from '../../../types.ts'
import type { ColumnType, FilterOp, NewStep, QueryTable } from '../../../workbook/query-records.ts'
import { applyStep, testFilter, titleCase } from './index.ts'

const wb = new Workbook()

/** A table whose columns are written "Name" or "Name:type". */
function tableOf(cols: string[], ...rows: CellValue[][]): QueryTable {
  const columns = cols.map(col => {
    const [name, type = 'any'] = col.split(':') as [string, ColumnType?]
    return { name, type }
  })
  return { cols: columns, rows }
}
const written = ({ cols }: QueryTable): string[] =>
  cols.map(({ name, type }) => (type === 'any' ? name : `${name}:${type}`))

const others: { [name: string]: QueryTable } = {
  Towns: tableOf(['Who', 'Town'], ['ann', 'Alby'], ['Ann', 'Brand'], [null, 'Nowhere'], ['Zoe', 'Corve']),
  More: tableOf(['B:text', 'C'], ['x', 1]),
  Due: tableOf(['B:date'], [45342]),
  Codes: tableOf(['A:text'], ['0815']),
  Stock: tableOf(['Code:text', 'Qty'], ['4711', 5], ['0815', 6]),
  Words: tableOf(['A:text'], ['n/a']),
  Like: tableOf(['b ', 'A', 'B'], [1, 2, 3]),
}
const run = (table: QueryTable, step: NewStep): QueryTable =>
  applyStep(table, { id: 's', ...step } as never, { wb, other: name => others[name] ?? null })

const people = tableOf(['Name', 'Age:whole'], ['Ann', 30], ['Bo', null], ['ann', 41], ['', 7])

test('steps make the table that people expect', () => {
  const cases: [table: QueryTable, step: NewStep, cols: string[], rows: CellValue[][]][] = [
    [tableOf(['A', 'B', 'C'], ['a', null, 'a'], [1, 2, 3]), { type: 'promote' }, ['a', 'Column2', 'a_1'], [[1, 2, 3]]],
    [
      tableOf(['A', 'B', 'C'], [' a ', '  ', 'a'], [1, 2, 3]),
      { type: 'promote' },
      ['a', 'Column2', 'a_1'],
      [[1, 2, 3]],
    ],
    [tableOf(['A:text'], ['x']), { type: 'demote' }, ['Column1'], [['A'], ['x']]],
    [
      tableOf(['A'], ['2.5'], ['abc'], ['3.5']),
      { type: 'changeType', cols: { A: 'whole' } },
      ['A:whole'],
      [[2], [ERR.VALUE], [4]],
    ],
    // The user didn't choose this type: cents that a later file brings stay.
    [
      tableOf(['A', 'B'], ['2', '2024-01-02'], ['2.5', '2024-01-02 12:00']),
      { type: 'changeType', cols: { A: 'whole', B: 'date' }, auto: true },
      ['A:number', 'B:datetime'],
      [
        [2, 45293],
        [2.5, 45293.5],
      ],
    ],
    // Nor did they choose numbers: codes stay codes, and words are no errors.
    [
      tableOf(['A', 'B', 'C'], ['0815', '5', '8:30'], ['4712', 'n/a', '26:15'], ['4711', '8', 'ill']),
      { type: 'changeType', cols: { A: 'whole', B: 'whole', C: 'time' }, auto: true },
      ['A:text', 'B:whole', 'C:duration'],
      [
        ['0815', 5, 8.5 / 24],
        ['4712', 'n/a', 26.25 / 24],
        ['4711', 8, 'ill'],
      ],
    ],
    // Once there were codes, a column stays one of texts; after words alone, numbers may come.
    [
      tableOf(['A', 'B'], ['4712', '5'], ['4711', '8']),
      { type: 'changeType', cols: { A: 'text', B: 'text' }, auto: true, words: ['B'] },
      ['A:text', 'B:whole'],
      [
        ['4712', 5],
        ['4711', 8],
      ],
    ],
    [tableOf(['A:date'], [45293]), { type: 'changeType', cols: { A: 'text' } }, ['A:text'], [['1/2/2024']]],
    [tableOf(['A', 'B'], [1, 2]), { type: 'keepCols', cols: ['B', 'A', 'B'] }, ['B', 'A', 'B'], [[2, 1, 2]]],
    [tableOf(['A', 'B', 'C'], [1, 2, 3]), { type: 'reorder', cols: ['C'] }, ['C', 'A', 'B'], [[3, 1, 2]]],
    [tableOf(['A'], [1]), { type: 'duplicate', col: 'A', as: 'A' }, ['A', 'A.1'], [[1, 1]]],
    [
      tableOf(['A'], [null], ['x']),
      { type: 'index', start: 0, step: 2 },
      ['A', 'Index:whole'],
      [
        [null, 0],
        ['x', 2],
      ],
    ],
    [
      people,
      { type: 'removeDup', cols: ['Name'] },
      ['Name', 'Age:whole'],
      [
        ['Ann', 30],
        ['Bo', null],
        ['', 7],
      ],
    ],
    [
      people,
      { type: 'keepDup', cols: ['Name'] },
      ['Name', 'Age:whole'],
      [
        ['Ann', 30],
        ['ann', 41],
      ],
    ],
    [people, { type: 'keepTop', n: 1.9 }, ['Name', 'Age:whole'], [['Ann', 30]]],
    [people, { type: 'keepBottom', n: 0 }, ['Name', 'Age:whole'], []],
    [tableOf(['A'], [1], ['1'], [1]), { type: 'removeDup' }, ['A'], [[1], ['1']]],
    [
      tableOf(['A'], [null], [5], ['b'], [ERR.NA], ['A'], [true], [-1]),
      { type: 'sort', keys: [{ col: 'A', dir: 'desc' }] },
      ['A'],
      [[ERR.NA], [true], ['b'], ['A'], [5], [-1], [null]],
    ],
    [
      tableOf(['A'], [null], [1], [null], [''], [2], [null]),
      { type: 'fillDown', cols: ['A'] },
      ['A'],
      [[null], [1], [1], [1], [2], [2]],
    ],
    [
      tableOf(['A'], ['banana'], ['an'], [5]),
      { type: 'replace', cols: ['A'], find: 'an', replace: '$&' },
      ['A'],
      [['b$&$&a'], ['$&'], [5]],
    ],
    [
      tableOf(['A:whole'], [5], [null]),
      { type: 'replace', cols: ['A'], find: '5', replace: '' },
      ['A:whole'],
      [[null], [null]],
    ],
    [
      tableOf(['A:whole'], [5], [null]),
      { type: 'replace', cols: ['A'], find: '', replace: '2.5' },
      ['A:number'],
      [[5], [2.5]],
    ],
    [
      tableOf(['A:date'], [null], [1]),
      { type: 'replace', cols: ['A'], find: '', replace: '1/2/2024' },
      ['A:date'],
      [[45293], [1]],
    ],
    [
      tableOf(['A', 'A.1'], ['a,b,c', 1], [null, 2]),
      { type: 'split', col: 'A', max: 2 },
      ['A.1.1:text', 'A.2:text', 'A.1'],
      [
        ['a', 'b,c', 1],
        [null, null, 2],
      ],
    ],
    [
      tableOf(['A', 'B', 'C'], [1, 2, null]),
      { type: 'merge', cols: ['C', 'A'], sep: '-', as: 'A' },
      ['A:text', 'B'],
      [['-1', 2]],
    ],
    [
      tableOf(['K', 'A:whole', 'B:number'], ['x', 5, null], ['y', 1, 2]),
      { type: 'unpivotOther', cols: ['K'] },
      ['K', 'Attribute:text', 'Value'],
      [
        ['x', 'A', 5],
        ['y', 'A', 1],
        ['y', 'B', 2],
      ],
    ],
    // The next month belongs to the others, in place of the first one; a remark doesn't.
    [
      tableOf(['K:text', 'Jan:whole', 'Feb:number', 'Remark:text'], ['x', 5, 6.5, 'new']),
      { type: 'unpivot', cols: ['Dec', 'Jan'], beside: ['K'] },
      ['K:text', 'Remark:text', 'Attribute:text', 'Value'],
      [
        ['x', 'new', 'Jan', 5],
        ['x', 'new', 'Feb', 6.5],
      ],
    ],
    // Columns that stayed have other names now.
    [
      tableOf(['Shop:whole', 'Jan:whole', 'Feb', 'Sum:whole'], [12, 5, 6, 11]),
      { type: 'unpivot', cols: ['Jan'], beside: ['No', 'Total'] },
      ['Shop:whole', 'Sum:whole', 'Attribute:text', 'Value'],
      [
        [12, 11, 'Jan', 5],
        [12, 11, 'Feb', 6],
      ],
    ],
    [
      tableOf(['K:text', 'V'], ['East', 1], ['west', '2'], ['east', null], [null, ERR.NA], ['', 4]),
      {
        type: 'group',
        keys: ['K'],
        aggs: [
          { name: 'Sum', op: 'sum', col: 'V' },
          { name: '', op: 'avg', col: 'V' },
          { name: 'n', op: 'countValues', col: 'V' },
        ],
      },
      ['K:text', 'Sum:number', 'avg:number', 'n:whole'],
      [
        ['East', 1, 1, 1],
        ['west', 0, null, 1],
        [null, 4, 4, 2],
      ],
    ],
    [
      tableOf(['A:date', 'B:whole'], [46085, 5]),
      { type: 'demote' },
      ['Column1:date', 'Column2'],
      [
        ['A', 'B'],
        [46085, 5],
      ],
    ],
    [
      tableOf(['Task:text', 'Roof:datetime'], ['Start', 46085], ['Left', 46085.5], ['Took', 1.25]),
      { type: 'transpose' },
      ['Column1:date', 'Column2:datetime', 'Column3:duration'],
      [
        ['Start', 'Left', 'Took'],
        [46085, 46085.5, 1.25],
      ],
    ],
    [
      tableOf(['Due:date'], [46085], [46089]),
      {
        type: 'group',
        keys: [],
        aggs: [
          { name: 'Middle', op: 'avg', col: 'Due' },
          { name: 'Sum', op: 'sum', col: 'Due' },
        ],
      },
      ['Middle:date', 'Sum:number'],
      [[46087, 92174]],
    ],
    // The dates of a task that stood in one row stand in one column now.
    [
      tableOf(
        ['Task:text', 'Roof:date', 'Wall:date', 'Cost:number'],
        ['Start', 46085, 46113, null],
        ['Sum', 1, null, 2],
      ),
      { type: 'transpose' },
      ['Column1:date', 'Column2'],
      [
        ['Start', 'Sum'],
        [46085, 1],
        [46113, null],
        [null, 2],
      ],
    ],
    [
      tableOf(['A', 'B'], [1, 2], [3, 4], [5, 6]),
      { type: 'transpose' },
      ['Column1', 'Column2', 'Column3'],
      [
        [1, 3, 5],
        [2, 4, 6],
      ],
    ],
    [
      tableOf(['A', 'B:whole'], [1, 2]),
      { type: 'append', queries: ['More'] },
      ['A', 'B', 'C'],
      [
        [1, 2, null],
        [null, 'x', 1],
      ],
    ],
    [
      tableOf(['a', 'B'], [5, 6]),
      { type: 'append', queries: ['Like'] },
      ['a', 'B', 'b '],
      [
        [5, 6, null],
        [2, 3, 1],
      ],
    ],
    [
      tableOf(['A', 'B:text'], [1, 'soon']),
      { type: 'append', queries: ['Due', 'Due'] },
      ['A', 'B:date'],
      [
        [1, 'soon'],
        [null, 45342],
        [null, 45342],
      ],
    ],
    [
      tableOf(['A:whole'], [4711]),
      { type: 'append', queries: ['Codes', 'Words'] },
      ['A:text'],
      [['4711'], ['0815'], ['n/a']],
    ],
    [tableOf(['A:whole'], [4711]), { type: 'append', queries: ['Words'] }, ['A'], [[4711], ['n/a']]],
    // Later data may lack a column whose type was not chosen.
    [tableOf(['A'], ['2']), { type: 'changeType', cols: { Gone: 'date', A: 'whole' }, auto: true }, ['A:whole'], [[2]]],
    // Or bring a new one, or the first values of an old one.
    [
      tableOf(['A', 'New', 'B'], ['2', '1.5', '3'], ['5', '2', '4']),
      { type: 'changeType', cols: { A: 'text', B: 'any' }, auto: [] },
      ['A:text', 'New:number', 'B'],
      [
        ['2', 1.5, '3'],
        ['5', 2, '4'],
      ],
    ],
    [
      tableOf(['A:text'], ['Alby'], ['alby'], [null]),
      { type: 'filter', col: 'A', except: ['Alby'], blanks: true },
      ['A:text'],
      [['alby'], [null]],
    ],
    [
      tableOf(['A:text'], ['03'], ['1.5'], ['1/2/2024'], ['12:30']),
      { type: 'group', keys: [], aggs: [{ name: 'Sum', op: 'sum', col: 'A' }] },
      ['Sum:number'],
      [[4.5]],
    ],
    [
      tableOf(['Held:number'], [0.7], [0.1], [-0.8]),
      {
        type: 'group',
        keys: [],
        aggs: [
          { name: 'Left', op: 'sum', col: 'Held' },
          { name: 'Mean', op: 'avg', col: 'Held' },
        ],
      },
      ['Left:number', 'Mean:number'],
      [[0, 0]],
    ],
    [
      tableOf(['Took:time'], [0.75], [0.5], ['ill']),
      {
        type: 'group',
        keys: [],
        aggs: [
          { name: 'All', op: 'sum', col: 'Took' },
          { name: 'Most', op: 'max', col: 'Took' },
        ],
      },
      ['All:duration', 'Most:time'],
      [[1.25, 0.75]],
    ],
    [
      people,
      { type: 'join', query: 'Towns', left: ['Name'], right: ['Who'], kind: 'full' },
      ['Name', 'Age:whole', 'Towns.Town'],
      [
        ['Ann', 30, 'Alby'],
        ['Ann', 30, 'Brand'],
        ['Bo', null, null],
        ['ann', 41, 'Alby'],
        ['ann', 41, 'Brand'],
        ['', 7, 'Nowhere'],
        ['Zoe', null, 'Corve'],
      ],
    ],
    [
      tableOf(['Code:whole'], [4711], [815]),
      { type: 'join', query: 'Stock', left: ['Code'], right: ['Code'], prefix: '' },
      ['Code:whole', 'Qty'],
      [
        [4711, 5],
        [815, null],
      ],
    ],
    // Who has a town and isn't there has a name, whatever is brought along.
    [
      people,
      { type: 'join', query: 'Towns', left: ['Name'], right: ['Who'], kind: 'rightAnti', cols: ['Town'] },
      ['Name', 'Age:whole', 'Towns.Town'],
      [['Zoe', null, 'Corve']],
    ],
    [
      tableOf([' A ', 'B'], [2, 3]),
      { type: 'custom', expr: '[ A ]*[ B ]+[A]' },
      [' A ', 'B', 'Custom:number'],
      [[2, 3, 8]],
    ],
    [
      tableOf(['Due:date', 'Took:time'], [45293, 0.5], [null, 0.75]),
      { type: 'custom', expr: 'IF([Due]="","",[Due]+30)' },
      ['Due:date', 'Took:time', 'Custom:date'],
      [
        [45293, 0.5, 45323],
        [null, 0.75, ''],
      ],
    ],
    [
      people,
      { type: 'custom', expr: '=IF([Age]>9,"[Age] "&[@Age],NA())' },
      ['Name', 'Age:whole', 'Custom:text'],
      [
        ['Ann', 30, '[Age] 30'],
        ['Bo', null, ERR.NA],
        ['ann', 41, '[Age] 41'],
        ['', 7, ERR.NA],
      ],
    ],
  ]
  for (const [table, step, cols, rows] of cases) {
    const before = structuredClone(table.rows.length)
    const result = run(table, step)
    assert.deepEqual([written(result), result.rows], [cols, rows], JSON.stringify(step))
    assert.equal(table.rows.length, before)
  }
})

test('a step that does not fit its table says why', () => {
  const table = tableOf(['A', 'B'], [1, 2])
  const cases: [step: NewStep, message: string][] = [
    [{ type: 'changeType', cols: { C: 'text' }, auto: ['A'] }, "The column 'C' of the table wasn't found."],
    [{ type: 'removeCols', cols: ['A', 'C'] }, "The column 'C' of the table wasn't found."],
    [{ type: 'rename', cols: { A: 'B', B: 'A' } }, "The column 'B' already exists."],
    [{ type: 'split', col: 'A', delim: '' }, 'Pick a delimiter to split the column by.'],
    [{ type: 'merge', cols: ['A'] }, 'Pick two or more columns to merge.'],
    [{ type: 'append', queries: ['Gone'] }, "The query 'Gone' wasn't found."],
    [
      { type: 'join', query: 'Towns', left: ['A'], right: [] },
      'Pick the same number of matching columns in both tables.',
    ],
    [{ type: 'custom', expr: ' = ' }, 'Type a formula for the custom column.'],
    [{ type: 'constructor' } as never, "The step 'constructor' is not known."],
  ]
  for (const [step, message] of cases) assert.throws(() => run(table, step), { name: 'QueryError', message })
})

test('filters compare numbers as numbers and texts in any letter case', () => {
  const cases: [value: CellValue, type: ColumnType, op: FilterOp, arg: CellValue, passes: boolean][] = [
    [5, 'number', 'gt', '3', true],
    [0.1 + 0.2, 'number', 'eq', '0.3', true],
    [0.5, 'percent', 'eq', '50%', true],
    [0.5, 'percent', 'eq', '50', false],
    [45306, 'date', 'lt', '2024-01-16', true],
    [45306, 'date', 'lt', '2024-01-15 12:00', true],
    [2, 'whole', 'lt', '2.5', true],
    [2, 'whole', 'eq', '2.5', false],
    ['Apple', 'text', 'begins', 'ap', true],
    [45306, 'date', 'contains', '1/15/2024', true],
    [45306, 'date', 'notContains', '2024-01-15', false],
    [1250.5, 'number', 'begins', '1,250', true],
    [1250.5, 'currency', 'contains', '5.00', false],
    ['Cherry', 'text', 'gt', 'b', true],
    [null, 'whole', 'lt', '3', false],
    [null, 'text', 'eq', '', true],
    ['none', 'any', 'gt', 3, false],
    ['2024-02-29', 'any', 'ge', '2/1/2024', true],
    [ERR.NA, 'any', 'ne', 'x', false],
    [ERR.NA, 'any', 'notNull', null, true],
  ]
  for (const [value, type, op, arg, passes] of cases) {
    assert.equal(testFilter(value, type, op, arg), passes, `${value} ${op} ${arg}`)
  }
  assert.equal(titleCase("o'neil-SMITH 3rd"), "O'neil-Smith 3rd")
})

test('many rows stay in order where they are equal', () => {
  const rows = Array.from({ length: 100_000 }, (_, i) => [i % 7, i])
  const { rows: sorted } = run(tableOf(['A', 'B'], ...rows), { type: 'sort', keys: [{ col: 'A', dir: 'desc' }] })
  assert.ok(
    sorted.every(
      ([a, b], i) => i === 0 || a! < sorted[i - 1]![0]! || (a === sorted[i - 1]![0] && b! > sorted[i - 1]![1]!),
    ),
  )
})

test('a long list that was turned turns back', () => {
  const rows = Array.from({ length: 150_000 }, (_, r) => [r, r % 7])
  const list = { ...tableOf(['Column1', 'Column2']), rows }
  assert.deepEqual(run(run(list, { type: 'transpose' }), { type: 'transpose' }).rows, rows)
})
