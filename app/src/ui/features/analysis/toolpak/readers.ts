// Reads the fields of a tool's dialog. What is wrong with one ends the tool with a sentence that names it.
import { readRef } from '../../../../engine/analysis/references.ts'
import { ToolError } from '../../../../engine/analysis/toolpak/index.ts'
import type { RangeRef } from '../../../../engine/core/index.ts'
import type { Sheet } from '../../../../engine/workbook/sheet.ts'

/** The fields of a dialog by their keys: texts, and whether boxes are ticked. `p` has a distribution's parameters. */
export interface ToolFields {
  readonly [key: string]: string | boolean | { readonly [parameter: string]: string } | undefined
  readonly p?: { readonly [parameter: string]: string }
}

/** A sentence about one field, which gets the focus when the sentence was read. */
export class FieldError extends ToolError {
  readonly key: string
  constructor(key: string, message: string) {
    super(message)
    this.key = key
  }
}

const NUMBER = /^(?:[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|0(?:x[\da-f]+|o[0-7]+|b[01]+))$/i
const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

export class FieldReader {
  readonly fields: ToolFields
  /** The sheet that references without a sheet name are about. */
  readonly base: Sheet
  constructor(fields: ToolFields, base: Sheet) {
    this.fields = fields
    this.base = base
  }

  /** The text of a field, or of a parameter of the distribution ("p.mean"). */
  text(key: string): string {
    const value = key.startsWith('p.') ? this.fields.p?.[key.slice(2)] : this.fields[key]
    return typeof value === 'string' ? value : ''
  }
  isOn(key: string): boolean {
    return this.fields[key] === true
  }
  range(key: string, what: string, example = '$A$1:$B$10'): RangeRef {
    const range = readRef(this.text(key), this.base)
    if (range === null) throw new FieldError(key, `Enter the ${what}.`)
    if (!range) throw new FieldError(key, `The ${what} must be a reference to cells, like ${example}.`)
    return range
  }
  rangeIfAny(key: string): RangeRef | null {
    const range = readRef(this.text(key), this.base)
    if (range === undefined) throw new FieldError(key, "That range isn't a reference to cells.")
    return range
  }
  /** A number; without a default the field must not be empty. */
  number(key: string, what: string, byDefault?: number): number {
    const text = this.text(key).trim()
    if (text === '') {
      if (byDefault === undefined) throw new FieldError(key, `Enter ${what}.`)
      return byDefault
    }
    const value = NUMBER.test(text) ? Number(text) : Number.NaN
    if (!Number.isFinite(value)) throw new FieldError(key, `${capital(what)} must be a number.`)
    return value
  }
  /** The number of an option; undefined while it isn't ticked. */
  option(key: string, number: string, what: string): number | undefined {
    return this.isOn(key) ? this.number(number, what) : undefined
  }
}
