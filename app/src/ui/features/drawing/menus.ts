// The menus of drawing objects: galleries of shapes, looks and text styles, and everything that changes the selected
// objects. The ribbon, the context menu and the panes show the same entries.
import type { InkObject, LineDash, ObjectEffects, ShapeFont, ShapeObject } from '../../../engine/drawing/records.ts'
import { isLine, SHAPE_GROUPS, shapeLabel, WORDART } from '../../../engine/drawing/shape/index.ts'
import { shapeRecord } from '../../../engine/edit/objects/adding.ts'
import { accents, DARK_FILL, LIGHT_FILL, outlineOf, shadeHex } from '../../../engine/styles/themes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { FONTS, SIZES } from '../../sheet/grid/fonts.ts'
import { closeMenus, el, type MenuItem, type MenuItems, paletteNode } from '../../widgets/index.ts'
import { call } from '../../window/calls.ts'
import type { Offer } from '../../window/commands.ts'
import { offered } from '../../window/menus.ts'
import { isLineObject } from './frames.ts'
import { kindOf } from './kinds.ts'
import { drawObject } from './paint/index.ts'
import { sizeForText } from './paint/look.ts'
import { shapeThumb } from './thumbs.ts'

// ---- galleries ----

/** A picture in a gallery of a menu; picking it closes the menu. */
export function choice(title: string, picture: Node, pick: () => void): HTMLElement {
  const onClick = (): void => {
    closeMenus()
    pick()
  }
  return el('button', { type: 'button', class: 'choice', title, 'aria-label': title, onClick }, picture)
}

/** Pictures side by side in rows of this many. */
export const gallery = (columns: number, choices: readonly HTMLElement[]): HTMLElement =>
  el('div', { class: 'gallery', style: { gridTemplateColumns: `repeat(${columns}, auto)` } }, choices)

function shapesGallery(app: App): HTMLElement {
  return el(
    'div',
    { class: 'galleries' },
    SHAPE_GROUPS.map(({ label, shapes }) => [
      el('div', { class: 'menuHeader' }, label),
      gallery(
        12,
        shapes.map(shape => choice(shapeLabel(shape), shapeThumb(shape), () => app.startDraw(shape))),
      ),
    ]),
  )
}

/** An object painted as it would look, for a gallery. */
function sample(app: App, o: ShapeObject, w: number, h: number): HTMLCanvasElement {
  const scale = Math.max(1, window.devicePixelRatio || 1)
  const canvas = el('canvas', { style: { width: `${w}px`, height: `${h}px` } })
  canvas.width = w * scale
  canvas.height = h * scale
  const ctx = canvas.getContext('2d')
  const box = { x: (w - o.w) * 0.5 * scale, y: (h - o.h) * 0.5 * scale, w: o.w * scale, h: o.h * scale }
  if (ctx) drawObject(ctx, o, box, scale, { app, sheet: app.sheet })
  return canvas
}

const WORD_FONT: ShapeFont = { size: 40, bold: true }

function wordArtGallery(app: App): HTMLElement {
  const looks = WORDART.map((style, i) => {
    const letter = { text: 'A', wordart: style.id, font: { size: 26, bold: true }, w: 44, h: 40 }
    const picture = sample(app, shapeRecord({ ...letter, fill: null, line: null, wrap: false }), 44, 40)
    return choice(`Style ${i + 1}`, picture, () => app.useWordArt(style.id))
  })
  return gallery(5, looks)
}

type Look = Pick<ShapeObject, 'fill' | 'line' | 'lineW'> & { color: string }
/** Four looks for each accent colour of the theme: outline, light, filled, dark. */
const shapeLooks = (app: App): Look[][] => {
  const colors = accents(app.wb.theme).map(color => color.toLowerCase())
  return [
    colors.map(color => ({ fill: '#ffffff', line: color, lineW: 1.5, color: '#222222' })),
    colors.map(color => ({ fill: shadeHex(color, LIGHT_FILL), line: color, lineW: 1, color: '#222222' })),
    colors.map(color => ({ fill: color, line: outlineOf(color), lineW: 1, color: '#ffffff' })),
    colors.map(color => ({ fill: shadeHex(color, DARK_FILL), line: null, lineW: 1, color: '#ffffff' })),
  ]
}

