// What a project knows of its macros beside their code: the key that runs each, and its description. Both stand in
// hidden lines under the procedure's heading, in the form that files have them.
import type { MacroModule } from '../../workbook/macro-project.ts'

export const SHORTCUT = 'VB_ProcData.VB_Invoke_Func'
export const DESCRIPTION = 'VB_Description'

type Described = Pick<MacroModule, 'name' | 'kind' | 'procAttrs'>

const NAME = String.raw`[\p{L}_][\p{L}\p{M}\p{N}_]*`
const SHORTCUT_LINE = new RegExp(
  String.raw`^attribute\s+(${NAME})\.VB_ProcData\.VB_Invoke_Func\s*=\s*"([a-z])\\n14"`,
  'iu',
)

/**
 * The macros that keys run, by "ctrl+" or "ctrl+shift+" and a lower-case letter. A capital letter in the file asks for
 * Shift. Of several macros with one key the last has it.
 */
export function shortcutsOf(modules: readonly Described[]): Map<string, string> {
  const shortcuts = new Map<string, string>()
  for (const { name: module, kind, procAttrs } of modules) {
    for (const line of Object.values(procAttrs).flat()) {
      const [, name, letter] = SHORTCUT_LINE.exec(line) ?? []
      if (name === undefined || letter === undefined) continue
      const low = letter.toLowerCase()
      shortcuts.set(`ctrl+${letter === low ? '' : 'shift+'}${low}`, kind === 'std' ? name : `${module}.${name}`)
    }
  }
  return shortcuts
}

/** The description of a procedure; empty without one. */
export function descriptionIn({ procAttrs }: Described, procedure: string): string {
  for (const line of procAttrs[procedure.toLowerCase()] ?? []) {
    const text = /VB_Description\s*=\s*"((?:[^"]|"")*)"/i.exec(line)?.[1]
    if (text !== undefined) return text.replaceAll('""', '"')
  }
  return ''
}

/** A text as attributes hold it. */
export const quoted = (text: string): string => `"${text.replace(/\r?\n/g, ' ').replaceAll('"', '""')}"`

/** Gives a procedure an attribute, or takes it away with null. `value` stands in the line as it is. */
export function setProcAttr(module: MacroModule, procedure: string, key: string, value: string | null): void {
  const low = procedure.toLowerCase()
  const start = `attribute ${low}.${key.toLowerCase()}`
  const isThis = (line: string): boolean => {
    const [name = ''] = line.split('=')
    return name.trim().replace(/\s+/g, ' ').toLowerCase() === start
  }
  const lines = (module.procAttrs[low] ?? []).filter(line => !isThis(line))
  if (value !== null) lines.push(`Attribute ${procedure}.${key} = ${value}`)
  if (lines.length > 0) module.procAttrs[low] = lines
  else delete module.procAttrs[low]
}
