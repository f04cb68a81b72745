// Prepares a fresh machine: the project's packages (its own Node.js among them) and a browser to
// show windows in. Plain JavaScript, because the machine's Node.js may be too old for TypeScript.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const inRoot = { cwd: root, stdio: 'inherit' }

/** The lock file that the installed packages came from, kept beside them. */
const stamp = `${root}node_modules/.installed-lock`
const lock = readFileSync(`${root}package-lock.json`, 'utf8')

/** Whether a bare system lacks a library that the project's own Node.js needs. Not every system can be asked. */
function lacksLibrary() {
  if (process.platform !== 'linux') return false
  const { status, stdout } = spawnSync('/sbin/ldconfig', ['-p'], { encoding: 'utf8' })
  return status === 0 && !stdout.includes('libatomic.so.1')
}

if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== lock) {
  if (lacksLibrary() && process.getuid() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing libatomic1, which Node.js needs ...')
    spawnSync('sh', [`${root}tools/debian.sh`, 'libatomic1'], inRoot)
  }
  console.log('Installing the packages that Quintabel needs ...')
  // On Windows npm is a script, which only a shell runs.
  const installed = spawnSync('npm ci', { ...inRoot, shell: true })
  if (installed.status !== 0) {
    console.error(
      lacksLibrary()
        ? 'Quintabel needs the library libatomic.so.1: install it (for example with "sudo apt install libatomic1") and start again.'
        : 'The packages were not installed: npm says above why. Only the set-up needs the Internet.',
    )
    process.exit(installed.status ?? 1)
  }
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
