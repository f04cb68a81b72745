import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr, parseAddr } from '../core/index.ts'
import { evaluate } from '../evaluate/index.ts'
import { ERR, type Sheet, Workbook } from '../index.ts'
import { parse } from '../parser/index.ts'
import type { CellValue } from '../types.ts'
import { rectsRead } from './indexing.ts'
import { diagnostics, recalcSheets } from './recalc.ts'
import { deserializing } from './record.ts'

diagnostics.report = (cell, failure) => {
  throw new Error(`${cell} failed`, { cause: failure })
}

/** A workbook with one sheet whose cells are typed in the order given. */
function typed(inputs: Record<string, string | number>): Workbook {
  const wb = new Workbook()
  type(wb, inputs)
  return wb
}
function type(wb: Workbook, inputs: Record<string, string | number>): void {
  for (const [at, text] of Object.entries(inputs)) {
    const { r, c } = parseAddr(at)!
    wb.setInput(wb.sheets[0]!, r, c, text)
  }
}
const read = (wb: Workbook, ...at: string[]): CellValue[] =>
  at.map(text => {
    const { r, c } = parseAddr(text)!
    return wb.sheets[0]!.getValue(r, c)
  })

test('an edit reaches everything that depends on it, and each formula is computed once', () => {
  const wb = typed({ A1: 1, B1: '=A1*2', C1: '=B1+1', D1: '=SUM(A1:C1)', E1: '=SUM(A:A)', F1: '=SUM(A1:A5000)' })
  assert.deepEqual(read(wb, 'B1', 'C1', 'D1', 'E1', 'F1'), [2, 3, 6, 1, 1])
  let calculations = 0
  wb.onChange(() => calculations++)
  wb.batch(() => type(wb, { A1: 10, A4999: 5 }))
  assert.equal(calculations, 1)
  assert.deepEqual(read(wb, 'B1', 'C1', 'D1', 'E1', 'F1'), [20, 21, 51, 15, 15])
})

test('many edits at once find formulas over large rectangles', () => {
  const wb = typed({ AAA1: '=SUM(B:D)', AAA2: '=COUNT(A1:ZZ5000)', AAA3: '=SUM(F:F)' })
  wb.batch(() => {
    for (let r = 0; r < 20; r++) wb.setInput(wb.sheets[0]!, r * 7, 2, 1)
  })
  assert.deepEqual(read(wb, 'AAA1', 'AAA2', 'AAA3'), [20, 20, 0])
})

test('references that reach further than they are written are followed', () => {
  const wb = typed({
    A1: 1,
    A2: 2,
    A3: 3,
    B1: 10,
    B2: 20,
    B3: 30,
    D1: '=SUMIF(A1:A3,">1",B1)',
    D2: '=SUM(A1:INDEX(B1:B3,3))',
    D3: '=SUM(A1:A2:B3)',
    D4: '=SUMIF(A1:A3,">1",CHOOSE(2,A1,B1))',
  })
  wb.defineName('first', '=Sheet1!$B$1')
  type(wb, { D5: '=first+SUMIF(A1:A3,">1",first)' })
  assert.deepEqual(read(wb, 'D1', 'D2', 'D3', 'D4', 'D5'), [50, 66, 66, 50, 60])
  type(wb, { B2: 21, A3: 4 })
  assert.deepEqual(read(wb, 'D1', 'D2', 'D3', 'D4', 'D5'), [51, 68, 68, 51, 61])
})

test('cells that only tell which others are meant are read as they are', () => {
  const wb = typed({ A1: 1, B1: 10, A2: 2, B2: 20, A3: 3, B3: 30, F1: 2 })
  const formulas = [
    '=SUMIF(A1:A3,">1",INDEX(A1:B3,0,F$1))',
    '=LET(of,INDEX(A1:B3,0,F$1),SUMIFS(of,A1:A3,">1"))',
    '=SUM(INDEX(A1:B3,2,F$1):INDEX(A1:B3,3,F$1))',
    '=SUM(XLOOKUP(F$1,A1:A3,B1:B3):B3)',
  ]
  type(wb, Object.fromEntries(formulas.map((formula, i) => [`H${i + 1}`, formula])))
  const results = () => read(wb, 'H1', 'H2', 'H3', 'H4')
  assert.deepEqual(results(), [50, 50, 50, 50])
  for (const r of [0, 1, 2, 3]) {
    const rects = rectsRead(wb.sheets[0]!.getCell(r, 7)!)
    const besideList = rects.filter(({ c2 }) => c2 > 1)
    const isOnlyF1 = besideList.every(({ r1, c1, r2, c2 }) => r1 === 0 && r2 === 0 && c1 === 5 && c2 === 5)
    assert.ok(isOnlyF1 && besideList.length > 0, formulas[r])
  }
  type(wb, { B3: 31, F1: 1 })
  assert.deepEqual(results(), [5, 5, 5, 61])
})

