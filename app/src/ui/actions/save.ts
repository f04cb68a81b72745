// Saving: the document as a file of the kind that its name asks for.
import type { WorkbookData } from '../../engine/index.ts'
import type { App } from '../app.ts'
import { extend } from '../compose.ts'

export interface SaveRequest {
  /** Asks and tells nothing: AutoSave. */
  quiet?: boolean
}

const operations = {
  /** The document with what the window adds to it, as the program's own files hold it. */
  serializeFull(this: App): WorkbookData {
    return this.wb.serialize()
  },
  /** Writes the document in the format that the path's extension names; true when it was written. */
  async writeTo(this: App, path: string, options?: SaveRequest): Promise<boolean> {
    return false
  },
  /** True when the document was saved. */
  async save(this: App, options?: SaveRequest): Promise<boolean> {
    return false
  },
  /** Asks where to save; `extension` (with its dot) is suggested. */
  async saveAs(this: App, extension?: string): Promise<boolean> {
    return false
  },
}
type Saving = typeof operations
declare module '../app.ts' {
  interface App extends Saving {}
}

export function installSaving(app: typeof App): void {
  extend(app, operations)
}
