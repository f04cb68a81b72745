// Keys that are pressed while an event procedure runs. Its user didn't ask for it and goes on typing, so the keys are kept
// and pressed again afterwards.

const isText = (element: Element | null): boolean =>
  element instanceof HTMLInputElement ||
  element instanceof HTMLTextAreaElement ||
  !!element?.closest('[contenteditable]')

/** What the browser itself does with a key in a text. */
function typeInto(event: KeyboardEvent): void {
  if (event.ctrlKey || event.altKey || event.metaKey) return
  if (event.key.length === 1) document.execCommand('insertText', false, event.key)
  else if (event.key === 'Backspace') document.execCommand('delete')
  else if (event.key === 'Delete') document.execCommand('forwardDelete')
}

function pressAgain(event: KeyboardEvent): void {
  const target = document.activeElement ?? document.body
  const { key, code, ctrlKey, shiftKey, altKey, metaKey } = event
  const modifierAltGraph = event.getModifierState('AltGraph')
  const again = { key, code, ctrlKey, shiftKey, altKey, metaKey, modifierAltGraph, bubbles: true, cancelable: true }
  if (!target.dispatchEvent(new KeyboardEvent('keydown', again))) return
  if (isText(document.activeElement)) typeInto(event)
  else if (key.length === 1) target.dispatchEvent(new KeyboardEvent('keypress', again))
}

export class KeptKeys {
  private readonly events: KeyboardEvent[] = []

  keep(event: KeyboardEvent): void {
    this.events.push(event)
  }
  /** Presses the keys again, in their order. */
  release(): void {
    for (const event of this.events.splice(0)) pressAgain(event)
  }
}
