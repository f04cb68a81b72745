// The card in the grid's upper right corner that shows the download of an update.
import type { UpdateState } from '../../../../bridge.ts'
import { byId, el } from '../../widgets/index.ts'

export interface UpdateCard {
  refresh(state: UpdateState): void
  close(): void
}

interface Face {
  title: string
  text: string
  /** From 0 to 100; null hides the bar. */
  percent: number | null
}

function faceOf({ status, version, percent }: UpdateState): Face {
  const what = version ? `Quintabel ${version}` : 'the update'
  if (status === 'ready') {
    const text = 'Quintabel closes now and opens again in a moment, with your workbooks.'
    return { title: `Installing ${what} …`, text, percent: 100 }
  }
  if (status === 'error') {
    const text = 'Your version keeps working. Check the internet connection, then try again.'
    return { title: 'The update did not download', text, percent: null }
  }
  const done = Math.min(100, Math.max(0, Math.round(percent ?? 0)))
  const text = `${done}%. You can keep working; Quintabel restarts when it is here.`
  return { title: `Downloading ${what} …`, text, percent: done }
}

/** Shows an empty card. `again` runs for Try Again, `closed` once the card is gone. */
export function openUpdateCard(owner: { again(): void; closed(): void }): UpdateCard {
  const title = el('b')
  const bar = el('progress', { max: 100, value: 0 })
  const text = el('div')
  const detail = el('div', { class: 'muted' })
  const buttons = el('div', { class: 'dialogFooter' })
  const box = el('div', { id: 'updateCard', role: 'status', 'aria-live': 'polite' }, title, bar, text, detail, buttons)
  byId('gridArea').append(box)

  const close = (): void => {
    if (!box.isConnected) return
    box.remove()
    owner.closed()
  }
  const refresh = (state: UpdateState): void => {
    if (state.status === 'none') {
      close()
      return
    }
    const face = faceOf(state)
    title.textContent = face.title
    text.textContent = face.text
    bar.hidden = face.percent === null
    bar.value = face.percent ?? 0
    detail.textContent = state.status === 'error' ? (state.message ?? '') : ''
    buttons.replaceChildren()
    if (state.status !== 'error') return
    const again = (): void => {
      refresh({ status: 'available', ...(state.version && { version: state.version }) })
      owner.again()
    }
    buttons.append(
      el('button', { type: 'button', class: 'primary', onClick: again }, 'Try Again'),
      el('button', { type: 'button', onClick: close }, 'Close'),
    )
  }
  return { refresh, close }
}
