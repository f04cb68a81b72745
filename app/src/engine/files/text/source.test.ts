import assert from 'node:assert/strict'
import { test } from 'node:test'
import { COMMAS, signsOf, type TextSigns } from '../../core/text-signs.ts'
import { type Sheet, Workbook } from '../../index.ts'
import { atOnce } from '../../workbook/record.ts'
import { typeText } from './read.ts'
import { writingText } from './write.ts'

function opened(text: string): { sheet: Sheet; signs: TextSigns; saved: () => string } {
  const sheet = new Workbook().sheets[0]!
  const signs = signsOf(text, COMMAS)
  typeText(sheet.wb, sheet, text, signs)
  return { sheet, signs, saved: () => atOnce(writingText(sheet, signs, { text, signs })) }
}

/** Files of many kinds. Their second line begins with the word that is changed. */
const FILES: readonly string[] = [
  'team,score\nold,3-2\nLions,5-9\nSeals,10-12\n',
  'a,b\r\nold,2\r\n',
  'a,b\nold,2',
  'a,amount\nold,29.70-\n',
  'a;amount\nold;29,70-\n',
  'a,b\rold,2\r3,4\r',
  'a,b\r\nold,2\n3,4\r\n',
  '"name","n"\n"old","5"\n"Bob","6"\n',
  '"name",n\n"old",5\n"Bob, Jr",6\n',
  'a, b , c\nold, 2,3\n,,\n\n  ,x,\n',
  'Report 2024,,,\nold\n\na,b,c,d\n1,2\n1,2,3,4\n,,,\n\n\n',
  'n,m\nold,1e-7\n1.10,0x1\n-05,+5\n1.50,.5\n5.,1E5\n100000000000000000000,-0\n"1,234.50","-$5"\n',
  'plz,tel\nold,+4930123456\n80331,030 1234\n00123,0815\n4006381333931000017,1\n',
  'd,e,f\nold,3/14,Mar 14\n5/6/24,1/2,14-Mar\n2/30/2024,13/4/2027,Mar 2024\n',
  't\nold\n2026-03-02T08:00:00.100Z\n2026-03-02 08:00:00\n38:30\n9 AM\n',
  't,n\nold,1\n4:25.6,2\n4:31,3\n62:10.25,4\n',
  't,n\nold,1\n1:02.40,2\n59.98,3\n58.70,4\n',
  't;n\nold;1,5\n1:02,40;2,5\n59,98;3,25\n58,70;4\n',
  't;n\nold;1,5\n4:25,6;2,5\n4:31;3,25\n62:10,25;4\n',
  't,n\nold,1\n42:15,2\n1:02:30,3\n24:10,4\n',
  'n,t\nold,8:30\n1,7:45:10\n2,26:15\n',
  'n,month\nold,Mar-26\n1,Apr-26\n2,May-26\n',
  'a,b\nold,FALSE\n#N/A,n/a\n=x,=1+1\n=B2&"x",\'tis\n=SUM(A1,-more\ntrue,@x\n',
  'a,b\nold,€12.50\n12.50 €,CHF 5\n950.00-,"1,500.00-"\n(5),5%\n12.50%,£3\n',
  'a,b\nold,x\n"two\r\nlines",y\n"two\nlines",y\n"say ""hi""",z\n',
  'Item;Price;Version\nold;1,500;2.10\nInk;-1.234,50;3.5\n"a;b";12,5%;7,25\nx;1 234,50;12,50 €\ny;1500,00;31.12.2024\n',
  'a\tb\nold\t2\nx\t"q"\n1,5\t007\n',
  '"Zur Linde" GmbH,5\nold,6\n"a" ,7\n"open,8\n',
  'a,b\nold,−40\n１２３,1 1/2\n東京,5−9\n',
  'size,n\nold,1\n3/4,2\n1 1/2,3\n3 5/16,4\n',
  "a,b\nold,1'250.00\n-1'250.50,CHF 89.50\nCHF 2’100.-,(1'250.00)\n1'250.55-,100-\n5'11,it's\n",
  'a,b\nold,1 250.00\n1\u202f250,€1 089.50\n555 123,12 May\n',
  "a;b\nold;1'250,00\n89,50;CHF 1'250,00\n",
  'A\u0308rmel,n\nold,O\u0308l\n"a,u\u0308",\u0391\u0301\n',
]

test('what nobody changed in a text file is written as it was read', () => {
  for (const text of FILES) {
    const { sheet, saved } = opened(text)
    assert.equal(saved(), text)
    assert.equal(sheet.getValue(1, 0), 'old')
    sheet.wb.setInput(sheet, 1, 0, 'new')
    assert.equal(saved(), text.replace('old', 'new'))
  }
})

