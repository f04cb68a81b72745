import assert from 'node:assert/strict'
import { test } from 'node:test'
import { shapeRecord } from '../../../engine/edit/objects/adding.ts'
import { headlessApp } from '../../testing/headless.ts'

test('formatting a selected shape leaves the cells alone, on grouped sheets too', () => {
  const app = headlessApp()
  const other = app.wb.addSheet('Other')
  app.sheet.objects.push(shapeRecord({ id: 'box' }))
  app.selObjs = ['box']
  app.setGroup([other.uid])
  app.applyStyle({ bold: true }, 'Bold')
  const look = (): unknown[] => [app.findObj('box'), ...app.wb.sheets.map(sheet => sheet.getStyle(0, 0).bold ?? false)]
  assert.deepEqual(look(), [shapeRecord({ id: 'box', font: { bold: true } }), false, false])
  app.undo.undo()
  assert.deepEqual(look(), [shapeRecord({ id: 'box' }), false, false])
})
