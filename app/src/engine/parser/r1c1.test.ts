import assert from 'node:assert/strict'
import { test } from 'node:test'
import { fromR1C1, toR1C1 } from './r1c1.ts'

test('formulas read the same in both notations', () => {
  // Seen from D5.
  const cases: [string, string][] = [
    ['=R[-1]C*2', '=D4*2'],
    ['=R[-4]C[-3]+R1C1+R1C[-3]+RC', '=A1+$A$1+A$1+D5'],
    ['=SUM(R1C1:R2C2)', '=SUM($A$1:$B$2)'],
    ['=SUM(C[-1],C1,R,R[-4]:R[-2])', '=SUM(C:C,$A:$A,5:5,1:3)'],
    ['=ROUND(RC[-1],2)+COUNT(Sheet2!R3C2)', '=ROUND(C5,2)+COUNT(Sheet2!$B$3)'],
    ['="RC"&Table1[Vitamin C]', '="RC"&Table1[Vitamin C]'],
    ["='R1C1 sheet'!RC+C!RC+R1C1!RC", "='R1C1 sheet'!D5+C!D5+R1C1!D5"],
    ['=LAMBDA(r,c,r*c)(RC[1],2)+LET(rc,RC[1],rc)', '=LAMBDA(r,c,r*c)(E5,2)+LET(rc,E5,rc)'],
    ['=#REF!+Sheet2!#REF!', '=#REF!+Sheet2!#REF!'],
    ['plain RC', 'plain RC'],
    ['=', '='],
    ['=SUM(', '=SUM('],
  ]
  for (const [r1c1, a1] of cases) {
    assert.equal(fromR1C1(r1c1, 4, 3), a1)
    assert.equal(toR1C1(a1, 4, 3), r1c1)
  }
})

test('typed R1C1 references may be in lower case and off the sheet', () => {
  const cases: [string, string][] = [
    ['=rc[1]+r[1]C', '=E5+D6'],
    ['=R[-9]C+R0C1', '=D1+$A$1'],
    ['=C[20000]', '=XFD:XFD'],
    ['=RC5x+Rate+cost(1)+RC[Sales]', '=RC5x+Rate+cost(1)+RC[Sales]'],
    ['="open RC', '="open RC'],
    ['=R1C1:R2+R1', '=R1C1:R2+$1:$1'],
    ["=it's RC", "=it's D5"],
  ]
  for (const [typed, a1] of cases) assert.equal(fromR1C1(typed, 4, 3), a1)
})