test('a chain of any length is computed in either direction', () => {
  for (const downwards of [true, false]) {
    const wb = new Workbook()
    const sheet = wb.sheets[0]!
    const last = 20_000
    wb.batch(() => {
      for (let i = 0; i < last; i++) {
        const r = downwards ? i : last - 1 - i
        wb.setInput(sheet, r, 0, r === 0 ? 1 : `=A${r}+1`)
      }
    })
    assert.equal(sheet.getValue(last - 1, 0), last)
    wb.setInput(sheet, 0, 0, 2)
    assert.equal(sheet.getValue(last - 1, 0), last + 1)
    wb.fullRecalc()
    assert.equal(sheet.getValue(last - 1, 0), last + 1)
  }
})

test('a long chain that comes back to a branch nobody takes is no circle', () => {
  // Somewhere among these lengths the stack ends at A1 itself.
  for (let length = 200; length < 300; length++) {
    const wb = typed({ Z1: 0 })
    const sheet = wb.sheets[0]!
    wb.batch(() => {
      for (let r = 0; r < 600; r++) wb.setInput(sheet, r, 4, r < 599 ? `=E${r + 2}+1` : '=A1')
      wb.setInput(sheet, 0, 0, '=IF(Z1=1,B1,5)')
      for (let r = 0; r < length; r++) wb.setInput(sheet, r, 1, r < length - 1 ? `=SUM(B${r + 2}:C${r + 2})` : '=A1')
    })
    assert.deepEqual([...read(wb, 'A1', 'B1', 'E1'), wb.circular], [5, 5, 604, null], `${length} rows`)
  }
})

test('deep formulas in a chain still find room, endless recursion is #CALC!', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  const nest = (inner: string): string => `${'IF(TRUE,'.repeat(60)}${inner}${')'.repeat(60)}`
  wb.batch(() => {
    for (let r = 399; r > 0; r--) wb.setInput(sheet, r, 0, `=${nest(`A${r}+1`)}`)
    wb.setInput(sheet, 0, 0, 1)
  })
  assert.equal(sheet.getValue(399, 0), 400)
  wb.defineName('forever', '=LAMBDA(x,forever(x+1))')
  wb.defineName('countdown', '=LAMBDA(n,IF(n=0,0,countdown(n-1)))')
  type(wb, { C1: '=forever(1)', C2: '=countdown(100)' })
  assert.deepEqual(read(wb, 'C1', 'C2'), [ERR.CALC, 0])
  // A rule or dialog may ask for the same and fail; formulas are as they were.
  for (let i = 0; i < 3; i++) assert.throws(() => evaluate(parse('=forever(1)'), wb.ctxFor(sheet.getCell(0, 2)!)))
  type(wb, { C3: '=countdown(100)+1' })
  assert.deepEqual(read(wb, 'C3'), [1])
})

test('a formula is computed without an edit as often as any function in it asks for', () => {
  const formulas = ['=TODAY()+1', '=TODAY()+NOW()', '=NOW()+TODAY()', '=MAP(B1:B2,OFFSET)', '=SUM(B1:B2)']
  const wb = typed(Object.fromEntries(formulas.map((formula, i) => [`A${i * 2 + 1}`, formula])))
  const often = formulas.map((_, i) => wb.sheets[0]!.getCell(i * 2, 0)!.volatile)
  assert.deepEqual(often, ['day', true, true, true, false])
})

test('each of several circles gives 0', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  for (const [c, text] of ['1', '33', '5'].entries()) {
    wb.setInput(sheet, 0, c, text)
    wb.setInput(sheet, 2, c, `=SUM(${'ABC'[c]}1:${'ABC'[c]}3)`)
  }
  const sums = () => [0, 1, 2].map(c => sheet.getValue(2, c))
  assert.deepEqual(sums(), [0, 0, 0])
  wb.fullRecalc()
  assert.deepEqual(sums(), [0, 0, 0])
  wb.setInput(sheet, 2, 1, '=B1*2')
  assert.deepEqual(sums(), [0, 66, 0])
})

