// What the pointer does from a press of its button on, wherever on the page it goes.

interface Press {
  move?(event: PointerEvent): void
  /** Called once: with the release of the button, or null when the system takes the pointer away for something else. */
  end?(release: PointerEvent | null): void
}

/** Follows the pointer until its button is up. */
export function followPress({ move, end }: Press): void {
  const over = new AbortController()
  const { signal } = over
  const finish = (release: PointerEvent | null): void => {
    over.abort()
    end?.(release)
  }
  if (move) addEventListener('pointermove', move, { signal })
  addEventListener('pointerup', finish, { signal })
  addEventListener('pointercancel', () => finish(null), { signal })
}
