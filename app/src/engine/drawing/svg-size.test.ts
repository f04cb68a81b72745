import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isEndlessSvg } from './svg-size.ts'

/** Groups that each show the one before some times. */
const nested = (levels: number, copies: number, show: (id: string) => string): string =>
  Array.from({ length: levels }, (_, i) => `<g id="a${i + 1}">${show(`a${i}`).repeat(copies)}</g>`).join('')

test('pictures whose parts show each other without end are told from others', () => {
  const use = (id: string): string => `<use xlink:href="#${id}"/>`
  const filled = (id: string): string => `<rect style="fill: url('#${id}')"/>`
  const cases: [inner: string, isEndless: boolean][] = [
    [nested(12, 10, use), true],
    [nested(30, 2, filled), true],
    [nested(3, 10, use), false],
    [`<g id="dot"/>${use('dot').repeat(50_000)}`, false],
    [`<g id="self">${use('self').repeat(100)}</g>`, false],
    [`<a href="#a1"/>`.repeat(100), false],
  ]
  for (const [inner, isEndless] of cases) {
    assert.equal(isEndlessSvg(`<svg><g id="a0"><rect/></g>${inner}</svg>`), isEndless, inner.slice(0, 60))
  }
})
