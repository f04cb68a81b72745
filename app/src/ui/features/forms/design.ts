// The design of a user form as the designer edits it: new controls, their places, names and frames.
import { isSameName } from '../../../engine/core/index.ts'
import { literalPattern } from '../../../engine/core/texts.ts'
import type { MacroModule } from '../../../engine/workbook/macro-project.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'

/** A control in a design. */
export interface Designed {
  [field: string]: unknown
  type: string
  name: string
  x: number
  y: number
  w: number
  h: number
  /** The frame or page around it. */
  frame?: string
}

interface ToolboxEntry {
  typeName: string
  glyph: string
  w: number
  h: number
  /** The event for which a double click makes a procedure. */
  event: 'Click' | 'Change'
}

const entry = (
  typeName: string,
  glyph: string,
  w: number,
  h: number,
  event: ToolboxEntry['event'] = 'Click',
): [string, ToolboxEntry] => [typeName.toLowerCase(), { typeName, glyph, w, h, event }]

/** The controls that can be drawn, in the order of the toolbox. */
export const TOOLBOX: ReadonlyMap<string, ToolboxEntry> = new Map([
  entry('Label', 'A', 72, 18),
  entry('TextBox', 'ab|', 120, 22, 'Change'),
  entry('ComboBox', '▾', 120, 22, 'Change'),
  entry('ListBox', '☰', 120, 80),
  entry('CheckBox', '☑', 100, 20),
  entry('OptionButton', '◉', 100, 20),
  entry('ToggleButton', '⇵', 72, 26),
  entry('Frame', '▭', 160, 100),
  entry('CommandButton', '▢', 80, 26),
  entry('SpinButton', '⇳', 18, 32, 'Change'),
  entry('MultiPage', '▤', 200, 130, 'Change'),
])
export const typeNameOf = (type: string): string => TOOLBOX.get(type)?.typeName ?? type

export const CAPTIONED: ReadonlySet<string> = new Set(
  'label commandbutton checkbox optionbutton frame togglebutton'.split(' '),
)

/** The buttons that Enter and Escape press, and the captions that make a button one where a design doesn't say. */
export const ROLES = {
  defaultButton: /^\s*(?:ok|save|add|submit|enter)\s*$/i,
  cancelButton: /^\s*(?:cancel|close)\s*$/i,
} as const
export type Role = keyof typeof ROLES
const roles = ['defaultButton', 'cancelButton'] as const

const GRID = 6
const SMALLEST = 12
/** Pixels that controls keep from each other when they are placed by themselves. */
const GAP = 12
/** The height of the titles above pages. */
const TITLES = 20
const LEAST_FORM = { w: 120, h: 80 } as const
/** A place or size on the grid. */
export const snap = (v: number): number => Math.round(v / GRID) * GRID

const numberIn = (value: unknown, usual: number): number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : usual

const isControl = (data: unknown): data is Designed =>
  isRecord(data) && typeof data.type === 'string' && typeof data.name === 'string'
const areControls = (data: unknown): data is Designed[] => Array.isArray(data) && data.every(isControl)

/** The design of a module, with everything that the designer needs; made when there is none. */
export class FormDesign {
  readonly record: Record<string, unknown>
  readonly controls: Designed[]

  constructor(module: MacroModule) {
    module.form ??= { caption: module.name, w: 320, h: 220, controls: [] }
    this.record = module.form
    const { controls } = module.form
    // The same list for all who look at the module.
    this.controls = areControls(controls) ? controls : Array.isArray(controls) ? controls.filter(isControl) : []
    module.form.controls = this.controls
  }

  get w(): number {
    return numberIn(this.record['w'], 320)
  }
  get h(): number {
    return numberIn(this.record['h'], 220)
  }
  resize(w: number, h: number): void {
    this.record['w'] = Math.max(LEAST_FORM.w, snap(w))
    this.record['h'] = Math.max(LEAST_FORM.h, snap(h))
  }

