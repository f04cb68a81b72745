import assert from 'node:assert/strict'
import { test } from 'node:test'
import { computePivot, refreshPivots, type Slicer } from '../../../data/pivot/index.ts'
import { slicerModel } from '../../../data/slicers/index.ts'
import { Workbook } from '../../../index.ts'
import { dataModelBytes, type FixtureModel } from '../model/model-fixture.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'

const MODEL: FixtureModel = {
  tables: [
    {
      name: 'Sold goods',
      columns: [
        { name: 'Day', type: 'Date', values: [45292, 45323, 45324, 45325] },
        { name: 'Year', values: [2023, 2024, 2024, 2024] },
        { name: 'Town', values: ['Ilion', 'Argos', 'Ilion', 'Delos'] },
        { name: 'Amount [EUR]', values: [5, 7, 1, 100] },
      ],
      hierarchies: { Time: ['Year', 'Day'] },
    },
  ],
  script: `CREATE MEASURE 'Sold goods'[Total]=SUM('Sold goods'[Amount [EUR]]]);
CREATE MEASURE [Model].'Sold goods'[Max of Amount]=MAX('Sold goods'[Amount [EUR]]]);`,
}

const SPACES = 'xmlns="m" xmlns:r="r" xmlns:x15="x15"'
const CONNECTIONS = `<connections ${SPACES}><connection id="3" name="ThisWorkbookDataModel" type="5"><extLst><ext uri="u"><x15:connection id="" model="1"/></ext></extLst></connection></connections>`

const hierarchy = (name: string, isColumn = true): string =>
  `<cacheHierarchy uniqueName="${name}"${isColumn ? ' attribute="1"' : ''}/>`
const field = (name: string, items = '', level = 1): string =>
  `<cacheField name="${name}" level="${level}"><sharedItems>${items}</sharedItems></cacheField>`
const CACHE = `<pivotCacheDefinition ${SPACES}><cacheSource type="external" connectionId="3"/><cacheFields>${[
  field('[Sold goods].[Town].[Town]', '<s v="Argos"/><s v="Ilion"/>'),
  field('[Measures].[Total]'),
  field('[Measures].[Max of Amount]'),
  field('[Sold goods].[Time].[Year]', '<n v="2023"/><n v="2024"/>'),
].join('')}</cacheFields><cacheHierarchies>${[
  hierarchy('[Sold goods].[Town]'),
  hierarchy('[Sold goods].[Time]', false),
  hierarchy('[Sold goods].[Year]'),
].join('')}</cacheHierarchies></pivotCacheDefinition>`

const TABLE = `<pivotTableDefinition ${SPACES} name="Report" cacheId="1"><location ref="A4:C7" firstHeaderRow="0" firstDataRow="1" firstDataCol="1" rowPageCount="1" colPageCount="1"/><pivotFields><pivotField axis="axisRow" dataSourceSort="1"><items><item x="0"/><item x="1"/><item t="default"/></items></pivotField><pivotField dataField="1"/><pivotField dataField="1"/><pivotField axis="axisPage"><items><item x="0"/><item x="1"/></items></pivotField></pivotFields><rowFields><field x="0"/></rowFields><rowItems><i><x/></i><i t="grand"><x/></i></rowItems><colFields><field x="-2"/></colFields><pageFields><pageField fld="3" hier="1" name="[Sold goods].[Time].[Year].&amp;[2024]"/></pageFields><dataFields><dataField name="Total" fld="1"/><dataField name="Best" fld="2" subtotal="count"/></dataFields><pivotHierarchies><pivotHierarchy><members level="1"><member name="[Sold goods].[Town].&amp;[Argos]"/><member name="[Sold goods].[Town].&amp;[Ilion]"/></members></pivotHierarchy><pivotHierarchy/><pivotHierarchy/></pivotHierarchies></pivotTableDefinition>`

const SLICER_CACHE = `<slicerCacheDefinition ${SPACES} name="Slicer_Town" sourceName="[Sold goods].[Town]"><pivotTables><pivotTable tabId="1" name="Report"/></pivotTables><data><olap pivotCacheId="1"><selections count="1"><selection n="[Sold goods].[Town].&amp;[Ilion]"/></selections></olap></data></slicerCacheDefinition>`
const SLICERS = `<slicers ${SPACES}><slicer name="Town" cache="Slicer_Town" caption="Town"/></slicers>`
const DRAWING = `<xdr:wsDr xmlns:xdr="x" xmlns:a="a" xmlns:r="r" xmlns:sle="s"><xdr:twoCellAnchor><xdr:from><xdr:col>5</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>1</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:to><xdr:col>7</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>9</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:to><xdr:graphicFrame><xdr:nvGraphicFramePr><xdr:cNvPr id="2" name="Town"/></xdr:nvGraphicFramePr><a:graphic><a:graphicData uri="http://x/slicer"><sle:slicer name="Town"/></a:graphicData></a:graphic></xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`

