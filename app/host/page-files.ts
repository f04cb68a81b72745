// The files of the window page: its bundle, and everything else from the disk as it is.
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { PageFile } from '../toolkit/index.ts'
import { type Bundle, bundlePage, keptBundle, typeOf, UI } from './bundle.ts'

const ICON = fileURLToPath(new URL('../build/icon.png', import.meta.url))

/**
 * A page can reach every file of its user, so it runs only the program's own code and talks only to
 * the program, whatever a workbook holds.
 */
const POLICY = [
  "default-src 'self' data: blob:",
  "script-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

/** What is shown in place of a page whose code cannot be bundled. */
function problem(failure: Error): Bundle {
  const message = `The window page has mistakes.\n\n${failure.message}`
  return new Map([
    ['/main.js', { type: typeOf('main.js'), bytes: `document.body.innerText = ${JSON.stringify(message)}` }],
  ])
}

/** Answers requests for the page's files; `fresh` bundles again for each window, for work on the page. */
export function pageFiles(
  { local, resources }: { local: string; resources: string },
  fresh: boolean,
): (path: string) => Promise<PageFile | null> {
  const bundle = () => (fresh ? bundlePage() : keptBundle(join(local, 'page.bundle'))).catch(problem)
  let bundled = bundle()
  let first = true

  const find = (path: string): string | null => {
    if (path === '/') return join(UI, 'index.html')
    if (path === '/icon.png' || path === '/favicon.ico') return ICON
    const video = /^\/learn\/videos\/(\w+\.mp4)$/.exec(path)?.[1]
    if (video) return join(resources, 'videos', video)
    const name = /^\/data\/([^/\\]+)$/.exec(path)?.[1]
    return name ? join(resources, name) : null
  }

  return async path => {
    if (path === '/' && fresh && !first) bundled = bundle()
    if (path === '/') first = false
    const file = find(path)
    if (!file) return (await bundled).get(path) ?? null
    const bytes = await readFile(file).catch(() => null)
    return bytes && { type: typeOf(file), bytes, policy: POLICY }
  }
}