test('times and months are written in full where their column no longer tells what they are', () => {
  const runners = opened('n,time\nAnn,42:15\nBo,1:02:30\nCy,24:10\n')
  runners.sheet.wb.deleteRows(runners.sheet, 2, 1)
  assert.equal(runners.saved(), 'n,time\nAnn,0:42:15\nCy,0:24:10\n')
  const months = opened('n,month\nx,Mar-26\ny,Apr-26\nz,May-26\n')
  months.sheet.wb.deleteRows(months.sheet, 2, 1)
  assert.equal(months.saved(), 'n,month\nx,Mar 2026\nz,May 2026\n')
})

test('a row that is changed below deleted ones keeps what else it says', () => {
  const { sheet, saved } = opened('n,from,to\nx,8:30,9:15:20\ny,8:45,10:00\nz,7:00,9:30\n')
  sheet.wb.deleteRows(sheet, 1, 2)
  sheet.wb.setInput(sheet, 1, 0, 'new')
  assert.equal(saved(), 'n,from,to\nnew,7:00,9:30\n')
})

test('amounts count however they part their thousands, and new ones are written like them', () => {
  const cases: [text: string, total: number, written: string][] = [
    ["n,a\nx,1'250.00\ny,89.50\n", 1339.5, "n,a\nx,1'300.00\ny,89.50\n"],
    ['n;a\nx;CHF 1’250.00\ny;CHF 89.50\n', 1339.5, 'n;a\nx;CHF 1’300.00\ny;CHF 89.50\n'],
    ['n,a\nx,1 250.00\ny,1\u202f000\n', 2250, 'n,a\nx,1 300.00\ny,1\u202f000\n'],
    ['n;a\nx;1 250,00 €\ny;1 000,50-\n', 249.5, 'n;a\nx;1 300,00 €\ny;1 000,50-\n'],
    ['n,a\nx,"1.250,00"\ny,"89,50"\nz,"-12,05"\n', 1339.5, 'n,a\nx,"1.300,00"\ny,"89,50"\nz,"-12,05"\n'],
    ['n;a\n601 234 567;1.250,00\n512 345 678;89,50\n', 1339.5, 'n;a\n601 234 567;1.300,00\n512 345 678;89,50\n'],
    ['n;a\nx;1.250,-\ny;89,-\n', 1339, 'n;a\nx;1.300\ny;89,-\n'],
    ['n;a\nx;1.250,00 €\ny;- 20,50 €\n', 1229.5, 'n;a\nx;1.300,00 €\ny;- 20,50 €\n'],
    ['n,a\nx,1250.00\ny,- 20.50\n', 1229.5, 'n,a\nx,1300\ny,- 20.50\n'],
    ["n,a\nx,CHF 1'250.-\ny,CHF 89.-\n", 1339, "n,a\nx,CHF 1'300\ny,CHF 89.-\n"],
  ]
  for (const [text, total, written] of cases) {
    const { sheet, saved } = opened(text)
    assert.equal(Number(sheet.getValue(1, 1)) + Number(sheet.getValue(2, 1)), total, text)
    sheet.wb.setInput(sheet, 1, 1, '1300')
    assert.equal(saved(), written)
  }
})

test('telephone numbers with blanks are no amounts, and large amounts are', () => {
  const { sheet, saved } = opened('tel;people;sum\n601 234 567;212 559 417;1,50\n512 345 678;84 358 845;2,50\n')
  const row = (r: number): unknown[] => [0, 1, 2].map(c => sheet.getValue(r, c))
  assert.deepEqual(
    [row(1), row(2)],
    [
      ['601 234 567', 212_559_417, 1.5],
      ['512 345 678', 84_358_845, 2.5],
    ],
  )
  sheet.wb.setInput(sheet, 1, 2, '3')
  assert.equal(saved(), 'tel;people;sum\n601 234 567;212 559 417;3\n512 345 678;84 358 845;2,50\n')
})

test('beside decimal points, telephone numbers with blanks that keep a line together stay what they are, too', () => {
  const { sheet } = opened('tel,sum\n601\u00a0234\u00a0567,1.50\n512\u00a0345\u00a0678,1\u00a0250.00\n')
  assert.deepEqual([sheet.getValue(1, 0), sheet.getValue(2, 1)], ['601\u00a0234\u00a0567', 1250])
})

test('beside telephone numbers with a 0 in front, others are none either', () => {
  for (const tel of ['030 123 456;1,50\n171 234 567', '171 234 567;1,50\n0171 55 77']) {
    const { sheet } = opened(`tel;sum\n${tel};12,50\n`)
    assert.deepEqual(`${sheet.getValue(1, 0)};1,50\n${sheet.getValue(2, 0)}`, tel)
  }
})

