import assert from 'node:assert/strict'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { after, test } from 'node:test'
import { fetchAddress } from './web.ts'

const MB = 1024 * 1024

/** Sends a body without saying how long it is, until the reader has enough. */
function pour(response: ServerResponse, size: number): void {
  for (const piece = Buffer.alloc(MB); size > 0; size -= MB) {
    if (!response.write(piece.subarray(0, size))) return void response.once('drain', () => pour(response, size - MB))
  }
  response.end()
}

const PAGES = new Map<string, (response: ServerResponse) => void>([
  ['/prices.csv', response => response.setHeader('Content-Type', 'text/csv').end('a,b')],
  ['/old', response => response.writeHead(302, { Location: '/prices.csv' }).end()],
  ['/gone', response => response.writeHead(404).end()],
  ['/odd', response => response.writeHead(599, '').end()],
  ['/never', () => {}],
  ['/stops', response => response.write('a')],
  ['/announced', response => response.writeHead(200, { 'Content-Length': 64 * MB + 1 }).flushHeaders()],
  ['/most', response => pour(response, 64 * MB)],
  ['/endless', response => pour(response, Number.POSITIVE_INFINITY)],
  ['/breaks', response => response.destroy()],
])

let asked = {}
const server = createServer((request, response) => {
  asked = { method: request.method, agent: request.headers['user-agent'], accept: request.headers.accept }
  PAGES.get(request.url ?? '')?.(response)
})
await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
after(() => {
  server.closeAllConnections()
  server.close()
})
const { port } = server.address() as AddressInfo
const site = `http://127.0.0.1:${port}`

test('a page comes whole, from where it has moved to', async () => {
  const found = { base64: 'YSxi', contentType: 'text/csv', url: `${site}/prices.csv`, status: 200 }
  assert.deepEqual(await fetchAddress(` ${site}/old `), found)
  assert.deepEqual(asked, {
    method: 'GET',
    agent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Quintabel',
    accept: 'text/html,application/xhtml+xml,application/json,text/csv,text/plain;q=0.9,*/*;q=0.8',
  })
})

test('every failure is a sentence', async () => {
  const closed = createServer().listen(0, '127.0.0.1')
  await new Promise(resolve => closed.once('listening', resolve))
  const free = `127.0.0.1:${(closed.address() as AddressInfo).port}`
  await new Promise(resolve => closed.close(resolve))

  // No name server is asked for a name that no computer can have.
  const nobody = 'x'.repeat(64)
  const late = 'The web site took too long to answer (30 seconds).'
  const cases: [string, object][] = [
    ['example.com', { error: 'That is not a web address. It should start with http:// or https://' }],
    ['ftp://example.com', { error: 'Only web addresses that start with http:// or https:// can be used.' }],
    ['file:///etc/hosts', { error: 'Only web addresses that start with http:// or https:// can be used.' }],
    [
      `http://me:secret@127.0.0.1:${port}/`,
      {
        error:
          "Addresses with a user name or password can't be used. Leave them out, or save the file and get its data from there.",
      },
    ],
    [`${site}/gone`, { error: 'The web site answered "404 Not Found".', status: 404 }],
    [`${site}/odd`, { error: 'The web site answered "599 error".', status: 599 }],
    [`${site}/never`, { error: late }],
    [`${site}/stops`, { error: late }],
    [`http://${free}/`, { error: `${free} refused the connection.` }],
    [`${site}/breaks`, { error: `Quintabel couldn't reach 127.0.0.1:${port} (UND_ERR_SOCKET).` }],
    [
      `https://127.0.0.1:${port}/`,
      {
        error: `127.0.0.1:${port} has no secure connection. To read it without one, begin the address with http://.`,
      },
    ],
    [
      `http://${nobody}/`,
      { error: `Quintabel couldn't find ${nobody}. Check the address, and that this PC is online.` },
    ],
  ]
  await Promise.all(cases.map(async ([address, answer]) => assert.deepEqual(await fetchAddress(address, 1500), answer)))
})

test('reading stops at 64 MB, announced or not', async () => {
  const tooBig = { error: 'That page is too big for Quintabel to read (over 64 MB).' }
  assert.deepEqual(await fetchAddress(`${site}/announced`), tooBig)
  assert.deepEqual(await fetchAddress(`${site}/endless`), tooBig)
  const most = await fetchAddress(`${site}/most`)
  assert.ok('base64' in most && most.base64.length === Math.ceil((64 * MB) / 3) * 4)
})
