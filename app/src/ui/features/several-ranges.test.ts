import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseAddr } from '../../engine/core/index.ts'
import type { App } from '../app.ts'
import { appWithRows, inputsOf } from '../testing/sheet-fixture.ts'
import { notices } from '../widgets/index.ts'

const LAST_ONLY = 'This command works only on the range you selected last.'

test('a command that works on the range selected last says so when others are left', async t => {
  const { show } = notices
  t.after(() => {
    notices.show = show
  })
  const told: string[] = []
  notices.show = text => {
    told.push(text)
    return null
  }
  const cases: [what: string, run: (app: App) => unknown, ranges: string[], inputs: string, isTold: boolean][] = [
    ['delete rows', app => app.deleteRows(), ['A1', 'A3'], 'a b d', true],
    ['delete a row selected twice', app => app.deleteRows(), ['B3', 'A3'], 'a b d', false],
    ['delete columns', app => app.deleteCols(), ['A1', 'B1'], 'a b c d', true],
    ['insert rows', app => app.insertRows(), ['A1', 'A3'], 'a b  c', true],
    ['fill down', app => app.fillDir('down'), ['A1', 'A3'], 'a b b d', true],
    ['merge', app => app.merge('cells'), ['A1', 'A3:B3'], 'a b c d', true],
    ['group', app => app.groupSel(1), ['1', '3'], 'a b c d', true],
    ['clear', app => app.clearContents(), ['A1', 'A3'], ' b  d', false],
    ['delete rows of one range', app => app.deleteRows(), ['A3'], 'a b d', false],
  ]
  for (const [what, run, ranges, inputs, isTold] of cases) {
    const app = appWithRows('a', 'b', 'c', 'd')
    for (const [i, range] of ranges.entries()) {
      const [from, to] = range.split(':')
      if (/^\d+$/.test(range)) app.selectRows(Number(range) - 1, false, i > 0)
      else select(app, from!, false, i > 0)
      if (to) select(app, to, true)
    }
    told.length = 0
    await run(app)
    assert.deepEqual([inputsOf(app, 'A1:A4').join(' ').trimEnd(), told], [inputs, isTold ? [LAST_ONLY] : []], what)
    app.doUndo()
    assert.deepEqual(inputsOf(app, 'A1:A4'), ['a', 'b', 'c', 'd'], `${what}, undone`)
  }
})

function select(app: App, address: string, extend: boolean, add = false): void {
  const { r, c } = parseAddr(address)!
  app.selectCell(r, c, extend, add)
}
