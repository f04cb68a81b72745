// What the variables of a procedure hold, as texts.
import {
  type MacroValue,
  type Pause,
  toStr,
  typeName,
  VArray,
  VDate,
  VObject,
} from '../../../../engine/macros/language/index.ts'

const TYPES: { readonly [declared: string]: string } = {
  long: 'Long',
  integer: 'Integer',
  double: 'Double',
  single: 'Single',
  string: 'String',
  boolean: 'Boolean',
  date: 'Date',
  currency: 'Currency',
  byte: 'Byte',
  longlong: 'LongLong',
  object: 'Object',
}

/** A value as lists show it. */
function valueText(value: MacroValue, rt: Pause['prog']): string {
  try {
    if (value instanceof VArray) return `(${value.bounds.map(([lower, upper]) => `${lower} to ${upper}`).join(', ')})`
    if (value instanceof VObject && !(value instanceof VDate)) return `<${typeName(value)}>`
    return typeof value === 'string' ? `"${value}"` : toStr(value, rt)
  } catch {
    return '?'
  }
}

function typeText(value: MacroValue, declared: string | undefined): string {
  const type = declared === undefined ? undefined : TYPES[declared]
  if (type) return type
  const isOwn = value instanceof VArray || value instanceof VObject
  return isOwn ? typeName(value) : `Variant/${typeName(value)}`
}

/** Name, value and type of each variable; what a function returns comes last. */
export function localRows({ frame, proc, prog }: Pause): (readonly [name: string, value: string, type: string])[] {
  const own = proc.toLowerCase()
  const rows = [...frame.vars].map(([name, { v, type }]) => {
    const text = v === undefined ? '' : valueText(v, prog)
    return name === own
      ? ([proc, text, 'Return value'] as const)
      : ([name, text, v === undefined ? '' : typeText(v, type)] as const)
  })
  return [...rows.filter(([name]) => name !== proc), ...rows.filter(([name]) => name === proc)]
}
