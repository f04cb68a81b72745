// Typing into shapes: a text box of the page lies over the shape, looks like its text and turns with it.
import type { DrawingObject, ShapeObject } from '../../../engine/drawing/records.ts'
import { automaticTextColor, wordArtOf } from '../../../engine/drawing/shape/index.ts'
import type { SheetRef } from '../../../engine/types.ts'
import { withCellText } from '../../../engine/workbook/cell-text.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { BarText } from '../../sheet/editor/index.ts'
import { endComposing, focusText } from '../../sheet/editor/input-method.ts'
import type { Typing } from '../../sheet/keys/target.ts'
import { el, toast } from '../../widgets/index.ts'
import { openText, storeTyped } from '../../window/open-texts.ts'
import { isLineObject } from './frames.ts'
import { textIn, typedLink } from './linked-text.ts'
import { alignOf, fontSize, growsWithText, layText, sizeForText, textAbove, textPlace } from './paint/look.ts'
import { fontOf } from './paint/theme.ts'

interface TextEdit {
  /** The object whose text is edited. */
  id: string
  ta: HTMLTextAreaElement
  /** Of the frame with what is typed now. */
  size: { w: number; h: number } | null
}

const state: { _textEdit: TextEdit | null } = { _textEdit: null }

/** A shape with what is typed on it now, in a frame that has grown with it. */
function typedOn(o: ShapeObject, text: string): ShapeObject {
  const now = { ...o, text }
  return growsWithText(o) && text !== '' ? { ...now, ...sizeForText(now) } : now
}

/** Lays the box over the text of its shape: each letter stands where it will stay. */
function place(app: App, edit: TextEdit, stored: ShapeObject): void {
  const { grid } = app
  const { z } = grid
  const { ta } = edit
  const o = typedOn(stored, ta.value)
  const { w, h } = o
  edit.size = { w, h }
  const frame = grid.chartRect(o)
  const inner = textPlace(o, w, h)
  // Typing goes on upright in mirrored shapes, where their text is.
  if (o.flipH) inner.x = w - inner.x - inner.w
  if (o.flipV) inner.y = h - inner.y - inner.h
  const style = wordArtOf(o.wordart)
  const lines = layText(o, w, h)
  const size = (lines[0]?.pixels ?? fontSize(o.font)) * z
  const align = alignOf(o)
  // Lines that are wider than their place reach over it, to the sides to which they are aligned.
  const width = Math.max(inner.w, size / z, ...lines.map(line => Math.ceil(line.width) + 2))
  const left = inner.x - { l: 0, c: 0.5, r: 1 }[align] * (width - inner.w)
  Object.assign(ta.style, {
    width: `${width * z}px`,
    height: '0',
    font: fontOf(o.font, size),
    lineHeight: '1.22',
    whiteSpace: o.wrap === false ? 'pre' : 'pre-wrap',
  })
  const tall = Math.max(ta.scrollHeight, size * 1.22)
  // White letters are seen by their outline alone. Half of it lies under them.
  const outline = style?.fill ? style.outline : undefined
  const top = inner.y + textAbove(o, inner.h - tall / z, lines.length)
  Object.assign(ta.style, {
    left: `${frame.x + left * z}px`,
    top: `${frame.y + top * z}px`,
    height: `${tall}px`,
    color: o.font?.color ?? style?.fill ?? (style ? '#222222' : automaticTextColor(o.fill)),
    webkitTextStroke: outline ? `${2 * (style?.outlineW ?? 1) * z}pt ${outline}` : '',
    paintOrder: 'stroke',
    caretColor: outline && automaticTextColor(outline) === '#ffffff' ? outline : '',
    textAlign: { l: 'left', c: 'center', r: 'right' }[align],
    textDecoration: o.font?.underline ? 'underline' : '',
    transformOrigin: `${(w / 2 - left) * z}px ${(h / 2 - top) * z}px`,
    transform: o.rot ? `rotate(${o.rot}deg)` : '',
  })
}

/** Keys that change the look of the text while it is typed. */
const LOOKS: { readonly [key: string]: 'bold' | 'italic' | 'underline' } = { b: 'bold', i: 'italic', u: 'underline' }

