// New modules for a project, and the one that takes new macros.
import type { MacroModule, MacroProject } from '../../workbook/macro-project.ts'
import { newModule } from '../../workbook/macro-project.ts'

type Modules = Pick<MacroProject, 'modules'>

/** The base with the smallest number that no module has yet. */
export function uniqueModuleName({ modules }: Modules, base: string): string {
  const used = new Set(modules.map(module => module.name.toLowerCase()))
  let n = 1
  while (used.has(`${base}${n}`.toLowerCase())) n++
  return `${base}${n}`
}

/** Adds an empty module to a project. */
export function addModule(project: Modules, kind: 'std' | 'class' | 'form' = 'std', base = 'Module'): MacroModule {
  const module = newModule(uniqueModuleName(project, base), kind)
  project.modules.push(module)
  return module
}

/** The last standard module of a project; a new one where there is none. */
export const moduleForCode = (project: Modules): MacroModule =>
  project.modules.findLast(({ kind }) => kind === 'std') ?? addModule(project)
