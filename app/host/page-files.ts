// The files of the window page: its code and styles are bundled when the program starts, everything else
// comes from the disk as it is.
import { readFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { PageFile } from '../toolkit/index.ts'

const UI = fileURLToPath(new URL('../src/ui', import.meta.url))
const ICON = fileURLToPath(new URL('../build/icon.png', import.meta.url))

/** A page can reach every file of its user, so it runs only the program's own code, whatever a workbook holds. */
const POLICY = "script-src 'self' blob:; object-src 'none'; base-uri 'none'; form-action 'none'"

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.png', 'image/png'],
  ['.svg', 'image/svg+xml'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
])

const typeOf = (path: string): string => TYPES.get(extname(path) || path) ?? 'application/octet-stream'

/** Bundles the window page: what `main.ts` and `style.css` need, by path below the page's address. */
export async function bundlePage(): Promise<Map<string, PageFile>> {
  const { outputFiles } = await build({
    entryPoints: [join(UI, 'main.ts'), join(UI, 'style.css')],
    outdir: '/',
    bundle: true,
    write: false,
    format: 'esm',
    target: 'chrome120',
    sourcemap: 'inline',
    loader: { '.woff': 'file', '.woff2': 'file', '.png': 'file', '.svg': 'file' },
    assetNames: 'assets/[name]-[hash]',
    logLevel: 'silent',
  })
  return new Map(
    outputFiles.map(file => {
      const path = file.path.replace(/^[A-Z]:/, '').replaceAll('\\', '/')
      return [path, { type: typeOf(path), bytes: file.contents }]
    }),
  )
}

/** What is shown in place of a page whose code cannot be bundled. */
function problem(failure: Error): Map<string, PageFile> {
  const message = `The window page has mistakes.\n\n${failure.message}`
  return new Map([['/main.js', { type: typeOf('.js'), bytes: `document.body.innerText = ${JSON.stringify(message)}` }]])
}

/** Answers requests for the page's files; `fresh` bundles anew for each window, for work on the page. */
export function pageFiles(resources: string, fresh: boolean): (path: string) => Promise<PageFile | null> {
  let bundled = bundlePage().catch(problem)
  let first = true

  const find = async (path: string): Promise<string | null> => {
    if (path === '/') return join(UI, 'index.html')
    if (path === '/icon.png' || path === '/favicon.ico') return ICON
    const [, folder, name = ''] = /^\/(data)\/([^/\\]+)$/.exec(path) ?? []
    return folder ? join(resources, basename(name)) : null
  }

  return async path => {
    if (path === '/' && fresh && !first) bundled = bundlePage().catch(problem)
    if (path === '/') first = false
    const made = (await bundled).get(path)
    if (made) return made
    const file = await find(path)
    const bytes = file && (await readFile(file).catch(() => null))
    return bytes ? { type: typeOf(file), bytes, policy: POLICY } : null
  }
}
