// Who may know whom: the engine knows only itself, the window knows the engine and the bridge's
// types, the host knows its toolkit and the bridge, the toolkit knows nothing of the program.
// Inside the window and inside the engine a floor uses only those below it.
import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

/** For each part of the program, the parts and packages it may import. */
const MAY_IMPORT: Record<string, RegExp> = {
  'app/src/engine/': /^(app\/src\/engine\/)/,
  'app/src/ui/': /^(app\/src\/(ui|engine)\/|app\/(bridge|runnable)\.ts$|package:@fontsource\/)/,
  'app/toolkit/': /^(app\/toolkit\/|package:node:)/,
  'app/host/': /^(app\/(host|toolkit)\/|app\/(bridge|runnable)\.ts$|package\.json$|package:node:|package:esbuild$)/,
  'app/main.ts': /^(app\/(host|toolkit)\/|app\/bridge\.ts$|package:node:)/,
  'app/bridge.ts': /^$/,
  'app/runnable.ts': /^$/,
}

/** The floors of the window, the lowest first. */
const FLOORS = ['widgets', 'window', 'sheet', 'frame', 'features']
/** Those of the engine. Its modules may import types from everywhere in it: types leave nothing to load. */
const ENGINE_FLOORS = [
  'core',
  'parser',
  'styles',
  'tables',
  'evaluate',
  'format',
  'workbook',
  'drawing',
  'encryption',
  'snapshot',
  'rules',
  'filters',
  'edit',
  'functions',
  'data',
  'analysis',
  'pages',
  'macros',
  'files',
  'review',
]

const floorIn = (floors: readonly string[], root: string, path: string): number =>
  path.startsWith(root) ? floors.indexOf(path.slice(root.length).split('/')[0]!) : -1

function climbs(path: string, target: string, isTypeOnly: boolean): boolean {
  const isAbove = (floors: readonly string[], root: string): boolean => {
    const floor = floorIn(floors, root, path)
    return floor >= 0 && floorIn(floors, root, target) > floor
  }
  return isAbove(FLOORS, 'app/src/ui/') || (!isTypeOnly && isAbove(ENGINE_FLOORS, 'app/src/engine/'))
}

/** Whether an import or export names nothing but types. */
function namesTypesOnly(statement: string): boolean {
  if (/^(?:import|export)\s+type\s/.test(statement)) return true
  const names = /^(?:import|export)\s*\{([^}]*)\}/.exec(statement)?.[1]?.split(',')
  return names?.every(name => /^\s*(?:type\s|$)/.test(name)) ?? false
}

/** One line for each import that crosses a border it may not cross; tests are free. */
export function checkImports(): string[] {
  const wrong: string[] = []
  for (const path of globSync('app/**/*.ts').map(file => file.replaceAll('\\', '/'))) {
    if (path.endsWith('.test.ts')) continue
    const rule = Object.entries(MAY_IMPORT).find(([part]) => path.startsWith(part))?.[1]
    if (!rule) continue
    const text = readFileSync(path, 'utf8')
    const imports = text.matchAll(/^(?:import|export)\s(?:[^'"=]*?\sfrom\s+)?['"]([^'"]+)['"]/gm)
    const parts = text.matchAll(/\bimport\(['"]([^'"]+)['"]\)/g)
    for (const [statement, from] of [...imports, ...parts]) {
      const target = from!.startsWith('.') ? join(dirname(path), from!) : `package:${from}`
      if (!rule.test(target) || climbs(path, target, namesTypesOnly(statement))) {
        wrong.push(`${path} may not import ${from}`)
      }
    }
  }
  return wrong
}
