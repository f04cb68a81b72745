// Cells of the Watch Window: the workbook's list, which files keep sheet by sheet.
import { addWatches, watchesOf } from '../../analysis/watches.ts'
import { addr } from '../../core/index.ts'
import { kid, kids, tag } from '../../core/xml.ts'
import type { BookFeature, SheetFeature } from './features.ts'
import { decodeRef } from './references.ts'

export const watchedCells: SheetFeature = {
  read({ part, extra }) {
    extra.watched = kids(kid(part, 'cellWatches'), 'cellWatch').flatMap(
      ({ attrs }) => decodeRef(attrs.get('r') ?? '') ?? [],
    )
  },
  write: {
    cellWatches({ sheet, out }) {
      const own = watchesOf(out.wb).filter(({ s }) => s === sheet.uid)
      const places = new Set(own.map(({ r, c }) => addr(r, c)))
      return places.size > 0 ? tag('cellWatches', {}, [...places].map(r => tag('cellWatch', { r })).join('')) : ''
    },
  },
}

export const watches: BookFeature = {
  read({ wb, extras }) {
    for (const [i, { watched = [] }] of extras.entries()) {
      const sheet = wb.sheets[i]
      if (!sheet || watched.length === 0) continue
      addWatches(
        wb,
        sheet,
        watched.map(({ r, c }) => ({ r1: r, c1: c, r2: r, c2: c })),
      )
    }
  },
}
