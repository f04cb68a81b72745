// The program about itself: version, legal texts, and how to reach its makers.
import { extend } from '../../compose.ts'
import { button, Dialogs, remark, stack } from '../../widgets/dialogs.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { icon } from '../../widgets/icons/index.ts'
import { el } from '../../widgets/index.ts'
import { mailTo, PROGRAM } from './program.ts'
import { LEGAL_DATE, LEGAL_TEXTS } from './texts.ts'

const legalDate: { legalDate: string } = { legalDate: LEGAL_DATE }

const operations = {
  /** Date of the legal texts. */
  ...legalDate,

  async about(this: Dialogs): Promise<void> {
    const { version, runtimeVersion, platform } = await keysWaitFor(this.app.api.info())
    const link = (label: string, open: () => unknown): HTMLElement =>
      button(label, () => void open(), { class: 'link' })
    const body = el(
      'div',
      { class: 'about' },
      el('div', { class: 'aboutLogo', html: icon('logo') }),
      el(
        'div',
        null,
        el('h2', null, PROGRAM.name),
        el('p', null, `Version ${version || '1.0.0'} · Beta`),
        el('p', null, PROGRAM.maker),
        el(
          'p',
          { class: 'muted' },
          platform === 'web' ? 'Running in a browser' : `Windows by Chromium ${runtimeVersion}`,
        ),
        el(
          'p',
          { class: 'links' },
          link('Terms of Use', () => this.legal('terms')),
          link('Privacy Policy', () => this.legal('privacy')),
          link('Contact Support', () => this.contactSupport()),
        ),
      ),
    )
    await this.modal(`About ${PROGRAM.name}`, body, undefined, { width: 440 }).promise
  },

  async contactSupport(this: Dialogs): Promise<void> {
    const { version } = await keysWaitFor(this.app.api.info())
    const body = stack(
      el('p', { class: 'supportAddress' }, PROGRAM.support),
      remark(
        `Tell us which version you use (${version || 'in a browser'}), what you did and what happened. A picture of the window often helps.`,
      ),
    )
    const write = (): void => {
      const text = `Version: ${version}\n\nWhat I did:\n\nWhat happened:\n`
      void this.openAddress(mailTo(PROGRAM.support, PROGRAM.name, text))
    }
    await this.modal('Contact Support', body, [{ label: 'Email Us', primary: true, run: write }, { label: 'Close' }], {
      width: 420,
    }).promise
  },

  /** Shows the Terms of Use or the Privacy Policy, from each of which the other can be reached. */
  async legal(this: Dialogs, kind: 'terms' | 'privacy' = 'terms'): Promise<void> {
    const { title, sections, web } = LEGAL_TEXTS[kind]
    const other = kind === 'terms' ? 'privacy' : 'terms'
    const body = el(
      'div',
      { class: 'legalText' },
      el('p', { class: 'muted' }, `Last changed on ${LEGAL_DATE}`),
      sections.map(([heading, text]) => [el('h3', null, heading), el('p', null, text)]),
    )
    const buttons = [
      { label: LEGAL_TEXTS[other].title, value: other },
      {
        label: 'Read on the Web',
        run: (): false => {
          void this.openAddress(PROGRAM[web])
          return false
        },
      },
      { label: 'OK', primary: true },
    ]
    const answer = await this.modal<string>(title, body, buttons, { width: 680 }).promise
    if (answer === other) await this.legal(other)
  },

  /** Tells once about new legal texts. */
  async legalNotice(this: Dialogs): Promise<void> {
    const text = `Welcome to ${PROGRAM.name}. By using it you agree to the Terms of Use. The Privacy Policy says what happens to your data: it stays on your computer.`
    const buttons = [
      { label: 'OK', primary: true },
      { label: 'Terms of Use', value: 'terms' as const },
      { label: 'Privacy Policy', value: 'privacy' as const },
    ]
    const answer = await this.modal<'terms' | 'privacy'>(
      PROGRAM.name,
      el('div', { class: 'dialogMessage' }, text),
      buttons,
      // It comes by itself, a moment after the window: the user may be typing. Over a file's cells only what was
      // begun before is meant for them.
      this.app.start.open ? this.comesBetween() : { typedOn: 'kept' },
    ).promise
    if (answer === 'terms' || answer === 'privacy') await this.legal(answer)
  },
}
type LegalDialogs = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends LegalDialogs {}
}

export function installLegalDialogs(): void {
  extend(Dialogs, operations)
}
