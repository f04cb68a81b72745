// The plain records of what lies on a sheet above its cells: charts, sparklines, shapes, pictures and ink.
// They are saved as they are. A record may come from any file: every field can be missing but a chart's anchor and
// series and those of `ObjectRecord` and `SparklineRecord`, and unknown values must do no harm.

import type { Anchor, SheetRef } from '../types.ts'
import type { KeptChart, KeptElement, KeptObject } from '../workbook/kept.ts'
import type { Slicer, Timeline } from '../workbook/pivot-records.ts'
import type { ForeignRecord, ObjectRecord, SparklineRecord } from '../workbook/records.ts'
import type { SheetControl } from './controls.ts'

// ---- charts ----

export type ChartType =
  | 'column'
  | 'bar'
  | 'line'
  | 'area'
  | 'pie'
  | 'doughnut'
  | 'scatter'
  | 'combo'
  | 'histogram'
  | 'pareto'
  | 'box'
  | 'waterfall'
  | 'funnel'
  | 'radar'
  | 'treemap'
  | 'sunburst'

export type LegendPlace = 'right' | 'bottom' | 'top' | 'left' | 'none'

export type TrendKind = 'linear' | 'exponential' | 'logarithmic' | 'polynomial' | 'power' | 'movingAverage'

/** A line or curve fitted to the points of a series. */
export interface ChartTrend {
  kind: TrendKind
  /** Name in the legend; it says kind and series without one. */
  name?: string
  /** Highest power of a polynomial, 2 to 6. */
  order?: number
  /** Points that a moving average takes together, at least 2. */
  period?: number
  /** How far the line goes on beyond the last and before the first point, in categories or along X. */
  forward?: number
  backward?: number
  /** Height at which the line must cross X = 0. */
  intercept?: number
  /** The equation, and how well the line fits, are written beside it. */
  equation?: boolean
  rSquared?: boolean
}

export type ErrorAmount = 'standardError' | 'percentage' | 'standardDeviation' | 'fixed' | 'custom'

/** Lines at the points of a series that show how far off their numbers may be. */
export interface ChartErrorBars {
  /** Scatter charts can have a second set along X. */
  along?: 'x'
  amount: ErrorAmount
  /** Percents, standard deviations or a length, as `amount` says. */
  value?: number
  /** Lengths for each point; a single one is for all of them. */
  plus?: SheetRef | { numbers: number[] } | null
  minus?: SheetRef | { numbers: number[] } | null
  /** Both when missing. */
  side?: 'plus' | 'minus'
  /** false: the lines have no ends across them. */
  caps?: boolean
}

/** Values that stand in a chart itself, where other series have cells. */
export interface OwnValues {
  values: (string | number | null)[]
  /** Number format. */
  format?: string
  /** How many names each point has, where it has several: they stand together, the outermost first. */
  levels?: number
}

/** What a label can say of its point. */
export type LabelPart = 'series' | 'category' | 'value' | 'percent'

/** What the labels of a series say, where that is more or something else than the value or share. */
export interface ChartLabelText {
  parts?: LabelPart[]
  /** Between two parts. */
  separator?: string
  /** Where in bars they stand; beyond their ends without a word on it. */
  place?: 'end' | 'middle'
  /** Number format; without one that of the cells. */
  format?: string
}

export type MarkerShape = 'square' | 'diamond' | 'triangle' | 'cross'

export interface ChartSeries extends ForeignRecord {
  /** A reference, or literal text. */
  name?: SheetRef | { text: string } | null
  /** Categories, or X values of a scatter chart; several columns are the levels of a treemap or sunburst. */
  cat?: SheetRef | null
  val?: SheetRef | null
  /** Names and numbers that stand in the chart itself, for want of cells. */
  ownCat?: OwnValues
  ownVal?: OwnValues
  /** "#rrggbb"; without one a colour of the palette. */
  color?: string
  /** Place of that colour, where it isn't the series' own: series keep theirs while others come and go. */
  shade?: number
  /** How a series of a combination is drawn. */
  kind?: 'column' | 'line' | 'area'
  axis?: 'secondary'
  /** It takes its room, but nothing of it is painted: others seem to float over it. */
  clear?: boolean
  /** Bars and areas: only their outline is painted, this many pixels wide. */
  outline?: number
  /** Its line bends through the points. */
  smooth?: boolean
  /** Width of its line in pixels, where that is not the usual one; without any only its points show. */
  lineWidth?: number
  dash?: 'dots' | 'dashes'
  /** How its points are marked, where that is not the usual disc; the size in pixels. */
  marker?: { shape?: MarkerShape; size?: number }
  /** The legend doesn't name it. */
  unlisted?: boolean
  /** Whether its points have labels, where the series of a chart differ in that. */
  labels?: boolean
  labelText?: ChartLabelText
  /** Single points that have a label or none unlike their series, or one with a text of its own; with gaps. */
  pointLabels?: (boolean | string | null | undefined)[]
  /** How far the slices of a pie stand off its middle, in parts of the radius; single ones with gaps. */
  explosion?: number
  pointExplosions?: (number | null | undefined)[]
  /** Colours of single bars, with gaps. */
  pointColors?: (string | null | undefined)[]
  trends?: ChartTrend[]
  errorBars?: ChartErrorBars[]
}

