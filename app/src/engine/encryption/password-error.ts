// What keeps a file with a password closed.

/** "password": the user can try again. The others end the opening: no password would help. */
export type PasswordFailure = 'password' | 'format' | 'damaged' | 'empty'

export class PasswordError extends Error {
  readonly code: PasswordFailure
  constructor(code: PasswordFailure, message: string) {
    super(message)
    this.code = code
  }
}

const WRONG =
  'The password you supplied is not correct. Verify that the CAPS LOCK key is off and be sure to use the correct capitalization.'

export const wrongPassword = (): PasswordError => new PasswordError('password', WRONG)

/** Old programs kept this much of a password and ignored the rest. */
const OLD_LENGTH = 15

/**
 * Opens something with a password. When a long one is wrong, its first 15 characters are tried, too: that is
 * all that some programs took of it.
 */
export async function withPassword<T>(password: string, open: (password: string) => Promise<T> | T): Promise<T> {
  try {
    return await open(password)
  } catch (failure) {
    const isWrong = failure instanceof PasswordError && failure.code === 'password'
    if (!isWrong || password.length <= OLD_LENGTH) throw failure
    return open(password.slice(0, OLD_LENGTH))
  }
}