const MICROSOFT = 'http://schemas.microsoft.com/office/2007/relationships'
const ROWS =
  '<row r="2"><c r="A2" t="str"><v>Year</v></c><c r="B2"><v>2024</v></c></row><row r="4"><c r="A4" t="str"><v>Row Labels</v></c></row><row r="5"><c r="B5"><v>7</v></c></row>'
const BOOK = `<workbook ${SPACES}><sheets><sheet name="Sheet1" sheetId="1" r:id="r1"/></sheets><extLst><ext uri="d"><x15:dataModel><x15:modelTables/></x15:dataModel></ext></extLst></workbook>`
const PARTS = {
  'xl/workbook.xml': BOOK,
  'xl/_rels/workbook.xml.rels': relationships(
    ['r1', 'worksheet', 'worksheets/sheet1.xml'],
    ['r2', 'connections', 'connections.xml'],
    ['r3', 'powerPivotData', 'model/item.data'],
    ['r4', 'pivotCacheDefinition', 'pivotCache/pivotCacheDefinition1.xml'],
    ['r5', `${MICROSOFT}/slicerCache`, 'slicerCaches/slicerCache1.xml'],
  ),
  'xl/worksheets/sheet1.xml': `<worksheet ${SPACES}><sheetData>${ROWS}</sheetData><drawing r:id="d1"/></worksheet>`,
  'xl/worksheets/_rels/sheet1.xml.rels': relationships(
    ['p1', 'pivotTable', '../pivotTables/pivotTable1.xml'],
    ['d1', 'drawing', '../drawings/drawing1.xml'],
    ['s1', `${MICROSOFT}/slicer`, '../slicers/slicer1.xml'],
  ),
  'xl/drawings/drawing1.xml': DRAWING,
  'xl/slicers/slicer1.xml': SLICERS,
  'xl/slicerCaches/slicerCache1.xml': SLICER_CACHE,
  'xl/pivotTables/pivotTable1.xml': TABLE,
  'xl/pivotTables/_rels/pivotTable1.xml.rels': relationships([
    'c1',
    'pivotCacheDefinition',
    '../pivotCache/pivotCacheDefinition1.xml',
  ]),
  'xl/pivotCache/pivotCacheDefinition1.xml': CACHE,
  'xl/connections.xml': CONNECTIONS,
  'xl/model/item.data': dataModelBytes(MODEL),
}

const shown = (wb: Workbook): unknown[] => {
  const result = computePivot(wb, wb.sheets[0]!.pivots[0]!)
  assert.ok(!('error' in result))
  return result.cells.map(({ v }) => v)
}

test('a pivot table over the data model comes alive, with its measures, filters and slicers', async () => {
  const wb = await openParts(PARTS)
  const [sheet] = wb.sheets
  const [pivot] = sheet!.pivots
  assert.deepEqual(wb.importWarnings.slice(1), [])
  assert.deepEqual([pivot!.rows, pivot!.filters], [['Sold_goods[Town]'], ['Sold_goods[Year]']])
  assert.deepEqual(pivot!.vals, [
    { f: 'Total', measure: true },
    { f: 'Sold_goods[Amount [EUR]]', fn: 'max', name: 'Best' },
  ])
  assert.deepEqual(pivot!.hidden, { 'Sold_goods[Town]': ['Delos'], 'Sold_goods[Year]': ['2023'] })
  const [slicer] = sheet!.objects
  assert.deepEqual([slicer?.kind, slicer?.hiddenItems], ['slicer', ['Argos', 'Delos']])
  assert.deepEqual(shown(wb), ['Year', 2024, 'Row Labels', 'Total', 'Best', 'Ilion', 1, 1, 'Grand Total', 1, 1])
  slicer!.hiddenItems = []
  assert.deepEqual(shown(wb).slice(-9), ['Argos', 7, 7, 'Ilion', 1, 1, 'Grand Total', 8, 7])
})

