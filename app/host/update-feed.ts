// Where newer versions come from. The installer leaves `app-update.yml` among the program's resources, with
// one line "url: <address>". Below that address `latest.json` names the newest version and, for each
// system, the installer to download with its checksum:
//
//   { "version": "1.2.0", "installers": { "linux": { "file": "quintabel-1.2.0.run", "sha256": "…" } } }
//
// An installer started with --quiet asks nothing; --after=<process> makes it wait until that process has
// ended, and --start makes it start the program when it is done.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createReadStream, mkdirSync, readFileSync } from 'node:fs'
import { chmod, open, rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Host } from './requests.ts'

/** How long the feed may take to begin an answer. */
const ANSWER_LIMIT = 30_000

interface Installer {
  file: string
  sha256: string
}

interface Latest {
  version: string
  installers: Partial<Record<string, Installer>>
}

export interface UpdateFeed {
  /** The newest version for this system, null when there is none. */
  newestVersion(): Promise<string | null>
  /** Downloads the installer of a version that `newestVersion` gave, telling the share done; returns its path. */
  download(version: string, progress: (share: number) => void): Promise<string>
}

/** The feed of an installed copy; null for one that has no updates. */
export function openFeed({ resources, data }: Host['folders']): UpdateFeed | null {
  let description: string
  try {
    description = readFileSync(join(resources, 'app-update.yml'), 'utf8')
  } catch {
    return null
  }
  const address = /^url:\s*(\S+)/m.exec(description)?.[1]
  // An installer runs with all of its user's rights, so neither it nor its checksum may be changed on the way.
  if (!address || !/^(https:|http:\/\/127\.0\.0\.1[:/])/.test(address)) return null

  const folder = join(data, 'updates')
  let latest: Latest | null = null

  return {
    async newestVersion() {
      const response = await get(`${address.replace(/\/*$/, '')}/latest.json`)
      latest = (await response.json()) as Latest
      return latest.installers[process.platform] ? latest.version : null
    },
    async download(version, progress) {
      const installer = latest?.version === version ? latest.installers[process.platform] : undefined
      if (!installer) throw new Error('The update is not there any more.')
      const path = join(folder, basename(installer.file))
      if ((await checksum(path)) !== installer.sha256) {
        mkdirSync(folder, { recursive: true })
        await save(await get(new URL(installer.file, `${address.replace(/\/*$/, '')}/`).href), `${path}.part`, progress)
        if ((await checksum(`${path}.part`)) !== installer.sha256) throw new Error('The download is damaged.')
        await rename(`${path}.part`, path)
      }
      await chmod(path, 0o755)
      return path
    },
  }
}

async function get(address: string): Promise<Response> {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(new Error('The update server does not answer.')), ANSWER_LIMIT)
  try {
    const response = await fetch(address, { signal: stop.signal })
    if (!response.ok) throw new Error(`The update server answered "${response.status}".`)
    return response
  } finally {
    clearTimeout(timer)
  }
}

async function save(response: Response, path: string, progress: (share: number) => void): Promise<void> {
  const total = Number(response.headers.get('Content-Length')) || Number.POSITIVE_INFINITY
  const file = await open(path, 'w')
  try {
    let done = 0
    for await (const chunk of response.body ?? []) {
      await file.write(chunk)
      done += chunk.length
      progress(Math.min(1, done / total))
    }
  } finally {
    await file.close()
  }
}

/** SHA-256 of a file in hexadecimal; null when it cannot be read. */
async function checksum(path: string): Promise<string | null> {
  const hash = createHash('sha256')
  try {
    for await (const chunk of createReadStream(path)) hash.update(chunk)
    return hash.digest('hex')
  } catch {
    return null
  }
}

/** Starts a downloaded installer, which does its work when this process has ended. */
export function installUpdate(installer: string, restart: boolean): void {
  const args = ['--quiet', `--after=${process.pid}`, ...(restart ? ['--start'] : [])]
  spawn(installer, args, { detached: true, stdio: 'ignore' })
    .on('error', () => {})
    .unref()
}
