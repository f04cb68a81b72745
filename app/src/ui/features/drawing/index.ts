// Shapes, pictures, icons and groups on the sheet, and the layer on which they and the charts lie.
import type { App } from '../../app.ts'
import { extendLater, wrap } from '../../compose.ts'
import { installArranging } from './arrange.ts'
import { installCapturing } from './capture.ts'
import { installObjectClipboard } from './clipboard.ts'
import { installCropping } from './cropping.ts'
import { installShapeFormatting } from './formatting.ts'
import { installIcons } from './icons/dialog.ts'
import { installObjectKeys } from './keys.ts'
import { installLayer } from './layer.ts'
import { installObjectMenus } from './menus.ts'
import { installObjectMouse } from './mouse.ts'
import { installObjectList } from './objects.ts'
import { addOwnKinds } from './own-kinds.ts'
import { forgetTexts } from './paint/theme.ts'
import { installPictures } from './pictures.ts'
import { installPlacing } from './placing.ts'
import { installSelectionPane } from './selection-pane.ts'
import { installSizeBoxes } from './size-boxes.ts'
import { installObjectText } from './text.ts'

export function installObjects(app: typeof App): void {
  addOwnKinds()
  installObjectList(app)
  installLayer(app)
  installObjectMouse(app)
  installPlacing(app)
  installObjectKeys(app)
  installObjectText(app)
  installArranging(app)
  installObjectClipboard(app)
  installPictures(app)
  installCropping(app)
  installCapturing(app)
  installObjectMenus(app)
  installSizeBoxes(app)
  extendLater(app, ['formatObjDialog', 'objAltText', 'objSizeDialog'], async () =>
    (await import('./dialogs.ts')).installObjectDialogs(app),
  )
  installIcons(app)
  installSelectionPane(app)
  installShapeFormatting(app)

  wrap(
    app,
    'bindKeys',
    'drawing',
    previous =>
      function () {
        previous.call(this)
        this.takeDroppedPictures()
        document.fonts.addEventListener('loadingdone', forgetTexts)
      },
  )
  wrap(
    app,
    'afterRender',
    'drawing',
    previous =>
      function () {
        previous.call(this)
        this.placeObjText()
        this.showObjSize()
        this.tidyPictures()
      },
  )
}

export { drawObject } from './paint/index.ts'
export { setShapeFont, setThemeEffects, shapeFont } from './paint/theme.ts'