  control(name: string | null): Designed | undefined {
    return name === null ? undefined : this.controls.find(c => isSameName(c.name, name))
  }
  /** All that lies in a frame, frames inside included. */
  inside({ name }: Designed): Designed[] {
    const own = this.controls.filter(c => c.frame?.toLowerCase() === name.toLowerCase())
    return own.flatMap(c => [c, ...this.inside(c)])
  }
  /** All controls from the lowest to the highest: a frame lies right below what it holds. */
  layers(): Designed[] {
    const outer = this.controls.filter(c => !this.control(c.frame ?? null))
    return outer.flatMap(c => [c, ...this.inside(c)])
  }
  pagesOf({ name }: Designed): Designed[] {
    return this.controls.filter(c => c.frame?.toLowerCase() === name.toLowerCase())
  }
  /** Whether a control is on a page that doesn't show. */
  isBehind(c: Designed): boolean {
    const around = this.control(c.frame ?? null)
    if (!around) return false
    if (around.type === 'multipage' && this.pagesOf(around).indexOf(c) !== Number(around['value'] ?? 0)) return true
    return this.isBehind(around)
  }

  /** The innermost frame that shows at a point; `but` and what it holds don't count. */
  frameAt(x: number, y: number, but?: Designed): string | undefined {
    const own = but ? [but, ...this.inside(but)] : []
    const found = this.controls.filter(
      c =>
        c.type === 'frame' &&
        !own.includes(c) &&
        !this.isBehind(c) &&
        x >= c.x &&
        y >= c.y &&
        x < c.x + c.w &&
        y < c.y + c.h,
    )
    return found.sort((a, b) => a.w * a.h - b.w * b.h)[0]?.name
  }

  private freeName(start: string): string {
    let n = 1
    while (this.control(`${start}${n}`)) n++
    return `${start}${n}`
  }
  /** Adds a control at a point. */
  add(type: string, x: number, y: number): Designed {
    const { typeName, w, h } = TOOLBOX.get(type)!
    const name = this.freeName(typeName)
    const frame = this.frameAt(x, y)
    const made: Designed = {
      type,
      name,
      x: Math.max(0, snap(x)),
      y: Math.max(0, snap(y)),
      w,
      h,
      tab: 1 + Math.max(-1, ...this.controls.map(c => Number(c['tab'] ?? -1))),
      ...(CAPTIONED.has(type) && { caption: name }),
      ...(frame && { frame }),
    }
    this.controls.push(made)
    if (type === 'multipage') this.setPages(made, ['Page1', 'Page2'])
    this.gather(made)
    return made
  }
  /** Adds a control where the form has room, below the others as far as it goes. */
  addBeside(type: string): Designed {
    const { w, h } = TOOLBOX.get(type)!
    const isFree = (x: number, y: number): boolean =>
      this.controls.every(c => x >= c.x + c.w || x + w <= c.x || y >= c.y + c.h || y + h <= c.y)
    for (let x = GAP; x + w <= this.w; x += GAP) {
      for (let y = GAP; y + h <= this.h; y += GAP) if (isFree(x, y)) return this.add(type, x, y)
    }
    return this.add(type, GAP, GAP)
  }
  /** Removes a control with all that it holds. */
  remove(c: Designed): void {
    for (const gone of [c, ...this.inside(c)]) {
      this.controls.splice(this.controls.indexOf(gone), 1)
      for (const role of roles) if (this.record[role] === gone.name) delete this.record[role]
    }
  }
  /** Gives a control with pages these titles, one for each page. Pages stay with their titles, and go with them. */
  setPages(c: Designed, titles: readonly string[]): void {
    const before = String(c['items'] ?? '').split('\n')
    const old = this.pagesOf(c).map((page, i) => ({ page, title: before[i] }))
    const shown = old[Number(c['value'] ?? 0)]?.page
    const known = titles.map(title => {
      const at = old.findIndex(own => own.title === title)
      return at < 0 ? undefined : old.splice(at, 1)[0]!.page
    })
    const pages = known.map(page => page ?? old.shift()?.page ?? this.addPage(c))
    for (const { page } of old) this.remove(page)
    for (const page of pages) {
      this.controls.splice(this.controls.indexOf(page), 1)
      this.controls.splice(this.controls.indexOf(c), 0, page)
    }
    this.fitPages(c)
    c['items'] = titles.join('\n')
    c['value'] = Math.max(0, shown ? pages.indexOf(shown) : 0)
  }
  private addPage({ name }: Designed): Designed {
    const page = { type: 'frame', name: this.freeName('Page'), x: 0, y: 0, w: 0, h: 0, caption: '', frame: name }
    this.controls.push(page)
    return page
  }
  private fitPages(c: Designed): void {
    const place = { x: c.x + 2, y: c.y + TITLES + 1, w: Math.max(0, c.w - 4), h: Math.max(0, c.h - TITLES - 3) }
    for (const page of this.pagesOf(c)) Object.assign(page, place)
  }
  /** Takes the controls into a frame, or a page that shows, that was put around them. */
  gather(made: Designed): void {
    const frame = made.type === 'multipage' ? this.pagesOf(made).find(page => !this.isBehind(page)) : made
    if (frame?.type !== 'frame') return
    const { x, y, w, h } = frame
    const isAround = (c: Designed): boolean => c.x >= x && c.y >= y && c.x + c.w <= x + w && c.y + c.h <= y + h
    const around = made.frame?.toLowerCase()
    const found = this.controls.filter(c => c !== made && c.frame?.toLowerCase() === around && isAround(c))
    for (const c of found) c.frame = frame.name
  }
  /** Moves a control, and what it holds with it. */
  moveTo(c: Designed, x: number, y: number): void {
    const [dx, dy] = [Math.max(0, x) - c.x, Math.max(0, y) - c.y]
    for (const moved of [c, ...this.inside(c)]) {
      moved.x += dx
      moved.y += dy
    }
  }
  /** After a control was dropped, it belongs to the frame that it lies in. */
  settle(c: Designed): void {
    if (this.control(c.frame ?? null)?.type === 'multipage') return
    const frame = this.frameAt(c.x, c.y, c)
    if (frame) c.frame = frame
    else delete c.frame
    this.gather(c)
  }
  sizeTo(c: Designed, w: number, h: number): void {
    c.w = Math.max(SMALLEST, snap(w))
    c.h = Math.max(SMALLEST, snap(h))
    if (c.type === 'multipage') this.fitPages(c)
  }

