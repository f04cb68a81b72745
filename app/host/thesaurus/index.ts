// The word list for spelling and the thesaurus, both shipped with the program.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Failure, WordSense } from '../../bridge.ts'
import type { Handlers, Host } from '../requests.ts'

type Answer = { senses: WordSense[] } | Failure

/** Answers words one after the other in a thread of its own. */
class Lookup {
  private readonly path: string
  private worker: Worker | null = null
  private readonly waiting: ((answer: Answer) => void)[] = []

  constructor(path: string) {
    this.path = path
  }

  ask(word: string): Promise<Answer> {
    const worker = (this.worker ??= this.start())
    worker.ref()
    return new Promise(resolve => {
      this.waiting.push(resolve)
      worker.postMessage(word)
    })
  }

  stop(): void {
    void this.worker?.terminate()
  }

  private start(): Worker {
    const worker = new Worker(new URL('./lookup.ts', import.meta.url), { workerData: this.path })
    worker.on('message', (answer: Answer) => {
      this.waiting.shift()?.(answer)
      if (this.waiting.length === 0) worker.unref()
    })
    worker.on('error', ({ message }) => {
      this.worker = null
      for (const resolve of this.waiting.splice(0)) resolve({ error: message })
    })
    return worker
  }
}

/** The spelling word list and the thesaurus. */
export function thesaurus(host: Host): Handlers {
  const lookup = new Lookup(join(host.folders.resources, 'thesaurus.json.gz'))
  host.onQuit(() => lookup.stop())
  return {
    words: () => readFile(join(host.folders.resources, 'words.txt'), 'utf8').catch(() => null),
    thesaurus: (_, word) => lookup.ask(word),
  }
}
