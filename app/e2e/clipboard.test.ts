// Copying between two windows of the program, over the system's real clipboard.
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { WorkbookWindow } from '../host/window.ts'
import { inPage, startHost, until } from './host-fixture.ts'

const { host, end } = startHost([], { hasWorkbooks: true })
after(end)

/** A window with a new workbook, once it can be used. */
async function openBook(): Promise<WorkbookWindow> {
  const window = await host.openWindow()
  const isReady = `typeof app === 'object' && Boolean(app.sheet && app.paste && app.grid)`
  await until('the workbook shows', () => inPage(window, isReady).catch(() => false))
  return window
}
const [from, to] = [await openBook(), await openBook()]

/** Runs statements in a window where `type`, `select` and `inputs` take addresses. */
const run = (window: WorkbookWindow, code: string): Promise<unknown> =>
  inPage(
    window,
    `(async () => {
      const at = text => app.parseRefText(text)
      const type = (text, input, style) => {
        const { r1, c1 } = at(text)
        app.wb.setInput(app.sheet, r1, c1, input)
        if (style) app.wb.setStyle(app.sheet, r1, c1, style)
      }
      const select = text => app.setSelection(at(text))
      const inputs = text => {
        const { r1, c1, r2, c2 } = at(text)
        const rows = []
        for (let r = r1; r <= r2; r++) {
          const row = []
          for (let c = c1; c <= c2; c++) row.push(app.sheet.getCell(r, c)?.input ?? '')
          rows.push(row.join(' '))
        }
        return rows.join('/')
      }
      ${code}
    })()`,
  )

test('cells arrive in another window as they are, and so does a chart', async () => {
  await run(
    from,
    `type('A1', 'Lamp', { bold: true }); type('B1', '12.345', { numFmt: '$0.00' }); type('C1', '=B1*2'); type('D1', '=Z1+1')
    select('A1:D1')
    await app.copy()`,
  )
  const pasted = `select('C5'); await app.paste(); return [inputs('C5:F5'), app.sheet.getStyle(4, 2).bold, app.sheet.getStyle(4, 3).numFmt]`
  assert.deepEqual(await run(to, pasted), ['Lamp 12.345 =D5*2 1', true, '$0.00'])
  assert.deepEqual(
    await run(from, `select('A3'); await app.paste(); return inputs('A3:D3')`),
    'Lamp 12.345 =B3*2 =Z3+1',
  )

  await run(from, `select('A1:B1'); app.insertChart('column'); app.copyChart(); await app.clipComplete`)
  const chart = `select('A9'); await app.paste(); return app.sheet.charts.map(({ series }) => series[0].ownVal.values)`
  assert.deepEqual(await run(to, chart), [[12.345]])
  await run(from, 'app.selectChart(null)')
})

test('what another program copies counts, also before a large copy has reached it', async () => {
  await run(from, `select('A1:C1'); await app.copy()`)
  const draw = `Object.assign(document.createElement('canvas'), { width: 30, height: 20 }).toDataURL()`
  await inPage(to, `api.clipWriteImage(${draw})`)
  const objects = `select('E9'); await app.paste(); return [inputs('E9'), app.sheet.objects.map(({ kind, w }) => [kind, w])]`
  assert.deepEqual(await run(from, objects), ['', [['pic', 30]]])
  await run(from, 'app.selectChart(app.sheet.charts[0].id); app.copyChart(); await app.clipComplete')
  await inPage(to, `api.clipWriteImage(${draw})`)
  const drawings = `select('E20'); await app.paste(); return [app.sheet.charts.length, app.sheet.objects.length]`
  assert.deepEqual(await run(from, drawings), [1, 2])

  // Texts and formats of many cells follow after the copy; they must not take the place of what came meanwhile.
  const many = `for (let r = 0; r < 4000; r++) app.wb.setValue(app.sheet, r, 7, r, { recalc: false })
    select('H1:I4000')
    await app.copy()`
  await run(from, many)
  await inPage(to, `api.clipWrite({ text: 'from elsewhere' })`)
  assert.equal(
    await run(from, `await app.clipComplete; select('F1'); await app.paste(); return inputs('F1')`),
    'from elsewhere',
  )

  // Another window waits for the rest of a copy.
  await run(from, `select('H1:I4000'); await app.copy()`)
  assert.equal(await run(to, `select('K1'); await app.paste(); return inputs('K4000')`), '3999')
  await run(from, 'await app.clipComplete')
  const { text } = Object(await inPage(to, 'api.clipRead()'))
  assert.equal(text.split('\r\n').length, 4001)
})