/** How the values of a histogram are sorted into bars. */
export interface ChartBins {
  /** Number of bars; it wins over `width`. */
  count?: number
  width?: number
  /** Limits below which the first and above which the last bar counts everything. */
  underflow?: number
  overflow?: number
}

/** What happens to a chart or object when the cells under it move or get another size. */
export type CellPlacement =
  /** It moves and is sized with them. */
  | 'twoCell'
  /** It moves with them and keeps its size. */
  | 'oneCell'
  /** It stays where it is. */
  | 'absolute'

/**
 * The rows and columns in which a drawing starts and ends, with fractions: from 2.25, a quarter into the third one,
 * to 4, the end of the fourth.
 */
export interface CellSpan {
  r1: number
  c1: number
  r2: number
  c2: number
}

/** How charts and objects follow cells, and what their sheet does with them. */
interface OverCells {
  /** Read it with `placementOf`. */
  placement?: CellPlacement
  /** false: may be changed while the sheet is protected. */
  locked?: boolean
  /** false: left out of printing. */
  print?: boolean
  /** The cells under the edges while some of those are hidden: they bring back its place and size. */
  over?: CellSpan
  /** The size of a picture that is smaller while its row is too low for it, `shown` pixels high. */
  whole?: { w: number; h: number; shown: number }
}

/** What is fixed about an axis. The values decide all the rest. */
export interface ChartAxis {
  min?: number
  max?: number
  /** Distance between two lines. */
  step?: number
  /** Base of a logarithmic scale, 2 to 1000. */
  logBase?: number
  /** Runs the other way than usual: numbers down or to the left, the categories of bars upwards. */
  reversed?: boolean
  /** Number format; without one that of the cells. */
  format?: string
  /** Its numbers or names don't show. */
  hidden?: boolean
  /** false: no lines cross the plot at its numbers. */
  lines?: boolean
}

/** What a series or slice looks like, which belongs to its name. */
export interface ChartLook {
  of: 'series' | 'slice'
  name: string
  /** Place of its colour in the palette. */
  shade: number
  /** Own colour of a slice. */
  color?: string
  /** All that a series has besides its cells. */
  series?: Partial<ChartSeries>
}

