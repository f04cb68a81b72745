// Hyperlinks of cells: to places in the workbook ("#Sheet2!A1") and to addresses outside.
import { addr, KC, KEY, KR } from '../../../core/index.ts'
import { kid, kids, tag, type XmlNode } from '../../../xml.ts'
import type { SheetFeature } from '../features.ts'
import type { Relationships } from '../reading.ts'
import { decodeRange } from '../references.ts'

function targetOf({ attrs }: XmlNode, rels: Relationships): string | null {
  const outside = rels.get(attrs.get('id') ?? '')?.target
  const place = attrs.get('location')
  if (outside) return place && !outside.includes('#') ? `${outside}#${place}` : outside
  return place === undefined ? null : `#${place}`
}

export const links: SheetFeature = {
  read({ part, rels, data }) {
    const found: [number, string][] = []
    for (const link of kids(kid(part, 'hyperlinks'), 'hyperlink')) {
      const range = decodeRange(link.attrs.get('ref') ?? '')
      const target = targetOf(link, rels)
      if (range && target !== null) found.push([KEY(range.r1, range.c1), target])
    }
    if (found.length > 0) data.links = found
  },
  write: {
    hyperlinks({ sheet, rels }) {
      const elements = [...sheet.links].map(([key, target]) => {
        const ref = addr(KR(key), KC(key))
        if (!target.startsWith('#')) return tag('hyperlink', { ref, 'r:id': rels.add('hyperlink', target, true) })
        const place = target.slice(1)
        return tag('hyperlink', { ref, location: place, display: place })
      })
      return elements.length > 0 ? tag('hyperlinks', {}, elements.join('')) : ''
    },
  },
}
