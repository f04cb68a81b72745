// Buttons, check boxes and the like on a sheet as a kind of drawing.
import { addKind } from '../drawing/kinds.ts'

export function installControls(): void {
  addKind('control', {
    label: 'Control',
    // A control that is selected is being changed, not used.
    press(app, o, { point, event, isSelected }) {
      const { shiftKey, ctrlKey, metaKey } = event
      if (isSelected || shiftKey || ctrlKey || metaKey || !app.controlMouseDown(o, point, event)) return false
      app.selectObjs([])
      return true
    },
  })
}
