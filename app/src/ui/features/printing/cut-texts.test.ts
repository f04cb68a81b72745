import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { PageLayout } from '../../../engine/pages/layout.ts'
import { headlessApp } from '../../testing/headless.ts'
import { cutTexts } from './cut-texts.ts'

test('texts that go on below the highest row are told before they are missed on paper', () => {
  const app = headlessApp()
  const { sheet } = app
  const layout = { list: [{ r1: 0, c1: 0, r2: 9, c2: 9 }] } as unknown as PageLayout
  const type = (r: number, text: string): void => {
    app.wb.setInput(sheet, r, 1, text)
    app.setSelection({ r1: r, c1: 1, r2: r, c2: 1 })
    app.toggleWrap()
  }
  type(1, 'Deliver after six, please')
  assert.equal(cutTexts(app, sheet, layout), null)
  type(2, 'Baptized on the third of May. '.repeat(40))
  type(20, 'Not on these pages. '.repeat(60))
  assert.match(cutTexts(app, sheet, layout)!, /^Long texts in row 3 aren't printed to their end/)
  app.setColWidths(1, 900)
  assert.equal(cutTexts(app, sheet, layout), null)
  app.setColWidths(1, 64)
  for (const r of [4, 5, 6]) type(r, 'x '.repeat(900))
  assert.match(cutTexts(app, sheet, layout)!, / in rows 3, 5, 6 and 1 more /)
})
