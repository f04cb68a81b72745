// The dialog in which diagrams are chosen and their text is typed.
import type { Drawn } from '../../../engine/drawing/records.ts'
import { type Diagram, drawSmartArt, entriesLeftOut, SMARTART, sampleOf } from '../../../engine/drawing/rich/index.ts'
import { payloadOf } from '../../../engine/drawing/rich/payload.ts'
import type { App } from '../../app.ts'
import { button, field, ownKeys, remark, sel, side, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { canvas } from './painting.ts'

const HINT = 'Type your text here (one line each; Tab makes a line part of the one above):'
const PREVIEW = { w: 360, h: 230 } as const

const COLORS = [
  ['accent', 'Theme accent color'],
  ['colorful', 'Colorful'],
] as const
const STYLES = [
  ['flat', 'Filled'],
  ['outline', 'Outline'],
] as const

/** Sets the line with the caret in by one level, or back out; whether it could. */
function setIn(box: HTMLTextAreaElement, isBack: boolean): boolean {
  const { selectionStart: caret, value } = box
  const start = value.lastIndexOf('\n', caret - 1) + 1
  if (!isBack) box.setRangeText('\t', start, start)
  else if (value[start] === '\t') box.setRangeText('', start, start + 1)
  else return false
  const now = isBack ? Math.max(start, caret - 1) : caret + 1
  box.setSelectionRange(now, now)
  return true
}

/** Begins a new line at the level of the one with the caret. */
function breakLine(box: HTMLTextAreaElement): void {
  const { selectionStart: from, selectionEnd: to, value } = box
  const start = value.lastIndexOf('\n', from - 1) + 1
  const [level = ''] = /^\t*/.exec(value.slice(start, from)) ?? []
  box.setRangeText(`\n${level}`, from, to, 'end')
}

export const diagrams = {
  /** Asks for a diagram: a new one, or another one in the place of an object's. */
  async smartArtDialog(this: App, o: Drawn | null = null): Promise<void> {
    if (!o && this.drawingsLocked()) return
    const payload = o && payloadOf(o)
    const before: Diagram = payload?.type === 'smartart' ? payload.data : { layout: 'basicProcess', text: '' }
    let { layout } = before

    const text = el('textarea', { rows: 9, spellcheck: 'true', 'aria-label': 'Text' })
    text.value = before.text || sampleOf(layout)
    const colors = sel(COLORS, before.colors ?? 'accent')
    const style = sel(STYLES, before.style ?? 'flat')
    const preview = canvas(PREVIEW.w, PREVIEW.h, Math.max(1, devicePixelRatio))
    preview.canvas.className = 'richPreview'
    preview.canvas.style.width = `${PREVIEW.w}px`
    const left = el('div', { class: 'muted remark leftOut', role: 'status' })
    const now = (): Diagram => ({ layout, text: text.value, colors: colors.value, style: style.value })
    const show = (): void => {
      const { context } = preview
      context.fillStyle = '#ffffff'
      context.fillRect(0, 0, PREVIEW.w, PREVIEW.h)
      drawSmartArt(context, now(), PREVIEW.w, PREVIEW.h, this.wb.theme)
      const count = entriesLeftOut(now())
      left.textContent = count === 0 ? '' : `This layout doesn't show ${count} of the lines.`
    }
    for (const control of [text, colors, style]) control.addEventListener('input', show)
    ownKeys(text, ({ key, shiftKey, ctrlKey, altKey }) => {
      if (key === 'Enter' && !ctrlKey && !altKey) {
        breakLine(text)
        show()
        return true
      }
      // With nothing to move back, Shift+Tab leaves the text: the keyboard has no other way out.
      if (key !== 'Tab' || ctrlKey || altKey || !setIn(text, shiftKey)) return false
      show()
      return true
    })

    const choices = new Map<string, HTMLButtonElement>()
    const mark = (): void => {
      for (const [id, choice] of choices) choice.ariaPressed = String(id === layout)
    }
    const pick = (id: string): void => {
      if (!o && text.value === sampleOf(layout)) text.value = sampleOf(id)
      layout = id
      mark()
      show()
    }
    const list = SMARTART.flatMap(({ group, layouts }) => [
      el('div', { class: 'muted' }, group),
      ...layouts.map(([id, name]) => {
        const choice = button(name, () => pick(id))
        choices.set(id, choice)
        return choice
      }),
    ])
    mark()
    show()

    const body = el(
      'div',
      { class: 'diagramDialog' },
      el('div', { class: 'layouts' }, list),
      stack(remark(HINT), text, side(field('Colors:', colors), field('Style:', style)), preview.canvas, left),
    )
    const check = async (): Promise<void> => {
      if (o) await this.refreshRich(o, 'Edit SmartArt', 'smartart', now())
      else await this.addRich('smartart', now(), 480, 300, 'Insert SmartArt')
    }
    await this.dialogs.form(o ? 'Edit SmartArt' : 'Choose a SmartArt Graphic', body, { check })
  },
}
