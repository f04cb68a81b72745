// Dialogs of the system know nothing of the window that asks: it is covered from the request on until they have
// answered. Otherwise what is typed before the dialog appears would go into the sheet.
import type { Bridge } from '../../../../bridge.ts'
import type { App } from '../../app.ts'
import { coverWindow } from '../../widgets/busy.ts'
import { forgetKeptKeys, keepKey, pressKeptKeysIn } from '../../widgets/early-keys.ts'

const WAITING = 'Quintabel waits for your answer in another window, which may be behind this one.'

/** Types what came before one of the program's own dialogs into that, which lies over the page in a frame. */
function handOver(): void {
  const page = document.querySelector<HTMLIFrameElement>('dialog iframe')?.contentDocument
  if (page) pressKeptKeysIn(page)
}

/** The host, whose dialogs cover the window of an application object. */
export function coveredByDialogs(host: Bridge, appOf: () => App): Bridge {
  const cover = (): ((hasFile?: boolean) => void) => {
    const look = { isEndless: true, isQuiet: true, keep: keepKey }
    const { close } = coverWindow(appOf(), WAITING, () => void host.endDialog?.(), 0, look)
    addEventListener('dialogstands', handOver)
    let isOpen = true
    return (hasFile = false) => {
      if (!isOpen) return
      isOpen = false
      removeEventListener('dialogstands', handOver)
      // What was typed for a dialog of another program can't reach it, and isn't meant for the sheet. Only shortcuts
      // may be for the file that was chosen.
      forgetKeptKeys(event => hasFile && appOf().isShortcut(event))
      close()
    }
  }
  const covering =
    <A extends readonly unknown[], R>(ask: (...args: A) => Promise<R>) =>
    async (...args: A): Promise<R> => {
      const uncover = cover()
      try {
        return await ask(...args)
      } finally {
        uncover()
      }
    }
  const { openDialog, saveDialog, dataPick, openImage, pickAnyFile } = host
  const members: Partial<Bridge> = {
    saveDialog: covering(saveDialog),
    dataPick: covering(dataPick),
    ...(openImage && { openImage: covering(openImage) }),
    ...(pickAnyFile && { pickAnyFile: covering(pickAnyFile) }),
    async openDialog(options, chosen) {
      const uncover = cover()
      const answered = (path: string): boolean => {
        const isRead = chosen?.(path) ?? true
        uncover(isRead)
        return isRead
      }
      try {
        return await openDialog(options, answered)
      } finally {
        uncover()
      }
    },
  }
  return Object.create(host, Object.getOwnPropertyDescriptors(members))
}