function stylesGallery(app: App): HTMLElement {
  const names = ['Outline', 'Light', 'Filled', 'Dark']
  const choices = shapeLooks(app).flatMap((row, i) =>
    row.map(({ color, ...look }, accent) => {
      const o = shapeRecord({ shape: 'roundRect', text: 'Abc', font: { size: 9, color }, w: 42, h: 24, ...look })
      return choice(`${names[i]}, Accent ${accent + 1}`, sample(app, o, 48, 30), () =>
        app.objAct('Style', object => {
          if (object.kind === 'icon') object.fill = look.line ?? look.fill ?? null
          if (object.kind !== 'shape') return
          if (isLineObject(object)) Object.assign(object, { line: look.line ?? look.fill, lineW: 2 })
          else {
            Object.assign(object, look)
            object.font = { ...object.font, color }
          }
        }),
      )
    }),
  )
  return gallery(6, choices)
}

// ---- colours and lines ----

const colorMenu = (app: App, none: string, pick: (color: string | null) => void): MenuItem => ({
  node: paletteNode(pick, { noneLabel: none, recent: app.recentColors }),
})

const WEIGHTS = [0.25, 0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6]
const DASHES: readonly [label: string, dash: LineDash | undefined][] = [
  ['Solid', undefined],
  ['Dots', 'dot'],
  ['Dashes', 'dash'],
  ['Long Dashes', 'longDash'],
  ['Dash and Dot', 'dashDot'],
]
const ARROWS: readonly [label: string, shape: string][] = [
  ['No Arrow', 'line'],
  ['Arrow', 'arrow'],
  ['Double Arrow', 'doubleArrow'],
]

/** Pixels of a point. */
const POINT = 96 / 72

/** Gives handwriting a colour or a width; its strokes keep what isn't named. */
function changeInk(ink: InkObject, { line, lineW }: Pick<ShapeObject, 'line' | 'lineW'>): void {
  const change = { ...(line && { color: line }), ...(lineW !== undefined && { width: lineW * POINT }) }
  ink.strokes = ink.strokes.map(stroke => ({ ...stroke, ...change }))
}

/** Changes the lines of shapes and pictures, and the strokes of ink. */
function changeLine(app: App, change: Partial<Pick<ShapeObject, 'line' | 'lineW' | 'dash'>>): void {
  app.objAct('Shape Outline', o => {
    if (o.kind === 'ink') changeInk(o, change)
    if (o.kind !== 'shape' && o.kind !== 'pic') return
    // A weight or dash is asked for to be seen.
    if (!('line' in change) && !o.line) o.line = '#222222'
    Object.assign(o, change)
    if ('dash' in change && change.dash === undefined) Reflect.deleteProperty(o, 'dash')
  })
}

const weights = (app: App, now: number): MenuItem => ({
  label: 'Weight',
  sub: WEIGHTS.map(lineW => ({
    label: `${lineW} pt`,
    checked: Math.abs(now - lineW) < 0.01,
    run: () => changeLine(app, { lineW }),
  })),
})

