// The settings of all windows: one record that the pages own and the host keeps.
import { mkdirSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import type { SettingsRecord } from '../bridge.ts'
import type { Handlers, Host } from './requests.ts'
import { writeWhole } from './write-file.ts'

interface Stored {
  record: SettingsRecord
  /** The file is there but cannot be understood: it must not be overwritten. */
  damaged: boolean
}

function read(path: string): Stored {
  try {
    const record: unknown = JSON.parse(readFileSync(path, 'utf8'))
    if (typeof record === 'object' && record && !Array.isArray(record)) return { record: { ...record }, damaged: false }
  } catch (failure) {
    if (failure instanceof Error && 'code' in failure && failure.code === 'ENOENT')
      return { record: {}, damaged: false }
  }
  return { record: {}, damaged: true }
}

/** Reading and storing the settings record. */
export function settings(host: Host): Handlers {
  const path = join(host.folders.data, 'settings.json')
  let stored: Stored | null = null

  return {
    getSettings: () => (stored ??= read(path)).record,
    async setSettings(_, record) {
      stored ??= read(path)
      if (stored.damaged) renameSync(path, join(host.folders.data, `settings-damaged-${Date.now()}.json`))
      stored = { record, damaged: false }
      mkdirSync(host.folders.data, { recursive: true })
      await writeWhole(path, JSON.stringify(record, null, 2))
      return true as const
    },
  }
}