test('what stands on no sheet goes back: pivot tables of charts, and the caches that only slicers read', async () => {
  const numbered = (n: number): string =>
    CACHE.replace(
      '</pivotCacheDefinition>',
      `<extLst><ext><x14:pivotCacheDefinition xmlns:x14="x14" pivotCacheId="${n}"/></ext></extLst></pivotCacheDefinition>`,
    )
  const list = (uri: string, content: string): string =>
    `<ext uri="{${uri}}"><x14:list xmlns:x14="x14">${content}</x14:list></ext>`
  const lists = [
    list('876F7934-8845-4945-9796-88D515C7AA90', '<pivotCache cacheId="2" r:id="c2"/>'),
    list('841E416B-1EF1-43b6-AB56-02D37102CBD5', '<pivotCache cacheId="3" r:id="c3"/>'),
    list('983426D0-5260-488c-9760-48F4B6AC55F4', '<x15:pivotTableReference r:id="t2"/>'),
  ]
  const items =
    '<levels><level><ranges><range><i n="[T].&amp;[A]" c="A"/><i n="[T].&amp;[I]" c="I"/></range></ranges></level></levels>'
  const parts = {
    ...PARTS,
    'xl/workbook.xml': BOOK.replace('<extLst>', `<extLst>${lists.join('')}`),
    'xl/_rels/workbook.xml.rels': PARTS['xl/_rels/workbook.xml.rels'].replace(
      /<Relationships>|(?=<\/Relationships>)/,
      `$&${relationships(
        ['c2', 'pivotCacheDefinition', 'pivotCache/pivotCacheDefinition2.xml'],
        ['c3', 'pivotCacheDefinition', 'pivotCache/pivotCacheDefinition3.xml'],
        ['t2', 'pivotTable', 'pivotTables/pivotTable2.xml'],
      ).slice('<Relationships>'.length, -'</Relationships>'.length)}`,
    ),
    'xl/pivotCache/pivotCacheDefinition2.xml': numbered(7002),
    'xl/pivotCache/pivotCacheDefinition3.xml': numbered(7003),
    'xl/pivotTables/pivotTable2.xml': TABLE.replace('"Report"', '"Behind"'),
    'xl/pivotTables/_rels/pivotTable2.xml.rels': relationships([
      'c1',
      'pivotCacheDefinition',
      '../pivotCache/pivotCacheDefinition3.xml',
    ]),
    'xl/slicerCaches/slicerCache1.xml': SLICER_CACHE.replace(
      'tabId="1" name="Report"',
      'tabId="4294967295" name="Behind"',
    )
      .replace('pivotCacheId="1">', `pivotCacheId="7002">${items}`)
      .replace('[Sold goods].[Town].&amp;[Ilion]', '[T].&amp;[I]'),
  }
  const opened = await openParts(parts)
  assert.deepEqual(opened.importWarnings, [])
  const shownItems = (wb: Workbook): unknown[] =>
    slicerModel(wb, wb.sheets[0]!.objects[0] as Slicer).items.map(({ label, selected }) => [label, selected])
  const wb = Workbook.deserialize(structuredClone(opened.serialize()))
  assert.deepEqual(shownItems(wb), [
    ['A', false],
    ['I', true],
  ])
  const saved = await savedParts(wb)
  const book = saved.get('xl/workbook.xml')!
  assert.match(book, /<pivotCaches><pivotCache cacheId="1" /)
  assert.match(
    book,
    /<x14:pivotCaches><pivotCache cacheId="3" .*<x15:pivotCaches><pivotCache cacheId="2" .*<x15:pivotTableReference /,
  )
  assert.match(saved.get('xl/slicerCaches/slicerCache1.xml')!, /tabId="4294967295" name="Behind"/)
  assert.equal([...saved.keys()].filter(name => /pivotTables\/pivot|Definition\d/.test(name)).length, 5)
  assert.deepEqual(shownItems(await reopened(wb)), shownItems(wb))
})

test('a slicer that filters nothing stays as long as the model that it reads', async () => {
  const cache = SLICER_CACHE.replace(/<pivotTables>.*<\/pivotTables>/, '')
  const wb = await openParts({ ...PARTS, 'xl/slicerCaches/slicerCache1.xml': cache })
  const told: string[] = []
  const isThere = async (): Promise<boolean> =>
    (await savedParts(wb, { onLoss: sentence => told.push(sentence) })).has('xl/slicerCaches/slicerCache1.xml')
  assert.deepEqual([await isThere(), told], [true, []])
  wb.setInput(wb.sheets[1]!, 1, 3, '50')
  assert.equal(await isThere(), false)
  assert.match(told.join(), /The slicer ".*" was left out: the Data Model that it reads was changed\./)
})

