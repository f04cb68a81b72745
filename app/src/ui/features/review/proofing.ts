// What helps people to find mistakes before others do: AutoCorrect while they type, and tools that load when they are
// first used.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { installAutoCorrect } from './autocorrect.ts'
import { installWords } from './words.ts'

export function installReview2(app: typeof App): void {
  installWords(app)
  installAutoCorrect(app)
  extendLater(app, ['autoCorrectDialog', 'spelling'], async () => (await import('./tools.ts')).installProofingTools())
}
