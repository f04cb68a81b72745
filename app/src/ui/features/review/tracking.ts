// Changes as they are typed, while somebody has them tracked: each is noted with its author, and its cell is marked.
import { KC, KEY, KR } from '../../../engine/core/index.ts'
import { changesOf, contentOf, trackEntry } from '../../../engine/review/tracked-changes.ts'
import type { TrackedChange } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { byId, el } from '../../widgets/index.ts'

const MARK = '#2b6cb0'

/** The changed cells of the sheet that was painted last, and the changes that they were read from. */
let marked: { changes: readonly TrackedChange[]; sheet: string; keys: readonly number[] } = {
  changes: [],
  sheet: '',
  keys: [],
}

function changedCells({ wb, sheet: { name } }: App): readonly number[] {
  const changes = changesOf(wb)
  if (marked.changes !== changes || marked.sheet !== name) {
    const keys = changes.filter(({ sheet, isGone }) => sheet === name && !isGone).map(({ r, c }) => KEY(r, c))
    marked = { changes, sheet: name, keys: [...new Set(keys)] }
  }
  return marked.keys
}

/** A thin frame with a filled corner around every changed cell in view. */
function drawMarks(app: App, grid: Grid): void {
  if (!app.tracking() || app.wb.props.track?.highlight === false) return
  const { painter, z, pane } = grid
  const { rowMap, colMap } = pane ?? grid.layout ?? grid.computeLayout()
  for (const key of changedCells(app)) {
    const row = rowMap.get(KR(key))
    const col = colMap.get(KC(key))
    if (!row || !col || row.h <= 0 || col.w <= 0) continue
    const size = 6 * z
    painter.frame(col.x + 1, row.y + 1, col.w - 3, row.h - 3, 1, MARK)
    painter.polygon([col.x, row.y, col.x + size, row.y, col.x, row.y + size], MARK)
  }
}

const operations = {
  /** Changes are being tracked. */
  tracking(this: App): boolean {
    return this.wb.props.track?.on === true
  },
}
type Tracking = typeof operations
declare module '../../app.ts' {
  interface App extends Tracking {}
}

export function installTracking(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'commitEdit',
    previous =>
      function (home, text, options) {
        const { wb } = this
        const { uid, r, c } = home
        const sheet = this.tracking() ? wb.sheetByUid(uid) : null
        if (!sheet) return previous.call(this, home, text, options)
        const before = contentOf(sheet, r, c)
        const isStored = previous.call(this, home, text, options)
        const { track } = wb.props
        const now = wb.sheetByUid(uid)
        if (isStored && track && now) {
          const who = this.options.userName || 'Me'
          wb.props.track = trackEntry(track, { sheet: now, r, c }, before, who, Date.now())
        }
        return isStored
      },
  )
  wrap(
    app,
    'drawSparklines',
    previous =>
      function (grid) {
        previous.call(this, grid)
        drawMarks(this, grid)
      },
  )
  wrap(
    app,
    'updateTitle',
    previous =>
      function () {
        previous.call(this)
        if (this.wb.props['shared'] === true) byId('docTitle').append(el('span', { class: 'muted' }, ' [Shared]'))
      },
  )
}
