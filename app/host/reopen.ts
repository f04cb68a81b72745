// The list of workbooks that an update restart opens again.
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { PreparedWindow } from '../bridge.ts'
import { isThere } from '../toolkit/index.ts'
import type { Host } from './requests.ts'
import { writeWhole } from './write-file.ts'

const FILE = 'reopen-after-update.json'
/** A list older than this belongs to a restart that never came. */
const MAX_AGE = 3_600_000

/** Notes what the windows have open, for the start after the update. */
export async function writeReopenFile(host: Host, version: string, open: PreparedWindow[]): Promise<void> {
  await writeWhole(join(host.folders.data, FILE), JSON.stringify({ at: Date.now(), version, open }))
}

/** Opens what was open before an update restart; returns whether there was anything. */
export async function reopenAfterUpdate(host: Host): Promise<boolean> {
  const path = join(host.folders.data, FILE)
  let list: { at?: number; open?: Partial<PreparedWindow>[] } | null
  try {
    list = JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return false
  }
  try {
    rmSync(path)
  } catch {
    // What cannot be deleted grows too old within the hour.
  }
  if (!Array.isArray(list?.open) || Date.now() - (list.at ?? 0) > MAX_AGE) return false
  for (const { path, recover, name } of list.open) {
    if (recover) await host.openWindow(`restore:${recover}|${path ?? ''}|${name ?? ''}`)
    else if (path && (await isThere(path))) await host.openWindow(path)
  }
  return host.windows.length > 0
}
