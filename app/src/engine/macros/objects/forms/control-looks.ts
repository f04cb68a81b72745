// The letters and pictures of a form's controls, as macros see them.
import { type MacroArgs, type MacroResult, type MacroValue, type Runtime, VObject } from '../../language/index.ts'
import { bool, type Member, type Members, ModelObject, members, num, str } from '../model-object.ts'
import type { XFormControl } from './control.ts'

/** How a picture fills its control, as macros number it. */
export const SIZE_MODES = { clip: 0, stretch: 1, zoom: 3 } as const

/** A picture that macros hand from one control to another. */
export class XPicture extends VObject {
  readonly address: string
  constructor(address: string) {
    super()
    this.address = address
  }
  override get typeName(): string {
    return 'Picture'
  }
  /** Assigned without Set, its address arrives. */
  override defaultGet(): MacroValue {
    return this.address
  }
}

const mark = (key: 'bold' | 'italic' | 'underline'): Member<XFont> => ({
  read: ({ control }) => control.state.font[key] === true,
  write: ({ control }, v, rt) => void (control.state.font[key] = bool(v, rt)),
})
const OF_FONT = members<XFont>({
  name: {
    read: ({ control }) => control.state.font.name ?? 'Tahoma',
    write: ({ control }, v, rt) => void (control.state.font.name = str(v, rt)),
  },
  size: {
    read: ({ control }) => control.state.font.size ?? 8,
    write: ({ control }, v, rt) => void (control.state.font.size = num(v, rt)),
  },
  bold: mark('bold'),
  italic: mark('italic'),
  underline: mark('underline'),
  strikethrough: { read: () => false, write: () => undefined },
  weight: {
    read: ({ control }) => (control.state.font.bold ? 700 : 400),
    write: ({ control }, v, rt) => void (control.state.font.bold = num(v, rt) >= 700),
  },
  charset: { read: () => 0, write: () => undefined },
})

/** The letters of a control. */
export class XFont extends ModelObject {
  readonly control: XFormControl
  constructor(control: XFormControl) {
    super(control.om)
    this.control = control
  }
  override get typeName(): string {
    return 'Font'
  }
  override get members(): Members<ModelObject> {
    return OF_FONT
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    const result = super.set(name, args, value, rt)
    this.control.changed()
    return result
  }
  override defaultGet(): MacroValue {
    return this.control.state.font.name ?? 'Tahoma'
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.set('name', [], value, rt)
  }
}
