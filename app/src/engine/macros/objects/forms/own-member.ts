// Members of a form that its own module names without Me in front: Caption = "Orders", Controls("Total"), Hide.
import {
  EMPTY,
  type HostFunction,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  VObject,
} from '../../language/index.ts'
import type { XUserForm } from './user-form.ts'

const METHODS: ReadonlySet<string> = new Set('show hide repaint move'.split(' '))
const PROPERTIES: ReadonlySet<string> = new Set(
  'caption left top width height insidewidth insideheight backcolor tag activecontrol controls startupposition'.split(
    ' ',
  ),
)

/** Stands for a property, so that it can be read, assigned to and followed by members. */
class XOwnMember extends VObject {
  readonly form: XUserForm
  readonly name: string
  constructor(form: XUserForm, name: string) {
    super()
    this.form = form
    this.name = name
  }
  private value(args: MacroArgs = []): MacroValue {
    return (this.form.get(this.name, args, this.form.rt) as MacroValue | undefined) ?? EMPTY
  }
  private get object(): VObject {
    const value = this.value()
    return value instanceof VObject ? value : this
  }
  override get typeName(): string {
    return this.object === this ? 'String' : this.object.typeName
  }
  override get(name: string, args: MacroArgs, rt: Runtime): MacroResult {
    return this.object === this ? super.get(name, args, rt) : this.object.get(name, args, rt)
  }
  override set(name: string, args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.object === this ? super.set(name, args, value, rt) : this.object.set(name, args, value, rt)
  }
  override items(rt: Runtime): Iterable<MacroValue> {
    return this.object === this ? super.items(rt) : this.object.items(rt)
  }
  override defaultGet(args: MacroArgs): MacroValue {
    return this.value(args)
  }
  override defaultSet(_args: MacroArgs, value: MacroValue, rt: Runtime): MacroResult {
    return this.form.set(this.name, [], value, rt)
  }
}

/** What such a name means; null when it is none. */
export function ownMember(form: XUserForm, name: string): VObject | HostFunction | null {
  if (METHODS.has(name)) return (args, rt) => form.get(name, args, rt)
  return PROPERTIES.has(name) ? new XOwnMember(form, name) : null
}
