// The same modules, edited in two windows: what was added in either stays.
import { isSameName } from '../../core/index.ts'
import type { MacroModule } from '../../workbook/macro-project.ts'
import { hasProc, proceduresOf } from './procedures.ts'

type Modules = readonly MacroModule[]
const named = (modules: Modules, { name }: MacroModule): MacroModule | undefined =>
  modules.find(module => isSameName(module.name, name))

/** My module with the procedures that others added to it. */
function withAdded(mine: MacroModule, theirs: MacroModule, before: MacroModule | undefined): MacroModule {
  const lines = theirs.code.split('\n')
  const added = proceduresOf(theirs.code).filter(
    ({ name }) => !hasProc(mine.code, name) && !hasProc(before?.code ?? '', name),
  )
  const texts = added.map(({ first, last }) => lines.slice(first, last + 1).join('\n'))
  const procAttrs = { ...mine.procAttrs }
  for (const { name } of added) {
    const own = theirs.procAttrs[name.toLowerCase()]
    if (own) procAttrs[name.toLowerCase()] = own
  }
  return { ...mine, code: [mine.code.trimEnd(), ...texts].filter(text => text !== '').join('\n\n'), procAttrs }
}

/** My modules with what others stored since `before`, when both were the same. */
export function mergeModules(before: Modules, mine: Modules, stored: Modules): MacroModule[] {
  const merged = mine.map(module => {
    const theirs = named(stored, module)
    const was = named(before, module)
    if (!theirs || theirs.code === was?.code) return module
    return module.code === was?.code ? theirs : withAdded(module, theirs, was)
  })
  return [...merged, ...stored.filter(module => !named(mine, module) && !named(before, module))]
}