test('an empty pivot table goes back', async () => {
  const table = TABLE.replace(/<pivotFields>.*<\/dataFields>/, '').replace(/ row\w*="1" col\w*="1"/, '')
  const rows = PARTS['xl/worksheets/sheet1.xml'].replace(ROWS, '')
  const wb = await openParts({ ...PARTS, 'xl/pivotTables/pivotTable1.xml': table, 'xl/worksheets/sheet1.xml': rows })
  assert.ok([...(await savedParts(wb)).values()].includes(table))
})

test('items are folded that the rows of the file show so', async () => {
  const second = field('[Sold goods].[Day].[Day]', '<n v="45323"/><n v="45324"/>')
  const wb = await openParts({
    ...PARTS,
    'xl/pivotCache/pivotCacheDefinition1.xml': CACHE.replace('</cacheFields>', `${second}</cacheFields>`).replace(
      '</cacheHierarchies>',
      `${hierarchy('[Sold goods].[Day]')}</cacheHierarchies>`,
    ),
    'xl/pivotTables/pivotTable1.xml': TABLE.replace(
      '</pivotFields>',
      '<pivotField axis="axisRow"><items><item x="0"/><item x="1"/></items></pivotField></pivotFields>',
    )
      .replace('<field x="0"/>', '<field x="0"/><field x="4"/>')
      .replace('<i><x/></i><i t', '<i><x/></i><i r="1"><x/></i><i><x v="1"/></i><i t'),
  })
  const [pivot] = wb.sheets[0]!.pivots
  assert.deepEqual(
    [pivot!.rows, pivot!.folded],
    [['Sold_goods[Town]', 'Sold_goods[Day]'], { 'Sold_goods[Town]': ['Ilion'] }],
  )
})

test('a data model that nobody changed goes back as it came, with all that reads it', async () => {
  const opened = await openParts(PARTS)
  const wb = Workbook.deserialize(structuredClone(opened.serialize()))
  // What was deleted and came back stands behind the other cells.
  const { cells } = wb.sheets[1]!
  const [key, cell] = [...cells][0]!
  cells.delete(key)
  cells.set(key, cell)
  const told: string[] = []
  const onLoss = (sentence: string): void => void told.push(sentence)
  const saved = await savedParts(wb, { onLoss })
  assert.deepEqual(told, [])
  assert.ok(saved.has('xl/model/item.data') && !saved.has('xl/worksheets/sheet2.xml'))
  assert.equal(saved.get('xl/connections.xml'), CONNECTIONS)
  assert.match(saved.get('xl/workbook.xml')!, /<x15:dataModel><x15:modelTables\/>/)
  const tables = (parts: ReadonlyMap<string, string>): string[] =>
    [...parts].filter(([name]) => /pivotTables\/\w+\.xml$/.test(name)).map(([, text]) => text)
  assert.deepEqual(tables(saved), [TABLE])
  assert.match(saved.get('xl/slicerCaches/slicerCache1.xml')!, /<selection n=/)
  assert.ok(![...saved.keys()].some(name => name.startsWith('customXml/')))
  const again = await reopened(wb)
  assert.deepEqual(again.sheets.length, 2)
  assert.deepEqual(shown(again), shown(wb))

  // A pivot table that was laid out here travels beside the model, which stays as it is.
  const filtered = await openParts(PARTS)
  const [first] = filtered.sheets
  first!.objects[0]!.hiddenItems = []
  refreshPivots([{ sheet: first!, pv: first!.pivots[0]! }])
  const beside = await savedParts(filtered, { onLoss })
  assert.deepEqual(told.splice(0), ['Other programs will show the last values of PivotTables over the Data Model.'])
  assert.ok(beside.has('xl/model/item.data') && beside.has('customXml/item2.xml') && tables(beside).length === 0)
  const back = await reopened(filtered)
  assert.deepEqual([back.sheets.length, back.sheets[0]!.pivots.length, back.sheets[0]!.objects.length], [2, 1, 1])
  assert.deepEqual(shown(back), shown(filtered))

  // A formula needs the sheet that was made for the table.
  wb.setInput(wb.sheets[0]!, 20, 0, '=SUM(Sold_goods[Year])')
  assert.ok((await savedParts(wb)).has('xl/worksheets/sheet2.xml'))
  assert.equal((await reopened(wb)).sheets.length, 2)

  wb.setInput(wb.sheets[1]!, 1, 3, '50')
  const changed = await savedParts(wb, { onLoss })
  assert.match(told.join(), /^The Data Model was changed here/)
  assert.ok(!changed.has('xl/model/item.data') && !changed.has('xl/connections.xml'))
  assert.deepEqual(tables(changed), [])
  const own = await reopened(wb)
  assert.deepEqual(shown(own), shown(wb))
  assert.equal(own.sheets[0]!.objects.length, 1)
})
