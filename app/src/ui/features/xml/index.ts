// XML in the window: importing and exporting files, and the pane that maps their elements to cells. All of it loads
// when it is first used.
import type { App } from '../../app.ts'
import { extend, extendLater } from '../../compose.ts'
import type { XmlSourcePane } from './pane.ts'

export const PANE = 'xml'

const state: {
  /** Name of the map that was looked at last; it may be gone. */
  shownXmlMap: string | null
  /** The XML Source pane, once it has been open. */
  xmlPane: XmlSourcePane | null
} = { shownXmlMap: null, xmlPane: null }

const operations = {
  ...state,

  closeXmlSource(this: App): void {
    this.leavePane(PANE)
  },
}
type Xml = typeof operations
declare module '../../app.ts' {
  interface App extends Xml {}
}

export function installXml(app: typeof App): void {
  extend(app, operations)
  extendLater(
    app,
    ['xmlExport', 'xmlImport', 'xmlMapElement', 'xmlMapPropsDialog', 'xmlMapsDialog', 'xmlSourcePane', 'xmlUnmap'],
    async () => (await import('./windows.ts')).installXmlWindows(app),
  )
}
