// The printers of the system, and finished PDF documents sent to them.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

export interface PrintJob {
  /** Name of a printer; empty for the system's default. */
  printer: string
  copies: number
  collate: boolean
  sides: 'one-sided' | 'two-sided-long-edge' | 'two-sided-short-edge'
}

const run = promisify(execFile)

/** Names of the printers the system knows. Rejects when it cannot say. */
export async function listPrinters(): Promise<string[]> {
  const { stdout } =
    process.platform === 'win32'
      ? await run('powershell.exe', ['-NoProfile', '-Command', '(Get-Printer).Name'], { windowsHide: true })
      : await run('lpstat', ['-e'])
  return stdout.split(/\r?\n/).filter(name => name !== '')
}

/** Whether `printFile` works here: elsewhere only the system's print dialog reaches a printer. */
export const CAN_PRINT_FILES = process.platform !== 'win32'

/** Hands a PDF file to a printer. Rejects with the system's reason. */
export async function printFile(path: string, { printer, copies, collate, sides }: PrintJob): Promise<void> {
  const to = printer ? ['-d', printer] : []
  const options = ['-n', String(copies), '-o', `collate=${collate}`, '-o', `sides=${sides}`]
  await run('lp', [...to, ...options, '--', path])
}
