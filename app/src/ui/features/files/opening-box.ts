// The box that shows how far the opening of a large file has come.
import type { OpenedFile } from '../../../../bridge.ts'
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

/** Milliseconds of reading between two frames: the wait for each is half a frame long, during which nothing is read. */
const BETWEEN_FRAMES = 60

export interface OpeningBox {
  /** Shows the progress; the reader waits for it, so that the window can paint. */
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
  const cover = coverWindow(app, opening, () => {
    cancelled = true
  })
  const goOn = (): void => {
    if (cancelled) throw new FileError('Opening was cancelled.', 'cancel')
  }
  let paintedAt = -Infinity
  const painted = async (): Promise<void> => {
    await cover.painted()
    goOn()
    paintedAt = performance.now()
  }
  await cover.painted()
  return {
    async progress(report) {
      if ('phase' in report) {
        cover.say(`${opening} working out the formulas`)
        cover.fill(1)
        await painted()
        return
      }
      const { sheet, sheets, done } = report
      goOn()
      if (performance.now() - paintedAt < BETWEEN_FRAMES) return
      const percent = Math.round(((sheet - 1 + done) / sheets) * 100)
      cover.say(`${opening} ${percent}%${sheets > 1 ? ` (sheet ${sheet} of ${sheets})` : ''}`)
      cover.fill(percent / 100)
      await painted()
    },
    goOn,
    close: cover.close,
  }
}

/** Covers the window when a file takes long to come from the disk. */
export async function coveredWhile<T>(app: App, path: string, reading: Promise<T>): Promise<T> {
  let cover: Cover | undefined
  const late = setTimeout(() => {
    cover = coverWindow(app, `Opening ${fileNameOf(path)}…`)
  }, SOON)
  try {
    return await reading
  } finally {
    clearTimeout(late)
    cover?.close()
  }
}