function outlineMenu(app: App): MenuItem[] {
  const [first] = app.selectedObjs()
  if (first?.kind === 'ink') {
    const options = { noneLabel: null, recent: app.recentColors }
    const color = paletteNode(line => line && changeLine(app, { line }), options)
    return [{ node: color }, { sep: true }, weights(app, (first.strokes[0]?.width ?? POINT) / POINT)]
  }
  const own = first?.kind === 'shape' || first?.kind === 'pic' ? first : null
  const dash = own?.kind === 'shape' ? own.dash : undefined
  return [
    colorMenu(app, 'No Outline', line => changeLine(app, { line })),
    { sep: true },
    weights(app, own?.lineW ?? 1),
    {
      label: 'Dashes',
      disabled: own?.kind !== 'shape',
      sub: DASHES.map(([label, one]) => ({
        label,
        checked: dash === one,
        run: () => changeLine(app, { dash: one } as { dash: LineDash }),
      })),
    },
    {
      label: 'Arrows',
      disabled: !(first && isLineObject(first)),
      sub: ARROWS.map(([label, shape]) => ({
        label,
        checked: own?.kind === 'shape' && own.shape === shape,
        run: () =>
          app.objAct('Arrows', o => {
            if (o.kind === 'shape' && isLine(o.shape)) o.shape = shape
          }),
      })),
    },
  ]
}

// ---- effects ----

const GLOWS = ['#f6b26b', '#9fc5f8', '#b6d7a8', '#ea9999', '#d5a6bd', '#ffe599']

function setEffects(app: App, effects: ObjectEffects | null): void {
  app.objAct('Shape Effects', o => {
    if (o.kind !== 'shape' && o.kind !== 'pic') return
    // An empty record also keeps the theme's effects away.
    o.effects = effects ?? {}
  })
}

function effectsMenu(app: App): MenuItem[] {
  const [first] = app.selectedObjs()
  const now = first?.kind === 'shape' || first?.kind === 'pic' ? first.effects : undefined
  return [
    { label: 'No Effects', checked: !now?.shadow && !now?.glow, run: () => setEffects(app, null) },
    {
      label: 'Shadow',
      checked: now?.shadow === true,
      run: () => setEffects(app, now?.shadow ? null : { shadow: true }),
    },
    { header: 'Glow' },
    {
      node: gallery(
        6,
        GLOWS.map(glow => {
          const o = shapeRecord({
            shape: 'roundRect',
            fill: '#ffffff',
            line: '#8b95a3',
            w: 20,
            h: 14,
            effects: { glow },
          })
          return choice('Glow', sample(app, o, 40, 34), () => setEffects(app, { glow }))
        }),
      ),
    },
  ]
}

// ---- text ----

const setFont = (app: App, change: ShapeFont): void =>
  app.objAct('Text', o => {
    if (o.kind === 'shape') o.font = { ...o.font, ...change }
  })

function textMenu(app: App): MenuItem[] {
  const first = app.selectedObjs().find(o => o.kind === 'shape')
  const font = first?.font ?? {}
  const toggle = (label: string, field: 'bold' | 'italic' | 'underline'): MenuItem => ({
    label,
    checked: font[field] === true,
    run: () => setFont(app, { [field]: font[field] !== true }),
  })
  const place = (label: string, field: 'align' | 'valign', value: 'l' | 'c' | 'r' | 't' | 'm' | 'b'): MenuItem => ({
    label,
    checked: first?.[field] === value,
    run: () =>
      app.objAct('Text', o => {
        if (o.kind === 'shape') Object.assign(o, { [field]: value })
      }),
  })
  return [
    {
      label: 'Font',
      sub: FONTS.map(name => ({ label: name, checked: font.name === name, run: () => setFont(app, { name }) })),
    },
    {
      label: 'Size',
      sub: SIZES.map(size => ({
        label: String(size),
        checked: (font.size ?? 11) === size,
        run: () => setFont(app, { size }),
      })),
    },
    { sep: true },
    toggle('Bold', 'bold'),
    toggle('Italic', 'italic'),
    toggle('Underline', 'underline'),
    { sep: true },
    place('Align Left', 'align', 'l'),
    place('Center', 'align', 'c'),
    place('Align Right', 'align', 'r'),
    { sep: true },
    place('Top', 'valign', 't'),
    place('Middle', 'valign', 'm'),
    place('Bottom', 'valign', 'b'),
  ]
}

// ---- pictures ----

