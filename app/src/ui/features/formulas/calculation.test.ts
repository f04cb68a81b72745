import assert from 'node:assert/strict'
import { test } from 'node:test'
import { headlessApp } from '../../testing/headless.ts'
import { appWithRows } from '../../testing/sheet-fixture.ts'
import { cellsOf } from '../../window/undo/index.ts'

test('in manual mode formulas wait until they are asked for', () => {
  const app = appWithRows('1|=A1+1')
  const other = app.wb.addSheet('Other')
  app.wb.setInput(other, 0, 0, '=Sheet1!A1*10')
  const shown = (): unknown[] => [app.sheet.getValue(0, 1), other.getValue(0, 0), app.wb.needsCalc]

  app.setCalcMode('manual')
  app.wb.setInput(app.sheet, 0, 0, '5')
  assert.deepEqual(shown(), [2, 10, true])
  app.calcSheet()
  assert.deepEqual(shown(), [6, 10, true])
  app.calcNow()
  assert.deepEqual(shown(), [6, 50, false])

  app.wb.setInput(app.sheet, 0, 0, '7')
  app.setCalcMode('semi')
  assert.deepEqual([...shown(), app.wb.calcMode, app.wb.calcModeDetail], [8, 70, false, 'auto', 'semi'])
  assert.equal(app.undo.undos.length, 0)
})

test('an entry that very many formulas depend on has them computed soon, and commands wait for them', async () => {
  const app = headlessApp()
  const { wb, sheet } = app
  const rows = 30_000
  wb.batch(() => {
    for (let r = 0; r < rows; r++) wb.setInput(sheet, r, 1, `=A$1*${r}`)
  })
  const last = sheet.getCell(rows - 1, 1)!
  const enter = (text: string) => app.commitEdit({ uid: sheet.uid, r: 0, c: 0 }, text)

  enter('2')
  assert.equal(last.dirty, true)
  assert.equal(sheet.getValue(100, 1), 200)
  app.act('Test', cellsOf(sheet, []), () => assert.equal(last.result, 2 * (rows - 1)))

  enter('3')
  enter('4')
  assert.equal(last.dirty, true, 'the second entry waits for nothing either')
  app.doUndo()
  wb.finishResults()
  assert.equal(last.result, 3 * (rows - 1))

  enter('5')
  while (wb.left) await new Promise(resolve => setTimeout(resolve, 10))
  assert.equal(last.result, 5 * (rows - 1))
})

test('formulas follow the day in a window that stays open, and before anything is printed', ({ mock }) => {
  mock.timers.enable({ apis: ['Date'], now: new Date(2027, 2, 10, 23, 59) })
  const app = appWithRows('=TODAY()|3/11/2027|=IF(B1<TODAY(),"late","ok")')
  const shown = (): unknown[] => [app.sheet.getValue(0, 0), app.sheet.getValue(0, 2)]
  const [today] = shown() as [number]
  app.keepUpWithDay()
  assert.deepEqual(shown(), [today, 'ok'])
  mock.timers.setTime(new Date(2027, 2, 12, 8).getTime())
  app.keepUpWithDay()
  assert.deepEqual(shown(), [today + 2, 'late'])
  mock.timers.setTime(new Date(2027, 2, 13, 8).getTime())
  app.wb.finishResults()
  assert.equal(shown()[0], today + 3)
})
