// Keys for what lies over the cells, selected or about to be placed, and for the tools that draw there.

import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import { type KeyCommand, type Press, run } from './press.ts'

/** Does what a press means for charts and objects; false when it is left to the cells. */
export function onObjectKey(app: App, press: Press, event: KeyboardEvent): boolean {
  const take = (command: KeyCommand): boolean => {
    run(app, command, press)
    return true
  }
  const { key } = press
  if (key === 'Escape' && app.objMode) return take(call('leaveObjMode'))
  if (key === 'Escape' && app.drawTool) return take(call('setDrawTool', null))
  return app.objKey(event)
}
