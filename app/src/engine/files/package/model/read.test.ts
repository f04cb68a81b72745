import assert from 'node:assert/strict'
import { test } from 'node:test'
import { xpressDecode } from './archive.ts'
import { dataModelBytes, type FixtureModel } from './model-fixture.ts'
import { readDataModel } from './read.ts'

const MODEL: FixtureModel = {
  tables: [
    {
      name: 'Sales',
      columns: [
        { name: 'Day', type: 'Date', values: [45292, 45293, null, 45292] },
        { name: 'Town', values: ['Ilion', 'Argos', 'Ilion', null], as: 'packed' },
        { name: 'Units', values: [3, null, 12, 1], as: 'numbers' },
        { name: 'Paid', type: 'Boolean', values: [1, 0, 1, 0] },
        { name: 'Price', type: 'Currency', values: [12_345, 20_000, 12_345, 0] },
        { name: 'Empty', values: [null, null, null, null] },
        { name: 'Rate', values: [0.5, 1.25, 0.5, 3] },
        { name: 'Double', values: [6, 0, 24, 2], expr: '[Units] * 2' },
      ],
      rels: { one: ['Town', 'Towns', 'Name'], two: ['Units', 'Towns', 'Code'], lost: ['Town', 'Gone', 'Name'] },
      hierarchies: { Dates: ['Day', 'Town'] },
    },
    {
      name: 'Towns',
      columns: [
        { name: 'Name', values: ['Ilion', 'Argos'] },
        { name: 'Code', values: [1, 2] },
      ],
    },
  ],
  script: `-- measures --
CREATE MEASURE 'Sales'[Total [x]]]=SUM('Sales'[Units]) + ";" & 1;
CREATE MEASURE Sales[Share] = [Total [x]]] / 2 ;
CREATE MEASURE [Model].'Sales'[Sum of Units]=SUM('Sales'[Units]);`,
  formats: { Share: '0.0%', 'Sum of Units': 'General Date' },
  active: ['one'],
}

test('a data model is read with the values of its columns, however they are stored', () => {
  for (const isPacked of [false, true]) {
    const { tables, rels, measures } = readDataModel(dataModelBytes({ ...MODEL, isPacked }))
    const [sales] = tables
    assert.deepEqual(
      sales!.columns.map(({ name, values, error }) => [name, error ?? values]),
      [
        ['Day', [45292, 45293, null, 45292]],
        ['Town', ['Ilion', 'Argos', 'Ilion', null]],
        ['Units', [3, null, 12, 1]],
        ['Paid', [true, false, true, false]],
        ['Price', [1.2345, 2, 1.2345, 0]],
        ['Empty', [null, null, null, null]],
        ['Rate', [0.5, 1.25, 0.5, 3]],
        ['Double', [6, 0, 24, 2]],
      ],
    )
    assert.equal(sales!.columns[7]!.expr, '[Units] * 2')
    assert.deepEqual([...sales!.hierarchies], [['Dates', ['Day', 'Town']]])
    assert.deepEqual(rels, [
      { ft: 'Sales', fc: 'Town', tt: 'Towns', tc: 'Name', active: true },
      { ft: 'Sales', fc: 'Units', tt: 'Towns', tc: 'Code', active: false },
    ])
    assert.deepEqual(
      measures.map(({ name, expr, fmt, isImplicit }) => [name, expr, fmt, isImplicit]),
      [
        ['Total [x]', `SUM('Sales'[Units]) + ";" & 1`, '', false],
        ['Share', '[Total [x]]] / 2', '0.0%', false],
        ['Sum of Units', "SUM('Sales'[Units])", 'm/d/yyyy', true],
      ],
    )
  }
})

test('a model that cannot be read says why', () => {
  const wide = (text: string): Uint8Array => Uint8Array.from([...text].flatMap(char => [char.charCodeAt(0), 0]))
  const damaged = dataModelBytes(MODEL)
  damaged.fill(255, 4096, 4110)
  const cases: [bytes: Uint8Array, message: RegExp][] = [
    [wide('This was saved with XPress9 compression.'), /compressed by Power BI/],
    [wide('Something else'), /doesn't recognize the Data Model/],
    [dataModelBytes(MODEL).subarray(0, 5000), /damaged/],
    [dataModelBytes({ tables: [] }), /^$/],
  ]
  for (const [bytes, message] of cases) {
    let said = ''
    try {
      readDataModel(bytes)
    } catch (error) {
      said = (error as Error).message
    }
    assert.match(said, message)
  }
  // A damaged column leaves the others.
  const { tables } = readDataModel(damaged)
  assert.ok(tables[0]!.columns.some(({ error }) => error) && tables[0]!.columns.some(({ values }) => values))
})

test('repeated bytes are unpacked', () => {
  const cases: [packed: number[], size: number, unpacked: string][] = [
    // "a", then a match of distance 1 and length 10.
    [[0, 0, 0, 0x40, 97, 7, 0, 0], 11, 'aaaaaaaaaaa'],
    [[0, 0, 0, 0x20, 97, 98, 8, 0], 5, 'ababa'],
    // A length of 300 takes two more bytes.
    [[0, 0, 0, 0x40, 97, 7, 0, 15, 255, 41, 1], 301, 'a'.repeat(301)],
  ]
  for (const [packed, size, unpacked] of cases) {
    assert.equal(String.fromCharCode(...xpressDecode(Uint8Array.from(packed), size)), unpacked)
  }
  assert.throws(() => xpressDecode(Uint8Array.from([0, 0, 0, 0x80, 8, 0]), 3), /damaged/)
})