test('a circle gives 0 where it was first entered, or its next value when iterating', () => {
  const wb = typed({ A1: '=B1+1', B1: '=A1+1' })
  assert.deepEqual(read(wb, 'A1', 'B1'), [0, 2])
  assert.equal(wb.circular?.key, 0)
  wb.iterative.enabled = true
  wb.iterative.max = 5
  type(wb, { A1: '=B1+1' })
  assert.deepEqual(read(wb, 'A1'), [11])

  // A circle is told as long as it is there, whatever else is computed.
  const two = typed({ A1: '=A1', C1: '=C1+1' })
  const circle = () => two.circular && addr(two.circular.r, two.circular.c)
  type(two, { E1: 5 })
  assert.equal(circle(), 'C1')
  // Every formula is computed again, and the first circle found then is the one that is told.
  two.fullRecalc()
  const found = circle()
  type(two, { E1: 6 })
  assert.equal(circle(), found)
  type(two, { C1: 1 })
  assert.equal(circle(), 'A1')
  type(two, { A1: 1 })
  assert.equal(circle(), null)

  const long = new Workbook()
  long.batch(() => {
    for (let r = 0; r < 300; r++) long.setInput(long.sheets[0]!, r, 0, `=A${((r + 1) % 300) + 1}+1`)
  })
  assert.ok(long.circular)
  const values = Array.from({ length: 300 }, (_, r) => long.sheets[0]!.getValue(r, 0))
  assert.ok(values.includes(0))
})

test('an array that reads what it covers is 0 like other circles, at every calculation', () => {
  const circles: Record<string, string>[] = [
    { B1: '=B2:B4*2' },
    { B1: '=C1:C3+1', C1: '=B1', C2: '=B2' },
    { B1: '=SEQUENCE(COUNTA(B:B)+1)' },
  ]
  for (const formulas of circles) {
    const wb = typed({ ...formulas, D1: '=COUNT(B1:B3)' })
    for (let press = 0; press < 4; press++) {
      assert.deepEqual([...read(wb, 'B1', 'B2', 'B3', 'D1'), wb.circular?.c], [0, null, null, 1, 1])
      if (press === 1) wb.fullRecalc()
      else recalcSheets(wb, wb.sheets)
    }
    type(wb, { B1: '=E1:E3+1' })
    assert.deepEqual(read(wb, 'B1', 'B2', 'B3', 'D1'), [1, 1, 1, 3])
  }
})

test('manual calculation holds work back until asked', () => {
  const wb = typed({ A1: 1, B1: '=A1*2' })
  wb.calcMode = 'manual'
  type(wb, { A1: 5 })
  assert.deepEqual([read(wb, 'B1')[0], wb.needsCalc], [2, true])
  wb.recalc(true)
  assert.deepEqual([read(wb, 'B1')[0], wb.needsCalc], [10, false])
  wb.batch(() => {
    for (let i = 0; i < 200_000; i++) wb.setLiteral(wb.sheets[0]!, i % 100, 0, '7', 7)
  })
  wb.recalc(true)
  assert.deepEqual(read(wb, 'B1'), [14])
})

test('a workbook opened under manual calculation shows arrays to formulas that were read before them', () => {
  const wb = typed({ C1: '=SEQUENCE(3)', A1: '=C2*10', A2: '=A1+1' })
  wb.calcMode = 'manual'
  const opened = Workbook.deserialize(wb.serialize())
  read(opened, 'A2', 'A1', 'C1')
  assert.deepEqual(read(opened, 'A2', 'A1', 'C1'), [21, 20, 1])
  const calculated = Workbook.deserialize(wb.serialize())
  calculated.recalc(true)
  assert.deepEqual(read(calculated, 'A2', 'A1', 'C1'), [21, 20, 1])
})

