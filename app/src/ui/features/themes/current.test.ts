import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../engine/index.ts'
import { DEFAULT_THEME, defaultTheme } from '../../../engine/themes.ts'
import { headlessApp } from '../../testing/headless.ts'

test('cell styles and plain cells are in the colours and font of the workbook that came in', () => {
  const app = headlessApp()
  const preset = { fill: `#${DEFAULT_THEME.colors.accent1.toLowerCase()}`, bold: true }
  assert.equal(app.themedPreset(preset), preset)
  const wb = new Workbook()
  const { colors, ...theme } = defaultTheme()
  wb.theme = { ...theme, colors: { ...colors, accent1: '123456' }, fonts: { major: 'Georgia', minor: 'Verdana' } }
  app.setWorkbook(wb)
  app.applyThemeToUI()
  assert.deepEqual(app.themedPreset(preset), { fill: '#123456', bold: true })
  assert.match(app.cssFont({}), /"Verdana"/)
  app.setWorkbook(new Workbook())
  app.applyThemeToUI()
  assert.match(app.cssFont({}), /"Calibri"/)
})
