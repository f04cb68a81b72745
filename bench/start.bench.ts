// How long a start takes until its window shows something, against the bare browser's own window with an
// empty page. The browser here opens a port of its own, by which it tells when it painted.
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { virtualScreen } from '../app/e2e/virtual-screen.ts'
import { findBrowser, MISSING_BROWSER } from '../app/toolkit/find-browser.mjs'
import { expect } from './measure.ts'

const RUNS = 9

/** Milliseconds since 1970 at which a page first painted, and at which its code had run. */
interface Shown {
  painted: number
  stands: number
}

const root = mkdtempSync(join(tmpdir(), 'quintabel-start-'))
const real = findBrowser()
if (!real) throw new Error(MISSING_BROWSER)
const browser = join(root, 'bin', 'chromium')
mkdirSync(join(root, 'bin'))
writeFileSync(browser, `#!/bin/sh\nexec '${real}' --remote-debugging-port=0 "$@"\n`, { mode: 0o755 })

const screen = process.env['DISPLAY'] ? null : await virtualScreen(false)
const display = process.env['DISPLAY'] ?? screen?.name
const env = {
  ...process.env,
  ...(display && { DISPLAY: display }),
  PATH: `${join(root, 'bin')}:${process.env['PATH']}`,
  QUINTABEL_DATA: join(root, 'data'),
}

/** Runs something in the page of the only window whose address fits. */
async function inPage(profile: string, address: string, expression: string): Promise<unknown> {
  const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')
  const pages = await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()
  const page = pages.find(({ url }: { url: string }) => url.startsWith(address))
  const socket = new WebSocket(page.webSocketDebuggerUrl)
  try {
    await new Promise((resolve, reject) => {
      socket.onopen = resolve
      socket.onerror = reject
    })
    const answer = new Promise<string>((resolve, reject) => {
      socket.onmessage = ({ data }) => resolve(String(data))
      socket.onclose = reject
    })
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression, returnByValue: true } }))
    return JSON.parse(await answer).result.result.value
  } finally {
    socket.close()
  }
}

const TIMES = `(() => {
  const paint = performance.getEntriesByName('first-contentful-paint')[0]?.startTime
  const stands = performance.getEntriesByType('navigation')[0].loadEventEnd
  return paint && stands ? { painted: performance.timeOrigin + paint, stands: performance.timeOrigin + stands } : null
})()`

/** Starts a program and measures until its window is there. */
async function measure(program: string, args: string[], profile: string, address: string): Promise<Shown> {
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })
  const start = Date.now()
  const child = spawn(program, args, { env, stdio: 'ignore' })
  const ended = new Promise(resolve => child.once('exit', resolve))
  let shown: Shown | null = null
  while (!shown) {
    if (Date.now() - start > 30_000) throw new Error(`${program} shows no window.`)
    await wait(20)
    shown = (await inPage(profile, address, TIMES).catch(() => null)) as Shown | null
  }
  child.kill()
  await ended
  return { painted: shown.painted - start, stands: shown.stands - start }
}

const server = createServer((_, response) => response.end('<!doctype html><title>Empty</title><p>Nothing'))
await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
const empty = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
const unseen = display || process.platform !== 'linux' ? [] : ['--headless=new']
const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
const flags = ['--no-first-run', `--user-data-dir=${join(root, 'bare')}`, ...unseen, ...asRoot, `--app=${empty}`]
const main = fileURLToPath(new URL('../app/start.mjs', import.meta.url))

const bare = () => measure(browser, flags, join(root, 'bare'), empty)
const program = () =>
  measure(
    process.execPath,
    [main, ...(unseen.length > 0 ? ['--headless'] : [])],
    join(root, 'data', 'Windows'),
    'https:',
  )

// A first start makes what later ones use.
await bare()
await program()
const painted: number[] = []
const stands: number[] = []
for (let i = 0; i < RUNS; i++) {
  const [one, other] = [await bare(), await program()]
  painted.push(other.painted / one.painted)
  stands.push(other.stands / one.painted)
}
server.close()
screen?.end()
rmSync(root, { recursive: true, force: true, maxRetries: 10 })

const middle = (ratios: number[]): number => ratios.sort((a, b) => a - b)[RUNS >> 1]!
expect('first paint of a start, against the bare browser', middle(painted), 1.5)
expect('a sheet to type in, against the first paint of the bare browser', middle(stands), 2.2)