test('formulas follow what sheets and names come and go', () => {
  const wb = typed({
    A1: '=Data!A1',
    A2: '=fee*2',
    A3: '=SHEETS()',
    A4: '=SUM(total)',
    A5: '=twice(4)',
    A6: '=FORMULATEXT(A1)',
    A7: '=SUM(Sales[Qty])',
  })
  const cells = ['A1', 'A2', 'A3', 'A4', 'A5', 'A6', 'A7']
  const steps: [() => void, CellValue[]][] = [
    [() => wb.defineName('fee', '=0.5'), [ERR.REF, 1, 1, ERR.NAME, ERR.NAME, '=Data!A1', ERR.REF]],
    [() => wb.defineName('total', '=Data!$A$1:$A$3'), [ERR.REF, 1, 1, ERR.REF, ERR.NAME, '=Data!A1', ERR.REF]],
    [() => wb.defineName('twice', '=LAMBDA(x,2*x)'), [ERR.REF, 1, 1, ERR.REF, 8, '=Data!A1', ERR.REF]],
    [() => wb.addSheet('Other'), [ERR.REF, 1, 2, ERR.REF, 8, '=Data!A1', ERR.REF]],
    [
      () => {
        const other = wb.sheets[1]!
        ;['Qty', 3, 4].forEach((text, r) => void wb.setInput(other, r, 0, text))
        wb.addTable(other, { r1: 0, c1: 0, r2: 2, c2: 0 }, { name: 'Sales' })
        wb.recalc()
        wb.renameSheet(other, 'data')
      },
      ['Qty', 1, 2, 7, 8, '=Data!A1', 7],
    ],
    [() => wb.deleteName('fee'), ['Qty', ERR.NAME, 2, 7, 8, '=Data!A1', 7]],
    [() => wb.renameSheet(wb.sheets[1]!, 'New'), ['Qty', ERR.NAME, 2, 7, 8, '=New!A1', 7]],
    [() => wb.deleteSheet(wb.sheets[1]!), [ERR.REF, ERR.NAME, 1, ERR.REF, 8, '=New!#REF!', ERR.REF]],
  ]
  for (const [step, expected] of steps) {
    step()
    assert.deepEqual(read(wb, ...cells), expected)
    wb.fullRecalc()
    assert.deepEqual(read(wb, ...cells), expected)
  }
})

test('arrays spill where there is room and their readers follow', () => {
  const wb = typed({ A1: '=SEQUENCE(3)', B1: '=A2', C1: '=SUM(A1#)' })
  assert.deepEqual(read(wb, 'A1', 'A2', 'A3', 'B1', 'C1'), [1, 2, 3, 2, 6])
  type(wb, { A2: 9 })
  assert.deepEqual(read(wb, 'A1', 'A2', 'A3', 'B1', 'C1'), [ERR.SPILL, 9, null, 9, ERR.REF])
  type(wb, { A2: '' })
  assert.deepEqual(read(wb, 'A1', 'A2', 'A3', 'B1', 'C1'), [1, 2, 3, 2, 6])
  type(wb, { D1: 3, E1: '=SEQUENCE(D1)', F1: '=SUM(E1:E9)', F2: '=E5' })
  type(wb, { D1: 5 })
  assert.deepEqual(read(wb, 'F1', 'F2'), [15, 5])
  type(wb, { A1: 7 })
  assert.deepEqual([wb.sheets[0]!.spillCells.size, ...read(wb, 'A2', 'B1')], [5, null, 0])
  // An array entered over another one takes its place.
  type(wb, { E2: '=SEQUENCE(3)' })
  assert.deepEqual(read(wb, 'E1', 'E2', 'E3', 'E4', 'E5'), [ERR.SPILL, 1, 2, 3, null])
})

test('cells that are written directly run into arrays anywhere in their area', () => {
  const wb = typed({ A500: '=SEQUENCE(1,3)', D1: '=C500' })
  const sheet = wb.sheets[0]!
  const cell = sheet.ensureCell(499, 1)
  cell.input = 'x'
  cell.value = 'x'
  wb._changed(sheet, 0, 1, 999, 1)
  wb.recalc()
  assert.deepEqual(read(wb, 'A500', 'B500', 'C500', 'D1'), [ERR.SPILL, 'x', null, 0])
})

test('two arrays that need the same cell: the first keeps it', () => {
  const wb = typed({ A2: '=SEQUENCE(1,3)', B1: '=SEQUENCE(3)' })
  assert.deepEqual(read(wb, 'A2', 'B2', 'B1'), [1, 2, ERR.SPILL])
  wb.sheets[0]!.merges.push({ r1: 10, c1: 0, r2: 11, c2: 0 })
  type(wb, { A10: '=SEQUENCE(2)', XFD1: '=SEQUENCE(1,2)' })
  assert.deepEqual(read(wb, 'A10', 'XFD1'), [ERR.SPILL, ERR.SPILL])
  // What the first gives up in a step, the second may take in the same one.
  type(wb, { F2: '=SEQUENCE(2,2)' })
  wb.batch(() => type(wb, { E3: '=SEQUENCE(2,2)', G3: 'x', I1: '=SUM(E3:F4)' }))
  assert.deepEqual(read(wb, 'F2', 'E3', 'F4', 'I1'), [ERR.SPILL, 1, 4, 10])
})

