import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openParts, openRows, relationships, savedParts } from '../files/package/package-fixture.ts'
import { Workbook } from '../workbook/workbook.ts'
import { breakLink, linksOf, updateLinkedCells } from './book-links.ts'

const link = (id: string): string =>
  `<externalLink><externalBook r:id="${id}"><sheetNames><sheetName val="Prices"/></sheetNames><sheetDataSet><sheetData sheetId="0"><row r="3"><cell r="B3"><v>1</v></cell><cell r="C3" t="str"><v>old</v></cell></row></sheetData></sheetDataSet></externalBook></externalLink>`
const CELLS = '[1]Prices!$B$3 SUM([1]Prices!A1:A2) [2]Rates!A1 [1]Prices!B9'.split(' ')

/** A workbook whose column A reads two others. */
const open = (): Promise<Workbook> =>
  openParts({
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="S" sheetId="1" r:id="r1"/></sheets><externalReferences><externalReference r:id="x"/><externalReference r:id="y"/></externalReferences><definedNames><definedName name="Rate">[1]Prices!$A$1</definedName><definedName name="Other">[2]Rates!$A$1</definedName></definedNames></workbook>',
    'xl/_rels/workbook.xml.rels': relationships(
      ['r1', 'worksheet', 'worksheets/sheet1.xml'],
      ['x', 'externalLink', 'externalLinks/externalLink1.xml'],
      ['y', 'externalLink', 'externalLinks/externalLink2.xml'],
    ),
    'xl/externalLinks/externalLink1.xml': link('r1'),
    'xl/externalLinks/externalLink2.xml': link('r1'),
    'xl/externalLinks/_rels/externalLink1.xml.rels': relationships([
      'r1',
      'externalLinkPath',
      'prices.xlsx',
      'external',
    ]),
    'xl/externalLinks/_rels/externalLink2.xml.rels': relationships([
      'r1',
      'externalLinkPath',
      'rates.xlsx',
      'external',
    ]),
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${CELLS.map((f, i) => `<row r="${i + 1}"><c r="A${i + 1}"><f>${f}</f><v>${i + 1}</v></c></row>`).join('')}<row r="5"><c r="A5"><f>A1*10</f><v>10</v></c></row><row r="6"><c r="A6"><f>Rate*2</f><v>60</v></c></row></sheetData></worksheet>`,
  })
const values = (wb: Workbook) => [0, 1, 2, 3, 4].map(r => wb.sheets[0]!.getValue(r, 0))

test('formulas that read another workbook are worked out again, unless something was typed there', async () => {
  const wb = await open()
  const source = new Workbook()
  const [prices] = source.sheets
  source.renameSheet(prices!, 'Prices')
  source.setInput(prices!, 2, 1, "'007")
  const [first] = linksOf(wb)
  source.setInput(prices!, 0, 0, '30')
  source.setInput(prices!, 1, 0, '12')
  // The sum, the name in A6 and the blank cell, too.
  assert.deepEqual(updateLinkedCells(wb, first!, source), { updated: 4, all: 4, missing: [] })
  assert.deepEqual(values(wb), ['007', 42, 3, 0, 70])
  assert.equal(wb.sheets[0]!.getValue(5, 0), 60)
  assert.equal(wb.sheets[0]!.getCell(0, 0)?.input, '=[1]Prices!$B$3')
  wb.setInput(wb.sheets[0]!, 0, 0, 'mine')
  const copy = wb.copySheet(wb.sheets[0]!)
  source.setInput(prices!, 0, 0, '40')
  assert.deepEqual(updateLinkedCells(wb, first!, source), { updated: 6, all: 6, missing: [] })
  assert.deepEqual([values(wb)[0], values(wb)[1], copy.getValue(1, 0), copy.getValue(5, 0)], ['mine', 52, 52, 80])
  source.renameSheet(prices!, 'New')
  assert.deepEqual(updateLinkedCells(wb, first!, source), { updated: 0, all: 6, missing: ['Prices'] })
  assert.equal(values(wb)[1], 52)
})

test('the file remembers what the other workbook holds now', async () => {
  const wb = await open()
  const source = new Workbook()
  source.renameSheet(source.sheets[0]!, 'Prices')
  source.setInput(source.sheets[0]!, 2, 1, '7 < 8')
  updateLinkedCells(wb, linksOf(wb)[0]!, source)
  const parts = await savedParts(wb)
  assert.match(
    parts.get('xl/externalLinks/externalLink1.xml')!,
    /<row r="3"><cell r="B3" t="str"><v xml:space="preserve">7 &lt; 8<\/v><\/cell><\/row>/,
  )
  assert.match(parts.get('xl/externalLinks/externalLink2.xml')!, /<v>old</)
})

test('a broken link leaves values, and nothing of the other workbook in the file', async () => {
  const wb = await open()
  assert.deepEqual(breakLink(wb, linksOf(wb)[0]!), ['Rate'])
  assert.deepEqual(values(wb), [1, 2, 3, 4, 10])
  assert.equal(wb.sheets[0]!.getCell(5, 0)?.input, '60')
  assert.deepEqual(
    [0, 1, 2].map(r => wb.sheets[0]!.getCell(r, 0)?.input),
    ['1', '2', '=[2]Rates!A1'],
  )
  const parts = await savedParts(wb)
  const all = [...parts.values()].join('')
  assert.ok(!all.includes('prices.xlsx') && all.includes('rates.xlsx') && all.includes('[2]Rates!A1'))
  const again = await openParts(Object.fromEntries(parts))
  assert.deepEqual(
    linksOf(again).map(({ target, n }) => [target, n]),
    [['rates.xlsx', 2]],
  )
  breakLink(again, linksOf(again)[0]!)
  assert.equal(linksOf(again).length, 0)
  assert.ok(![...(await savedParts(again)).keys()].some(path => path.includes('externalLink')))
})

test('another place of a workbook goes into the file', async () => {
  const wb = await open()
  for (const place of ['C:\\New\\prices 2.xlsx', '\\\\office\\lists\\prices.xlsx', '\\home\\ann\\prices.xlsx']) {
    wb.props.links![0]!.target = place
    const again = await openParts(Object.fromEntries(await savedParts(wb)))
    assert.deepEqual(
      linksOf(again).map(({ target }) => target),
      [place, 'rates.xlsx'],
    )
  }
})

/** The parts of a workbook that reads a list of prices in another one, whose cells these are. */
const linkParts = (known: string) => ({
  'xl/workbook.xml':
    '<workbook><sheets><sheet name="S" sheetId="1" r:id="r1"/></sheets><externalReferences><externalReference r:id="x"/></externalReferences></workbook>',
  'xl/_rels/workbook.xml.rels': relationships(
    ['r1', 'worksheet', 'worksheets/sheet1.xml'],
    ['x', 'externalLink', 'externalLinks/externalLink1.xml'],
  ),
  'xl/externalLinks/externalLink1.xml': `<externalLink><externalBook r:id="r1"><sheetNames><sheetName val="Prices"/></sheetNames><sheetDataSet><sheetData sheetId="0">${known}</sheetData></sheetDataSet></externalBook></externalLink>`,
  'xl/externalLinks/_rels/externalLink1.xml.rels': relationships(['r1', 'externalLinkPath', 'prices.xlsx', 'external']),
})
/** Such a workbook with an order in A and B, and formulas in C. */
const order = (formulas: readonly (readonly [formula: string, saved: number])[], known: string): Promise<Workbook> =>
  openRows(
    `<row r="1"><c r="A1" t="inlineStr"><is><t>Tea</t></is></c><c r="B1"><v>2</v></c></row>${formulas.map(([f, v], i) => `<row r="${i + 2}"><c r="C${i + 2}"><f>${f}</f><v>${v}</v></c></row>`).join('')}`,
    linkParts(known),
  )
const PRICES = ['Tea 3', 'Jam 5'].map((line, i) => {
  const [name, price] = line.split(' ')
  return `<row r="${i + 1}"><cell r="A${i + 1}" t="str"><v>${name}</v></cell><cell r="B${i + 1}"><v>${price}</v></cell></row>`
})
const AMOUNT = ['VLOOKUP(A1,[1]Prices!A:B,2,0)*B1', 6] as const

test('formulas over another workbook follow the cells here, with the values that are known of it', async () => {
  const wb = await order([AMOUNT, ['C2+1', 7], ['[1]Prices!B2+B1', 7], ['[1]Prices!B2*B1', 99]], PRICES.join(''))
  const column = (book: Workbook, r = 1, sheet = book.sheets[0]!) => [0, 1, 2, 3].map(i => sheet.getValue(r + i, 2))
  const type = (book: Workbook, r: number, c: number, text: string) => book.setInput(book.sheets[0]!, r, c, text)
  assert.deepEqual(column(wb), [6, 7, 7, 99])
  type(wb, 0, 1, '10')
  // The last one never was what the known values give: it isn't known where its result came from.
  assert.deepEqual(column(wb), [30, 31, 15, 99])
  assert.deepEqual(
    [...wb.outdated!].map(({ r }) => r),
    [4],
  )
  wb.insertRows(wb.sheets[0]!, 0, 1)
  const copy = wb.copySheet(wb.sheets[0]!)
  wb.setInput(copy, 1, 0, 'Jam')
  assert.deepEqual(
    [column(wb, 2), column(wb, 2, copy)],
    [
      [30, 31, 15, 99],
      [50, 51, 15, 99],
    ],
  )
  for (const again of [
    await openParts(Object.fromEntries(await savedParts(wb))),
    Workbook.deserialize(wb.serialize()),
  ]) {
    type(again, 1, 1, '1')
    assert.deepEqual(column(again, 2), [3, 4, 6, 99])
    assert.equal(again.sheets[0]!.getCell(2, 2)?.input, '=VLOOKUP(A2,[1]Prices!A:B,2,0)*B2')
  }
})

test('a formula keeps its result when it needs more of the other workbook than is known, until that is read', async () => {
  const wb = await order([AMOUNT], PRICES[0]!)
  const [sheet] = wb.sheets
  const amount = (book = wb) => book.sheets[0]!.getValue(1, 2)
  wb.setInput(sheet!, 0, 1, '4')
  wb.setInput(sheet!, 0, 0, 'Jam')
  assert.deepEqual([amount(), wb.outdated!.size], [12, 1])
  // Neither a copy nor a saved record may have an error instead.
  const copy = wb.copySheet(sheet!)
  assert.deepEqual([amount(), copy.getValue(1, 2), amount(Workbook.deserialize(wb.serialize()))], [12, 12, 12])
  wb.deleteSheet(copy)
  const unknown = await order([AMOUNT], '')
  unknown.setInput(unknown.sheets[0]!, 0, 1, '4')
  assert.deepEqual([amount(unknown), unknown.outdated!.size], [6, 1])

  const source = new Workbook()
  source.renameSheet(source.sheets[0]!, 'Prices')
  for (const [r, name] of ['Tea', 'Jam', 'Oil'].entries()) {
    source.setInput(source.sheets[0]!, r, 0, name)
    source.setInput(source.sheets[0]!, r, 1, String(r + 7))
  }
  updateLinkedCells(wb, linksOf(wb)[0]!, source)
  assert.equal(amount(), 32)
  for (const book of [wb, await openParts(Object.fromEntries(await savedParts(wb)))]) {
    book.setInput(book.sheets[0]!, 0, 0, 'Oil')
    assert.equal(amount(book), 36)
  }
})

test('a form that nobody has filled in looks as its file has it, and takes what is typed', async () => {
  const wb = await openRows(
    `<row r="1">${['IFERROR(VLOOKUP(A1,[1]Prices!A:B,2,0),"")', 'VLOOKUP(A1,[1]Prices!A:B,2,0)*$F$1']
      .map((f, i) => `<c r="${'CD'[i]}1" t="${i ? 'e' : 'str'}"><f>${f}</f><v>${i ? '#N/A' : ''}</v></c>`)
      .join('')}<c r="F1"><v>2</v></c></row>`,
    linkParts(PRICES.join('')),
  )
  const [sheet] = wb.sheets
  const shown = () => [2, 3].map(c => sheet!.getValue(0, c))
  wb.insertRows(sheet!, 4, 1)
  assert.equal(shown()[0], '')
  const source = new Workbook()
  source.renameSheet(source.sheets[0]!, 'Prices')
  for (const [c, text] of ['Jam', '5'].entries()) source.setInput(source.sheets[0]!, 0, c, text)
  updateLinkedCells(wb, linksOf(wb)[0]!, source)
  assert.equal(shown()[0], '')
  wb.setInput(sheet!, 0, 0, 'Jam')
  assert.deepEqual(shown(), [5, 10])
})
