// Changes as they are typed, while tracking is on: each is noted with its author, and its cell is marked.
import { changesOf, contentOf, trackEntry } from '../../../engine/review/tracked-changes.ts'
import type { TrackedChange } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { addTitleMark, muted } from '../../frame/title-bar.ts'
import type { Box } from '../../sheet/grid/drag.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { paintOverCells } from '../../sheet/grid/paint.ts'

const MARK = '#2b6cb0'

/** The changed columns of each row, on the sheet that was painted last, and the changes that they were read from. */
let marked: { changes: readonly TrackedChange[]; sheet: string; rows: ReadonlyMap<number, ReadonlySet<number>> } = {
  changes: [],
  sheet: '',
  rows: new Map(),
}

function changedCells({ wb, sheet: { name } }: App): ReadonlyMap<number, ReadonlySet<number>> {
  const changes = changesOf(wb)
  if (marked.changes !== changes || marked.sheet !== name) {
    const own = changes.filter(({ sheet, isGone }) => sheet === name && !isGone)
    const rows = Map.groupBy(own, ({ r }) => r)
    const columns = Array.from(rows, ([r, cells]) => [r, new Set(cells.map(({ c }) => c))] as const)
    marked = { changes, sheet: name, rows: new Map(columns) }
  }
  return marked.rows
}

/** A thin frame with a filled corner, as rectangles: all marks are painted at once, which is much faster. */
const markOf = (x: number, y: number, w: number, h: number, corner: number): Box[] => [
  { x, y, w, h: 1 },
  { x, y, w: 1, h },
  { x, y: y + h - 1, w, h: 1 },
  { x: x + w - 1, y, w: 1, h },
  ...Array.from({ length: corner }, (_, i) => ({ x, y: y + i, w: corner - i, h: 1 })),
]

/** A thin frame with a filled corner around every changed cell in view. */
function drawMarks(grid: Grid): void {
  const { app } = grid
  if (!app.tracking() || app.wb.props.track?.highlight === false) return
  const { painter, z, pane } = grid
  const { rows, colMap } = pane ?? grid.layout ?? grid.computeLayout()
  const changed = changedCells(app)
  const boxes: Box[] = []
  for (const row of rows) {
    for (const c of (row.h > 0 && changed.get(row.r)) || []) {
      const col = colMap.get(c)
      if (!col || col.w <= 0) continue
      boxes.push(...markOf(col.x + 1, row.y + 1, col.w - 2, row.h - 2, Math.round(6 * z)))
    }
  }
  painter.fillAll(boxes, MARK)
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
    'tracking',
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
  paintOverCells(drawMarks)
  addTitleMark(({ wb }) => (wb.props['shared'] === true ? [muted(' [Shared]')] : []))
}
