// The password that is needed to open the document. It is kept in the window only: files and recovery copies are
// encrypted with it, whatever saves them, and it goes with the document when another one takes its place.
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { inp, labelOf, remark, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { codeOf, FileError, fileMessageOf } from '../files/file-error.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'
import { notesOf } from '../files/load-notes.ts'
import { fileNameOf } from '../files/paths.ts'

const state: {
  /** The password of the document's file; null without one. It is never empty. */
  filePassword: string | null
} = { filePassword: null }

/** Formats that can have a password. */
const LOCKABLE = /\.(xlsx|xlsm|quinta)$/i

const TITLE = 'Encrypt Document'
const LOST = 'Caution: If you lose or forget the password, it cannot be recovered.'
const KEEP = 'Keep a list of your passwords and their file names in a safe place. (Passwords are case-sensitive.)'

/** Encrypts a text on its way; the cipher loads with the first password. */
async function* locked(text: AsyncIterable<string>, password: string): AsyncGenerator<string> {
  const { encryptQuinta } = await import('../../../engine/encryption/native-envelope.ts')
  yield* encryptQuinta(text, password)
}

/** Asks for a new password, empty for none; null when the user changes nothing. */
async function newPassword({ dialogs, filePassword }: App): Promise<string | null> {
  const box = inp('', { type: 'password', autocomplete: 'off' })
  const body = stack(
    el('b', null, 'Encrypt the contents of this file'),
    labelOf(box, 'Password:'),
    box,
    filePassword !== null && remark('To remove the password, delete it and click OK.'),
    el('div', { class: 'caution' }, `${LOST} ${KEEP}`),
  )
  if (!(await dialogs.form(TITLE, body, { width: 380 }))) return null
  if (box.value === '') return ''
  const again = await dialogs.password('Confirm Password', 'Reenter password:', { note: LOST })
  if (again === null || again === box.value) return again
  await dialogs.alert("The passwords you typed don't match. Try again.", TITLE)
  return null
}

/** Takes the copy of unsaved work out of the way that another password opens, or none. */
async function renewCopy(app: App): Promise<void> {
  if (app.options.autoRecoverMinutes === 0) await app.api.recoverDelete(app.recoverId)
  else await app.keepCopy()
}

const operations = {
  ...state,

  /**
   * Asks for the password of a file until `tryIt` takes one, which it does by not throwing. Returns the password and
   * what `tryIt` made of it; throws with the code "cancel" when the user gives up.
   */
  async askOpenPassword<T>(
    this: App,
    name: string,
    tryIt: (password: string) => Promise<T> | T,
  ): Promise<{ pw: string; out: T }> {
    const tried: { result?: { out: T } | { failure: unknown } } = {}
    const check = async (password: string): Promise<string | null> => {
      try {
        tried.result = { out: await tryIt(password) }
      } catch (failure) {
        if (codeOf(failure) === 'password') return fileMessageOf(failure)
        tried.result = { failure }
      }
      return null
    }
    const note = 'Type the password to open it.'
    const pw = await this.dialogs.password('Password', `'${name}' is protected.`, { note, check })
    const { result } = tried
    if (pw === null || !result) throw new FileError('cancelled', 'cancel')
    if ('failure' in result) throw result.failure
    return { pw, out: result.out }
  },
  /** Opens a package that has a password, which the user is asked for; null when it has none. */
  async openEncryptedXlsx(
    this: App,
    bytes: Uint8Array,
    path: string | null,
  ): Promise<{ bytes: Uint8Array<ArrayBuffer>; password: string } | null> {
    const { decryptPackage, isEncryptedPackage } = await import('../../../engine/encryption/encrypted-package.ts')
    if (!isEncryptedPackage(bytes)) return null
    const { pw, out } = await this.askOpenPassword(nameOf(path), password => decryptPackage(bytes, password))
    return { bytes: out, password: pw }
  },
  /** The text inside a native file that has a password, which the user is asked for; null when it has none. */
  async openEncryptedQuinta(
    this: App,
    record: { readonly [member: string]: unknown },
    path: string | null,
  ): Promise<{ text: string; password: string } | null> {
    const { encrypted } = record
    if (encrypted === undefined) return null
    const { decryptQuinta } = await import('../../../engine/encryption/native-envelope.ts')
    const { pw, out } = await this.askOpenPassword(nameOf(path), password => decryptQuinta(encrypted, password))
    return { text: out, password: pw }
  },
  /** The bytes of a package, encrypted when the document has a password. */
  async encryptXlsxBytes(this: App, bytes: Uint8Array): Promise<Uint8Array> {
    const { filePassword } = this
    if (filePassword === null) return bytes
    const { encryptPackage } = await import('../../../engine/encryption/encrypted-package-write.ts')
    return encryptPackage(bytes, filePassword)
  },
  /** The text of a native file, encrypted when the document has a password. */
  quintaText(this: App, text: AsyncIterable<string>): AsyncIterable<string> {
    return this.filePassword === null ? text : locked(text, this.filePassword)
  },

  /** Has the user set, change or remove the password of the document. It takes effect when the document is saved. */
  async encryptWithPassword(this: App): Promise<void> {
    const password = await newPassword(this)
    if (password === null || (password === '' && this.filePassword === null)) return
    this.filePassword = password || null
    this.markDirty()
    if (password === '') toast('The password to open this workbook was removed. Save to keep the change.')
    else if (this.filePath !== null && !LOCKABLE.test(this.filePath)) {
      toast(
        'Only Quintabel (.quinta) and Excel (.xlsx, .xlsm) files can have a password. Save in one of those formats.',
        6000,
      )
    } else toast('A password is now required to open this workbook. Save to keep the change.', 5000)
    this.refreshProtectInfo?.()
    await renewCopy(this)
  },
}
type Passwords = typeof operations
declare module '../../app.ts' {
  interface App extends Passwords {}
}

const nameOf = (path: string | null): string => (path ? fileNameOf(path) : 'This workbook')

export function installPasswords(app: typeof App): void {
  extend(app, operations)
  hearOfWorkbooks('passwords', {
    after(app, wb) {
      const notes = notesOf(wb)
      // Some files open with an empty password. None can be written with one.
      app.filePassword = notes.password || null
      notes.password = undefined
      app.updateTitle()
    },
  })
  wrap(
    app,
    'writeTo',
    previous =>
      async function (path, request) {
        const isWritten = await previous.call(this, path, request)
        if (isWritten && this.filePassword !== null && !LOCKABLE.test(path)) {
          toast(`${fileNameOf(path)} opens without the password: files of its kind can't have one.`, 7000)
        }
        return isWritten
      },
  )
}
