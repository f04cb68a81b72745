// Protection and dictation, as the window itself calls them.

export const tools = {
  // protection and encryption
  /** Lets a dialog change the protection of a protected sheet. */
  allowProtected: false,
}
