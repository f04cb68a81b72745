// Runs every benchmark beside this file, or those whose names are given, one process each.
// Every figure is a ratio within one run, because machines differ.
import { spawnSync } from 'node:child_process'
import { globSync } from 'node:fs'

const wanted = process.argv.slice(2)
const files = globSync('bench/*.bench.ts').sort()
let failed = false
for (const file of files) {
  if (wanted.length > 0 && !wanted.some(name => file.includes(name))) continue
  console.log(`\n${file}`)
  const { status } = spawnSync(process.execPath, ['--expose-gc', '--max-old-space-size=12000', file], {
    stdio: 'inherit',
  })
  if (status !== 0) failed = true
}
process.exit(failed ? 1 : 0)