export interface Chart extends ForeignRecord, OverCells {
  /** The chart's part of its file. */
  kept?: KeptChart
  id: string
  type: ChartType
  anchor: Anchor
  w: number
  h: number
  hidden?: boolean
  /** Runs when it is clicked. */
  macro?: string
  /** The one block of cells that its series were made of, if there is one. */
  range?: SheetRef | null
  /** Unknown and missing ones are the type's first. */
  sub?: string
  /** Lines: false hides the markers. */
  markers?: boolean
  /** Place in the order of charts and objects, the highest on top. */
  z?: number
  name?: string
  alt?: string
  series: ChartSeries[]
  /** "auto", an own text or the cell that has it, or null for none. */
  title?: string | SheetRef | null
  /** Its letters, where they are not the usual ones; the size in points. */
  titleLook?: { size?: number; bold?: boolean }
  legend?: LegendPlace
  /** PivotCharts: where the program has put the legend. Another place is the user's choice. */
  fittedLegend?: LegendPlace
  /** Key of a palette, or "theme". */
  palette?: string
  /** Pies: true shows percentages, "value" values; others: anything but false shows values. */
  dataLabels?: boolean | 'value'
  /** Pies: colour by point, with gaps. */
  pointColors?: (string | null | undefined)[]
  /** Looks of series that don't show at the moment, and of slices, whether they show or not. */
  looks?: ChartLook[]
  /** Doughnuts: the part of the radius that is empty. */
  hole?: number
  /** Pies: where the first slice begins, in degrees from twelve o'clock. */
  start?: number
  /** `x` stands under the plot and `y` at its left, whatever the type. */
  axisTitles?: { x?: string | SheetRef; y?: string | SheetRef } | null
  /** `category` is the axis of the X values of scatter charts too, `second` that of values at the other side. */
  axes?: { category?: ChartAxis; value?: ChartAxis; second?: ChartAxis }
  /** Combinations: the columns stand on one another. */
  stacked?: 'stacked' | 'percent'
  /** Room between groups of bars, and how far bars of a group cover each other, in parts of a bar's width. */
  gap?: number
  overlap?: number
  /** Colour behind the chart; null: what lies there shows through. */
  background?: string | null
  /** Colour behind its points, where that is another one. */
  plotFill?: string
  /** Colour of its texts. */
  textColor?: string
  /** Cells that are hidden show, too. */
  hiddenCells?: boolean
  /** Id of the pivot table that the series follow. */
  pivot?: string
  bins?: ChartBins
  /** Box charts: quartiles exclude the median unless this says otherwise. */
  quartile?: 'inclusive'
  showMean?: boolean
  /** Waterfalls: positions of bars that stand on the axis. */
  totals?: number[]
  upColor?: string
  downColor?: string
  totalColor?: string
}

export interface Sparkline extends SparklineRecord {
  type: 'line' | 'column' | 'winloss'
  markers?: boolean
  color?: string
  negColor?: string
  /** Its group as the file had it, without the sparklines, and what the look said then. */
  kept?: { xml: string; said: string }
}

// ---- shapes, pictures, ink ----

/** A part of an outline; places are fractions of the frame, angles degrees clockwise. */
export type PathCommand =
  | ['M', x: number, y: number]
  | ['L', x: number, y: number]
  | ['C', x1: number, y1: number, x2: number, y2: number, x: number, y: number]
  | ['Q', x1: number, y1: number, x: number, y: number]
  /** An arc from the current point, which lies at the start angle of its ellipse. */
  | ['A', wR: number, hR: number, start: number, sweep: number]
  | ['Z']

export interface ShapePath {
  cmds: PathCommand[]
  /** false: not filled. */
  fill?: boolean
  /** false: no outline. */
  stroke?: boolean
}
export interface ShapeGeometry {
  paths: ShapePath[]
}

export interface ShapeFont {
  /** Points; 11 when missing. */
  size?: number
  bold?: boolean
  italic?: boolean
  underline?: boolean
  name?: string
  color?: string
}

/** A connection point of an object of the same sheet, by its number. */
export interface Tie {
  id: string
  point: number
}

export type LineDash = 'dash' | 'dot' | 'dashDot' | 'longDash'

export interface ObjectEffects {
  shadow?: boolean
  /** Colour of a glow around the object. */
  glow?: string
}

/** What objects of every kind have. Members of a group have a box in the group's space and no anchor of use. */
/** Cells that other programs show in a picture as they are; here it stays as it was saved. */
export interface PicturedCells {
  /** A reference or a name. */
  cells: string
  /** What the drawing of the older format has of the picture. */
  shape: KeptElement
}

interface DrawnObject extends ObjectRecord, OverCells {
  /** What its file had in its place. */
  kept?: KeptObject
  name?: string
  alt?: string
  tip?: string
  /** Size in pixels at 100% zoom, of the frame before it is turned. */
  w: number
  h: number
  /** Place in the order of charts and objects, the highest on top. */
  z?: number
  /** Degrees clockwise about the centre. */
  rot?: number
  flipH?: boolean
  flipV?: boolean
  /** It keeps its proportions when its size changes. */
  lockAspect?: boolean
  hidden?: boolean
  macro?: string
  /** Where a click on it leads, as links of cells say it, and what the link says of itself. */
  link?: string
  linkTip?: string
  pictured?: PicturedCells
  gx?: number
  gy?: number
  gw?: number
  gh?: number
}

