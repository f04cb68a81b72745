// The kinds of drawings. Each is a row of this table: how it is painted and hit, and what the mouse and the keyboard
// do on it. The feature that a kind belongs to adds its row when it is installed; the layer, which selects, moves,
// orders, copies and deletes drawings, asks the rows and knows no kind by name.
import type { Chart, DrawingObject, Drawn } from '../../../engine/drawing/records.ts'
import type { Box } from '../../../engine/drawing/shape/boxes.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import type { RibbonGroup } from '../../frame/ribbon/items.ts'
import type { BarText } from '../../sheet/editor/index.ts'
import type { ObjectDrag } from '../../sheet/grid/drag.ts'
import type { Grid, Point } from '../../sheet/grid/index.ts'
import type { Typing } from '../../sheet/keys/target.ts'
import type { PaintContext } from '../../sheet/painting/context.ts'
import type { MenuItems } from '../../widgets/index.ts'
import type { Offer } from '../../window/commands.ts'
import type { Handle } from './frames.ts'
import { paintStandIn } from './paint/stand-in.ts'

/** For whom a drawing is painted. */
export interface Viewer {
  app: App
  /** The sheet that it lies on. */
  sheet: Sheet
  /** Called once when a picture that is still loading can be painted. */
  loaded?: () => void
}

/** A press on the body of a drawing. */
export interface Press {
  point: Point
  event: MouseEvent
  /** It was selected before. */
  isSelected: boolean
}

/** What a drawing marks on the cells while it alone is selected, such as the cells that a chart shows. */
export interface CellMarks<O extends Drawn> {
  /** Paints them below all drawings. */
  paint(grid: Grid, o: O): void
  /** The drag that a press on them starts; null beside them. The mouse that rests there asks, too. */
  grab(app: App, o: O, point: Point): ObjectDrag | null
  cursor: string
}

export interface Kind<O extends Drawn = Drawn> {
  /** What names of new ones begin with: "Picture" for "Picture 3". */
  label: string
  /** The same for kinds in which they differ. */
  labelOf?(o: O): string

  /**
   * Paints it into a box of the context, where `scale` pixels make one at 100% zoom. For kinds that turn, the context
   * is turned, mirrored and scaled already: the box begins at 0 and the scale is 1.
   */
  paint(context: CanvasRenderingContext2D, o: O, box: Box, scale: number, viewer: Viewer): void
  /** Paints it as lines and letters on paper, which is sharper than the picture that others are there. */
  print?(context: PaintContext, o: O, box: Box, viewer: Viewer): void
  /** Whether `print` can paint this one; all without. */
  prints?(o: O): boolean
  /** It can be turned and mirrored; others always stand upright. */
  turns?: boolean
  /** Pixels at 100% zoom that it may be painted beyond its frame; plenty without this. */
  reach?(o: O): number
  /** Whether it looks the same until its record changes: then its pixels are kept, and scrolling costs little. */
  isStill?(o: O): boolean

  /**
   * Whether it is at a point of its frame, which has a size, all in pixels at 100% zoom and seen upright. A point that
   * is `near` may count. Without this, all of the frame is.
   */
  hits?(o: O, at: Point, size: { w: number; h: number }, near: number): boolean
  /** A press on its body, before it selects anything; true when that was all. It may have given the grid a drag. */
  press?(app: App, o: O, press: Press): boolean
  /** Selects it and gives the drag by which it is moved or pulled, for kinds that are not dragged like all others. */
  grab?(app: App, o: O, handle: Handle, point: Point): ObjectDrag
  marks?: CellMarks<O>
  /** The mouse rests on its body, and leaves it. The result is a cursor, when it is not that for moving. */
  hover?(app: App, o: O, point: Point): string | undefined
  leave?(app: App): void
  /** The wheel turns over it; true when the sheet is not to scroll. */
  wheel?(app: App, o: O, point: Point, event: WheelEvent): boolean
  /** A double click, after it was selected. */
  open?(app: App, o: O, point: Point): void
  /** What the formula bar shows of it, and takes, while nothing else is selected; nothing without this. */
  barText?(app: App, o: O): BarText | null
  /** Starts to type into it while nothing else is selected; null when there is nothing to type into now. */
  type?(app: App, o: O, text: string): Typing | null
  /** Another key meanwhile; true when it had a meaning here. */
  key?(app: App, o: O, event: KeyboardEvent): boolean

  /** What its context menu offers besides what all objects have. */
  offers?(app: App, o: O): readonly Offer[]
  /** A menu of its own in the place of that one. */
  menu?(app: App, o: O): MenuItems
  /** Opens its own dialog to format it, in the place of that for fill, line and effects. */
  format?(app: App, o: O): void
  /**
   * What the ribbon's tab for objects is called and offers while only this kind is selected; else it is that of shapes.
   */
  tab?: { label: string; groups: readonly RibbonGroup[] }
}

type Records = { [O in DrawingObject as O['kind']]: O } & { chart: Chart }

const kinds = new Map<string, Kind>()

/** Adds a kind; once each. */
export function addKind<K extends keyof Records>(name: K, kind: Kind<Records[K]>): void {
  if (kinds.has(name)) throw new Error(`The kind "${name}" is defined twice.`)
  kinds.set(name, kind)
}

/** Records that no feature knows are frames with their name. */
const STRANGER: Kind = { label: 'Object', paint: paintStandIn }

/** The row of a drawing's kind. Charts are those whose records name none. */
export const kindOf = ({ kind }: Drawn): Kind => kinds.get(typeof kind === 'string' ? kind : 'chart') ?? STRANGER

/** Degrees by which a drawing is turned clockwise. */
export const turnOf = (o: Drawn): number => (kindOf(o).turns && typeof o.rot === 'number' ? o.rot : 0)
