import assert from 'node:assert/strict'
import { test } from 'node:test'
import { COMMAS, havePoints, signsOf, TABS, withPoint } from './text-signs.ts'

test('the first lines tell where a text is cut, and numbers which sign their decimals have', () => {
  const cases: [text: string, signs: string][] = [
    ['a,b\n1,2', ',.'],
    ['a;b\n1;2', ';,'],
    ['a;b\n1,5;2,5', ';,'],
    ['a;b\n1.5;2,500', ';.'],
    ['a;b\n"1,234.56";2', ';.'],
    ['a\tb\n1,5\t2', '\t.'],
    ['a,b\n"x;y",2\n"u;v",3', ',.'],
    ['name,tags\nAnn,x;y', ',.'],
    ['"one;\nfield";b\n\n1;2\n', ';,'],
    ['1;2,3', ',.'],
    ['1;2', ';,'],
    ['', ',.'],
    ['a;b\r1,5;2\r3,5;4\r', ';,'],
    ['a\tb\r1,55\t2,55\r3,55\t4,55\r', '\t,'],
    ['Sales of 2026\n\na;b\n1,5;2\n3;4', ';,'],
    ['Account;4711\n"From";"1 May"\n\nDay;Text;Sum;Left\n1.5.;"x";-1,50;2,50\n2.5.;"y";1,00;3,50', ';,'],
    ['Sales, 2026\na;b;c\n1;2;3', ';,'],
    ['name,tags\nAnn,x;y;z\nBen,u;v;w', ',.'],
    ['a;b\n0.500;1.250', ';.'],
    ['a;b\n0,500;1,250', ';,'],
    ['Town;People\nRome;2,748,109\nOslo;709,037', ';.'],
    ['Day;Rent\n24.12;826,57 €\n5.8;€ 16,46', ';,'],
    ['Chapter;Cost\n1.1;1.826,57\n1.2;2.516,46', ';,'],
    ['Chapter;Cost\n1;826.57 €\n2;€16.46', ';.'],
    ['Version\t2.10\nt\tx\n21,5\t4,583\n22,5\t4,321\n23,5\t4,912', '\t,'],
    ['kg\tpicked\n1.148\t1,2\n2.350\t1,3\n3.125\t2,3\n4.000\t1,3', '\t.'],
    ['a\tb\n1,5\t2.5\n2,5\t3.5\n1,234.56\t4.5', '\t.'],
    ['m²\tPreis\n85\t220.500 €\n99\t401.000 €\n117\t1.610.500 €', '\t,'],
    ['Miete\tseit\n735,50 €\t2.5\n1.337,50 €\t1.6\n€ 980,00\tMai', '\t,'],
    ['litre\tsince\n1.459 €\tMay\n1.500 €\tJune\n1.389 €\tJuly', '\t.'],
    ['Text\tBetrag\na\t1.250,00-\nb\t89,50\nc\t2.000,00-', '\t,'],
    ['name,net\n"Ann","1.250,00"\n"Ben","-89,50"\n"Cy","12,05"', ',,'],
    ['name,net,rate\n"Ann","1.250,00",2.5\n"Ben","-89,50",3.5\n"Cy","12,05",1.5', ',.'],
    ['name,picked\nAnn,"3,12"\nBen,"4,11"\nCy,"2,10"', ',.'],
    ['name,net\nAnn,"1,250.00"\nBen,"2,000.05"\nCy,"1,000"', ',.'],
    ['id\tpicked\n1\t1,2\n2\t1,3\n3\t2,3\n4\t1,2,3', '\t.'],
  ]
  for (const [text, signs] of cases) {
    const { separator, decimal } = signsOf(text, text.startsWith('Version') ? TABS : COMMAS)
    assert.equal(separator + decimal, signs, text)
  }
})

test('a single number with the other decimal sign changes nothing', () => {
  const many = (line: string): string => `${line}\n`.repeat(30)
  const cases: [text: string, signs: string][] = [
    [`a;b\n${many('x;12.50')}y;3,5\n`, ';.'],
    [`a;b\n${many('x;12,50')}y;3.5\nz;1,234.50\n`, ';,'],
    [`a,b\n${many('x,"12,05"')}y,3.5\n`, ',,'],
    [`a\tb\n${many('x\t12,05')}y\t1,3,4\n`, '\t,'],
    [`a;b\n${many('x;1')}${'long;1\n'.repeat(40_000)}x;2.5\n`, ';.'],
  ]
  for (const [text, signs] of cases) {
    const { separator, decimal } = signsOf(text, COMMAS)
    assert.equal(separator + decimal, signs, text.slice(-30))
  }
})

test('numbers of a column tell whether points part their thousands', () => {
  const cases: [numbers: string, arePointed: boolean][] = [
    ['Rent 850 1.250 990 1.100', true],
    ['€850 €1.250 €2.000', true],
    ['0.850 1.250 1.100', false],
    ['850 1.250 1.375', false],
    ['850 1.250 1.100 2.5', false],
    ['1.250 2.000 3.100', false],
  ]
  for (const [numbers, arePointed] of cases) assert.equal(havePoints(numbers.split(' ')), arePointed, numbers)
})

test('amounts with a decimal comma are read with their signs, brackets, blanks and currencies', () => {
  const cases: [field: string, typed: string | null][] = [
    ['1.234,5', '1,234.5'],
    [' 12,500 ', '12.500'],
    ['(1,500)', '(1.500)'],
    ['(€ 1.234,50)', '(€ 1,234.50)'],
    ['−12,500', '−12.500'],
    ['-€12,500', '-€12.500'],
    ['CHF 12,500', 'CHF 12.500'],
    ['12,500-', '-12.500'],
    ['€ 1.250-', '-€ 1,250'],
    ['12 500,75 €', '12,500.75 €'],
    ['4:25,6', '4:25.6'],
    ['8:30,9:15', null],
    ['5-', null],
    ['(1,5', null],
    ['LOT 1.234', null],
    ['1,5 kg', null],
  ]
  for (const [field, typed] of cases) assert.equal(withPoint(field), typed, field)
})
