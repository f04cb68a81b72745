// Charts, shapes and pictures must not make the sheet heavy: scrolling past many of them is compared with scrolling
// the same sheet without them, in turns, so that both meet the same load of the machine.
import { expect } from './measure.ts'
import { withPage } from './page.ts'

const ratio = await withPage(page =>
  page.evaluate(async () => {
    const { sheet, grid } = app
    const names = ['rect', 'ellipse', 'star5', 'rightArrow', 'heart', 'wedgeRoundRectCallout']
    const shapes = Array.from({ length: 500 }, (_, i) => ({
      id: `o${i}`,
      kind: 'shape',
      shape: names[i % names.length],
      anchor: { r: Math.floor(i / 3) * 5, c: (i % 3) * 3, dx: 10, dy: 4 },
      w: 120,
      h: 70,
      z: i,
      fill: '#4472c4',
      line: '#2f528f',
      text: `Shape ${i}`,
    }))
    /** Milliseconds of some frames, a row further each. */
    const scroll = (objects: typeof shapes, from: number, frames = 60): number => {
      sheet.objects = objects
      app.version++
      const start = performance.now()
      for (let i = 0; i < frames; i++) {
        sheet.view = { top: from + i, left: 0 }
        grid.render()
        // Has the frame really painted, which may otherwise wait.
        grid.ctx.getImageData(0, 0, 1, 1)
      }
      return performance.now() - start
    }
    // What was shown once is kept ready, while nothing else is to be done.
    for (let top = 0; top < 800; top += 30) {
      scroll(shapes, top, 1)
      await new Promise(resolve => requestIdleCallback(resolve))
      await new Promise(resolve => setTimeout(resolve, 100))
    }
    const ratios = Array.from({ length: 50 }, (_, run) => {
      const from = (run % 25) * 25
      return scroll(shapes, from) / scroll([], from)
    })
    // The first time down the sheet warms up.
    return ratios.slice(25).sort((a, b) => a - b)[12]!
  }),
)

expect('a frame while scrolling past 500 shapes, 24 of them in view, against the empty sheet', ratio, 1.7)
