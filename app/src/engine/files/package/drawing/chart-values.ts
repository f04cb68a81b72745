// Numbers and names that stand in the part of a chart itself: for want of cells, or because those lie elsewhere.

import { esc, kid, kids, tag, textOf, type XmlNode } from '../../../core/xml.ts'
import type { OwnValues } from '../../../drawing/records.ts'
import { val } from './chart-parts.ts'
import { findDeep } from './units.ts'

/** Points that a file may hold without cells. */
const MOST = 100_000

/** The values in the element around a series' numbers or names; undefined without any. */
export function readOwnValues(holder: XmlNode | undefined): OwnValues | undefined {
  // Of several levels of names the first is the innermost.
  const list = findDeep(holder, 'numLit', 'strLit', 'numCache', 'strCache', 'lvl')
  const points = kids(list, 'pt')
  if (!list || points.length === 0) return undefined
  const isText = list.name.startsWith('str') || list.name === 'lvl'
  const count = Math.min(MOST, Number(kid(list, 'ptCount')?.attrs.get('val')) || 0)
  const values: (string | number | null)[] = Array(count).fill(null)
  for (const point of points) {
    const at = Number(point.attrs.get('idx'))
    if (!(at >= 0 && at < MOST)) continue
    const text = textOf(kid(point, 'v'))
    const number = text.trim() === '' ? Number.NaN : Number(text)
    values[at] = isText ? text : Number.isFinite(number) ? number : null
  }
  const format = textOf(kid(list, 'formatCode'))
  return { values: Array.from(values, value => value ?? null), ...(format && format !== 'General' && { format }) }
}

/** Own values as an element. Of several names of a point it has one: files know levels only of cells. */
export function ownValuesXml({ values: all, format = 'General', levels = 1 }: OwnValues): string {
  const values =
    levels === 1
      ? all
      : Array.from({ length: all.length / levels }, (_, i) =>
          all
            .slice(i * levels, (i + 1) * levels)
            .filter(Boolean)
            .join(' '),
        )
  const isText = values.some(value => typeof value === 'string')
  const points = values.map((value, i) =>
    value === null ? '' : tag('c:pt', { idx: String(i) }, `<c:v>${esc(value)}</c:v>`),
  )
  const head = isText ? '' : `<c:formatCode>${esc(format)}</c:formatCode>`
  return tag(isText ? 'c:strLit' : 'c:numLit', {}, head + val('c:ptCount', values.length) + points.join(''))
}
