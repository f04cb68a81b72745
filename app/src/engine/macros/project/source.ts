// The text of a module as files hold it has lines that the code editor never shows: a description at the top, and
// attributes under the headings of procedures. They are kept apart from the code and put back when it is written.
import type { MacroModule } from '../../workbook/macro-project.ts'

/** What tells a document module of the workbook from that of a sheet. */
const BASES = {
  workbook: '0{00020819-0000-0000-C000-000000000046}',
  sheet: '0{00020820-0000-0000-C000-000000000046}',
}

const HEADING =
  /^\s*(?:(?:public|private|friend|static)\s+)*(?:sub|function|property\s+(?:get|let|set))\s+([\p{L}_][\p{L}\p{M}\p{N}_]*)/iu
const PROCEDURE_ATTRIBUTE = /^attribute\s+([\p{L}_][\p{L}\p{M}\p{N}_]*)\.vb_/iu

const linesOf = (text: string): string[] => text.replace(/\r\n?/g, '\n').split('\n')

/** Whether the lines at the top say that the module belongs to the workbook. */
export const belongsToWorkbook = ({ header, isWorkbook }: MacroModule): boolean =>
  !!isWorkbook || header.some(line => line.includes(BASES.workbook))

/** Takes the text of a module apart. */
export function splitSource(text: string): Pick<MacroModule, 'code' | 'header' | 'procAttrs'> {
  const lines = linesOf(text)
  let at = 0
  let depth = 0
  for (; at < lines.length; at++) {
    const line = lines[at]!
    if (/^begin\b/i.test(line) || (depth > 0 && /^\s*begin(?:property)?\b/i.test(line))) depth++
    else if (depth > 0) depth -= /^\s*end(?:property)?\s*$/i.test(line) ? 1 : 0
    else if (!/^(?:version \d|attribute vb_)/i.test(line)) break
  }
  const procAttrs = new Map<string, string[]>()
  const code = lines.slice(at).filter(line => {
    const name = PROCEDURE_ATTRIBUTE.exec(line)?.[1]?.toLowerCase()
    if (name === undefined) return true
    procAttrs.set(name, [...(procAttrs.get(name) ?? []), line])
    return false
  })
  return {
    code: code.slice(0, code.findLastIndex(line => line !== '') + 1).join('\n'),
    header: lines.slice(0, at),
    procAttrs: Object.fromEntries(procAttrs),
  }
}

const attribute = (name: string, value: string | boolean): string =>
  `Attribute VB_${name} = ${typeof value === 'string' ? `"${value}"` : value ? 'True' : 'False'}`

/** The lines at the top of a module that has none yet. */
function defaultHeader(module: MacroModule): string[] {
  const { name, kind, isWorkbook } = module
  const first = attribute('Name', name)
  if (kind === 'document') {
    return [
      first,
      attribute('Base', isWorkbook ? BASES.workbook : BASES.sheet),
      attribute('GlobalNameSpace', false),
      attribute('Creatable', false),
      attribute('PredeclaredId', true),
      attribute('Exposed', true),
      attribute('TemplateDerived', false),
      attribute('Customizable', true),
    ]
  }
  if (kind !== 'class') return [first]
  const rest = ['GlobalNameSpace', 'Creatable', 'PredeclaredId', 'Exposed']
  return [first, ...rest.map(name => attribute(name, false))]
}

/** The whole text of a module, with its present name and the attributes of the procedures that are still there. */
export function joinSource(module: MacroModule): string {
  const lines = module.header.length > 0 ? [...module.header] : defaultHeader(module)
  const nameLine = lines.findIndex(line => /^attribute vb_name = /i.test(line))
  if (nameLine >= 0) lines[nameLine] = attribute('Name', module.name)
  const left = new Map(Object.entries(module.procAttrs))
  for (const line of module.code === '' ? [] : linesOf(module.code)) {
    lines.push(line)
    const name = HEADING.exec(line)?.[1]?.toLowerCase() ?? ''
    lines.push(...(left.get(name) ?? []))
    left.delete(name)
  }
  return `${lines.join('\r\n')}\r\n`
}
