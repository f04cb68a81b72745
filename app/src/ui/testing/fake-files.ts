// A host for tests whose disk, dialogs and recovery copies are in memory, and the notices that pass by.
import type { Bridge, FileToWrite, OpenedFile, TextEncoding } from '../../../bridge.ts'
import type { App } from '../app.ts'
import { notices } from '../widgets/index.ts'
import { messageBars } from '../widgets/message-bars.ts'
import { headlessApp, memoryHost } from './headless.ts'

/** A file on the disk, as the host would hand it over. */
export type DiskFile =
  { kind: 'quinta' | 'csv' | 'txt'; text: string; encoding?: TextEncoding } | { kind: 'xlsx' | 'xls'; base64: string }

export interface FakeHost {
  app: App
  disk: Map<string, DiskFile>
  /** When each file was last changed. */
  times: Map<string, number>
  written: FileToWrite[]
  copies: Map<string, { id: string; name: string; text: string }>
  /** Start arguments of the windows that were opened. */
  windows: (string | null | undefined)[]
  /** Paths that the next dialogs answer; cancelled when there is none. */
  picks: string[]
  /** Labels that the next questions are answered with, and what was asked. */
  answers: string[]
  asked: string[]
  notices: string[]
  /** Texts of the bars above the sheet. */
  bars: string[]
  closed: number
  /** Runs while a file is being written. */
  whileWriting: () => void
  /** What writing fails with. */
  failure: string | null
}

const kindOf = (path: string): 'quinta' | 'csv' | 'txt' =>
  /\.quinta$/i.test(path) ? 'quinta' : /\.csv$/i.test(path) ? 'csv' : 'txt'

async function joined(pieces: AsyncIterable<string>): Promise<string> {
  let text = ''
  for await (const piece of pieces) text += piece
  return text
}

/** A window without a page, over a disk in memory. */
export function fakeHost(): FakeHost {
  const fake: Omit<FakeHost, 'app'> = {
    disk: new Map(),
    times: new Map(),
    written: [],
    copies: new Map(),
    windows: [],
    picks: [],
    answers: [],
    asked: [],
    notices: [],
    bars: [],
    closed: 0,
    whileWriting() {},
    failure: null,
  }
  const read = async (path: string): Promise<OpenedFile | { error: string; path: string }> => {
    const file = fake.disk.get(path)
    return file ? { path, ...file } : { path, error: 'The file or its folder could not be found.' }
  }
  let clock = 1
  const api: Partial<Bridge> = {
    readFile: read,
    async openDialog(_, chosen) {
      const path = fake.picks.shift()
      if (path === undefined) return null
      const file = await read(path)
      return !('error' in file) && chosen?.(path) === false ? null : file
    },
    saveDialog: async () => fake.picks.shift() ?? null,
    exists: async path => fake.disk.has(path),
    async stat(path) {
      const mtime = fake.times.get(path)
      return mtime === undefined ? null : { size: 1, mtime, ctime: 0 }
    },
    async writeFile(file) {
      const { pieces, ...plain } = file
      const written: FileToWrite = pieces ? { ...plain, text: await joined(pieces) } : plain
      await null
      fake.whileWriting()
      const changed = file.seen !== undefined && (fake.times.get(file.path) ?? file.seen) !== file.seen
      if (changed) return { error: 'changed', changed }
      if (fake.failure) return { error: fake.failure }
      fake.written.push(written)
      const { path, bytes, base64 = bytes?.toBase64(), text = '' } = written
      fake.disk.set(path, base64 === undefined ? { kind: kindOf(path), text } : { kind: 'xlsx', base64 })
      fake.times.set(file.path, ++clock)
      return { ok: true, size: 1, mtime: clock }
    },
    async newWindow(target) {
      fake.windows.push(target)
      return true
    },
    async recoverSave({ id, name, text, pieces }) {
      fake.copies.set(id, { id, name, text: pieces ? await joined(pieces) : (text ?? '') })
      return fake.failure === null
    },
    async recoverLoad(id) {
      const copy = fake.copies.get(id)
      return copy ? { ...copy, saved: 0 } : null
    },
    async recoverDelete(id) {
      fake.copies.delete(id)
      return true
    },
    closeOk: () => void fake.closed++,
  }
  const app = headlessApp(Object.assign(memoryHost(), api))
  Object.assign(app.dialogs, {
    choice: async (text: string) => {
      fake.asked.push(text)
      return fake.answers.shift() ?? null
    },
  })
  messageBars.show = (_, { text }) => void fake.bars.push(text)
  notices.show = text => {
    fake.notices.push(text)
    return null
  }
  return Object.assign(fake, { app })
}
