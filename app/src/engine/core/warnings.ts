/**
 * What a reader of files has to tell the user, each sentence once. A sentence says what is missing; the errors behind
 * them say why, and are kept for developers.
 */
export class Warnings extends Set<string> {
  readonly failures: unknown[] = []

  /** `failure` is what was thrown, if that is why the user must be told. */
  override add(sentence: string, failure?: unknown): this {
    if (failure !== undefined) this.failures.push(failure)
    return super.add(sentence)
  }

  /** What a reader finds; when it fails or finds nothing, the user is told the sentence, and all else is read on. */
  guard<T>(sentence: string, read: () => T | null): T | null {
    let failure: unknown
    try {
      const found = read()
      if (found !== null) return found
    } catch (error) {
      failure = error
    }
    this.add(sentence, failure)
    return null
  }
}
