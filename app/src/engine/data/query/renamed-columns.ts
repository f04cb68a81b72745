// Which columns of a query's result have other names than before, because its steps were changed. All that reads
// the result can follow them then.
import type { QueryStep } from '../../workbook/query-records.ts'

/**
 * What a step calls a column that it makes, in words that stay when the column gets another name; null for other
 * columns.
 */
function madeBy(step: QueryStep, name: string): string | null {
  const behind = (prefix: string): string | null => (name.startsWith(prefix) ? name.slice(prefix.length) : null)
  switch (step.type) {
    case 'custom':
      return name === (step.as || 'Custom') ? '' : null
    case 'index':
      return name === (step.as || 'Index') ? '' : null
    case 'merge':
      return name === (step.as || 'Merged') ? '' : null
    case 'duplicate':
      return name === (step.as || `Copy of ${step.col}`) ? '' : null
    case 'split':
      return behind(`${step.col}.`)
    case 'join':
      return step.prefix === '' ? null : behind(`${step.prefix ?? step.query}.`)
    case 'unpivot':
    case 'unpivotOther':
      return name === (step.attr ?? 'Attribute') ? 'name' : name === (step.value ?? 'Value') ? 'value' : null
    case 'group': {
      const made = step.aggs.find(aggregate => (aggregate.name || aggregate.op) === name)
      return made ? `${made.op} ${made.col ?? ''}` : null
    }
    default:
      return null
  }
}

/** What a column of the result was in the source, or at the step that made it. */
function originOf(steps: readonly QueryStep[], name: string): string {
  for (const step of steps.toReversed()) {
    if (step.type === 'rename') {
      name = Object.entries(step.cols).find(([, to]) => to === name)?.[0] ?? name
      continue
    }
    const made = madeBy(step, name)
    if (made !== null) return `${step.id} ${made}`
  }
  return ` ${name}`
}

/** The earlier names of columns that are the same ones under other names now, by their new names. */
export function renamedColumns(
  before: { readonly steps: readonly QueryStep[]; readonly names: readonly string[] },
  now: { readonly steps: readonly QueryStep[]; readonly names: readonly string[] },
): Map<string, string> {
  const origins = new Map(before.names.map(name => [originOf(before.steps, name), name]))
  return new Map(
    now.names.flatMap(name => {
      const old = origins.get(originOf(now.steps, name))
      return old === undefined || old === name ? [] : [[name, old] as const]
    }),
  )
}
