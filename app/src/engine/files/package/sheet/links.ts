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

/** Programs take longer addresses, and more links on one sheet, for damage. */
const LONGEST_ADDRESS = 2079
const MOST_LINKS = 65_530
const LOST = 'Some links were left out: files hold addresses of 2,079 characters, and 65,530 links on a sheet.'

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
    hyperlinks({ sheet, rels, out }) {
      const fitting = [...sheet.links].filter(([, target]) => target.length <= LONGEST_ADDRESS).slice(0, MOST_LINKS)
      if (fitting.length < sheet.links.size) out.options.onLoss?.(LOST)
      const elements = fitting.map(([key, target]) => {
        const ref = addr(KR(key), KC(key))
        if (!target.startsWith('#')) {
          // A percent sign that encodes nothing makes an address invalid.
          const address = target.replace(/%(?![\dA-F]{2})/gi, '%25')
          return tag('hyperlink', { ref, 'r:id': rels.add('hyperlink', address, true) })
        }
        const place = target.slice(1)
        return tag('hyperlink', { ref, location: place, display: place })
      })
      return elements.length > 0 ? tag('hyperlinks', {}, elements.join('')) : ''
    },
  },
}
