// What the thesaurus says of a word. Its file takes a moment to read, so this runs in a thread of its own
// (`lookup.ts`), which keeps the words as long as the program runs.
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import type { WordSense } from '../../bridge.ts'

/** Part of speech, definition, synonyms and antonyms, as the file has them. */
type PackedSense = [pos: string, gloss: string, syn: string[], ant: string[]]

/** The senses of each lower-case word. */
export type Words = Map<string, PackedSense[]>

/** What an ending of a word is replaced by to find the word itself, in the order tried. */
const ENDINGS = [
  ['ies', 'y'],
  ['es', ''],
  ['s', ''],
  ['ed', ''],
  ['ed', 'e'],
  ['ing', ''],
  ['ing', 'e'],
  ['er', ''],
  ['est', ''],
  ['ly', ''],
] as const

/** Reads a thesaurus file. Rejects when it is missing or damaged. */
export async function readWords(path: string): Promise<Words> {
  const { words }: { words?: Record<string, PackedSense[]> } = JSON.parse(
    (await promisify(gunzip)(await readFile(path))).toString(),
  )
  if (!words) throw new Error('The thesaurus file is damaged.')
  return new Map(Object.entries(words))
}

/** The senses of a word, or of the word that it is a form of; empty when neither is known. */
export function sensesOf(words: Words, text: string): WordSense[] {
  const word = text.trim().toLowerCase()
  const forms = ENDINGS.filter(([ending]) => word.endsWith(ending)).map(
    ([ending, instead]) => word.slice(0, -ending.length) + instead,
  )
  const known = [word, ...forms].find(form => words.has(form))
  return (words.get(known ?? '') ?? []).map(([pos, gloss, syn, ant]) => ({ pos, gloss, syn, ant }))
}