const PICTURE_STYLES: readonly [label: string, look: { [field: string]: unknown }][] = [
  ['No Frame', { line: null, lineW: 1, rounded: false, effects: {} }],
  ['Thin Frame', { line: '#404040', lineW: 1, rounded: false, effects: {} }],
  ['White Frame with Shadow', { line: '#ffffff', lineW: 6, rounded: false, effects: { shadow: true } }],
  ['Rounded', { line: null, lineW: 1, rounded: true, effects: {} }],
  ['Rounded with Shadow', { line: null, lineW: 1, rounded: true, effects: { shadow: true } }],
  ['Shadow', { line: null, lineW: 1, rounded: false, effects: { shadow: true } }],
]

const pictureStyles = (app: App): MenuItem[] =>
  PICTURE_STYLES.map(([label, look]) => ({
    label,
    run: () =>
      app.objAct('Style', o => {
        if (o.kind === 'pic') Object.assign(o, structuredClone(look))
      }),
  }))

// ---- order and place ----

const FORWARD: readonly Offer[] = [
  { label: 'Bring Forward', does: call('zOrder', 'forward') },
  { label: 'Bring to Front', does: call('zOrder', 'front') },
]
const BACKWARD: readonly Offer[] = [
  { label: 'Send Backward', does: call('zOrder', 'backward') },
  { label: 'Send to Back', does: call('zOrder', 'back') },
]
const GROUP: readonly Offer[] = [
  { label: 'Group', kbd: 'Ctrl+G', does: call('groupObjs') },
  { label: 'Ungroup', kbd: 'Ctrl+Shift+G', does: call('ungroupObjs') },
]
const ROTATE: readonly Offer[] = [
  { label: 'Rotate Right 90°', does: call('rotateObjs', 90) },
  { label: 'Rotate Left 90°', does: call('rotateObjs', -90) },
  { sep: true },
  { label: 'Flip Vertical', does: call('flipObjs', 'flipV') },
  { label: 'Flip Horizontal', does: call('flipObjs', 'flipH') },
  { sep: true },
  { label: 'More Rotation Options...', does: call('objSizeDialog') },
]
const alignMenu = ({ settings }: App): Offer[] => [
  { label: 'Align Left', icon: 'alignLeft', does: call('alignObjs', 'left') },
  { label: 'Align Center', icon: 'alignCenter', does: call('alignObjs', 'center') },
  { label: 'Align Right', icon: 'alignRight', does: call('alignObjs', 'right') },
  { sep: true },
  { label: 'Align Top', icon: 'alignTop', does: call('alignObjs', 'top') },
  { label: 'Align Middle', icon: 'alignMiddle', does: call('alignObjs', 'middle') },
  { label: 'Align Bottom', icon: 'alignBottom', does: call('alignObjs', 'bottom') },
  { sep: true },
  { label: 'Distribute Horizontally', does: call('distributeObjs', 'x') },
  { label: 'Distribute Vertically', does: call('distributeObjs', 'y') },
  { sep: true },
  { label: 'Snap to Grid', checked: settings.snapGrid !== false, does: call('toggleSnap') },
]

const MENUS: { readonly [id: string]: (app: App) => MenuItems } = {
  shapesGallery: app => [{ node: shapesGallery(app) }],
  wordArtGallery: app => [{ node: wordArtGallery(app) }],
  shapeStyles: app => [{ node: stylesGallery(app) }],
  shapeFill: app => [colorMenu(app, 'No Fill', color => app.setObjFill(color))],
  shapeOutline: outlineMenu,
  shapeEffects: effectsMenu,
  textFill: app => [colorMenu(app, 'Automatic', color => app.setObjTextColor(color))],
  textOptions: textMenu,
  picStyles: pictureStyles,
  bringFwdMenu: app => offered(app, FORWARD),
  sendBackMenu: app => offered(app, BACKWARD),
  alignMenu: app => offered(app, alignMenu(app)),
  groupMenu: app => offered(app, GROUP),
  rotateMenu: app => offered(app, ROTATE),
  picturesMenu: app =>
    offered(app, [
      { label: 'This Device...', icon: 'picture', does: call('insertPicture') },
      { label: 'From the Clipboard', icon: 'paste', does: call('pasteAsPicture') },
    ]),
}