test('long formulas and damaged ones never break a sheet', () => {
  const wb = typed({ A1: 'x' })
  const chain = Array.from({ length: 2500 }, () => 'A1').join('&')
  type(wb, {
    B1: `=LEN(${chain})`,
    B2: `=${'('.repeat(400)}1${')'.repeat(400)}`,
    B3: '=constructor',
    B4: '=toString()',
  })
  assert.deepEqual(read(wb, 'B1', 'B2', 'B3', 'B4'), [2500, 1, ERR.NAME, ERR.NAME])
  assert.throws(() => type(wb, { A1: '=1+' }), /Formula is incomplete/)
  assert.deepEqual(read(wb, 'A1'), ['x'])
  assert.equal(wb.sheets[0]!.getCell(0, 1)!.input!.length, 2500 * 3 + 5)
})

test('an array over a whole column does not grow by seeing itself', () => {
  const wb = typed({ C1: 1, A5: '=C:C', E1: '=C:C*2' })
  for (let i = 0; i < 5; i++) type(wb, { C2: i })
  const sheet = wb.sheets[0]!
  assert.ok(sheet.usedBounds().r2 < 12)
  assert.deepEqual(read(wb, 'A5', 'A6', 'E2'), [1, 4, 8])
})

test('circles take steps until they settle, and then stay as they are', t => {
  // Those that take seconds stop: here none does, however busy the computer is.
  t.mock.method(Date, 'now', () => 0)
  const wb = new Workbook()
  wb.iterative = { enabled: true, max: 100, change: 1e-9 }
  // Interest on a balance that includes the interest.
  type(wb, { A1: 1000, B1: 0.1, C1: '=D1*B1', D1: '=A1+C1', E1: '=D1*2' })
  const settled = read(wb, 'D1', 'E1').map(v => Math.round(Number(v) * 1e6))
  assert.deepEqual(settled, [1_111_111_111, 2_222_222_222])
  const before = read(wb, 'D1')
  type(wb, { H1: 5 })
  assert.deepEqual(read(wb, 'D1'), before)
  const long = new Workbook()
  long.iterative.enabled = true
  long.batch(() => {
    for (let r = 0; r < 600; r++) long.setInput(long.sheets[0]!, r, 0, r === 0 ? '=A600/2+5' : `=A${r}`)
  })
  assert.ok(Math.abs(Number(long.sheets[0]!.getValue(300, 0)) - 10) < 0.01)
})

test('what formulas read is known where only their parts tell how far it reaches', () => {
  const wb = typed({ A1: '=SEQUENCE(3)', B1: 10, B2: 20, B3: 30 })
  wb.defineName('values', '=CHOOSE(1,Sheet1!$B$1)')
  const formulas = [
    '=SUMIF(A1#,">1",B1)',
    '=LET(v,B1,SUMIF(A1:A3,">1",v))',
    '=LET(last,B3,SUM(B2:last))',
    '=SUM(A1#:B1)-SUM(A1#)-B1',
    '=values*0+SUMIF(A1:A3,">1",values)',
    '=LAMBDA(v,SUMIF(A1:A3,">1",v))(B1)',
    '=LET(list,A1#,SUMIF(list,">1",B1))',
  ]
  formulas.forEach((formula, i) => void wb.setInput(wb.sheets[0]!, i, 5, formula))
  const results = () => formulas.map((_, i) => wb.sheets[0]!.getValue(i, 5))
  assert.deepEqual(results(), Array(7).fill(50))
  type(wb, { B3: 31 })
  assert.deepEqual(results(), Array(7).fill(51))
})

test('whole columns end where their own cells end', () => {
  const wb = typed({
    A1: 3,
    A3: 1,
    C1: '=SUM(SORT(UNIQUE(A:A)))',
    C2: '=SUMPRODUCT((A:A="")*1)',
    C3: '=ROWS(HSTACK(A:A,B:B))',
  })
  const before = read(wb, 'C1', 'C2', 'C3')
  wb.setStyle(wb.sheets[0]!, 500, 7, { bold: true })
  wb.setInput(wb.sheets[0]!, 600, 7, 1)
  wb.fullRecalc()
  assert.deepEqual(read(wb, 'C1', 'C2', 'C3'), before)
  assert.deepEqual(before, [4, 1048574, 3])
  type(wb, { B5: 1 })
  assert.deepEqual(read(wb, 'C3'), [5])
})

