// While tracking is on, every change of a cell's content is listed with its author, and the cell is marked.
import {
  changesAmong,
  changesOf,
  placeOf,
  redone,
  undone,
  withChanges,
} from '../../../engine/review/tracked-changes.ts'
import { Overwritten } from '../../../engine/workbook/overwritten.ts'
import type { TrackedChange, TrackRecord } from '../../../engine/workbook/records.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { addTitleMark, muted } from '../../frame/title-bar.ts'
import type { Box } from '../../sheet/grid/drag.ts'
import type { Grid } from '../../sheet/grid/index.ts'
import { paintOverCells } from '../../sheet/grid/paint.ts'
import { type ChangeFollower, changeFollowers, type UndoStep } from '../../window/undo/index.ts'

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
    const own = changes.flatMap(change => (change.sheet === name && placeOf(change)) || [])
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

/** What a step did to the list, for undo. */
interface Listed {
  changes: readonly TrackedChange[]
  /** The whole list before and after a step that changed more of it: cells moved, or changes were decided on. */
  whole: { before: readonly TrackedChange[]; after: readonly TrackedChange[] } | null
}
const listed = new WeakMap<UndoStep, Listed>()
/** The records as they were before the changes that are under way. */
const records = new WeakMap<Workbook, TrackRecord>()

/** Has every change of cells go into the list, whatever makes it. */
const trackSteps: ChangeFollower = {
  begin({ wb }) {
    const { track } = wb.props
    if (!track?.on || wb.overwritten) return
    records.set(wb, track)
    wb.overwritten = new Overwritten()
  },
  end({ wb, options }, step, how) {
    const { overwritten } = wb
    wb.overwritten = null
    const before = records.get(wb)
    const { track } = wb.props
    if (!overwritten || !before || !track?.on) return
    const [who, at] = [options.userName || 'Me', Date.now()]
    if (how === 'made') {
      const changes = changesAmong(overwritten.list(), who, at)
      const now = withChanges(track, changes, at)
      wb.props.track = now
      if (step)
        listed.set(step, { changes, whole: track === before ? null : { before: before.changes, after: now.changes } })
      return
    }
    const { changes = [], whole = null } = (step && listed.get(step)) ?? {}
    const isUndone = how === 'undone'
    if (whole) wb.props.track = { ...track, changes: [...(isUndone ? whole.before : whole.after)] }
    else wb.props.track = withChanges(before, isUndone ? undone(changes, who, at) : redone(changes, who, at), at)
  },
}

export function installTracking(app: typeof App): void {
  extend(app, operations)
  changeFollowers.push(trackSteps)
  paintOverCells(drawMarks)
  addTitleMark(({ wb }) => (wb.props['shared'] === true ? [muted(' [Shared]')] : []))
}
