// Workbook packages in a real browser, which unpacks them, shows how far it is, and stays free meanwhile.
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { test } from 'node:test'
import { label, number, workbookFile } from '../src/engine/files/legacy/xls-fixture.ts'
import { writeXlsx } from '../src/engine/files/package/index.ts'
import { openRows, relationships } from '../src/engine/files/package/package-fixture.ts'
import { Workbook } from '../src/engine/index.ts'
import { openPage } from './page.ts'

test('a large package shows its progress; who gives up keeps what was there', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 20_000; r++) wb.setInput(sheet!, r, 0, String(r), { recalc: false })
  })
  sheet!.background = { src: `data:image/png;base64,${randomBytes(1_500_000).toString('base64')}` }
  const bytes = await writeXlsx(wb)

  const page = await openPage()
  // The window paints only when its clock goes on, so that there is time to give up.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  await page.evaluate(base64 => {
    const file = { path: '/d/Large.xlsx', kind: 'xlsx' as const, base64, bytes: Uint8Array.fromBase64(base64) }
    app.api.readFile = async () => file
    void app.openPath(file.path)
  }, bytes.toBase64())
  // A frame takes 16 ms: at most one is painted at a time, so a text that was missed is followed by the next.
  while ((await page.getByText(/Opening Large\.xlsx… (\d+%|working)/).count()) === 0) {
    await page.clock.runFor(10)
    assert.equal(await page.evaluate(() => app.fileName), 'Book1', 'it opened without a word')
  }
  await page.locator('.cover button').click()
  await page.clock.resume()
  await page.locator('.cover').waitFor({ state: 'detached' })
  assert.deepEqual(await page.evaluate(() => [app.fileName, app.wb.sheets[0]!.cells.size]), ['Book1', 0])

  const value = await page.evaluate(async () => {
    await app.openPath('/d/Large.xlsx')
    return [app.fileName, app.sheet.getValue(19_999, 0)]
  })
  assert.deepEqual(value, ['Large.xlsx', 19_999])
})

test('a worker unpacks a large sheet; where none can be started, the window does it', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  wb.batch(() => {
    for (let r = 0; r < 250_000; r++) wb.setInput(sheet!, r, 0, String(r), { recalc: false })
  })
  const bytes = await writeXlsx(wb)
  const page = await openPage()
  const opened = await page.evaluate(async base64 => {
    const { Worker } = globalThis
    const ways = [
      (address: string | URL) => new Worker(address),
      // What a script that can't be loaded does.
      () => new Worker('data:text/javascript,throw 1'),
      () => {
        throw new Error('No worker')
      },
    ]
    const results: unknown[] = []
    for (const start of ways) {
      const said: unknown[] = []
      globalThis.Worker = class {
        constructor(address: string | URL) {
          const worker = start(address)
          const post = worker.postMessage.bind(worker)
          worker.postMessage = (...args: unknown[]) => {
            const [port] = (args[1] as unknown[]).slice(-1) as MessagePort[]
            said.push(port instanceof MessagePort)
            post(...(args as Parameters<typeof post>))
          }
          // biome-ignore lint/correctness/noConstructorReturn: the real one, watched
          return worker
        }
      } as unknown as typeof Worker
      const file = { path: '/d/Large.xlsx', kind: 'xlsx' as const, base64, bytes: Uint8Array.fromBase64(base64) }
      const { sheets } = await app.workbookFromFile(file)
      let sum = 0
      for (const cell of sheets[0]!.cells.values()) sum += Number(cell.value)
      results.push([said.length, sheets[0]!.cells.size, sum])
    }
    globalThis.Worker = Worker
    return results
  }, bytes.toBase64())
  const sum = (250_000 * 249_999) / 2
  assert.deepEqual(opened, [
    [1, 250_000, sum],
    [1, 250_000, sum],
    [0, 250_000, sum],
  ])
})

test('the reader of old workbooks comes with the first of them', async () => {
  const base64 = workbookFile({ sheets: { Budget: [number(1, 2, 40), label(0, 0, 'Old')] } }).toBase64()
  const page = await openPage()
  const opened = await page.evaluate(
    async file => {
      app.api.readFile = async () => file
      await app.openPath(file.path)
      return [app.fileName, app.filePath, app.sheet.name, app.sheet.getValue(1, 2)]
    },
    { path: '/d/Old.xls', kind: 'xls' as const, base64 },
  )
  assert.deepEqual(opened, ['Old.xls', null, 'Budget', 40])
  await page.getByText('your .xls file is not changed').waitFor()
})

test("cells that read last month's workbook show the figures of this month's once that is their source", async () => {
  const total = await openRows('<row r="1"><c r="A1"><f>SUM([1]Sales!B1:B2)</f><v>21</v></c></row>', {
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="S" sheetId="1" r:id="r1"/></sheets><externalReferences><externalReference r:id="x"/></externalReferences></workbook>',
    'xl/_rels/workbook.xml.rels': relationships(
      ['r1', 'worksheet', 'worksheets/sheet1.xml'],
      ['x', 'externalLink', 'externalLinks/externalLink1.xml'],
    ),
    'xl/externalLinks/externalLink1.xml':
      '<externalLink><externalBook r:id="r1"><sheetNames><sheetName val="Sales"/></sheetNames></externalBook></externalLink>',
    'xl/externalLinks/_rels/externalLink1.xml.rels': relationships(['r1', 'externalLinkPath', 'Jan.xlsx', 'external']),
  })
  const february = new Workbook()
  february.renameSheet(february.sheets[0]!, 'Sales')
  for (const r of [0, 1]) february.setInput(february.sheets[0]!, r, 1, '25')
  const page = await openPage()
  await page.clock.resume()
  const files = [await writeXlsx(total), await writeXlsx(february)].map(bytes => bytes.toBase64())
  await page.evaluate(async ([total, february]) => {
    const file = (path: string, base64: string) => {
      return { path, kind: 'xlsx' as const, base64, bytes: Uint8Array.fromBase64(base64) }
    }
    app.api.readFile = async () => file('/d/Total.xlsx', total!)
    app.api.openDialog = async () => file('/d/Feb.xlsx', february!)
    await app.openPath('/d/Total.xlsx')
  }, files)
  // The notice about the file comes a moment later, and would cover the dialog.
  await page.getByRole('button', { name: 'OK' }).click()
  await page.evaluate(() => app.editLinks())
  await page.getByRole('button', { name: 'Change Source...' }).click()
  await page.getByText('Updated 1 cell from Feb.xlsx as it was last saved.').waitFor()
  const seen = await page.evaluate(() => [app.sheet.getValue(0, 0), app.wb.props.links?.[0]?.target])
  // Both go to another folder together.
  assert.deepEqual(seen, [50, 'Feb.xlsx'])
})
