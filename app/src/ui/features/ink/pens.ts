// The user's pens: kept in the settings, so that every window has them.
import type { Pen } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { colorName } from '../../widgets/color-names.ts'
import { closeMenus, el, type MenuItem, toast } from '../../widgets/index.ts'

const DEFAULTS: readonly Pen[] = [
  { id: 'pen1', tool: 'pen', color: '#000000', width: 2 },
  { id: 'pen2', tool: 'pen', color: '#d93025', width: 2 },
  { id: 'pencil1', tool: 'pencil', color: '#5a5a5a', width: 2 },
  { id: 'hl1', tool: 'highlighter', color: '#ffe600', width: 12 },
]
const MOST_PENS = 12

/** What each tool begins with, and what it is called. */
const TOOLS = {
  pen: { label: 'Pen', icon: 'pen', color: '#0078d7', width: 2 },
  pencil: { label: 'Pencil', icon: 'pencilTool', color: '#5a5a5a', width: 2 },
  highlighter: { label: 'Highlighter', icon: 'highlighter', color: '#00ff00', width: 12 },
} as const

const WIDTHS = [1, 2, 3.5, 5, 8]
const MARKER_WIDTHS = [6, 9, 12, 16, 22]
const MM_PER_PIXEL = 0.265

const COLORS = [
  '#000000',
  '#5a5a5a',
  '#d93025',
  '#e8772e',
  '#f2b632',
  '#3a9d23',
  '#12858a',
  '#2f6fb5',
  '#6a3fb5',
  '#ffffff',
]
const MARKER_COLORS = [
  '#ffe600',
  '#00ff00',
  '#00e5ff',
  '#ff66cc',
  '#ff9900',
  '#c3a6ff',
  '#b6f0a0',
  '#ffb3b3',
  '#9fc5f8',
  '#d9d9d9',
]

const isPen = (data: unknown): data is Pen => {
  const pen = data as Partial<Pen> | null
  return typeof pen?.id === 'string' && typeof pen.color === 'string' && pen.tool !== undefined && pen.tool in TOOLS
}

const operations = {
  pens(this: App): Pen[] {
    const stored = Array.isArray(this.settings.pens) ? this.settings.pens.filter(isPen) : []
    if (stored.length === 0) stored.push(...structuredClone([...DEFAULTS]))
    this.settings.pens = stored
    return stored
  },
  /** Adds a pen and takes it up. */
  addPen(this: App, tool: Pen['tool']): void {
    const pens = this.pens()
    if (pens.length >= MOST_PENS) {
      toast(`You can have up to ${MOST_PENS} pens. Delete one to add another.`)
      return
    }
    const { color, width } = TOOLS[tool]
    const pen = { id: `${tool}${Date.now().toString(36)}${pens.length}`, tool, color, width }
    this.settings.pens = [...pens, pen]
    void this.saveSettings()
    this.usePen(pen)
  },
  /** Starts drawing with a pen; unlike choosing it in the ribbon, this never ends drawing. */
  usePen(this: App, { id, tool }: Pen): void {
    if (this.drawTool?.penId === id) {
      this.showDrawTool()
      this.ribbon.render()
    } else this.setDrawTool({ tool, penId: id })
  },
  penIcon(this: App, { tool }: Pen): string {
    return TOOLS[tool]?.icon ?? 'pen'
  },
  /** The name of a pen's tool, with a number when there are several of them. */
  penLabel(this: App, pen: Pen): string {
    const alike = this.pens().filter(({ tool }) => tool === pen.tool)
    const { label } = TOOLS[pen.tool] ?? TOOLS.pen
    return alike.length > 1 ? `${label} ${alike.findIndex(({ id }) => id === pen.id) + 1}` : label
  },
  /** The menu of one pen; empty for an id that no pen has. */
  penMenuItems(this: App, id: string): MenuItem[] {
    const pens = this.pens()
    const pen = pens.find(one => one.id === id)
    if (!pen) return []
    const isMarker = pen.tool === 'highlighter'
    const change = (to: Partial<Pen>): void => {
      Object.assign(pen, to)
      // A fresh list tells the settings that something changed.
      this.settings.pens = pens.map(one => ({ ...one }))
      void this.saveSettings()
      this.usePen(pen)
    }
    const swatches = (isMarker ? MARKER_COLORS : COLORS).map(color =>
      el('button', {
        type: 'button',
        class: 'swatch',
        role: 'menuitemradio',
        title: colorName(color),
        'aria-label': colorName(color),
        'aria-checked': String(color === pen.color),
        style: { background: color },
        onClick: () => {
          closeMenus()
          change({ color })
        },
      }),
    )
    const chooser = el('input', { type: 'color', hidden: true, value: pen.color })
    chooser.addEventListener('change', () => {
      chooser.remove()
      change({ color: chooser.value })
    })
    return [
      { header: 'Thickness' },
      ...(isMarker ? MARKER_WIDTHS : WIDTHS).map(width => ({
        label: `${(width * MM_PER_PIXEL).toFixed(2)} mm`,
        checked: pen.width === width,
        run: () => change({ width }),
      })),
      { header: isMarker ? 'Highlighter Colors' : 'Colors' },
      { node: el('div', { class: 'swatches' }, swatches) },
      {
        label: 'More Colors...',
        icon: 'colors',
        run: () => {
          document.body.append(chooser)
          chooser.click()
        },
      },
      { sep: true },
      {
        label: 'Delete Pen',
        icon: 'delete',
        disabled: pens.length < 2,
        run: () => {
          this.settings.pens = pens.filter(one => one.id !== id)
          void this.saveSettings()
          if (this.drawTool?.penId === id) this.setDrawTool(null)
          else this.ribbon.render()
        },
      },
    ]
  },
}
type Pens = typeof operations
declare module '../../app.ts' {
  interface App extends Pens {}
}
declare module '../../window/options.ts' {
  interface Settings {
    pens?: Pen[]
  }
}

export function installPens(app: typeof App): void {
  extend(app, operations)
}
