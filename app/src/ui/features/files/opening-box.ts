// The box that shows how far the opening of a large file has come.
import type { OpenedFile } from '../../../../bridge.ts'
import { pause } from '../../../engine/core/platform.ts'
import type { ReadingProgress } from '../../../engine/files/package/index.ts'
import type { App } from '../../app.ts'
import { type Cover, coverWindow } from '../../widgets/busy.ts'
import { FileError } from './file-error.ts'
import { fileNameOf } from './paths.ts'

/** Files of fewer bytes open without a box, unless they take long all the same. */
const LARGE = 1_500_000
/** Milliseconds that such a file may take. */
const LONG = 1000

/** Milliseconds that a file may take to arrive before the window says so. */
const SOON = 300

/** Milliseconds between two texts that say how far the opening is. */
const BETWEEN_TEXTS = 60
/** Milliseconds of reading after which the window may paint and hear the person, if it has to. */
const SLICE = 10

export interface OpeningBox {
  /** Shows the progress. The reader waits for it: the window paints meanwhile, when a frame is due. */
  progress(report: ReadingProgress): Promise<void>
  /** Ends the opening when the person has given up. */
  goOn(): void
  close(): void
}

/** Bytes of a file's content, as well as they can be told. */
const sizeOf = (file: OpenedFile): number =>
  'text' in file ? file.text.length : (file.bytes?.length ?? file.base64.length * 0.75)

/** Shows the box for a large file, once it can be seen; for others it comes when they take long. */
export async function openingBox(app: App, file: OpenedFile): Promise<OpeningBox> {
  if (sizeOf(file) >= LARGE) return shownBox(app, file)
  const started = performance.now()
  let box: OpeningBox | undefined
  return {
    async progress(report) {
      if (!box && performance.now() - started < LONG) return
      box ??= await shownBox(app, file)
      await box.progress(report)
    },
    goOn: () => box?.goOn(),
    close: () => box?.close(),
  }
}

async function shownBox(app: App, file: OpenedFile): Promise<OpeningBox> {
  const opening = `Opening ${fileNameOf(file.path) || 'the workbook'}…`
  let cancelled = false
  const cancel = (): void => {
    cancelled = true
  }
  const cover = coverWindow(app, opening, cancel, 0, { keep: event => app.keepWhileOpening(event) })
  const goOn = (): void => {
    if (cancelled) throw new FileError('Opening was cancelled.', 'cancel')
  }
  let saidAt = -Infinity
  let pausedAt = performance.now()
  let painted = cover.painted()
  await painted
  /** Each text is seen before the next one comes. Reading goes on until its frame is due. */
  const say = async (text: string, share: number): Promise<void> => {
    await painted
    goOn()
    cover.say(`${opening} ${text}`)
    cover.fill(share)
    painted = cover.painted()
    saidAt = performance.now()
  }
  return {
    async progress(report) {
      goOn()
      if ('phase' in report) await say('working out the formulas', 1)
      else if (performance.now() - saidAt >= BETWEEN_TEXTS) {
        const { sheet, sheets, done } = report
        const percent = Math.round(((sheet - 1 + done) / sheets) * 100)
        await say(`${percent}%${sheets > 1 ? ` (sheet ${sheet} of ${sheets})` : ''}`, percent / 100)
      }
      if (performance.now() - pausedAt < SLICE) return
      await pause()
      goOn()
      pausedAt = performance.now()
    },
    goOn,
    close: cover.close,
  }
}

/** Covers the window when a file takes long to come from the disk. */
export async function coveredWhile<T>(app: App, path: string, reading: Promise<T>): Promise<T> {
  let cover: Cover | undefined
  const late = setTimeout(() => {
    cover = coverWindow(app, `Opening ${fileNameOf(path)}…`, undefined, 0, {
      keep: event => app.keepWhileOpening(event),
    })
  }, SOON)
  try {
    return await reading
  } finally {
    clearTimeout(late)
    cover?.close()
  }
}