export interface ShapeObject extends DrawnObject {
  kind: 'shape'
  /** Name of a preset, or "freeform" with `geom`. */
  shape: string
  /** A file's preset that the program draws as another one, kept for writing it back. */
  prst?: string
  geom?: ShapeGeometry
  fill?: string | null
  /** 0 is clear, 1 solid. */
  fillAlpha?: number
  /** Data address of a picture that covers it, as long as its fill is `PHOTO_FILL`. */
  photo?: string
  line?: string | null
  /** Points; 1 when missing. */
  lineW?: number
  dash?: LineDash
  effects?: ObjectEffects
  /** Line feeds divide paragraphs. */
  text?: string
  /** It shows the text of this cell instead. */
  textCell?: SheetRef
  /** Where in its own text that of the cell stands, for cards with words beside it; null: its own text holds. */
  textPlace?: [from: number, to: number] | null
  font?: ShapeFont
  /** Fonts of its single lines, as long as `font` says what it said when they were read: it is that of the first. */
  lineFonts?: { said: string; fonts: ShapeFont[] }
  align?: 'l' | 'c' | 'r'
  valign?: 't' | 'm' | 'b'
  /** false: lines end only where the text says so. */
  wrap?: boolean
  /** Text without room runs over the frame; else it is cut off there, except for WordArt. */
  overflow?: boolean
  textBox?: boolean
  /** Id of a text style. */
  wordart?: string
  button?: boolean
  /** The shape that its file has for it, when it came as a form control. */
  vml?: KeptElement
  /** Lines: what their start and end hold on to. */
  from?: Tie
  to?: Tie
}

/** What is cut off at each side of a picture, as shares of the whole picture. */
export interface Crop {
  left: number
  top: number
  right: number
  bottom: number
}

export interface PictureObject extends DrawnObject {
  kind: 'pic'
  /** Data address of the picture, stretched over the frame. */
  src: string
  /** The frame shows what is left of the picture; without this, all of it. */
  crop?: Crop
  rounded?: boolean
  line?: string | null
  lineW?: number
  effects?: ObjectEffects
  /** What the picture was made from, when it can be edited again. */
  rich?: { type: string; data: unknown }
}

export interface IconObject extends DrawnObject {
  kind: 'icon'
  /** Name of the drawing, in lower case with hyphens. */
  icon: string
  fill?: string | null
}

export interface GroupObject extends DrawnObject {
  kind: 'group'
  children: DrawingObject[]
  /** Size of the space in which the members lie; the group's own size when missing. */
  cw?: number
  ch?: number
}

/** One of the user's pens. */
export interface Pen {
  id: string
  tool: 'pen' | 'pencil' | 'highlighter'
  color: string
  /** Pixels. */
  width: number
}

export interface InkStroke {
  tool: Pen['tool']
  color: string
  /** Pixels at 100% zoom. */
  width: number
  /** x and y in turn, in the space of the ink object. */
  points: number[]
  /** 0 to 1 for each point. */
  pressures?: number[]
  /** Milliseconds that the stroke took. */
  duration?: number
}

export interface InkObject extends DrawnObject {
  kind: 'ink'
  strokes: InkStroke[]
  /** Size of the space in which the strokes lie. */
  iw: number
  ih: number
}

/**
 * Kinds of objects that belong to features of their own, with what their records hold besides the fields of every
 * object. A feature with a new kind declares it here.
 */
export interface FeatureKinds {
  slicer: Slicer
  timeline: Timeline
  control: {
    control: SheetControl
    text?: string
    /**
     * What its file has of a control of the newer kind: its element on the sheet, its shape, and
     * its saved properties as base64.
     */
    ocx?: { element: KeptElement; shape: KeptElement; bytes?: string }
    /** The shape that its file has for one of the older kind. */
    vml?: KeptElement
  }
  /** Something of a file that the program can't show: a frame with its name. */
  kept: unknown
}

/**
 * Kinds whose objects refer to no cells, or go by the names of tables and pivot tables, which have them. Every other
 * kind says in `object-moves.ts` how it follows cells that move.
 */
export interface KindsWithoutCells {
  icon: true
  ink: true
  slicer: true
  timeline: true
}

export type FeatureObject = {
  [K in keyof FeatureKinds]: DrawnObject & { kind: K } & FeatureKinds[K]
}[keyof FeatureKinds]

export type DrawingObject = ShapeObject | PictureObject | IconObject | GroupObject | InkObject | FeatureObject
/** Whatever lies on a sheet above its cells. */
export type Drawn = Chart | DrawingObject
