// Icons of notes, texts, protection and sharing.
import { BUBBLE, CIRCLE, CUT_TABLE, EDITED, MERIDIANS, REMOVED, SHIELD } from './parts.ts'

export const review = {
  link: '<path d="M10 14a4.3 4.3 0 0 0 6.1.3l3.1-3.1a4.3 4.3 0 0 0-6.1-6.1L11.5 6.7"/><path class="a" d="M14 10a4.3 4.3 0 0 0-6.1-.3l-3.1 3.1a4.3 4.3 0 0 0 6.1 6.1l1.6-1.6"/>',
  comment: `${BUBBLE}<path class="a" d="M7.5 9h9M7.5 12h6"/>`,
  note: '<path d="M4.5 3h15A1.5 1.5 0 0 1 21 4.5V15l-6 6H4.5A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3z"/><path d="M21 15h-6v6"/><path class="a" d="M7.5 7.5h9M7.5 12H12"/>',
  showNotes:
    '<path d="M16.5 3H3v13.5"/><path d="M7.5 7.5H21v8.25L15.75 21H7.5z"/><path class="a" d="M10.5 11.25h7.5M10.5 15H13.5"/>',
  deleteComment: `${BUBBLE}<path class="a" d="M9.5 8l5 5M14.5 8l-5 5"/>`,
  prevComment: `${BUBBLE}<path class="a" stroke-width="2" d="M13.5 7.25l-3.25 3.25 3.25 3.25"/>`,
  nextComment: `${BUBBLE}<path class="a" stroke-width="2" d="M10.5 7.25l3.25 3.25-3.25 3.25"/>`,
  showComments: '<path d="M3 3h13.5v9H9l-3 3v-3H3z"/><path class="a" d="M19.5 8.25H21v9h-1.5v3.5l-3.25-3.5H10.5"/>',
  spelling:
    '<text x="1.5" y="10.5" font-size="10">abc</text><path class="a" stroke-width="2" d="M7.5 16.5l3.75 3.75 9-9"/>',
  thesaurus:
    '<path d="M12 6C9.5 4.5 6.5 4.5 3 4.5V18c3.5 0 6.5 0 9 1.5 2.5-1.5 5.5-1.5 9-1.5V4.5c-3.5 0-6.5 0-9 1.5z"/><path class="a" d="M12 6v13.5M6 9h3M6 12h3M15 9h3M15 12h3"/>',
  smartLookup:
    '<circle cx="10.5" cy="10.5" r="6.75"/><path d="M15.75 15.75L21 21"/><path class="a" stroke-width="2" d="M10.5 10.5v3.25M10.5 7.25h.01"/>',
  translate:
    '<path d="M2.25 15l4.5-10.5 4.5 10.5M3.75 11.25h6"/><path class="a" d="M12.75 10.5h9M17.25 8.25v2.25M20.25 10.5c-1 4.5-3.5 7.5-7.5 9.5M14.25 12.75c1.25 3 3.5 5.5 7 7.25"/>',
  language: `${CIRCLE}${MERIDIANS}`,
  accessibility:
    '<circle class="a" cx="12" cy="4.5" r="2.25"/><path d="M4.5 9c5 1.5 10 1.5 15 0M12 10.25v4.25M8.25 21.5L12 14.5l3.75 7"/>',
  dictate:
    '<rect x="9" y="2.25" width="6" height="11.25" rx="3"/><path class="a" d="M5.25 10.5a6.75 6.75 0 0 0 13.5 0M12 17.25V21M8.25 21h7.5"/>',
  trackChanges: `<path d="M19.5 9.75V3h-15v18h6M7.5 7.5h9M7.5 12h4.5"/>${EDITED}`,
  protectSheet:
    '<rect x="4.5" y="10.5" width="15" height="10.5" rx="1.5"/><path class="a" d="M7.5 10.5V7.5a4.5 4.5 0 0 1 9 0v3"/><path d="M12 14.5v2.5"/>',
  protectWb:
    '<rect x="4.5" y="10.5" width="15" height="10.5" rx="1.5"/><path d="M7.5 10.5V7.5a4.5 4.5 0 0 1 9 0v3M12 14.5v2.5"/>',
  protectWorkbook:
    '<path d="M16.5 9V3H3v16.5h6M3 7.5h13.5"/><path d="M12 15h9v6h-9z"/><path class="a" d="M13.5 15v-1.25a3 3 0 0 1 6 0V15"/>',
  protectShare:
    '<circle cx="5.25" cy="9.75" r="2.5"/><circle cx="15" cy="4.75" r="2.5"/><path d="M7.5 8.5l5.25-2.6"/><path d="M11.25 15h9.75v6h-9.75z"/><path class="a" d="M13.125 15v-1.25a3 3 0 0 1 6 0V15"/>',
  allowEdit: `${CUT_TABLE}${EDITED}`,
  sensitivity: `${SHIELD}<path class="a" stroke-width="2" d="M8.25 12l2.75 2.75 4.75-5"/>`,
  security: `${SHIELD}<path d="M3.75 9h16.5"/><path class="a" stroke-width="2" d="M8.75 13.5l2.5 2.5 4.25-4.25"/>`,
  share:
    '<circle cx="6" cy="12" r="2.75"/><circle cx="17.5" cy="5.5" r="2.75"/><circle cx="17.5" cy="18.5" r="2.75"/><path class="a" d="M8.5 10.6l6.5-3.7M8.5 13.4l6.5 3.7"/>',
  unshare: `<circle cx="6" cy="10.5" r="2.75"/><circle cx="16.5" cy="4.75" r="2.5"/><path d="M8.5 9.25l5.75-3.25"/>${REMOVED}`,
  inspect:
    '<path d="M18 9V3H4.5v18h5.25M7.5 7.5H15M7.5 12h2.25"/><circle class="a" cx="15" cy="15" r="3.75"/><path class="a" d="M17.75 17.75L21.5 21.5"/>',
  versions: `${CIRCLE}<path class="a" d="M12 6.75V12l-3.5 2.5"/><path class="a" stroke-width="2.5" d="M12 12h.01"/>`,
}
