import assert from 'node:assert/strict'
import { test } from 'node:test'
import { extend, extendForNow, isStandIn, wrap } from './compose.ts'
import { FEATURES } from './install.ts'

class Greeter {
  name = 'Ada'
  declare wave?: () => string
  declare bow?: () => string
  greet(word: string): string {
    return `${word} ${this.name}`
  }
}

test('wrappers run from the last to the first and may refuse or change the call', () => {
  wrap(
    Greeter,
    'greet',
    previous =>
      function (word) {
        return `${previous.call(this, word.toUpperCase())}!`
      },
  )
  wrap(
    Greeter,
    'greet',
    previous =>
      function (word) {
        return word === '' ? 'nothing' : previous.call(this, `${word} dear`)
      },
  )
  assert.equal(new Greeter().greet('hello'), 'HELLO DEAR Ada!')
  assert.equal(new Greeter().greet(''), 'nothing')
})

test('an operation that stands in for a missing one still does so when others have wrapped it', () => {
  extendForNow(Greeter, { bow: () => '' })
  wrap(Greeter, 'bow', previous => previous)
  wrap(Greeter, 'bow', previous => () => `${previous.call(new Greeter())}hat off`)
  const stands = (): boolean => isStandIn(new Greeter().bow!)
  assert.deepEqual([new Greeter().bow?.(), stands()], ['hat off', true])
  extend(Greeter, { bow: () => 'bows' })
  assert.equal(stands(), false)
})

test('an operation that no feature defined is not wrapped', () => {
  wrap(Greeter, 'wave', () => () => 'waves')
  assert.equal(new Greeter().wave, undefined)
  extend(Greeter, { wave: () => 'waves' })
  assert.equal(new Greeter().wave?.(), 'waves')
})

test('features are installed in the order on which their wrappers rely', () => {
  const order = [
    'Actions Actions2 Charts Tables Pivots Model DataTools ReviewTools Objects Themes ViewTools Slicers Queries Vba',
    'Addins Solver Voice Analyze Sensitivity Protect Draw PageLayout R1C1 Rich Review2 DevTools Controls SheetGroup',
  ]
  assert.deepEqual(
    Object.keys(FEATURES),
    order
      .join(' ')
      .split(' ')
      .map(name => `install${name}`),
  )
})
