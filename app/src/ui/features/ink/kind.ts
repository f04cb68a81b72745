// Ink as a kind of drawing: it is hit only at its lines.
import { meets, strokesOf } from '../../../engine/drawing/ink/strokes.ts'
import type { InkObject } from '../../../engine/drawing/records.ts'
import { big, opens } from '../../frame/ribbon/items.ts'
import { ARRANGE } from '../../frame/ribbon/tabs.ts'
import type { Kind } from '../drawing/kinds.ts'
import { ACCESSIBILITY, SIZE } from '../drawing/ribbon.ts'
import { paintInk } from './paint.ts'

export const inkKind: Kind<InkObject> = {
  label: 'Ink',
  turns: true,
  paint: (context, ink, { w, h }) => paintInk(context, ink, w, h),
  reach: () => 12,
  tab: {
    label: 'Ink Format',
    groups: [{ label: 'Ink', items: [big('shapeOutline', opens('shapeOutline'))] }, ACCESSIBILITY, ARRANGE, SIZE],
  },
  isStill: () => true,
  hits(ink, { x, y }, { w, h }, near) {
    const { iw, ih } = ink
    const [across, down] = [iw > 0 && w > 0 ? iw / w : 1, ih > 0 && h > 0 ? ih / h : 1]
    return strokesOf(ink).some(stroke => meets(stroke, x * across, y * down, near * 1.5 * Math.max(across, down)))
  },
}
