// A window's page with the larger building blocks in reach, as `kit`, for tests of what no feature shows yet.
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { openPage, type Page } from './page.ts'

const FILES = ['surface', 'code-box', 'long-table', 'elements', 'menus', 'tick-list'] as const
type Kit = typeof import('../src/ui/widgets/surface.ts') &
  typeof import('../src/ui/widgets/code-box.ts') &
  typeof import('../src/ui/widgets/long-table.ts') &
  typeof import('../src/ui/widgets/elements.ts') &
  typeof import('../src/ui/widgets/menus.ts') &
  typeof import('../src/ui/widgets/tick-list.ts')

declare global {
  var kit: Kit
}

/** Opens a page that has them. */
export async function openKit(): Promise<Page> {
  const page = await openPage({ width: 1200, height: 800 })
  const contents = FILES.map(name => `export * from './${name}.ts'`).join('\n')
  const stdin = { contents, resolveDir: fileURLToPath(new URL('../src/ui/widgets', import.meta.url)) }
  const { outputFiles } = await build({ stdin, bundle: true, format: 'iife', globalName: 'kit', write: false })
  await page.addScriptTag({ content: outputFiles[0]!.text })
  return page
}
