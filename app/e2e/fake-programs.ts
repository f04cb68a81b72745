// Small programs of a test's own in place of the computer's: printing, opening files, listening.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export interface FakePrograms {
  /** The arguments of each call of a program so far. */
  calls(name: string): string[][]
  /** Gives the computer its own programs back. */
  end(): void
}

/** Puts programs before those of the computer, each as the lines of a shell script. */
export function fakePrograms(programs: Record<string, string>): FakePrograms {
  const folder = mkdtempSync(join(tmpdir(), 'quintabel-programs-'))
  const path = process.env['PATH']
  const log = (name: string) => join(folder, `${name}.calls`)
  for (const [name, lines] of Object.entries(programs)) {
    const note = `{ printf '%s\\0' "$@"; printf '\\n'; } >> '${log(name)}'`
    writeFileSync(join(folder, name), `#!/bin/sh\n${note}\n${lines}\n`, { mode: 0o755 })
  }
  process.env['PATH'] = `${folder}:${path}`
  return {
    calls(name) {
      if (!existsSync(log(name))) return []
      const calls = readFileSync(log(name), 'utf8').split('\0\n').slice(0, -1)
      return calls.map(call => call.split('\0'))
    },
    end() {
      process.env['PATH'] = path
      rmSync(folder, { recursive: true })
    },
  }
}
