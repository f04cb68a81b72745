// Undo and redo take the protection of a sheet off as they do everything else, but they ask for its password.
import { hasProtectionPassword } from '../../../engine/encryption/protection.ts'
import type { ForeignRecord } from '../../../engine/workbook/records.ts'
import type { App } from '../../app.ts'
import { wrap } from '../../compose.ts'
import { type Snapshot, sidesOf } from '../../window/undo/index.ts'
import { unlock, WRONG_FOR_SHEET } from './dialogs.ts'

/** A protection with a password that a sheet would lose on the way to another moment. */
function protectionLost({ wb }: App, to: Snapshot | undefined): ForeignRecord | undefined {
  for (const [uid, side] of to ? sidesOf(to) : []) {
    const now = wb.sheetByUid(uid)?.protection
    const isLost = now && JSON.stringify(side.protection) !== JSON.stringify(now)
    if (isLost && hasProtectionPassword(now)) return now
  }
  return undefined
}

export function installProtectedUndo(app: typeof App): void {
  for (const [name, nextOf] of [
    ['doUndo', (own: App) => own.undo.undos.at(-1)?.before],
    ['doRedo', (own: App) => own.undo.redos.at(-1)?.after],
  ] as const) {
    wrap(
      app,
      name,
      previous =>
        function () {
          const lost = this.editor.active ? undefined : protectionLost(this, nextOf(this))
          if (!lost) {
            previous.call(this)
            return
          }
          void unlock(this.dialogs, 'Unprotect Sheet', lost, WRONG_FOR_SHEET).then(isOpen => {
            if (isOpen) previous.call(this)
          })
        },
    )
  }
}
