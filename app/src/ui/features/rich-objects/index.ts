// Equations, diagrams, maps, signature lines, files and 3D models on the sheet. Each is a picture that remembers what
// it was made from. Their code loads when the first of them is seen or made.
import { richIn } from '../../../engine/drawing/rich/payload.ts'
import type { App } from '../../app.ts'
import { extend, extendLater, wrap } from '../../compose.ts'
import { setPictureSource } from '../drawing/paint/picture.ts'
import type { RichOperations } from './later.ts'

/** Milliseconds between two looks at whether pictures still show their cells and fit their frames. */
const PAUSE = 400

type Later = typeof import('./later.ts')
let later: Later | null = null
async function load(): Promise<Later> {
  later ??= await import('./later.ts')
  return later
}

/** What was looked at last; while it is the same there is nothing to look at. */
const looked: { at: number; version: number; sheet: object | null; again: boolean } = {
  at: -Infinity,
  version: -1,
  sheet: null,
  again: false,
}

/**
 * Has pictures drawn again whose cells, theme or size changed. Called at every paint: mostly there is nothing to do.
 */
async function look(app: App): Promise<void> {
  const { grid, sheet, version } = app
  if (looked.version === version && looked.sheet === sheet) return
  const wait = looked.at + PAUSE - performance.now()
  if (wait > 0) {
    if (looked.again) return
    looked.again = true
    setTimeout(() => {
      looked.again = false
      grid.invalidate()
    }, wait)
    return
  }
  looked.at = performance.now()
  // What is being dragged gets its picture when it has its size.
  if (grid.drag) return
  looked.version = version
  looked.sheet = sheet
  const pictures = richIn(app.objList())
  const isNew = later === null
  // Other sheets are printed without being seen.
  const sheets = isNew ? app.wb.sheets : [sheet]
  if (!sheets.some(one => richIn(app.objList(one)).length > 0)) return
  const { keepCurrent } = await load()
  if (isNew) grid.invalidate()
  void keepCurrent(app, sheet, pictures)
}

declare module '../../app.ts' {
  interface App extends RichOperations {}
}

export function installRich(app: typeof App): void {
  setPictureSource({
    canDraw: o => later?.canDraw(o) === true,
    draw: (context, o, w, h, viewer) => later?.draw(context, o, w, h, viewer),
    finer: (o, width, viewer) => later?.finer(o, width, viewer) ?? null,
  })
  extendLater(
    app,
    [
      'addRich',
      'editRich',
      'equationDialog',
      'insert3DModel',
      'insertMapChart',
      'insertObjectDialog',
      'insertSignatureLine',
      'mapDialog',
      'mapValues',
      'model3dDialog',
      'openEmbed',
      'refreshPictures',
      'refreshRich',
      'screenClipping',
      'screenshotMenu',
      'signDialog',
      'smartArtDialog',
    ],
    async () => extend(app, (await load()).operations),
  )
  wrap(
    app,
    'drawDrawings',
    'richObjects',
    previous =>
      function (grid) {
        previous.call(this, grid)
        if (!this.capturing) void look(this)
      },
  )
}
