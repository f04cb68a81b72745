// A sheet as the text of a file. A large one is written in slices, under a cover that keeps the sheet as it is.
import type { TextSigns } from '../../../engine/core/text-signs.ts'
import type { TextSource } from '../../../engine/files/text/source.ts'
import { writingText } from '../../../engine/files/text/write.ts'
import { atOnce } from '../../../engine/workbook/record.ts'
import type { App } from '../../app.ts'
import { coverWindow } from '../../widgets/busy.ts'
import { inSlices } from '../../window/lasting.ts'
import { FileError } from './file-error.ts'

/** Sheets with more cells than these take long enough to be felt. */
const MANY = 200_000

/**
 * The active sheet as delimited text, in the manner of the text that it came from, if any; `onlyShown` without hidden
 * rows and columns. Gives up with a `FileError` when the person does.
 */
export async function sheetText(
  app: App,
  signs: TextSigns,
  source: TextSource | null,
  onlyShown: boolean,
): Promise<string> {
  const { sheet } = app
  const writing = () => writingText(sheet, signs, onlyShown ? null : source, onlyShown)
  if (sheet.cells.size <= MANY) return atOnce(writing())
  let isCancelled = false
  const cancel = (): void => {
    isCancelled = true
  }
  const cover = coverWindow(app, `Saving "${sheet.name}"…`, cancel, 0, { keepsEntries: true })
  try {
    await cover.painted()
    const { stamp } = sheet
    const text = await inSlices(writing(), async done => {
      if (isCancelled) throw new FileError('Saving was cancelled.', 'cancel')
      cover.fill(done)
    })
    // What changes by itself, such as data that is refreshed, may have come between two slices.
    return sheet.stamp === stamp ? text : atOnce(writing())
  } finally {
    cover.close()
  }
}
