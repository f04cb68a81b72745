// A server with a newer version of the program, whose installer only notes how it was started.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'

export interface FakeFeed {
  /** What the feed offers, as `latest.json`. */
  newest: { version: string; installers: Record<string, { file: string; sha256: string }> }
  /** The arguments of the installer, null while it was not started. */
  installed(): string | null
  end(): void
}

/** Serves version 99.0.0 and describes the feed in a resources folder, as the installer does. */
export async function fakeFeed(resources: string): Promise<FakeFeed> {
  mkdirSync(resources, { recursive: true })
  const note = join(resources, 'installed')
  const installer = `#!/bin/sh\necho "$@" > '${note}'\n`
  const sha256 = createHash('sha256').update(installer).digest('hex')
  const feed: FakeFeed = {
    newest: { version: '99.0.0', installers: { [process.platform]: { file: 'setup.run', sha256 } } },
    installed: () => (existsSync(note) && readFileSync(note, 'utf8').trim()) || null,
    end: () => void server.close(),
  }
  const server = createServer((request, response) => {
    response.end(request.url === '/feed/latest.json' ? JSON.stringify(feed.newest) : installer)
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  writeFileSync(join(resources, 'app-update.yml'), `url: http://127.0.0.1:${port}/feed/\n`)
  return feed
}
