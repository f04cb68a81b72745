// The thread that keeps the thesaurus: gets words, answers each with its senses or why there are none.
import { parentPort, workerData } from 'node:worker_threads'
import { readWords, sensesOf, type Words } from './senses.ts'

let reading: Promise<Words> | null = null

parentPort?.on('message', async (word: string) => {
  try {
    reading ??= readWords(String(workerData))
    const senses = sensesOf(await reading, word)
    parentPort?.postMessage({ senses })
  } catch (failure) {
    // The next word tries the file again.
    reading = null
    parentPort?.postMessage({ error: failure instanceof Error ? failure.message : String(failure) })
  }
})
