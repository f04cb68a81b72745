// Prepares a fresh machine: what the system itself must have, and the project's packages (its own Node.js
// among them). Plain JavaScript, because the machine's Node.js may be too old for TypeScript.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findBrowser, MISSING_BROWSER } from '../app/toolkit/find-browser.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))

/** The lock file that the installed packages came from, kept beside them. */
const stamp = `${root}node_modules/.installed-lock`
const lock = readFileSync(`${root}package-lock.json`, 'utf8')
const hasPackages = existsSync(stamp) && readFileSync(stamp, 'utf8') === lock

/** Whether a bare system lacks a library that the project's own Node.js needs. Not every system can be asked. */
function lacksLibrary() {
  if (process.platform !== 'linux' || process.env['LD_LIBRARY_PATH']) return false
  const { status, stdout } = spawnSync('/sbin/ldconfig', ['-p'], { encoding: 'utf8' })
  return status === 0 && !stdout.includes('libatomic.so.1')
}

/** What the system must have: Debian's name of it, and what to tell those who have to install it themselves. */
const needs = [
  {
    name: 'libatomic1',
    isMissing: () => !hasPackages && lacksLibrary(),
    message:
      'Quintabel needs the library libatomic.so.1: install it (for example with "sudo apt install libatomic1") and start again.',
  },
  {
    name: 'chromium',
    isMissing: () => !process.argv.includes('--no-browser') && !findBrowser(),
    message: MISSING_BROWSER,
  },
]

let missing = needs.filter(need => need.isMissing())
if (missing.length > 0 && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
  for (const { name } of missing) {
    console.log(`Installing ${name}, which Quintabel needs ...`)
    spawnSync('sh', [`${root}tools/debian.sh`, name], { stdio: 'inherit' })
  }
  missing = missing.filter(need => need.isMissing())
}
if (missing.length > 0) {
  for (const { message } of missing) console.error(message)
  process.exit(1)
}

if (!hasPackages) {
  console.log('Installing the packages that Quintabel needs ...')
  // On Windows npm is a script, which only a shell runs.
  const { status } = spawnSync('npm ci', { cwd: root, stdio: 'inherit', shell: true })
  if (status !== 0) {
    console.error('The packages were not installed: npm says above why. Only the set-up needs the Internet.')
    process.exit(status ?? 1)
  }
  writeFileSync(stamp, lock)
}