const operations = {
  /** The entries of a menu of drawing objects; null for other menus. */
  objMenuItems(this: App, menu: string): MenuItems | null {
    return Object.hasOwn(MENUS, menu) ? MENUS[menu]!(this) : null
  },
  /** The context menu of the selected objects. */
  objMenu(this: App): MenuItem[] {
    const selected = this.selectedObjs()
    const [first] = selected
    const kind = first && kindOf(first)
    return offered(this, [
      { label: 'Cut', icon: 'cut', kbd: 'Ctrl+X', does: call('copyObjs', true) },
      { label: 'Copy', icon: 'copy', kbd: 'Ctrl+C', does: call('copyObjs') },
      this.objClipFresh && { label: 'Paste', icon: 'paste', kbd: 'Ctrl+V', does: call('pasteObjs') },
      { label: 'Copy as Picture', icon: 'picture', does: call('copyAsPicture') },
      { sep: true },
      ...((first && kind?.offers?.(this, first)) ?? []),
      { sep: true },
      { label: 'Bring to Front', offers: FORWARD },
      { label: 'Send to Back', offers: BACKWARD },
      selected.length > 1 && { label: 'Align', offers: alignMenu(this) },
      selected.length > 1 && { label: 'Group', kbd: 'Ctrl+G', does: call('groupObjs') },
      selected.some(({ kind }) => kind === 'group') && {
        label: 'Ungroup',
        kbd: 'Ctrl+Shift+G',
        does: call('ungroupObjs'),
      },
      selected.some(o => kindOf(o).turns) && { label: 'Rotate', offers: ROTATE },
      { sep: true },
      { label: 'Edit Alt Text...', icon: 'accessibility', does: call('objAltText') },
      { label: 'Size and Properties...', does: call('objSizeDialog') },
      { label: `Format ${kind?.label}...`, icon: 'formatCells', does: call('formatObjDialog') },
      { sep: true },
      { label: 'Delete', icon: 'delete', kbd: 'Del', does: call('deleteObjs') },
    ])
  },

  /** Fills the selected objects; icons are drawn in the colour. */
  setObjFill(this: App, color: string | null): void {
    this.objAct('Shape Fill', o => {
      if (o.kind === 'icon' || (o.kind === 'shape' && !isLineObject(o))) o.fill = color
    })
  },
  setObjTextColor(this: App, color: string | null): void {
    this.objAct('Text Fill', o => {
      if (o.kind !== 'shape') return
      const { color: _, ...font } = o.font ?? {}
      o.font = color === null ? font : { ...font, color }
    })
  },
  /** Gives the text of the selected shapes a WordArt style, or inserts a new text in it. */
  useWordArt(this: App, wordart: string): void {
    if (this.selectedObjs().some(o => o.kind === 'shape' && !isLineObject(o))) {
      this.objAct('WordArt', o => {
        if (o.kind !== 'shape' || isLineObject(o)) return
        o.wordart = wordart
        if (o.font?.color) Reflect.deleteProperty(o.font, 'color')
      })
      return
    }
    const text = 'Your text here'
    const look = { fill: null, line: null, wrap: false, align: 'c', valign: 'm' } as const
    const { anchor } = this.placeAtActive(0, 0)
    const made = shapeRecord({ shape: 'rect', text, wordart, font: { ...WORD_FONT }, ...look, anchor })
    const added = this.addObject({ ...made, ...sizeForText(made) }, 'Insert WordArt')
    if (!this.findObj(added.id)) return
    this.beginObjText(added)
    this._textEdit?.ta.select()
  },
}
type ObjectMenus = typeof operations
declare module '../../app.ts' {
  interface App extends ObjectMenus {}
}

export function installObjectMenus(app: typeof App): void {
  extend(app, operations)
}
