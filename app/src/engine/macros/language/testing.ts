// Runs macro code in tests.
import { type Host, runSync, VbaProgram } from './index.ts'

/** What lines of code print, a line of text each; "?" is short for Debug.Print. Names need no declaration. */
export function printed(code: string, host: Host = {}): string[] {
  return printedBy(
    `Sub Main()\n${code.replace(/(^|[\n:]|Then|Else|^\d+)(\s*)\?/gm, '$1$2Debug.Print ')}\nEnd Sub`,
    host,
  )
}

/** What Main of a module prints, with classes beside it by their names. */
export function printedBy(code: string, host: Host = {}, classes: Readonly<Record<string, string>> = {}): string[] {
  const lines: string[] = []
  const sources = Object.entries(classes).map(([name, text]) => ({ name, kind: 'class' as const, code: text }))
  const program = new VbaProgram([{ name: 'Module1', code }, ...sources], {
    ...host,
    print: line => void lines.push(line),
  })
  if (program.errors[0]) throw program.errors[0]
  runSync(program.run('Main'))
  return lines
}
