// A picture behind the cells of a sheet. It shows on the screen only.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { loadImageSize, pickPicture } from '../../sheet/painting/pictures.ts'
import { toast } from '../../widgets/index.ts'
import { besideCells, WORKBOOK } from '../../window/undo/index.ts'
import { safePicture } from '../drawing/pictures.ts'

const NO_PICTURE = 'That file is not a picture Quintabel can read.'

const operations = {
  /** Deletes the picture behind the active sheet, or asks for one. */
  async sheetBackground(this: App): Promise<void> {
    if (this.refusesChange(WORKBOOK)) return
    const { sheet, dialogs } = this
    if (sheet.protection) {
      this.protectedWarning()
      return
    }
    if (sheet.background) {
      this.act('Delete Background', besideCells(sheet), () => {
        sheet.background = undefined
      })
      return
    }
    const picked = await pickPicture(this.api)
    if (!picked) return
    if ('error' in picked) {
      await dialogs.alert(picked.error)
      return
    }
    const src = await safePicture(picked.dataUrl)
    if (!src || !(await loadImageSize(src))) {
      await dialogs.alert(NO_PICTURE)
      return
    }
    const isSet = this.act('Background', besideCells(sheet), () => {
      sheet.background = { src }
    })
    if (isSet) toast('The picture is tiled behind the cells. It does not print.')
  },
}
type Backgrounds = typeof operations
declare module '../../app.ts' {
  interface App extends Backgrounds {}
}

export function installBackgrounds(app: typeof App): void {
  extend(app, operations)
}
