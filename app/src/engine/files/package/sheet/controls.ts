// Controls on sheets. Those of other programs are read from their drawings and parts; the program's own come back
// from an item of its own, with everything they had.

import { placesIn, placesOf } from '../../../drawing/places.ts'
import { kid } from '../../../xml.ts'
import { readActiveX } from '../drawing/activex.ts'
import { controlsVml, readVmlControls } from '../drawing/control-shapes.ts'
import type { SheetFeature, SheetWriting } from '../features.ts'

const UNREADABLE = 'Some form controls could not be read and were left out.'

/** The shapes of a sheet's form controls, numbered from `first` on; "" without any. */
export const controlShapes = ({ sheet }: SheetWriting, first: number): string =>
  controlsVml(sheet.objects, placesOf(sheet), first)

/** Counts what is read, so that no two controls get one id. */
let read = 0
const idOf = (kind: 'vml-' | 'ax'): string => `${kind}${Date.now().toString(36)}${(read++).toString(36)}`

export const controls: SheetFeature = {
  read(sheet) {
    const { part, rels, get, data, warnings } = sheet
    const places = placesIn(data)
    const path = rels.get(kid(part, 'legacyDrawing')?.attrs.get('id') ?? '')?.target
    const vml = path === undefined ? null : get(path)
    const found: object[] = []
    try {
      if (vml !== null) found.push(...readVmlControls(vml, places).map(own => ({ ...own, id: idOf('vml-') })))
    } catch {
      warnings.add(UNREADABLE)
    }
    found.push(...readActiveX(sheet, places).map(own => ({ ...own, id: idOf('ax') })))
    if (found.length > 0) data.objects = [...(data.objects ?? []), ...(found as NonNullable<typeof data.objects>)]
  },
}
