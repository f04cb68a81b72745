import assert from 'node:assert/strict'
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { inPage, startHost, until } from './host-fixture.ts'

const MAIN = fileURLToPath(new URL('../start.mjs', import.meta.url))

/** The program with folders of its own, as its user starts it. */
function program() {
  const data = mkdtempSync(join(tmpdir(), 'quintabel-process-'))
  const profile = join(data, 'Windows')
  const started: ChildProcess[] = []
  after(async () => {
    for (const child of started) child.kill('SIGKILL')
    await until('the browsers are gone', () => !browserRuns(profile))
    rmSync(data, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  })
  const startWith = (more: NodeJS.ProcessEnv, ...args: string[]): ChildProcess => {
    const env = { ...process.env, QUINTABEL_DATA: data, ...more }
    const child = spawn(process.execPath, [MAIN, '--headless', ...args], {
      env,
      cwd: data,
      // What it complains of tells why something never happens.
      stdio: ['ignore', 'ignore', 'inherit'],
    })
    started.push(child)
    return child
  }
  const start = (...args: string[]): ChildProcess => startWith({}, ...args)
  /** Starts the program and waits until later starts can reach it. */
  const startFirst = async (more: NodeJS.ProcessEnv = {}): Promise<ChildProcess> => {
    const address = join(data, 'instance.sock')
    rmSync(address, { force: true })
    const child = startWith(more)
    await until('the program listens', () => existsSync(address))
    return child
  }
  return { data, profile, start, startWith, startFirst }
}
const onUnix = { timeout: 300_000, skip: process.platform === 'win32' }
const ending = (child: ChildProcess) => new Promise<number | null>(resolve => child.once('exit', resolve))

/** The browser notes its process beside its profile. */
function browserOf(profile: string): number {
  return Number(readlinkSync(join(profile, 'SingletonLock')).split('-').at(-1))
}
function browserRuns(profile: string): boolean {
  try {
    return process.kill(browserOf(profile), 0)
  } catch {
    return false
  }
}

test('a later start hands over and ends; after a crash the next start takes its place', {
  timeout: 300_000,
}, async () => {
  const { data, profile, start, startWith, startFirst } = program()
  // As on a system without a locale, where the browser by itself knows no names such as "Jörg".
  const first = await startFirst({ LC_ALL: 'C' })
  assert.equal(await ending(start()), 0)
  assert.equal(first.exitCode, null)
  await until('the browser is there', () => browserRuns(profile))
  const browser = browserOf(profile)
  writeFileSync(join(data, "Ann's list.csv"), '1')
  assert.equal(await ending(start('gone.csv', "Ann's list.csv")), 0)
  const settings = join(data, 'settings.json')
  const isOpen = (...path: string[]) =>
    existsSync(settings) && readFileSync(settings, 'utf8').includes(JSON.stringify(join(data, ...path)))
  await until('its file is open', () => isOpen("Ann's list.csv"))
  const elsewhere = join(data, 'Jörg 1')
  mkdirSync(elsewhere)
  writeFileSync(join(elsewhere, 'May.csv'), '1')
  assert.equal(await ending(startWith({ npm_lifecycle_event: 'start', INIT_CWD: elsewhere }, 'May.csv')), 0)
  await until('the file beside the user is open', () => isOpen('Jörg 1', 'May.csv'))
  assert.equal(browserOf(profile), browser)

  first.kill('SIGKILL')
  const next = await startFirst()
  await until('a new browser is there', () => browserRuns(profile) && browserOf(profile) !== browser)
  assert.equal(await ending(start()), 0)
  assert.equal(next.exitCode, null)
})

test('a drive that hangs keeps neither files of other drives nor the end waiting', {
  timeout: 300_000,
  skip: process.platform === 'win32',
}, async () => {
  const { data, start, startFirst } = program()
  // Nothing ever writes into it, so reading it waits for good, as with such a drive.
  const pipe = join(data, 'far away')
  execFileSync('mkfifo', [pipe])
  const hang = `import { readFile } from 'node:fs'
    const path = ${JSON.stringify(pipe)}
    const begin = () => {
      if (!process.env.UV_THREADPOOL_SIZE) return setImmediate(begin)
      for (let i = 0; i < 4; i++) readFile(path, () => {})
    }
    begin()`
  const first = await startFirst({ NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(hang)}` })
  writeFileSync(join(data, 'near.csv'), '1')
  assert.equal(await ending(start('near.csv')), 0)
  const settings = join(data, 'settings.json')
  await until('the file is open', () => existsSync(settings) && readFileSync(settings, 'utf8').includes('near.csv'))
  first.kill('SIGTERM')
  await ending(first)
})

test('the host ends with a window that closes while it opens', onUnix, async () => {
  const { host, end } = startHost()
  const opening = host.openWindow()
  await until('the window is there', () => host.windows[0])
  await host.windows[0]?.close()
  await opening
  await host.ended
  await end()
})

test('when the browser dies the host ends, and recovery copies stay', onUnix, async () => {
  const { host, data, end } = startHost()
  const window = await host.openWindow()
  await inPage(window, 'api.recoverSave({ id: "r1", name: "Book1", text: "{}" })')
  process.kill(browserOf(join(data, '..', 'profile')), 'SIGKILL')
  await host.ended
  assert.equal(host.windows.length, 0)
  assert.ok(existsSync(join(data, 'AutoRecover', 'r1.quinta')))
  await end()
})
