// Buttons, check boxes and the like on a sheet as a kind of drawing.
import { behaves, controlKind, entriesOf, isControlObject } from '../../../engine/drawing/controls.ts'
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { call } from '../../window/calls.ts'
import { addKind } from '../drawing/kinds.ts'
import { ARRANGE_UPRIGHT, SIZE } from '../drawing/ribbon.ts'
import { installControlInserting } from './inserting.ts'
import { controlKey } from './keys.ts'
import { drawControl, ROW } from './paint.ts'
import { installControlUse } from './using.ts'

export function installControls(app: typeof App): void {
  installControlUse(app)
  installControlInserting(app)
  extendLater(app, ['formatControlDialog', 'viewControlCode'], async () =>
    (await import('./format-dialog.ts')).installControlDialog(app),
  )
  addKind('control', {
    label: 'Control',
    labelOf: o => controlKind(o)?.label ?? 'Control',
    paint: (context, o, box, scale, viewer) =>
      drawControl(context, o, box, scale, viewer.sheet, viewer.app.designMode && !viewer.app.capturing, viewer.loaded),
    reach: () => 1,
    // A control that is selected is being changed, not used.
    press(app, o, { point, event, isSelected }) {
      const { shiftKey, ctrlKey, metaKey } = event
      if (isSelected || shiftKey || ctrlKey || metaKey || !app.controlMouseDown(o, point, event)) return false
      app.selectObjs([])
      return true
    },
    hover: (app, o) => (app.designMode || o.control.enabled === false ? undefined : 'default'),
    key: controlKey,
    wheel(app, o, _, event) {
      if (!isControlObject(o) || behaves(o) !== 'list') return false
      const { length } = entriesOf(o, app.sheetOfObj(o))
      const last = Math.max(0, length - Math.floor((o.h - 2) / ROW))
      const top = Math.min(last, Math.max(0, (o.control.top ?? 0) + 3 * Math.sign(event.deltaY)))
      if (last === 0) return false
      o.control.top = top
      app.grid.invalidate()
      return true
    },
    open: (app, o) => {
      if (o.control.activeX) void app.viewControlCode(o)
    },
    offers: (_, o) =>
      o.control.activeX
        ? [
            { label: 'Properties...', icon: 'options', does: call('formatControlDialog', o) },
            { label: 'View Code', icon: 'macros', does: call('viewControlCode', o) },
          ]
        : [],
    format: (app, o) => void app.formatControlDialog(o),
    tab: { label: 'Control', groups: [ARRANGE_UPRIGHT, SIZE] },
  })
}
