// The lesson pane: the list of lessons, or the step of the one that is running. It stands at the far right of the sheet
// and stays in reach while dialogs, the File view or the query editor are open.
import type { App } from '../../app.ts'
import { iconButton } from '../../widgets/buttons.ts'
import { button } from '../../widgets/dialogs.ts'
import { $, type Child, el } from '../../widgets/index.ts'
import type { LearningCentre } from './centre.ts'
import type { Lesson, LessonStep } from './lesson.ts'
import { LESSONS } from './lessons/index.ts'

export const PANE = 'lessons'
/** The pane's width, also that of the room that others keep free; narrower in small windows. */
const ROOM = 'clamp(230px, 25vw, 320px)'

/** A text whose parts between two stars are bold. */
export const richText = (text: string): (Node | string)[] =>
  text.split('**').map((part, i) => (i % 2 === 1 ? el('b', null, part) : part))

export class LessonPane {
  readonly element = el('section', { class: 'lessonPane besideSurface', 'aria-label': 'Learn' })
  private readonly app: App
  private readonly centre: LearningCentre

  constructor(centre: LearningCentre) {
    this.centre = centre
    this.app = centre.app
    // Keys pressed here never reach the cells, or a dialog that is open beside the pane.
    this.element.addEventListener('keydown', event => {
      event.stopPropagation()
      if (event.key === 'Escape') this.app.grid.canvas.focus()
    })
  }

  show(): void {
    document.documentElement.style.setProperty('--lesson-room', ROOM)
    this.app.openPane({ id: PANE, element: this.element, stays: true })
  }
  hide(): void {
    this.app.closePane(PANE)
    document.documentElement.style.removeProperty('--lesson-room')
  }

  render(): void {
    const { lesson, current } = this.centre
    if (!this.app.learn.isOpen) return
    const isByKeyboard = $(':focus-visible', this.element) !== null
    this.element.replaceChildren(...(lesson && current ? this.stepView(lesson, current) : this.listView()))
    // The lesson after the one just finished is in view.
    $('.lessonNext', this.element)?.scrollIntoView({ block: 'center' })
    // Who works in the pane with the keyboard stays in it; after a click, the keyboard belongs to the cells.
    if (isByKeyboard) $('.lessonButtons :enabled, .lessonNext button, .lessonList button', this.element)?.focus()
  }
  private header(...content: Child[]): HTMLElement {
    return el(
      'header',
      null,
      content,
      iconButton('close', 'Close', () => this.centre.hide()),
    )
  }

  private listView(): HTMLElement[] {
    const { finished } = this.centre
    const note = finished
      ? el('p', { class: 'lessonDone' }, '✓ You finished ', el('b', null, finished.title), '.')
      : el('p', null, "Short lessons. Each one opens a practice sheet, so your own work isn't touched.")
    return [
      this.header(el('h2', null, 'Learn Quintabel')),
      note,
      el(
        'ol',
        { class: 'lessonList' },
        LESSONS.map((lesson, i) => this.card(lesson, i + 1)),
      ),
    ]
  }
  private card(lesson: Lesson, number: number): HTMLElement {
    const { centre } = this
    const { id, title, mins } = lesson
    const isFinished = centre.isFinished(lesson)
    const isNext = centre.finished !== null && LESSONS[number - 2] === centre.finished
    return el(
      'li',
      { class: isNext ? 'lessonNext' : null },
      el('span', { class: isFinished ? 'lessonBadge done' : 'lessonBadge' }, isFinished ? '✓' : number),
      el('span', { class: 'lessonName' }, title, el('small', null, `${mins} min`)),
      button('Start', () => void centre.start(id, { fresh: true }), { 'aria-label': `Start: ${title}` }),
      el(
        'button',
        {
          type: 'button',
          class: 'tool',
          title: 'Watch the video',
          'aria-label': `Watch: ${title}`,
          onClick: () => void centre.watch(id),
        },
        '▶',
      ),
    )
  }

  private stepView({ id, title, intro, steps }: Lesson, step: LessonStep): HTMLElement[] {
    const { centre } = this
    const { step: at, playing, remark } = centre
    const isLast = at + 1 === steps.length
    return [
      this.header(
        iconButton('chevLeft', 'All lessons', () => centre.showList()),
        el('h2', null, title),
      ),
      el('p', { class: 'lessonIntro' }, richText(intro)),
      el('progress', { max: steps.length, value: at, 'aria-label': 'Progress' }),
      el('div', { class: 'lessonCount' }, `Step ${at + 1} of ${steps.length}`),
      el(
        'div',
        { class: 'lessonSay' },
        remark && el('p', { class: 'lessonRemark' }, richText(remark)),
        el('p', null, richText(step.say)),
      ),
      el(
        'div',
        { class: 'lessonButtons' },
        !step.done &&
          button(isLast ? 'Finish' : 'Next', () => centre.advance(), { class: 'primary', disabled: playing }),
        step.show && button('Show me', () => void centre.showStep(), { disabled: playing }),
      ),
      ...(step.done ? [el('p', { class: 'lessonNote' }, 'Quintabel moves on when you do it.')] : []),
      el(
        'footer',
        null,
        button('▶ Watch the whole lesson', () => void centre.watch(id), { class: 'link', disabled: playing }),
        button('Skip step', () => centre.advance(), { class: 'link', disabled: playing }),
      ),
    ]
  }
}
