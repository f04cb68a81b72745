import assert from 'node:assert/strict'
import { test } from 'node:test'
import { appWithRows } from '../testing/sheet-fixture.ts'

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
