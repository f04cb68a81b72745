// Maps of countries or US states, coloured by the values beside their names.

import { MAX_ROWS } from '../../../engine/core/index.ts'
import { counted } from '../../../engine/core/texts.ts'
import type { Drawn } from '../../../engine/drawing/records.ts'
import { mapRows, matchRegions, type RegionMatch } from '../../../engine/drawing/rich/index.ts'
import { HIGHEST, LOWEST } from '../../../engine/drawing/rich/maps/draw.ts'
import { type MapChart, payloadOf } from '../../../engine/drawing/rich/payload.ts'
import { mapRefText } from '../../../engine/workbook/map-reference.ts'
import type { App } from '../../app.ts'
import { colorField, field, fields, inp } from '../../widgets/dialogs.ts'
import { toast } from '../../widgets/index.ts'

const NO_COLUMNS =
  'Select a list of countries or US states with their values next to them (two columns), then click Maps.'
const NO_NAMES =
  'Quintabel couldn\'t find country or US state names in the first column. Use names like "Canada", "Mexico" or "New York", or state abbreviations like "NY".'

/** The first names of a list. */
const some = (names: readonly string[]): string => names.slice(0, 4).join(', ') + (names.length > 4 ? ', ...' : '')

/** Says which names and values of a list are not on a map; null when all are. */
function leftOut({ region, unmatched, missing, repeated }: RegionMatch): string | null {
  const strange = unmatched.filter(name => !missing.includes(name))
  const parts = [
    strange.length > 0 &&
      `${counted(strange.length, 'name')} didn't match a ${region === 'us' ? 'state' : 'country'}: ${some(strange)}`,
    missing.length > 0 && `${counted(missing.length, "name isn't", "names aren't")} on this map: ${some(missing)}`,
    repeated.length > 0 &&
      `${counted(repeated.length, 'name is', 'names are')} in the list more than once. The map shows the last value: ${some(repeated)}`,
  ].filter(part => part !== false)
  return parts.length > 0 ? parts.join('. ') : null
}

export const maps = {
  /** The regions and values that a map's cells name. */
  async mapValues(this: App, { ref }: Pick<MapChart, 'ref'>): Promise<RegionMatch> {
    return matchRegions(mapRows(this.sheet, ref))
  },

  /** Makes a map of the selected names and values, or of the list around the selected cell. */
  async insertMapChart(this: App): Promise<void> {
    if (this.drawingsLocked()) return
    const { sheet } = this
    const selected = this.clipRange(this.range)
    const isCell = selected.r1 === selected.r2 && selected.c1 === selected.c2
    const block = (isCell && this.currentRegion(selected.r1, selected.c1)) || selected
    if (block.c1 === block.c2) {
      await this.dialogs.alert(NO_COLUMNS)
      return
    }
    const heading = sheet.getValue(block.r1, block.c1 + 1)
    const hasHeading = typeof heading !== 'number'
    const rect = { ...block, r1: Math.min(block.r1 + (hasHeading ? 1 : 0), MAX_ROWS - 1), c2: block.c1 + 1 }
    const ref = mapRefText({ sheet: sheet.name, rect: { ...rect, r2: Math.max(rect.r1, block.r2) } })
    const match = await this.mapValues({ ref })
    if (![...match.data.values()].some(value => typeof value === 'number')) {
      await this.dialogs.alert(match.data.size > 0 ? NO_COLUMNS : NO_NAMES)
      return
    }
    const title = hasHeading && heading !== null ? String(heading) : ''
    await this.addRich('map', { ref, title }, 520, match.region === 'us' ? 320 : 290, 'Insert Map Chart', block)
    const remark = leftOut(match)
    if (remark) toast(remark, 5000)
  },

  /** Asks for the cells, title and colours of a map. */
  async mapDialog(this: App, o: Drawn): Promise<void> {
    const payload = payloadOf(o)
    if (payload?.type !== 'map') return
    const { data } = payload
    const ref = inp(data.ref)
    const title = inp(data.title)
    const low = colorField(data.low ?? LOWEST, null)
    const high = colorField(data.high ?? HIGHEST, null)
    const body = fields(
      field('Data (names, then values):', ref),
      field('Chart title:', title),
      field('Lowest', low.element),
      field('Highest', high.element),
    )
    const check = (): Promise<void> =>
      this.refreshRich(o, 'Format Map', 'map', {
        ref: ref.value.trim(),
        title: title.value,
        low: low.value ?? undefined,
        high: high.value ?? undefined,
      })
    if (!(await this.dialogs.form('Format Map', body, { width: 420, check }))) return
    const remark = leftOut(await this.mapValues({ ref: ref.value.trim() }))
    if (remark) toast(remark, 5000)
  },
}
