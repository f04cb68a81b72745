// One process for all windows of a user: a later start hands its arguments to the running one and ends.
// A locked database file says who runs, because the system unlocks it however the process ends.
import { accessSync, constants, existsSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join, resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { reasonOf } from './write-file.ts'

/** The command line of a start, without the program itself, and the folder its relative names count from. */
export interface Start {
  args: string[]
  folder: string
}

const WORKBOOK = /\.(quinta|xls[xm]?|xlt[xm]|csv|txt|tsv)$/i

/** The workbook that a command line names, as a full path. */
export const workbookOf = ({ args, folder }: Start): string | undefined =>
  args
    .filter(arg => WORKBOOK.test(arg))
    .map(arg => resolve(folder, arg))
    .find(existsSync)

/** The right to be the running instance. */
export interface Instance {
  /** Lets the next start become the running instance. */
  release(): void
}

/** How long a start waits for an instance that is just starting or ending. */
const PATIENCE = 15_000

function addressFor(folder: string): string {
  if (process.platform !== 'win32') return join(folder, 'instance.sock')
  return `\\\\.\\pipe\\quintabel-${folder.replace(/[\\/:]/g, '-').slice(-200)}`
}

function lock(folder: string): DatabaseSync | null {
  const database = new DatabaseSync(join(folder, 'instance.lock'))
  try {
    database.exec('BEGIN EXCLUSIVE')
    return database
  } catch {
    database.close()
    return null
  }
}

function handOver(address: string, start: Start): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(address, () => socket.end(JSON.stringify(start)))
    socket.setTimeout(5000, () => socket.destroy())
    socket.once('data', () => resolve(true))
    socket.once('error', () => resolve(false))
    socket.once('close', () => resolve(false))
  })
}

function listen(address: string, later: (start: Start) => void): Server {
  if (process.platform !== 'win32') rmSync(address, { force: true })
  const server = createServer({ allowHalfOpen: true }, socket => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', chunk => {
      text += chunk
    })
    socket.on('error', () => {})
    socket.on('end', () => {
      try {
        const { args, folder } = JSON.parse(text)
        later({ args: args.map(String), folder: String(folder) })
        socket.end('ok')
      } catch {
        socket.destroy()
      }
    })
  })
  server.on('error', failure => console.error(`Later starts cannot reach this one: ${failure.message}`))
  server.listen(address)
  return server
}

/**
 * Becomes the running instance of the user whose data folder is given; `later` then hears of every later
 * start. Null when another instance runs: it has been told of this start.
 */
export async function becomeInstance(
  folder: string,
  start: Start,
  later: (start: Start) => void,
): Promise<Instance | null> {
  try {
    // Unsaved work is kept there: it is nobody else's business.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK)
  } catch (failure) {
    throw new Error(`Quintabel cannot write into its folder "${folder}". ${reasonOf(failure)}`)
  }
  const address = addressFor(folder)
  for (const until = Date.now() + PATIENCE; Date.now() < until; await wait(100)) {
    const locked = lock(folder)
    if (locked) {
      const server = listen(address, later)
      return {
        release() {
          server.close()
          locked.close()
        },
      }
    }
    if (await handOver(address, start)) return null
  }
  throw new Error('Quintabel is already running, but does not answer.')
}
