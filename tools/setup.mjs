// Prepares a fresh machine: the project's packages (its own Node.js among them) and a browser to
// show windows in. Plain JavaScript, because the machine's Node.js may be too old for TypeScript.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const inRoot = { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' }

/** The lock file that the installed packages came from, kept beside them. */
const stamp = `${root}node_modules/.installed-lock`
const lock = readFileSync(`${root}package-lock.json`, 'utf8')

if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== lock) {
  console.log('Installing the packages that Quintabel needs ...')
  const installed = spawnSync('npm', ['ci'], inRoot)
  if (installed.status !== 0) process.exit(installed.status ?? 1)
  writeFileSync(stamp, lock)
}

if (!process.argv.includes('--no-browser')) {
  if (process.features.typescript) {
    // Every start comes through here: the code compiled last time is used again, and no second process is needed.
    const { enableCompileCache } = await import('node:module')
    enableCompileCache(`${root}node_modules/.cache/code`)
    await import('./browser.ts')
  } else {
    const node = `${root}node_modules/node/bin/node${process.platform === 'win32' ? '.exe' : ''}`
    const found = spawnSync(existsSync(node) ? node : 'node', [`${root}tools/browser.ts`], {
      cwd: root,
      stdio: 'inherit',
    })
    if (found.status !== 0) process.exit(found.status ?? 1)
  }
}
