// The dialog in which equations are typed.
import { messageOf } from '../../../engine/core/texts.ts'
import type { Drawn } from '../../../engine/drawing/records.ts'
import { EQUATION_GALLERY, parseMath } from '../../../engine/drawing/rich/index.ts'
import { type Equation, equationSize, payloadOf } from '../../../engine/drawing/rich/payload.ts'
import type { App } from '../../app.ts'
import { button, colorField, complain, num, remark, sel, sentence, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { canvas, drawEquation, layOut } from './painting.ts'

const HINT =
  'Type the equation (\\frac{a}{b} or a/b for fractions, ^ and _ for scripts, \\sqrt{x}, \\sum, \\int, Greek letters as \\alpha):'
const PROBLEM = "There's a problem with this equation: "
const PREVIEW_SIZE = 26

/** What the buttons insert, and how far the caret goes back from its end to where typing goes on. */
const PIECES: readonly (readonly [label: string, text: string, back?: number, tip?: string])[] = [
  ['a/b Fraction', '\\frac{}{}', 3, 'Fraction'],
  ['xⁿ Script', '^{}', 1, 'Superscript'],
  ['xₙ Sub', '_{}', 1, 'Subscript'],
  ['√ Radical', '\\sqrt{}', 1, 'Square root'],
  ['∫ Integral', '\\int_{}^{}', 4, 'Integral'],
  ['∑ Large Operator', '\\sum_{}^{}', 4, 'Summation'],
  ['( ) Bracket', '\\left(\\right)', 7, 'Brackets that grow'],
  ['sin Function', '\\sin'],
  ['lim Limit', '\\lim_{x\\to }', 1],
  ['π', '\\pi'],
  ['θ', '\\theta'],
  ['α', '\\alpha'],
  ['β', '\\beta'],
  ['Δ', '\\Delta'],
  ['±', '\\pm'],
  ['×', '\\times'],
  ['÷', '\\div'],
  ['≤', '\\le'],
  ['≥', '\\ge'],
  ['≠', '\\ne'],
  ['≈', '\\approx'],
  ['∞', '\\infty'],
  ['→', '\\to'],
  ['°', '\\degree'],
]

/** The picture of an equation for the page. */
function pictureOf(src: string): HTMLElement {
  const equation: Equation = { src, size: PREVIEW_SIZE, color: '#000000' }
  const { w, h } = layOut(equation)
  const page = canvas(w, h, Math.max(2, devicePixelRatio))
  page.canvas.style.width = `${w}px`
  page.canvas.style.height = `${h}px`
  drawEquation(page.context, equation)
  return page.canvas
}

export const equations = {
  /** Asks for an equation: a new one that starts with a text, or another one in the place of an object's. */
  async equationDialog(this: App, o: Drawn | null = null, initial = ''): Promise<void> {
    if (!o && this.drawingsLocked()) return
    const payload = o && payloadOf(o)
    const before: Equation =
      payload?.type === 'equation' ? payload.data : { src: initial, size: equationSize(0), color: '#000000' }

    const source = el('textarea', { class: 'equationSource', rows: 3, spellcheck: 'false', 'aria-label': 'Equation' })
    source.value = before.src
    const preview = el('div', { class: 'richPreview equationPreview', 'aria-live': 'polite' })
    const show = (): void => {
      try {
        preview.replaceChildren(pictureOf(source.value))
      } catch (failure) {
        preview.textContent = messageOf(failure)
      }
    }
    source.addEventListener('input', show)
    const insert = (text: string, back: number): void => {
      // The blank ends the name of a command: what is typed next is none of it.
      const own = /\\[a-z]+$/i.test(text) ? `${text} ` : text
      source.focus()
      source.setRangeText(own, source.selectionStart, source.selectionEnd, 'end')
      const caret = source.selectionEnd - back
      source.setSelectionRange(caret, caret)
      show()
    }
    const pieces = PIECES.map(([label, text, back = 0, tip = text]) =>
      button(label, () => insert(text, back), { title: tip }),
    )
    const gallery = sel(
      [['', 'Insert a ready-made equation...'], ...EQUATION_GALLERY.map(([name, text]) => [text, name] as const)],
      '',
      { 'aria-label': 'Ready-made equations' },
    )
    gallery.addEventListener('change', () => {
      if (gallery.value !== '') source.value = gallery.value
      gallery.value = ''
      show()
    })
    const size = num(before.size, { min: 8, max: 96, 'aria-label': 'Size' })
    const color = colorField(before.color, null)

    const body = stack(
      remark(HINT),
      el('div', { class: 'control' }, source),
      el('div', { class: 'pieces' }, pieces),
      gallery,
      el('div', null, 'Preview'),
      preview,
      sentence('Size:', size, color.element),
    )
    const check = async (): Promise<boolean> => {
      const src = source.value.trim()
      if (src === '') return true
      try {
        parseMath(src)
      } catch (failure) {
        return complain(source, PROBLEM + messageOf(failure))
      }
      const now: Equation = { src, size: equationSize(Number(size.value)), color: color.value ?? '#000000' }
      if (o) await this.refreshRich(o, 'Edit Equation', 'equation', now)
      else await this.addRich('equation', now, 100, 40, 'Insert Equation')
      return true
    }
    show()
    await this.dialogs.form(o ? 'Edit Equation' : 'Insert Equation', body, { width: 592, check })
  },
}
