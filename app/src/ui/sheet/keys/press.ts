// One press of a key as the tables of shortcuts name it: by the character that it produces on the user's
// keyboard, letters in lower case, or by its name.
import type { App } from '../../app.ts'
import { isCharacter, isThirdLevel } from '../../widgets/characters.ts'
import { type Call, perform } from '../../window/calls.ts'

export interface Press {
  key: string
  /** Ctrl, or the Command key. */
  ctrl: boolean
  shift: boolean
  alt: boolean
}

/** Whether an input method has taken a press for itself. */
export const isTaken = (event: KeyboardEvent): boolean => event.key === 'Process'

/** The Latin letter of a key that has one of another alphabet, or that an input method has taken. */
function latin(event: KeyboardEvent): string {
  const { key, code } = event
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  return letter && (isTaken(event) || (key.length === 1 && key > '\u{24f}')) ? letter : key
}

/** What the row of digits gives with Shift where most shortcuts come from. */
const ABOVE_DIGITS = ')!@#$%^&*('

/**
 * What a key of the row of digits means with Ctrl: its digit, also on keyboards that need Shift for it. With Shift it
 * is the character that the keyboard gives, unless that is the digit.
 */
function digitKey({ key, code, shiftKey }: KeyboardEvent): string | null {
  const digit = /^Digit(\d)$/.exec(code)?.[1]
  if (!digit) return null
  if (!shiftKey) return digit
  return key === digit ? ABOVE_DIGITS[Number(digit)]! : null
}

export function pressOf(event: KeyboardEvent): Press {
  const { shiftKey: shift } = event
  if (isThirdLevel(event)) return { key: event.key, ctrl: false, shift, alt: false }
  const ctrl = event.ctrlKey || event.metaKey
  const key = (ctrl && digitKey(event)) || (ctrl || event.altKey ? latin(event) : event.key)
  return { key: key === ' ' ? 'Space' : key.length === 1 ? key.toLowerCase() : key, ctrl, shift, alt: event.altKey }
}

/**
 * Whether a press is the decimal key of the number pad, which gives a comma on many keyboards: numbers have a point
 * here.
 */
export const isDecimalKey = ({ code, key }: KeyboardEvent): boolean => code === 'NumpadDecimal' && key === ','

/** The character that a press on the grid types into the active cell, or null. */
export function typedCharacter(event: KeyboardEvent): string | null {
  if (!isCharacter(event)) return null
  return isDecimalKey(event) ? '.' : event.key
}

/** Rows and columns that an arrow key goes. */
export const ARROWS: ReadonlyMap<string, readonly [dr: number, dc: number]> = new Map([
  ['ArrowUp', [-1, 0]],
  ['ArrowDown', [1, 0]],
  ['ArrowLeft', [0, -1]],
  ['ArrowRight', [0, 1]],
])

/** What a shortcut does: the id of a command, or something of its own. */
export type KeyCommand = string | Call | ((app: App, press: Press) => void)

export function run(app: App, command: KeyCommand, press: Press): void {
  if (typeof command === 'string') app.ribbon.exec(command)
  else if (typeof command === 'function') command(app, press)
  else perform(app, command)
}

/**
 * Shortcuts in the order in which they are tried. "Alt+F5" needs the modifiers it names, "-Ctrl" forbids one,
 * and the others may be held or not.
 */
export type Shortcuts = readonly (readonly [keys: string, command: KeyCommand])[]

interface Shortcut {
  command: KeyCommand
  fits: (press: Press) => boolean
}

/** Finds what a press does in a list of shortcuts. */
export function finder(shortcuts: Shortcuts): (press: Press) => KeyCommand | undefined {
  const byKey = new Map<string, Shortcut[]>()
  for (const [keys, command] of shortcuts) {
    const modifiers = keys.split('+')
    const key = modifiers.pop()!
    const fits = ({ ctrl, shift, alt }: Press): boolean => {
      const held = [ctrl && 'Ctrl', shift && 'Shift', alt && 'Alt']
      return modifiers.every(name => (name.startsWith('-') ? !held.includes(name.slice(1)) : held.includes(name)))
    }
    byKey.set(key, [...(byKey.get(key) ?? []), { command, fits }])
  }
  return press => byKey.get(press.key)?.find(({ fits }) => fits(press))?.command
}