/** Gives a shape a text of its own, or that of a cell. */
function setText(o: ShapeObject, text: string | SheetRef): void {
  if (typeof text === 'string') {
    const { w, h } = typedOn(o, text)
    Object.assign(o, { w, h })
  }
  delete o.textCell
  delete o.textPlace
  if (typeof text !== 'string') o.textCell = text
  else if (text === '') delete o.text
  else o.text = text
}

/** The text of a shape for the formula bar, where "=Sheet1!A1" ties it to a cell. */
export function shapeBarText(app: App, { id, text = '', textCell, textPlace }: ShapeObject): BarText {
  const now = textCell && textPlace !== null ? typedLink(app, textCell) : text
  const store = (typed: string): boolean => {
    const text = textIn(app, typed)
    if (text === null) toast('Enter a text, or a cell such as =Sheet1!$A$1.')
    if (text === null || typed === now) return text !== null
    const o = app.findObj(id)
    if (!o || app.drawingsLocked([o])) return false
    app.drawingAct('Typing', () => {
      const own = app.findObj(id)
      if (own?.kind === 'shape') setText(own, text)
    })
    return true
  }
  return { text: now, store }
}

/** What a shape of the active sheet says now, from a cell or by itself. */
const saidBy = (app: App, o: ShapeObject): string => withCellText(o, app.sheet).text ?? ''

/** Gives a shape a text that was typed on it. It takes the place of a cell's text. */
function keep(app: App, id: string, text: string): boolean {
  const o = app.findObj(id)
  if (o?.kind !== 'shape' || text === saidBy(app, o)) return true
  app.drawingAct('Typing', () => {
    const now = app.findObj(id)
    if (now?.kind === 'shape') setText(now, text)
  })
  return true
}

const operations = {
  /** The text of an object that is being edited. */
  ...state,

  /**
   * Starts to edit the text of a shape, where that may change, with the caret at its end or
   * after a first typed character.
   */
  beginObjText(this: App, object: DrawingObject, typed = ''): Typing | null {
    if (object.kind !== 'shape' || isLineObject(object)) return null
    this.endObjText()
    if (this.drawingsLocked([object])) return null
    const { id } = object
    const ta = el('textarea', {
      class: 'objectText',
      'aria-label': `Text of ${object.name ?? 'shape'}`,
      spellcheck: 'false',
    })
    ta.value = saidBy(this, object) + typed
    const edit: TextEdit = { id, ta, size: null }
    const follow = (): void => {
      const now = this.findObj(id)
      if (now?.kind === 'shape') place(this, edit, now)
      this.grid.invalidate()
    }
    ta.addEventListener('input', follow)
    ta.addEventListener('keydown', event => {
      event.stopPropagation()
      const look = event.ctrlKey || event.metaKey ? LOOKS[event.key.toLowerCase()] : undefined
      if (look) {
        event.preventDefault()
        this.toggleStyle(look)
        follow()
      }
      if (event.key !== 'Escape' || event.isComposing) return
      event.preventDefault()
      this.endObjText()
      this.grid.canvas.focus()
    })
    ta.addEventListener('blur', ({ relatedTarget }) => {
      // A menu gives the keyboard back.
      if (relatedTarget instanceof Element && relatedTarget.closest('.menu')) return
      if (this._textEdit?.ta === ta) this.endObjText()
    })
    this.grid.wrap.append(ta)
    this._textEdit = edit
    openText(this, ta, () => keep(this, id, ta.value))
    follow()
    focusText(ta)
    ta.setSelectionRange(ta.value.length, ta.value.length)
    this.grid.invalidate()
    return { box: ta, cancel: () => this.endObjText(false) }
  },
  /** Ends the edit of an object's text and keeps it unless told otherwise. */
  endObjText(this: App, commit = true): void {
    const edit = this._textEdit
    if (!edit) return
    this._textEdit = null
    const text = edit.ta.value
    endComposing(this.grid.canvas)
    edit.ta.remove()
    this.grid.invalidate()
    if (commit) storeTyped(this, edit.ta, () => keep(this, edit.id, text))
  },
  /** Keeps the box over its shape while the sheet scrolls. */
  placeObjText(this: App): void {
    const edit = this._textEdit
    const o = edit && this.findObj(edit.id)
    if (edit && o?.kind === 'shape') place(this, edit, o)
  },
}
type ObjectText = typeof operations
declare module '../../app.ts' {
  interface App extends ObjectText {}
}

export function installObjectText(app: typeof App): void {
  extend(app, operations)
}
