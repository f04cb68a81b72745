// Makes the spelling word list, one word a line, from the package `word-list`. Run `node data/words.ts`
// after a new version of the package.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import list from 'word-list'

const target = join(import.meta.dirname, '../app/src/ui/data')
mkdirSync(target, { recursive: true })
// The package leaves out words of one letter.
const words = new Set(['a', 'i', ...readFileSync(list, 'utf8').toLowerCase().split(/\s+/).filter(Boolean)])
writeFileSync(join(target, 'words.txt'), `${[...words].join('\n')}\n`)
console.log(`${words.size} words`)
