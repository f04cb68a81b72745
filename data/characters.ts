// Makes the shipped list of the named characters of HTML, such as &uuml;, from the file `entities.json` that the HTML
// standard publishes beside its text. Run `node data/characters.ts PATH` with a copy of it.
import { readFileSync, writeFileSync } from 'node:fs'

type Published = { [reference: string]: { characters: string } }

const [, , path = 'entities.json'] = process.argv
const published: Published = JSON.parse(readFileSync(path, 'utf8'))

/** Some names are known without their semicolon, too: old pages often lack it. */
const [ended, open]: [{ [name: string]: string }, { [name: string]: string }] = [{}, {}]
for (const [reference, { characters }] of Object.entries(published)) {
  const name = reference.replace(/[&;]/g, '')
  if (!reference.endsWith(';')) open[name] = characters
  else if (!Object.hasOwn(published, reference.slice(0, -1))) ended[name] = characters
}
writeFileSync(
  new URL('../app/src/engine/data/query/sources/data/characters.json', import.meta.url),
  `${JSON.stringify({ open, ended })}\n`,
)
