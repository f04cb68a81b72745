import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../engine/index.ts'
import { COLOR_SETS, DEFAULT_THEME, defaultTheme } from '../../../engine/styles/themes.ts'
import { headlessApp, memoryHost } from '../../testing/headless.ts'
import { latestSets, nameForSet, ownFontSets, storeFontSet } from './own-sets.ts'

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

test('a theme is one step, with what looked like the old one', async () => {
  const app = headlessApp()
  app.wb.setStyle(app.sheet, 0, 0, { fill: '#4472c4' })
  await app.applyColorSet(COLOR_SETS.find(({ name }) => name === 'Slate')!)
  const look = () => [app.wb.theme.name, app.wb.theme.colorName, app.sheet.getStyle(0, 0).fill]
  assert.deepEqual(look(), ['Custom', 'Slate', '#5b6c80'])
  await app.applyColorSet(COLOR_SETS.find(({ name }) => name === 'Slate')!)
  assert.equal(app.undo.undos.length, 1)
  app.doUndo()
  assert.deepEqual(look(), ['Office', 'Office', '#4472c4'])
})

test('a new set of colours or fonts is not offered the name of another one', () => {
  const others = [{ name: 'Office' }, { name: 'Custom 1' }]
  assert.deepEqual(
    ['Office', 'Custom 1', 'Club'].map(now => nameForSet(now, others)),
    ['Custom 2', 'Custom 2', 'Club'],
  )
})

test('the names of sets that another window has stored are taken, too', async () => {
  const host = memoryHost()
  const [first, second] = [headlessApp(host), headlessApp(host)]
  await Promise.all([first.loadSettings(), second.loadSettings()])
  await storeFontSet(first, { name: 'Custom 1', major: 'Georgia', minor: 'Verdana' })
  assert.equal(nameForSet('Office', [{ name: 'Office' }, ...ownFontSets(await latestSets(second))]), 'Custom 2')
})
