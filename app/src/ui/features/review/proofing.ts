// What helps people to find mistakes before others do: AutoCorrect while they type, and tools that load when they are
// first used.
import type { App } from '../../app.ts'
import { extendLater } from '../../compose.ts'
import { installAccessibilityStatus } from './accessibility-status.ts'
import { installAutoCorrect } from './autocorrect.ts'
import { installOldResults } from './outdated.ts'
import { installTracking } from './tracking.ts'
import { installWords } from './words.ts'

export function installProofing(app: typeof App): void {
  installWords(app)
  installAutoCorrect(app)
  installTracking(app)
  installOldResults()
  installAccessibilityStatus(app)
  extendLater(
    app,
    [
      'acceptRejectDialog',
      'autoCorrectDialog',
      'checkAccessibility',
      'editLinks',
      'highlightChangesDialog',
      'languageDialog',
      'listChangesSheet',
      'promptText',
      'protectShareDialog',
      'reviewPaneClose',
      'shareWorkbookDialog',
      'smartLookup',
      'spelling',
      'thesaurus',
      'trackChangesMenu',
      'translatePane',
    ],
    async () => (await import('./tools.ts')).installProofingTools(),
  )
}
