// Everything that can be said about the code without running it: types, lint, format, and which
// part of the program may know which other.
import { spawnSync } from 'node:child_process'
import { checkImports } from './imports.ts'

const steps: [string, string, string[]][] = [
  ['types', 'tsc', ['-p', 'tsconfig.json']],
  ['types of the engine, which knows neither page nor host', 'tsc', ['-p', 'tsconfig.engine.json']],
  ['lint and format', 'biome', ['check', '--diagnostic-level=error', '.']],
]

let failed = false
for (const [what, program, args] of steps) {
  const { status } = spawnSync(program, args, { stdio: 'inherit', shell: process.platform === 'win32' })
  console.log(`${status === 0 ? 'ok    ' : 'FAILED'} ${what}`)
  if (status !== 0) failed = true
}

const wrong = checkImports()
for (const line of wrong) console.error(line)
console.log(`${wrong.length === 0 ? 'ok    ' : 'FAILED'} who may import whom`)
process.exit(failed || wrong.length > 0 ? 1 : 0)
