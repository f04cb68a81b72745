/** A formula that cannot be read. Its message is short enough to follow "There's a problem with this formula." */
export class ParseError extends Error {
  override readonly name = 'ParseError'
}
