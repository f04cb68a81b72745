import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { PairState, ScrollStep } from '../../../../bridge.ts'
import { headlessApp } from '../../testing/headless.ts'

test('a window scrolls along with its partner and never sends that back', () => {
  const app = headlessApp()
  const sent: ScrollStep[] = []
  const host: { pair?: (pair: PairState | null) => void; scroll?: (step: ScrollStep) => void } = {}
  Object.assign(app.api, {
    onWinPair: (listener: typeof host.pair) => void (host.pair = listener!),
    onWinScroll: (listener: typeof host.scroll) => void (host.scroll = listener!),
    sendScroll: (step: ScrollStep) => sent.push(step),
  })
  app.initWindowLinks()
  app.afterRenderSync()
  app.grid.setTop(3)
  app.afterRenderSync()
  host.pair!({ partner: 2, title: 'Other', sync: true })
  app.grid.setTop(8)
  app.afterRenderSync()
  host.scroll!({ dTop: -2, dLeft: 1 })
  app.afterRenderSync()
  assert.deepEqual([app.grid.view.top, app.grid.view.left], [6, 1])
  // Another sheet stands elsewhere; that is no scrolling.
  app.activateSheet(app.wb.addSheet('Other'))
  app.afterRenderSync()
  assert.deepEqual(sent, [{ dTop: 5, dLeft: 0 }])
})
