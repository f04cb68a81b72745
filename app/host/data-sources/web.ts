// Web pages and files that a query reads.
import type { DataFetchFailure, DataFetchReply } from '../../bridge.ts'
import { codeOf } from './failures.ts'

const MAX_BYTES = 64 * 1024 * 1024
const LIMIT = 30_000

const HEADERS = {
  'User-Agent': 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Quintabel',
  Accept: 'text/html,application/xhtml+xml,application/json,text/csv,text/plain;q=0.9,*/*;q=0.8',
}

const TOO_BIG: DataFetchFailure = { error: 'That page is too big for Quintabel to read (over 64 MB).' }

/** A whole body, or null as soon as it is longer than allowed. */
async function bytesOf(response: Response): Promise<Buffer | null> {
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of response.body ?? []) {
    size += piece.length
    if (size > MAX_BYTES) return null
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

function sentenceFor(failure: unknown, host: string): string {
  if (!(failure instanceof Error)) return `Quintabel couldn't reach ${host}.`
  if (failure.name === 'TimeoutError') return 'The web site took too long to answer (30 seconds).'
  const code = codeOf(failure.cause) || codeOf(failure)
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') {
    return `Quintabel couldn't find ${host}. Check the address, and that this PC is online.`
  }
  if (code === 'ECONNREFUSED') return `${host} refused the connection.`
  // Whatever answers there doesn't encrypt.
  if (code === 'ERR_SSL_PACKET_LENGTH_TOO_LONG' || code === 'ERR_SSL_WRONG_VERSION_NUMBER') {
    return `${host} has no secure connection. To read it without one, begin the address with http://.`
  }
  if (/CERT|SSL|TLS|UNABLE_TO_VERIFY/.test(code)) {
    return `${host} has a security certificate problem, so Quintabel didn't read it.`
  }
  return `Quintabel couldn't reach ${host}${code && ` (${code})`}.`
}

/** Reads a web address as a whole; `limit` is the time for all of it, in milliseconds. */
export async function fetchAddress(text: string, limit: number = LIMIT): Promise<DataFetchReply | DataFetchFailure> {
  const address = URL.parse(text.trim())
  if (!address) return { error: 'That is not a web address. It should start with http:// or https://' }
  if (!/^https?:$/.test(address.protocol)) {
    return { error: 'Only web addresses that start with http:// or https:// can be used.' }
  }
  // They would stand in the workbook, and go with it to other people.
  if (address.username || address.password) {
    return {
      error:
        "Addresses with a user name or password can't be used. Leave them out, or save the file and get its data from there.",
    }
  }
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(new DOMException('Too late', 'TimeoutError')), limit)
  try {
    const response = await fetch(address, { headers: HEADERS, signal: stop.signal })
    const { status, statusText, url, headers } = response
    if (!response.ok) return { error: `The web site answered "${status} ${statusText || 'error'}".`, status }
    if (Number(headers.get('Content-Length')) > MAX_BYTES) return TOO_BIG
    const bytes = await bytesOf(response)
    if (!bytes) return TOO_BIG
    return { base64: bytes.toString('base64'), contentType: headers.get('Content-Type') ?? '', url, status }
  } catch (failure) {
    return { error: sentenceFor(failure, address.host) }
  } finally {
    clearTimeout(timer)
    stop.abort()
  }
}
