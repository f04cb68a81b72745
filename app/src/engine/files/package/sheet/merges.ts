// Merged cells.
import { areaOf } from '../../../core/rects.ts'
import { kid, kids, tag } from '../../../core/xml.ts'
import type { SheetFeature } from '../features.ts'
import { decodeRange, encodeRange } from '../references.ts'

export const merges: SheetFeature = {
  read({ part, data }) {
    const areas = kids(kid(part, 'mergeCells'), 'mergeCell')
      .map(({ attrs }) => decodeRange(attrs.get('ref') ?? ''))
      .filter(area => area !== null)
      .filter(area => areaOf(area) > 1)
    if (areas.length > 0) data.merges = areas
  },
  write: {
    mergeCells({ sheet }) {
      const cells = sheet.merges.map(area => tag('mergeCell', { ref: encodeRange(area) }))
      return cells.length > 0 ? tag('mergeCells', { count: cells.length }, cells.join('')) : ''
    },
  },
}
