import assert from 'node:assert/strict'
import { test } from 'node:test'
import { extend, extendLater, loadRest, wrap } from './compose.ts'
import { FEATURES } from './install.ts'

class Greeter {
  name = 'Ada'
  declare wave?: () => string
  declare bow?: () => string
  declare sing?: (song: string) => Promise<string>
  declare hum?: () => Promise<string>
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

test('an operation that no feature defined is not wrapped', () => {
  wrap(Greeter, 'wave', () => () => 'waves')
  assert.equal(new Greeter().wave, undefined)
  extend(Greeter, { wave: () => 'waves' })
  assert.equal(new Greeter().wave?.(), 'waves')
})

test('features are installed in the order on which their wrappers rely', () => {
  const order = [
    'Actions Actions2 Charts Tables Pivots Model DataTools Objects Themes ViewTools Slicers Queries Vba',
    'Addins Solver Voice Sensitivity Protect Draw PageLayout R1C1 Rich Review2 DevTools Controls SheetGroup',
  ]
  assert.deepEqual(
    Object.keys(FEATURES),
    order
      .join(' ')
      .split(' ')
      .map(name => `install${name}`),
  )
})

test('an operation that loads later keeps its wrappers, and loads once', async () => {
  let loads = 0
  extendLater(Greeter, ['sing', 'hum'], async () => {
    loads++
    extend(Greeter, {
      async sing(this: Greeter, song) {
        return `${this.name} sings ${song}`
      },
      hum: async () => 'hm',
    })
  })
  wrap(
    Greeter,
    'sing',
    previous =>
      function (song) {
        return previous.call(this, `"${song}"`)
      },
  )
  const ada = new Greeter()
  assert.deepEqual(await Promise.all([ada.sing!('La'), ada.hum!()]), ['Ada sings "La"', 'hm'])
  await loadRest()
  assert.equal(loads, 1)
  assert.throws(() => extend(Greeter, { hum: async () => '' }), /defined twice/)
})
