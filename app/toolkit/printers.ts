// The printers of the system, and finished PDF documents sent to them.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

export interface PrintJob {
  /** What the printer calls the job. */
  name: string
  /** Its paper, as printers call it ("iso_a4_210x297mm"). */
  media: string
  /** Name of a printer; empty for the system's default. */
  printer: string
  copies: number
  collate: boolean
  sides: 'one-sided' | 'two-sided-long-edge' | 'two-sided-short-edge'
}

const run = promisify(execFile)

/** The printers that the system knows, none where it has no printing service. Rejects when it cannot say. */
export async function listPrinters(): Promise<{ name: string; isDefault: boolean }[]> {
  const ask = async (option: string) => (await run('lpstat', [option])).stdout
  try {
    const names = (await ask('-e')).split('\n').filter(name => name !== '')
    // A sentence in the language of the system, with the name behind a colon.
    const byDefault = (await ask('-d').catch(() => '')).split(/[:：]/).at(-1)?.trim()
    return names.map(name => ({ name, isDefault: name === byDefault }))
  } catch (failure) {
    if (failure instanceof Error && 'code' in failure && failure.code === 'ENOENT') return []
    throw failure
  }
}

/** Whether the functions here work: elsewhere only the system's print dialog knows and reaches printers. */
export const CAN_PRINT_FILES = process.platform !== 'win32'

/** Hands a PDF file to a printer. Rejects with the system's reason. */
export async function printFile(path: string, job: PrintJob): Promise<void> {
  const to = job.printer ? ['-d', job.printer] : []
  const options = [`media=${job.media}`, `collate=${job.collate}`, `sides=${job.sides}`]
  const how = ['-n', String(job.copies), ...options.flatMap(option => ['-o', option])]
  await run('lp', [...to, '-t', job.name, ...how, '--', path])
}