test('arrays that grow one after another are followed to the end, by INDIRECT too', () => {
  const wb = new Workbook()
  const sheet = wb.sheets[0]!
  wb.setInput(sheet, 0, 0, '=INDIRECT("D4")')
  wb.setInput(sheet, 0, 1, 2)
  wb.setInput(sheet, 0, 3, '=SEQUENCE(B1)')
  // Stored from the last to the first, so that each reads the one before too early.
  wb.batch(() => {
    for (let i = 30; i > 0; i--)
      wb.setInput(sheet, 0, 3 + i, `=SEQUENCE(COUNT(INDEX(${addr(0, 2 + i)}:${addr(99, 2 + i)},0)))`)
  })
  wb.setInput(sheet, 0, 1, 5)
  assert.deepEqual([sheet.getValue(4, 33), sheet.getValue(5, 33), sheet.getValue(0, 0)], [5, null, 4])
})

test('what would take all time or memory is #CALC!', t => {
  const wb = typed({ A1: '=SUM((A2:A20000=TRANSPOSE(A2:A20000))*1)' })
  wb.defineName('twice', '=LAMBDA(n,IF(n=0,0,twice(n-1)+twice(n-1)))')
  type(wb, { B1: '=twice(60)', B2: '=twice(10)' })
  assert.deepEqual(read(wb, 'A1', 'B1', 'B2'), [ERR.CALC, ERR.CALC, 0])
  const wide = typed({ A2: 1, XFD3000: 1, A1: '=SUMPRODUCT(A2:XFD3000*1)', B1: '=SUM(A2:XFD3000)' })
  assert.deepEqual(read(wide, 'A1', 'B1'), [ERR.CALC, 2])
  // Each call goes through a long list: a second passes between two looks at the clock.
  let now = Date.now()
  t.mock.method(Date, 'now', () => (now += 1000))
  type(wb, { C1: '=SUM(MAP(SEQUENCE(1000),LAMBDA(n,n)))', C2: '=SUM(MAP(SEQUENCE(400),LAMBDA(n,n)))' })
  assert.deepEqual(read(wb, 'C1', 'C2'), [ERR.CALC, 80_200])
})

test('a workbook that is loaded pauses while its formulas are calculated, with the same results', t => {
  const wb = typed({ A1: 1, A2: '=A1+1', A3: '=SEQUENCE(3)*A2', B1: '=B2', B2: '=B1', C1: '=SUM(A3:A5)' })
  const cells = ['A2', 'A5', 'B1', 'C1']
  const before = read(wb, ...cells)
  let now = 0
  t.mock.method(Date, 'now', () => (now += 250))
  const loading = deserializing(wb.serialize())
  let pauses = 0
  let step = loading.next()
  for (; !step.done; step = loading.next()) pauses++
  assert.ok(pauses > 4)
  assert.deepEqual(read(step.value, ...cells), before)
})

test('a circle stops after some seconds, and goes on with the next calculation', t => {
  const wb = new Workbook()
  wb.iterative = { enabled: true, max: 32_767, change: 0 }
  // Each look at the clock takes a second.
  let now = 0
  t.mock.method(Date, 'now', () => (now += 1000))
  type(wb, { A1: '=A1+1' })
  const [first] = read(wb, 'A1')
  assert.ok(Number(first) > 1 && Number(first) < 10)
  assert.equal(wb.needsCalc, true)
  type(wb, { B1: '=A1' })
  recalcSheets(wb, wb.sheets)
  assert.ok(Number(read(wb, 'A1')[0]) > Number(first))
})

test('circles through arrays go on from where they are when rows come and when their workbook is opened again', () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets as [Sheet]
  wb.iterative = { enabled: true, max: 2, change: 1e-9 }
  // Each step halves the way to 1000 and 2000.
  for (const [c, own] of [500, 1000].entries()) wb.setInput(sheet, 0, c, String(own))
  wb.setInput(sheet, 1, 0, '=A1:B1+A3:B3/2')
  for (const [c, name] of ['A', 'B'].entries()) wb.setInput(sheet, 2, c, `=${name}2`)
  for (let i = 0; i < 40; i++) wb.fullRecalc()
  const shown = ({ sheets }: Workbook, r: number) => [0, 1].map(c => Math.round(Number(sheets[0]!.getValue(r, c))))
  assert.deepEqual(shown(wb, 1), [1000, 2000])
  assert.deepEqual(shown(Workbook.deserialize(JSON.parse(JSON.stringify(wb.serialize()))), 1), [1000, 2000])
  wb.insertRows(sheet, 0, 1)
  assert.deepEqual(shown(wb, 2), [1000, 2000])
})
