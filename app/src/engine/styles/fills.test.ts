import assert from 'node:assert/strict'
import { test } from 'node:test'
import { kid, kids, parse } from '../core/xml.ts'
import type { Style } from '../types.ts'
import { fillFromXml, fillToXml, gradientFrom, PATTERN_NAMES, PATTERNS, patternBit } from './fills.ts'

test('each pattern repeats its own tile, in both directions', () => {
  const rules: Record<string, (x: number, y: number) => boolean> = {
    solid: () => true,
    darkGray: (x, y) => x % 2 === 1 || y % 2 === 1,
    mediumGray: (x, y) => (x + y) % 2 === 0,
    lightGray: (x, y) => x % 2 === 0 && y % 2 === 0,
    gray125: (x, y) => y % 2 === 0 && (x + (y % 4 === 0 ? 0 : 2)) % 4 === 0,
    gray0625: (x, y) => y % 4 === 0 && (x + (y % 8 === 0 ? 0 : 4)) % 8 === 0,
    darkHorizontal: (_, y) => y % 4 < 2,
    darkVertical: x => x % 4 < 2,
    darkDown: (x, y) => (x - y + 8) % 4 < 2,
    darkUp: (x, y) => (x + y) % 4 < 2,
    darkGrid: (x, y) => ((x >> 1) + (y >> 1)) % 2 === 0,
    darkTrellis: (x, y) => (x + y) % 4 < 2 || (x - y + 8) % 4 < 2,
    lightHorizontal: (_, y) => y % 4 === 0,
    lightVertical: x => x % 4 === 0,
    lightDown: (x, y) => (x - y + 8) % 4 === 0,
    lightUp: (x, y) => (x + y) % 4 === 0,
    lightGrid: (x, y) => x % 4 === 0 || y % 4 === 0,
    lightTrellis: (x, y) => (x + y) % 4 === 0 || (x - y + 8) % 4 === 0,
  }
  assert.deepEqual(PATTERNS, Object.keys(rules))
  for (const [name, rule] of Object.entries(rules)) {
    for (let y = 0; y < 8; y++) {
      for (let x = 0; x < 8; x++) {
        assert.equal(patternBit(name, x, y), rule(x, y), `${name} at ${x}, ${y}`)
        assert.equal(patternBit(name, x - 8, y + 16), rule(x, y))
      }
    }
  }
  assert.equal(patternBit('constructor', 0, 0), false)
  assert.equal(PATTERN_NAMES.get('darkTrellis'), 'Thick Diagonal Crosshatch')
})

test('the variants of a shading style differ as their previews promise', () => {
  const shown = (shading: string, variant?: number): string => {
    const { type, degree, left, top, stops } = gradientFrom('a', 'b', shading, variant)
    return `${type === 'path' ? `${left},${top}` : degree} ${stops.map(({ pos, color }) => `${color}${pos}`).join(' ')}`
  }
  assert.deepEqual(
    [0, 1, 2, 3].map(variant => shown('vertical', variant)),
    ['0 a0 b1', '0 b0 a1', '0 a0 b0.5 a1', '0 b0 a0.5 b1'],
  )
  assert.deepEqual(
    ['horizontal', 'diagonalUp', 'diagonalDown', 'other'].map(shading => shown(shading)),
    ['90 a0 b1', '315 a0 b1', '45 a0 b1', '90 a0 b1'],
  )
  assert.deepEqual(
    [0, 1, 2, 3].map(variant => shown('fromCorner', variant)),
    ['0,0 a0 b1', '1,0 a0 b1', '0,1 a0 b1', '1,1 a0 b1'],
  )
  assert.deepEqual([shown('fromCenter'), shown('fromCenter', 1)], ['0.5,0.5 a0 b1', '0.5,0.5 b0 a1'])
})

const reading = {
  kid,
  kids,
  color: (element: Parameters<typeof kid>[0]): string | null => {
    const rgb = element?.attrs.get('rgb')
    return rgb ? `#${rgb.slice(2).toLowerCase()}` : null
  },
}
const read = (xml: string): Style | null => fillFromXml(kid(parse(xml), 'fill') ?? parse(xml), reading)

test('fills come back from a file as they were written', () => {
  const stops = [
    { pos: 0, color: '#ff0000' },
    { pos: 1, color: '#0000ff' },
  ]
  const styles: Style[] = [
    { fill: '#ffeeaa' },
    { fill: '#ffeeaa', pattern: { type: 'lightUp', color: '#102030' } },
    { pattern: { type: 'gray125', color: '#000000' } },
    { fill: '#ff0000', gradient: { type: 'linear', degree: 45, stops } },
    { fill: '#ff0000', gradient: { type: 'path', left: 1, right: 1, top: 0, bottom: 0, stops } },
  ]
  for (const style of styles) {
    const xml = fillToXml(style, color => `FF${color.slice(1).toUpperCase()}`)
    assert.deepEqual(read(xml!), style, xml!)
  }
  assert.equal(fillToXml({ bold: true }, String), null)
  assert.equal(
    fillToXml({ fill: '#ffeeaa', pattern: { type: 'solid', color: '#102030' } }, () => 'X'),
    '<fill><patternFill patternType="solid"><fgColor rgb="X"/><bgColor indexed="64"/></patternFill></fill>',
  )
})

test('fills of other programs are read with what they leave out', () => {
  const cases: [xml: string, expected: Style | null][] = [
    ['<patternFill/>', null],
    ['<patternFill patternType="none"/>', null],
    ['<patternFill patternType="solid"><bgColor rgb="FF00FF00"/></patternFill>', { fill: '#00ff00' }],
    ['<patternFill patternType="solid"/>', { fill: '#000000' }],
    ['<gradientFill/>', null],
    [
      '<gradientFill><stop><color/></stop></gradientFill>',
      { fill: '#ffffff', gradient: { type: 'linear', degree: 0, stops: [{ pos: 0, color: '#ffffff' }] } },
    ],
    ['<other/>', null],
  ]
  for (const [xml, expected] of cases) assert.deepEqual(read(`<fill>${xml}</fill>`), expected, xml)
})
