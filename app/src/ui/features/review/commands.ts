// Commands on notes and texts.

import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

function editNote(app: App): void {
  if (app.refusesCells()) return
  const { r, c } = app.sel.active
  void app.editNote(r, c)
}

export const commands: readonly CommandRow[] = [
  { id: 'clearComments', label: 'Clear Comments and Notes', icon: 'clear', does: call('clearNotes') },
  { id: 'newComment', label: 'New Comment', icon: 'comment', does: editNote, keywords: 'add comment insert comment' },
  {
    id: 'newNote',
    label: 'New Note',
    icon: 'note',
    does: editNote,
    keywords: 'add note insert note memo remark notes',
  },
  {
    id: 'spelling',
    label: 'Spelling',
    icon: 'spelling',
    kbd: 'F7',
    does: call('spelling'),
    tip: 'Check the spelling of text on the sheet.',
    keywords: 'spelling spell check dictionary proofing typo typos grammar autocorrect',
  },
  {
    id: 'thesaurus',
    label: 'Thesaurus',
    icon: 'thesaurus',
    kbd: 'Shift+F7',
    does: call('thesaurus'),
    tip: 'Find words with a similar meaning to the word in the cell.',
    keywords: 'thesaurus synonym antonym word',
  },
  {
    id: 'checkAccess',
    label: 'Check Accessibility',
    icon: 'accessibility',
    does: call('checkAccessibility'),
    tip: 'Find things that make the workbook hard to read for people with disabilities.',
    keywords: 'accessibility alt text contrast check',
  },
  {
    id: 'smartLookup',
    label: 'Smart Lookup',
    icon: 'smartLookup',
    does: call('smartLookup'),
    tip: 'See a definition of the word in the cell, and search the web for it in your browser.',
    keywords: 'smart lookup define definition search',
  },
  {
    id: 'translate',
    label: 'Translate',
    icon: 'translate',
    does: call('translatePane'),
    tip: 'Translate the text in the selected cells, with a local AI program on this PC.',
    keywords: 'translate language translation',
  },
  {
    id: 'language',
    label: 'Language',
    icon: 'language',
    does: call('languageDialog'),
    tip: 'Language preferences for proofing and Translate.',
    keywords: 'language proofing preferences',
  },
  { id: 'deleteComment', label: 'Delete Comment', icon: 'deleteComment', does: call('clearNotes') },
  { id: 'prevComment', label: 'Previous Comment', icon: 'prevComment', does: call('stepNote', -1) },
  { id: 'nextComment', label: 'Next Comment', icon: 'nextComment', does: call('stepNote', 1) },
  {
    id: 'showComments',
    label: 'Show Comments',
    icon: 'showComments',
    does: call('toggleShowNotes'),
    on: app => app.showNotes,
    keywords: 'read comments',
  },
  {
    id: 'showAllNotes',
    label: 'Show All Notes',
    icon: 'showNotes',
    does: call('toggleShowNotes'),
    on: app => app.showNotes,
    keywords: 'read notes',
  },
]
