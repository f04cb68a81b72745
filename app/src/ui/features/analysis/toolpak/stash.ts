// Hands a new workbook to a new window through the storage that all windows share. The window that reads it deletes it.
import type { WorkbookData } from '../../../../engine/workbook/record.ts'
import { Workbook } from '../../../../engine/workbook/workbook.ts'
import type { App } from '../../../app.ts'

const KEY = 'quintabel-stash-'
const COUNTER = 'quintabel-book-counter'
/** How the start argument of such a window begins. */
export const STASH = 'stash:'

interface Stashed {
  name?: string
  data: WorkbookData
}

/** Opens a workbook in a window of its own. Throws when the storage is full. */
export async function openInNewWindow(app: App, wb: Workbook): Promise<void> {
  const key = KEY + Date.now().toString(36) + Math.floor(Math.random() * 1_000_000)
  const n = 1 + Math.max(1, Math.trunc(Number(localStorage.getItem(COUNTER))) || 1)
  localStorage.setItem(COUNTER, String(n))
  const stashed: Stashed = { name: `Book${n}`, data: wb.serialize() }
  localStorage.setItem(key, JSON.stringify(stashed))
  try {
    await app.api.newWindow(STASH + key)
  } catch (failure) {
    localStorage.removeItem(key)
    throw failure
  }
}

function take(key: string): string | null {
  if (!key.startsWith(KEY)) return null
  try {
    const text = localStorage.getItem(key)
    localStorage.removeItem(key)
    return text
  } catch {
    return null
  }
}

/** Shows the workbook that another window left for this one. */
export async function openStashed(app: App, key: string): Promise<void> {
  const text = take(key)
  if (!text) {
    void app.dialogs.alert("The new workbook couldn't be opened: its contents were not found.")
    return
  }
  const { name, data }: Stashed = JSON.parse(text)
  await app.loadWorkbook(Workbook.deserialize(data), null, name || 'Book2')
  // It isn't saved yet: closing the window asks.
  app.markDirty()
}
