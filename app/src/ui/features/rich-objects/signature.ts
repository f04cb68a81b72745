// Lines to sign on: set up for someone, and signed by typing or drawing.
import type { Drawn } from '../../../engine/drawing/records.ts'
import { payloadOf } from '../../../engine/drawing/rich/payload.ts'
import type { App } from '../../app.ts'
import { button, chk, complain, field, fields, inp, labelOf, remark, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { canvas } from './painting.ts'

const INSTRUCTIONS = 'Before signing this document, verify that the content you are signing is correct.'
const NOT_CERTIFIED =
  'This adds a picture of your signature with the date. It is not a certificate-based digital signature.'

interface Pad {
  element: HTMLCanvasElement
  clear(): void
  /** Data address of what was drawn; null while nothing is. */
  picture(): string | null
}

/** An area on which the mouse or a pen writes. */
function signingPad(onDraw: () => void): Pad {
  const { canvas: element, context } = canvas(380, 110, Math.max(2, devicePixelRatio))
  element.className = 'signingPad'
  let isDrawn = false
  const wipe = (): void => {
    context.fillStyle = '#ffffff'
    context.fillRect(0, 0, 380, 110)
    isDrawn = false
  }
  wipe()
  element.addEventListener('pointerdown', ({ pointerId, offsetX, offsetY }) => {
    element.setPointerCapture(pointerId)
    isDrawn = true
    onDraw()
    Object.assign(context, { lineWidth: 2.2, lineCap: 'round', lineJoin: 'round', strokeStyle: '#1a2a6c' })
    context.beginPath()
    context.moveTo(offsetX, offsetY)
  })
  element.addEventListener('pointermove', event => {
    if (!element.hasPointerCapture(event.pointerId)) return
    for (const { offsetX, offsetY } of event.getCoalescedEvents()) context.lineTo(offsetX, offsetY)
    context.lineTo(event.offsetX, event.offsetY)
    context.stroke()
    // What is painted twice loses its smooth edges.
    context.beginPath()
    context.moveTo(event.offsetX, event.offsetY)
  })
  return { element, clear: wipe, picture: () => (isDrawn ? element.toDataURL() : null) }
}

export const signatures = {
  /** Asks for whom a new signature line is. */
  async insertSignatureLine(this: App): Promise<void> {
    if (this.drawingsLocked()) return
    const signer = inp(this.options.userName)
    const title = inp()
    const email = inp()
    const instructions = el('textarea', { rows: 2 })
    instructions.value = INSTRUCTIONS
    const [dateLine, showDate] = chk('Show sign date in signature line', true)
    const body = stack(
      fields(
        field('Suggested signer (for example, Ann Miller):', signer),
        field("Suggested signer's title (for example, Manager):", title),
        field("Suggested signer's e-mail address:", email),
        field('Instructions to the signer:', instructions),
      ),
      dateLine,
    )
    const check = async (): Promise<void> => {
      const data = {
        signer: signer.value,
        title: title.value,
        email: email.value,
        instructions: instructions.value,
        showDate: showDate.checked,
        signed: false,
      }
      await this.addRich('signature', data, 300, 120, 'Insert Signature Line')
    }
    await this.dialogs.form('Signature Setup', body, { width: 560, check })
  },

  /** Has someone sign a signature line, or takes the signature off again. */
  async signDialog(this: App, o: Drawn): Promise<void> {
    const payload = payloadOf(o)
    if (payload?.type !== 'signature') return
    const { data } = payload
    const name = inp('', { class: 'signedName', placeholder: 'Type your name to sign' })
    const pad = signingPad(() => name.dispatchEvent(new Event('input')))
    const signer = [data.signer, data.title].filter(Boolean).join(', ')
    const body = stack(
      data.instructions ? el('p', null, data.instructions) : null,
      labelOf(name, 'Type your name:'),
      el('div', null, name),
      el('div', null, 'or sign with the mouse or a pen:'),
      pad.element,
      el('div', null, button('Clear', pad.clear)),
      data.signer ? el('div', null, `Signer: ${signer}`) : null,
      remark(NOT_CERTIFIED),
    )
    const sign = async (): Promise<false | undefined> => {
      const image = pad.picture()
      const typed = name.value.trim()
      if (!image && typed === '') return complain(name, 'Type your name or sign in the box first.')
      await this.refreshRich(o, 'Sign', 'signature', {
        ...data,
        signed: true,
        typed: image ? '' : typed,
        image: image ?? '',
        date: data.showDate === false ? '' : new Date().toLocaleDateString(),
      })
      return undefined
    }
    const unsign = async (): Promise<undefined> => {
      const blank = { signed: false, typed: '', image: '', date: '' }
      await this.refreshRich(o, 'Remove Signature', 'signature', { ...data, ...blank })
    }
    const buttons = [
      { label: 'Sign', primary: true, run: sign },
      ...(data.signed ? [{ label: 'Remove Signature', run: unsign }] : []),
      { label: 'Cancel' },
    ]
    await this.dialogs.modal('Sign', body, buttons, { width: 420 }).promise
  },
}