  /** The controls beside one, itself included, in the order of the Tab key. */
  private beside(c: Designed): Designed[] {
    const own = this.controls.filter(({ frame }) => frame?.toLowerCase() === c.frame?.toLowerCase())
    const places = new Map(own.map(other => [other, Number(other['tab'] ?? this.controls.indexOf(other))]))
    return own.sort((a, b) => places.get(a)! - places.get(b)!)
  }
  tabIndex(c: Designed): number {
    return this.beside(c).indexOf(c)
  }
  /** Moves a control to a place in the order of the Tab key. */
  setTabIndex(c: Designed, to: number): void {
    const others = this.beside(c).filter(other => other !== c)
    others.splice(Math.max(0, to), 0, c)
    for (const [i, other] of others.entries()) other['tab'] = i
  }

  /** The name of the button that a key presses. */
  roleOf(role: Role): string | undefined {
    const told = this.record[role]
    if (typeof told === 'string') return told
    return this.controls.find(c => c.type === 'commandbutton' && ROLES[role].test(String(c['caption'] ?? '')))?.name
  }

  /** Gives a control another name; false when it is none, or another control has it. */
  rename(c: Designed, name: string): boolean {
    const other = this.control(name)
    if (!/^[\p{L}][\p{L}\p{N}_]*$/u.test(name) || (other && other !== c)) return false
    for (const inner of this.pagesOf(c)) inner.frame = name
    for (const role of roles) if (this.record[role] === c.name) this.record[role] = name
    c.name = name
    return true
  }
}

/** The code with the event procedures of a control under its new name. */
export const renamedIn = (code: string, from: string, to: string): string =>
  code.replace(new RegExp(`\\b(Sub\\s+)${literalPattern(from)}(?=_)`, 'gi'), (_, sub: string) => sub + to)
