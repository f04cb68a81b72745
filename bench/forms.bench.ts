// Filling a list of a form that shows, and scrolling over many controls. Counted is what the page is made to do.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

/** Four times as many are as many as a list shows at first. */
const ITEMS = 500

const { paints, short, long, controls, shapes } = await withPage(async page => {
  await page.evaluate(async () => {
    const { wb } = app
    const module = (name: string, kind: 'std' | 'form', code: string, form?: object) => ({
      ...{ name, kind, code, header: [], procAttrs: {}, stream: name, doc: '', readOnly: false, private: false },
      ...(form && { form: { ...form } }),
    })
    const list = { type: 'listbox', name: 'List', x: 10, y: 10, w: 200, h: 120 }
    const code = 'Sub Fill(n)\n  Dim i\n  Form1.List.Clear\n  For i = 1 To n: Form1.List.AddItem i: Next\nEnd Sub'
    wb.vba = {
      ...{ name: 'VBAProject', id: null, locked: false, dirty: true, raw: null },
      modules: [
        module('Module1', 'std', `${code}\nSub Show()\n  Form1.Show 0\nEnd Sub`),
        module('Form1', 'form', '', { caption: 'Form1', w: 300, h: 200, controls: [list] }),
      ],
    }
    app.settings.macroSetting = 'enable'
    await app.loadWorkbook(wb)
    await app.runMacro('Show')
  })
  const filled = (n: number): Promise<{ paints: number; time: number }> =>
    page.evaluate(async n => {
      let paints = 0
      const list = document.querySelector('.formList')!
      const observer = new MutationObserver(records => {
        if (records.some(({ type }) => type === 'childList')) paints++
      })
      observer.observe(list, { childList: true })
      const start = performance.now()
      await app.runMacro('Fill', { args: [n] })
      while (list.childElementCount !== n) await new Promise(resolve => void setTimeout(resolve, 0))
      const time = performance.now() - start
      await new Promise(resolve => void setTimeout(resolve, 50))
      observer.disconnect()
      return { paints, time }
    }, n)
  const middle = async (n: number): Promise<number> => {
    const times = []
    for (let i = 0; i < 5; i++) times.push((await filled(n)).time)
    return times.sort((a, b) => a - b)[2]!
  }
  const { paints } = await filled(ITEMS)
  if (paints === 0) throw new Error('The list shows nothing.')
  const [short, long] = [await middle(ITEMS), await middle(4 * ITEMS)]

  /** Milliseconds to paint a sheet full of objects, half of which show. */
  const frames = (kind: 'control' | 'shape'): Promise<number> =>
    page.evaluate(kind => {
      const { sheet, wb, grid } = app
      for (let r = 0; r < 2000; r++) wb.setValue(sheet, r, 20, r)
      sheet.objects = Array.from({ length: 220 }, (_, i) => ({
        id: `o${i}`,
        anchor: { r: Math.floor(i / 10) * 2, c: i % 10, dx: 2, dy: 2 },
        ...{ w: 60, h: i % 11 === 0 ? 36 : 18, name: `Object ${i}`, text: `Object ${i}` },
        ...(kind === 'shape'
          ? { kind, shape: 'rect', fill: '#ffffff', line: '#777777' }
          : {
              kind,
              control: i % 11 === 0 ? { type: 'list', items: 'U1:U2000' } : { type: 'checkbox', linked: '$V$1' },
            }),
      }))
      const times = Array.from({ length: 100 }, (_, i) => {
        sheet.view = { top: i % 2, left: 0 }
        const start = performance.now()
        grid.render()
        return performance.now() - start
      })
      return times.sort((a, b) => a - b)[50]!
    }, kind)
  return { paints, short, long, shapes: await frames('shape'), controls: await frames('control') }
})

expect('paints of a list that gets 500 items', paints, 1, '')
expect('2,000 items against 500', long / short, 6)
expect('a frame over 200 controls, 20 of them lists, against plain shapes', controls / shapes, 1.5)
