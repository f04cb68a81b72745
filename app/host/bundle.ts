// The code and styles of the window page in the few files that a page loads fast. A bundle is kept for the
// next start, which uses it for as long as all its sources are as they were.
import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { mkdir, readFile } from 'node:fs/promises'
import nodePath, { dirname, extname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { deserialize, serialize } from 'node:v8'
import type { OutputFile, Plugin } from 'esbuild'
import type { PageFile } from '../toolkit/index.ts'
import { removeLeftOvers, writeWhole } from './write-file.ts'

/** Folder of the window page's sources. */
export const UI = fileURLToPath(new URL('../src/ui', import.meta.url))

const TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json'],
  ['.txt', 'text/plain; charset=utf-8'],
  ['.png', 'image/png'],
  ['.mp4', 'video/mp4'],
  ['.svg', 'image/svg+xml'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
])

/** What a file of the page is, by its extension. */
export const typeOf = (path: string): string => TYPES.get(extname(path)) ?? 'application/octet-stream'

/** Files by path below the page's address. */
export type Bundle = Map<string, PageFile>

interface Kept {
  /** The page's sources, as a folder: several copies of the program may keep their page in one place. */
  ui: string
  files: Bundle
  sources: string[]
  /** Checksum of all sources. */
  state: string
}

function stateOf(sources: string[]): string {
  const hash = createHash('sha256')
  for (const path of sources) hash.update(path).update(readFileSync(path))
  return hash.digest('hex')
}

const MAIN = join(UI, 'main.ts')

/**
 * The folder in which the bundler seems to put the page's files, and the address of each. It writes nothing there, but
 * takes only a full path, which on Windows begins with a drive.
 */
export function outputIn(ui: string, path = nodePath) {
  const folder = path.join(ui, 'page')
  return { folder, addressOf: (file: string) => `/${path.relative(folder, file).replaceAll(path.sep, '/')}` }
}
const OUTPUT = outputIn(UI)

/**
 * The start comes as two files of about one size, which the browser reads at the same time: the engine, as far as
 * these modules reach, and the window.
 */
const ENGINE = [
  'functions/catalog/index.ts',
  'data/slicers/index.ts',
  'drawing/chart/index.ts',
  'drawing/controls.ts',
  'files/text/read.ts',
  'snapshot/drawings.ts',
  'edit/tables/rows.ts',
  'edit/sort/sort-block.ts',
  'pages/layout.ts',
]
const PART = 'part'

/**
 * What `import()` names becomes a part of the page that loads later. The bundler puts code that several parts share
 * into files of its own, dozens of them, and the start would wait for each. Here every part seems to import the start:
 * then all that the start needs is shared by the same parts, and stays in one file.
 */
const parts: Plugin = {
  name: PART,
  setup(build) {
    build.onResolve({ filter: /^\./ }, ({ kind, resolveDir, path }) =>
      kind === 'dynamic-import' ? { path: join(resolveDir, path), namespace: PART } : null,
    )
    build.onLoad({ filter: /./, namespace: PART }, ({ path }) => ({
      contents: `import ${JSON.stringify(MAIN)}\nexport * from ${JSON.stringify(path)}`,
      resolveDir: dirname(path),
    }))
  },
}

/**
 * Files by their addresses. The bundler's files for the window and the engine only name the ones that hold their code:
 * those take their places.
 */
function filesOf(outputs: readonly OutputFile[]): Bundle {
  const files = outputs.map(({ path, contents, text }) => {
    const address = OUTPUT.addressOf(path)
    return { address, contents, text: address.endsWith('.js') ? text : null }
  })
  const chunksOf = (address: string): string[] => {
    const text = files.find(file => file.address === address)?.text ?? ''
    return Array.from(text.matchAll(/^import\s*"\.\/(chunk-\w+\.js)"/gm), ([, chunk]) => chunk!)
  }
  const names = new Map(chunksOf('/main.js').map(chunk => [chunk, 'main.js']))
  for (const chunk of chunksOf('/stdin.js')) names.set(chunk, 'engine.js')

  const bundle: Bundle = new Map()
  for (const { address, contents, text } of files) {
    if (address === '/main.js' || address === '/stdin.js') continue
    const own = `/${names.get(address.slice(1)) ?? address.slice(1)}`
    const bytes =
      text === null ? contents : text.replace(/(?<="\.\/)chunk-\w+\.js(?=")/g, chunk => names.get(chunk) ?? chunk)
    bundle.set(own, { type: typeOf(own), bytes })
  }
  return bundle
}

/** How many bundles are being made: all by one process of the bundler, which takes hundreds of megabytes. */
let making = 0

async function bundle(isForWork: boolean): Promise<Omit<Kept, 'state'>> {
  const { build, stop } = await import('esbuild')
  making++
  const { outputFiles, metafile } = await build({
    entryPoints: [MAIN, join(UI, 'style.css')],
    stdin: { contents: ENGINE.map(path => `import './${path}'`).join('\n'), resolveDir: join(UI, '../engine') },
    absWorkingDir: UI,
    outdir: OUTPUT.folder,
    bundle: true,
    splitting: true,
    plugins: [parts],
    write: false,
    metafile: true,
    format: 'esm',
    target: 'chrome120',
    sourcemap: isForWork && 'inline',
    // Names stay: they tell where something went wrong.
    minifyWhitespace: !isForWork,
    minifySyntax: !isForWork,
    loader: { '.woff': 'file', '.woff2': 'file', '.png': 'file', '.svg': 'file' },
    assetNames: 'assets/[name]-[hash]',
    logLevel: 'silent',
  }).finally(async () => {
    if (--making === 0) await stop()
  })
  const inputs = Object.keys(metafile.inputs).filter(path => !path.startsWith(`${PART}:`) && path !== '<stdin>')
  // What is said here about how to bundle counts as a source, too.
  const sources = [import.meta.filename, ...inputs.map(path => resolve(UI, path))]
  return { ui: UI, files: filesOf(outputFiles), sources }
}

/** Bundles the page as it is now, with what developer tools need to show its sources. */
export const bundlePage = async (): Promise<Bundle> => (await bundle(true)).files

/** The page's bundle, from the file where the last one is kept if that still holds. */
export async function keptBundle(path: string): Promise<Bundle> {
  try {
    const kept: Kept = deserialize(await readFile(path))
    if (kept.ui === UI && stateOf(kept.sources) === kept.state) return kept.files
  } catch {
    // None is kept, it is damaged, or a source is gone.
  }
  const began = Date.now()
  const made = await bundle(false)
  keep(path, made, began).catch(() => {})
  return made.files
}

async function keep(path: string, made: Omit<Kept, 'state'>, began: number): Promise<void> {
  // A source that was written meanwhile may be in it as it was before.
  if (made.sources.some(source => statSync(source).mtimeMs >= began)) return
  const kept: Kept = { ...made, state: stateOf(made.sources) }
  await mkdir(dirname(path), { recursive: true })
  await removeLeftOvers(dirname(path))
  await writeWhole(path, serialize(kept))
}