test('a telephone number that ends in zeros makes no amounts of a hundred others', () => {
  const others = Array.from({ length: 100 }, (_, i) => `${601 + i} 234 567;1,50\n`).join('')
  const { sheet, saved } = opened(`tel;sum\n512 345 000;2,50\n${others}`)
  assert.deepEqual([sheet.getValue(1, 0), sheet.getValue(2, 0)], ['512 345 000', '601 234 567'])
  sheet.wb.setInput(sheet, 1, 1, '3')
  assert.equal(saved(), `tel;sum\n512 345 000;3\n${others}`)
  const amounts = opened('sum;n\n125 430 250;1,50\n212 559 417;1,50\n300 000 000;1,50\n')
  assert.equal(amounts.sheet.getValue(1, 0), 125_430_250)
})

test('telephone numbers as people abroad dial them stay texts between semicolons', () => {
  const { sheet } = opened('tel;more\n+420 601 234 567;+1 250 000\n777 111 222;-12,50\n')
  const values = [1, 2].map(r => [0, 1].map(c => sheet.getValue(r, c)))
  assert.deepEqual(values, [
    ['+420 601 234 567', 1_250_000],
    ['777 111 222', -12.5],
  ])
})

test('returned copies are numbers as the amounts beside them are, also with decimal commas', () => {
  for (const text of ['n,a\n12,118.80\n3-,29.70-', 'n;a\n12;118,80\n3-;29,70-']) {
    const { sheet } = opened(text)
    assert.deepEqual([sheet.getValue(2, 0), sheet.getValue(2, 1)], [-3, -29.7], text)
  }
})

test('letters that a file has in parts are found like typed ones', () => {
  const { sheet, saved } = opened('term,n\nO\u0308l,1\nÖl,5\n')
  sheet.wb.setInput(sheet, 1, 1, '=COUNTIF(A:A,"Öl")')
  assert.equal(sheet.getValue(1, 1), 2)
  assert.equal(saved(), 'term,n\nO\u0308l,2\nÖl,5\n')
})

test('codes that are written as formulas stay so when rows come and go', () => {
  const text = 'code,n\n="0815",1\n="0042",2\n="0007",3\n'
  const { sheet, saved } = opened(text)
  sheet.wb.deleteRows(sheet, 1, 1)
  assert.equal(saved(), text.replace('="0815",1\n', ''))
})

test('lines are known again after rows and columns came, went and moved', () => {
  const text = '"id",n,d\n"a",1.10,5/6/24\n"b",2,\n\n"c",3.0,7/8/24\n"d",4\n'
  const cases: [change: (sheet: Sheet) => unknown, expected: string][] = [
    [sheet => sheet.wb.deleteRows(sheet, 1, 1), '"id",n,d\n"b",2,\n\n"c",3.0,7/8/24\n"d",4\n'],
    [
      sheet => {
        sheet.wb.insertRows(sheet, 1, 1)
        sheet.wb.setInput(sheet, 1, 0, 'new')
      },
      '"id",n,d\n"new",,\n"a",1.10,5/6/24\n"b",2,\n\n"c",3.0,7/8/24\n"d",4\n',
    ],
    [sheet => sheet.wb.setInput(sheet, 6, 1, '5'), `${text}"",5\n`],
    [sheet => sheet.wb.setInput(sheet, 9, 0, 'a remark'), `${text}\n\n\n"a remark",\n`],
    [sheet => sheet.wb.deleteCols(sheet, 1, 1), '"id",d\n"a",5/6/24\n"b",\n\n"c",7/8/24\n"d"\n'],
    [sheet => sheet.wb.setStyle(sheet, 1, 1, { numFmt: '0.0' }), text.replace('1.10', '1.1')],
    [sheet => sheet.wb.setInput(sheet, 4, 0, 'x "y", z'), text.replace('"c"', '"x ""y"", z"')],
  ]
  for (const [change, expected] of cases) {
    const { sheet, saved } = opened(text)
    change(sheet)
    assert.equal(saved(), expected)
  }
})

test('lines get a field for a new column, whether they have something there or not', () => {
  const text = 'name,tel\nAdams,030\n"Brown",\n\nCarter\n'
  const cases: [change: (sheet: Sheet) => unknown, expected: string][] = [
    [
      sheet => {
        sheet.wb.setInput(sheet, 0, 2, 'mobile')
        sheet.wb.setInput(sheet, 1, 2, '0171')
      },
      'name,tel,mobile\nAdams,030,0171\n"Brown",,\n\nCarter\n',
    ],
    [
      sheet => {
        sheet.wb.insertCols(sheet, 1, 1)
        sheet.wb.setInput(sheet, 0, 1, 'room')
        sheet.wb.setInput(sheet, 5, 0, 'Davis')
      },
      'name,room,tel\nAdams,,030\n"Brown",,\n\nCarter\nDavis\n',
    ],
    [sheet => sheet.wb.setStyle(sheet, 1, 4, { bold: true }), text],
  ]
  for (const [change, expected] of cases) {
    const { sheet, saved } = opened(text)
    change(sheet)
    assert.equal(saved(), expected)
  }
})
