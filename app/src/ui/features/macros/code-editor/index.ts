// The doors to the code editor. It loads when someone opens it, or when a macro stops in it.
import { reconcileVba } from '../../../../engine/macros/project/index.ts'
import type { App } from '../../../app.ts'
import { extend, wrap } from '../../../compose.ts'
import { keysWaitFor } from '../../../widgets/early-keys.ts'
import { hearOfWorkbooks } from '../../files/listeners.ts'
import type { CodePlace, Vbe } from './window.ts'

const editors = new WeakMap<App, Vbe>()

/** The code editor of a window, if it has one yet. */
export const editorOf = (app: App): Vbe | undefined => editors.get(app)

/** The code editor of a window. */
async function editorFor(app: App): Promise<Vbe> {
  const { Vbe } = await keysWaitFor(import('./load.ts'))
  const editor = editors.get(app) ?? new Vbe(app)
  editors.set(app, editor)
  return editor
}

const operations = {
  async openVbe(this: App, place: CodePlace = {}): Promise<void> {
    if (this.editor.active && !this.editor.commit()) return
    await this.refreshPersonal()
    const editor = await editorFor(this)
    editor.show(place)
  },
  /** Opens the code of the sheet that shows. */
  async viewCodeForSheet(this: App): Promise<void> {
    if (this.wb.vba ? reconcileVba(this.wb) : this.projectForCode(false)) this.dropProgram()
    const { codeName } = this.sheet
    await this.openVbe(codeName ? { module: codeName } : {})
  },
}

type CodeEditor = typeof operations
declare module '../../../app.ts' {
  interface App extends CodeEditor {}
}

export function installCodeEditor(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'debugPause',
    () =>
      async function (pause, personal) {
        const editor = await editorFor(this)
        return editor.debug.pause(pause, personal)
      },
  )
  wrap(
    app,
    'vbaPrint',
    previous =>
      function (text) {
        previous.call(this, text)
        editorOf(this)?.immediate.print(text)
      },
  )
  for (const name of ['vbaChanged', 'personalChanged'] as const) {
    wrap(
      app,
      name,
      previous =>
        function () {
          previous.call(this)
          editorOf(this)?.refresh()
        },
    )
  }
  wrap(
    app,
    'macroRun0',
    previous =>
      async function (...run) {
        try {
          return await previous.apply(this, run)
        } finally {
          editorOf(this)?.refresh()
        }
      },
  )
  hearOfWorkbooks('codeEditor', {
    async before(app) {
      // A macro that stands still ends while its workbook is still there.
      if (editorOf(app)?.leaveWorkbook()) await app.macrosDone()
    },
  })
}
