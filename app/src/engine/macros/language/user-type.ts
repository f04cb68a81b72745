// User-defined types (Type ... End Type). Their declarations are read, so that the rest of the module runs; their
// variables fail when they are used.
import { VbaError } from './errors.ts'
import { VObject } from './macro-values.ts'

/** The declared type that stands for all of them. */
export const USER_TYPE = 'type ... end type'

const refused = (): never => {
  throw new VbaError(0, 'User-defined types (Type ... End Type) are not supported in Quintabel yet.')
}

class UserTypeValue extends VObject {
  override get udfSafe(): boolean {
    return true
  }
  override get = refused
  override set = refused
  override defaultGet = refused
  override defaultSet = refused
  override items = refused
}

/** What every variable of such a type holds. */
export const USER_TYPE_VALUE: VObject = new UserTypeValue()
