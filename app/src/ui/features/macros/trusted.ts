// Workbooks whose macros the user allowed. Each is known by its path and by what its macros say: another file that
// takes the path, such as the next download of that name, asks again.
import { utf8Bytes } from '../../../engine/core/platform.ts'
import { plainLines } from '../../../engine/core/texts.ts'
import { toB64 } from '../../../engine/encryption/bytes.ts'
import { sha512 } from '../../../engine/encryption/sha512.ts'
import type { Workbook } from '../../../engine/index.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'

export interface TrustedFile {
  path: string
  /** What its macros said when it was allowed, or last saved here. */
  digest: string
}
const isTrustedFile = (data: unknown): data is TrustedFile =>
  isRecord(data) && typeof data.path === 'string' && typeof data.digest === 'string'

const MOST_TRUSTED = 200

/** The files that were allowed, the latest first. */
export const trustedFiles = ({ settings: { trustedDocs } }: App): TrustedFile[] =>
  Array.isArray(trustedDocs) ? trustedDocs.filter(isTrustedFile) : []

const isAt = (path: string): ((file: TrustedFile) => boolean) => {
  const low = path.toLowerCase()
  return file => file.path.toLowerCase() === low
}

/** What files may hold in the place of characters that their code page lacks: it doesn't count. */
const LOSSY = /[^\n\x20-\x7e]|\?/g

/** A short text that is another one for other macros. */
function digestOf({ vba }: Workbook): string {
  const modules = (vba?.modules ?? []).map(({ name, kind, code }) => [
    name.toLowerCase(),
    kind,
    plainLines(code).replace(LOSSY, '').trimEnd(),
  ])
  const said = JSON.stringify(modules.filter(([, , code]) => code !== '').sort())
  return toB64(sha512(utf8Bytes(said)))
}

/** Whether the user allowed the macros that a workbook from a path holds. */
export function isTrusted(app: App, wb: Workbook, path: string): boolean {
  const known = trustedFiles(app).find(isAt(path))
  return known !== undefined && known.digest === digestOf(wb)
}

/** Remembers that the macros of the window's workbook were allowed, which is at a path. */
export function trust(app: App, path: string): void {
  const others = trustedFiles(app).filter(file => !isAt(path)(file))
  app.settings.trustedDocs = [{ path, digest: digestOf(app.wb) }, ...others].slice(0, MOST_TRUSTED)
  void app.saveSettings()
}

/** The workbook was saved with macros that may run: at a path that is trusted, they are the ones that are meant now. */
export function renewTrust(app: App, path: string): void {
  if (app.lastWritten?.wb !== app.wb) return
  if (app.macrosEnabled && trustedFiles(app).some(isAt(path)) && !isTrusted(app, app.wb, path)) trust(app, path)
}
