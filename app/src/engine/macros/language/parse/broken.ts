// What a module that can't be read would have offered to the others, so that using it fails instead of being Empty.

const DECLARATION =
  /^\s*(?:(public|global|friend|private|dim)\s+)?(?:static\s+)?(sub|function|property\s+\w+|const|enum|withevents|declare\s+(?:ptrsafe\s+)?(?:sub|function))?\s*([a-z\u00c0-\uffff][\w\u00c0-\uffff]*)/i

/** Lower-case names of public procedures, variables, constants and members of enumerations. */
export function declaredNames(code: string): Set<string> {
  const names = new Set<string>()
  let inEnum = false
  for (const line of code.split(/\r\n|\r|\n/)) {
    const [, scope, kind, name] = DECLARATION.exec(line) ?? []
    if (/^\s*end\s+enum\b/i.test(line)) inEnum = false
    else if (inEnum && name) names.add(name.toLowerCase())
    else if (name) {
      const isPrivate =
        /private|dim/i.test(scope ?? '') ||
        (scope === undefined && !/^(?:sub|function|property|enum)/i.test(kind ?? ''))
      if (!isPrivate) names.add(name.toLowerCase())
      inEnum = /^enum$/i.test(kind ?? '')
    }
  }
  return names
}
