// The mouse and the keyboard of demonstrations. What they do reaches the window as the same events that a person's
// mouse and keyboard send, so a demonstration works whatever a person can work.

/** A mouse and a keyboard. Places are pixels of the page. */
export interface Hand {
  moveTo(x: number, y: number): unknown
  /** Presses a mouse button; 2 is the right one. */
  press(button?: 0 | 2): unknown
  release(): unknown
  /** Holds Ctrl down, or lets it go. */
  holdCtrl(isHeld: boolean): unknown
  type(character: string): unknown
  /** Presses a key by its name, such as Enter. */
  key(name: string): unknown
}

const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex]'
const TEXTS = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=color])'

export class PageHand implements Hand {
  private x = 0
  private y = 0
  private ctrlKey = false
  private button: 0 | 2 = 0
  private pressed: Element | null = null
  /** What a drag of an element carries. */
  private carried: DataTransfer | null = null

  private get under(): Element {
    return document.elementFromPoint(this.x, this.y) ?? document.body
  }
  private init(): MouseEventInit {
    const { x: clientX, y: clientY, ctrlKey, button } = this
    const buttons = this.pressed ? (button === 2 ? 2 : 1) : 0
    return {
      bubbles: true,
      cancelable: true,
      composed: true,
      view: window,
      detail: 1,
      clientX,
      clientY,
      ctrlKey,
      button,
      buttons,
    }
  }
  /** False when something has prevented what the browser would do next. */
  private send(type: string, target: Element = this.under): boolean {
    target.dispatchEvent(
      new PointerEvent(type.replace('mouse', 'pointer'), { ...this.init(), pointerType: 'mouse', isPrimary: true }),
    )
    return target.dispatchEvent(new MouseEvent(type, this.init()))
  }
  private carry(type: string, target: Element = this.under): boolean {
    return target.dispatchEvent(new DragEvent(type, { ...this.init(), dataTransfer: this.carried }))
  }

  moveTo(x: number, y: number): void {
    Object.assign(this, { x, y })
    const source = this.pressed?.closest('[draggable=true]')
    if (!source) {
      this.send('mousemove')
      return
    }
    if (!this.carried) {
      this.carried = new DataTransfer()
      this.carry('dragstart', source)
    }
    this.carry('dragenter')
    this.carry('dragover')
  }
  press(button: 0 | 2 = 0): void {
    this.button = button
    this.pressed = this.under
    const target = this.pressed
    if (this.send('mousedown', target)) {
      const next = target.closest<HTMLElement>(FOCUSABLE)
      if (next) next.focus({ preventScroll: true })
      else if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    }
    if (button === 2) target.dispatchEvent(new MouseEvent('contextmenu', this.init()))
  }
  release(): void {
    const { pressed, carried, button, under } = this
    this.pressed = null
    this.carried = null
    if (carried && pressed) {
      this.carried = carried
      this.carry('drop')
      this.carry('dragend', pressed)
      this.carried = null
      return
    }
    this.send('mouseup')
    if (button === 0 && pressed?.isConnected && (pressed.contains(under) || under.contains(pressed))) {
      const target = pressed.contains(under) ? pressed : under
      target.dispatchEvent(new PointerEvent('click', { ...this.init(), pointerType: 'mouse' }))
    }
  }
  holdCtrl(isHeld: boolean): void {
    this.ctrlKey = isHeld
  }

  type(character: string): void {
    const init = { bubbles: true, cancelable: true, key: character }
    const target = document.activeElement ?? document.body
    if (!target.dispatchEvent(new KeyboardEvent('keydown', init))) return
    if (!target.dispatchEvent(new KeyboardEvent('keypress', init))) return
    if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) || !target.matches(TEXTS)) return
    target.setRangeText(character, target.selectionStart ?? 0, target.selectionEnd ?? 0, 'end')
    target.dispatchEvent(new InputEvent('input', { bubbles: true, data: character, inputType: 'insertText' }))
  }
  key(name: string): void {
    const init = { bubbles: true, cancelable: true, key: name, code: name }
    const target = document.activeElement ?? document.body
    target.dispatchEvent(new KeyboardEvent('keydown', init))
    target.dispatchEvent(new KeyboardEvent('keyup', init))
  }
}
