// Icons of files, help and the window itself.
import { BUBBLE, CIRCLE, PAGE } from './parts.ts'

export const window = {
  logo: '<path class="f a" d="M5.5 1.5H15L21 7.5v13.5a1.5 1.5 0 0 1-1.5 1.5h-14A1.5 1.5 0 0 1 4 21V3a1.5 1.5 0 0 1 1.5-1.5z"/><path stroke="#1b1d22" d="M7.5 10.5h10M7.5 14h10M7.5 17.5h10M11 10.5v7"/>',
  home: '<path d="M4.5 10.5v9A1.5 1.5 0 0 0 6 21h12a1.5 1.5 0 0 0 1.5-1.5v-9"/><path class="a" stroke-width="1.8" d="M2.25 12L12 3.75 21.75 12"/>',
  pin: '<path d="M8.25 3h7.5M9.75 3v6.75L6.75 13.5v1.5h10.5v-1.5l-3-3.75V3"/><path class="a" d="M12 15v6.75"/>',
  newDoc: `${PAGE}<path class="a" d="M12 11.25v6M9 14.25h6"/>`,
  open: '<path d="M3 18.5V6a1.5 1.5 0 0 1 1.5-1.5h4.75l2.5 3h6.75A1.5 1.5 0 0 1 20 9v1.5"/><path class="a" d="M3.2 19.5L6 11.25A1.1 1.1 0 0 1 7 10.5h13.7a.8.8 0 0 1 .8 1.1l-2.3 7.1a1.2 1.2 0 0 1-1.1.8z"/>',
  save: '<path d="M4.5 3H16.5L21 7.5v12a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3z"/><path d="M7.5 3v4.5H15V3"/><path class="a" d="M7.5 21v-7.5h9V21"/>',
  saveAs:
    '<path d="M10.5 21h-6A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3H16.5L21 7.5v2.25"/><path d="M7.5 3v4.5H15V3M7.5 21v-7.5h4.5"/><path class="a" d="M14.25 21l.5-2.5 5-5 2 2-5 5z"/>',
  print:
    '<path d="M7.5 9V3h9v6M7.5 17.25h-3A1.5 1.5 0 0 1 3 15.75V10.5A1.5 1.5 0 0 1 4.5 9h15a1.5 1.5 0 0 1 1.5 1.5v5.25a1.5 1.5 0 0 1-1.5 1.5h-3"/><path class="a" d="M7.5 14.25h9V21h-9z"/>',
  export: '<path d="M13.5 3h-9v18h9"/><path class="a" stroke-width="1.8" d="M9 12h12M16.5 7.5L21 12l-4.5 4.5"/>',
  folder:
    '<path d="M3 18V6a1.5 1.5 0 0 1 1.5-1.5h4.75l2.5 3h7.75A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18z"/>',
  undo: '<path stroke-width="1.8" d="M9 19.5h5.25a5.25 5.25 0 0 0 0-10.5H4.5M9 4.5L4.5 9 9 13.5"/>',
  redo: '<path stroke-width="1.8" d="M15 19.5H9.75a5.25 5.25 0 0 1 0-10.5h9.75M15 4.5L19.5 9 15 13.5"/>',
  keyboard:
    '<rect x="2.25" y="5.25" width="19.5" height="13.5" rx="1.5"/><path stroke-width="2" d="M6 9h.01M9 9h.01M12 9h.01M15 9h.01M18 9h.01M6 12h.01M9 12h.01M12 12h.01M15 12h.01M18 12h.01"/><path class="a" d="M7.5 15.75h9"/>',
  help: `${CIRCLE}<path class="a" stroke-width="1.8" d="M9 9.5c0-1.6 1.3-2.75 3-2.75s3 1.1 3 2.6c0 2.2-3 2.4-3 4.4M12 17.25h.01"/>`,
  training: '<path d="M1.5 9L12 4.5 22.5 9 12 13.5z"/><path class="a" d="M6 11v5.25c3.5 2.75 8.5 2.75 12 0V11"/>',
  contact: '<rect x="3" y="5.25" width="18" height="13.5" rx="1.5"/><path class="a" d="M3.5 7.5L12 13.5l8.5-6"/>',
  feedback: `${BUBBLE}<path class="f a" d="M12 5.75l1.33 3.42 3.42 1.33-3.42 1.33-1.33 3.42-1.33-3.42-3.42-1.33 3.42-1.33z"/>`,
  tellMe:
    '<path d="M9 16.5c0-2.5-3-4-3-7.5a6 6 0 0 1 12 0c0 3.5-3 5-3 7.5z"/><path class="a" stroke-width="1.8" d="M9 19.5h6M10.5 21.75h3"/>',
  info: '<circle cx="12" cy="12" r="9"/><path class="a" stroke-width="2" d="M12 11.25v5.25M12 7.5h.01"/>',
  account: '<circle cx="12" cy="8.25" r="4.5"/><path class="a" d="M3.75 21c0-4 3.5-6 8.25-6s8.25 2 8.25 6"/>',
  options:
    '<path d="M3 6h9M18 6h3M3 12h2.25M11.25 12H21M3 18h9M18 18h3"/><circle class="a" cx="15" cy="6" r="2.25"/><circle class="a" cx="8.25" cy="12" r="2.25"/><circle class="a" cx="15" cy="18" r="2.25"/>',
  gear: '<path d="M10.3 5.2L10.5 2.7L13.5 2.7L13.7 5.2L15.6 6L17.5 4.4L19.6 6.5L18 8.4L18.8 10.3L21.3 10.5L21.3 13.5L18.8 13.7L18 15.6L19.6 17.5L17.5 19.6L15.6 18L13.7 18.8L13.5 21.3L10.5 21.3L10.3 18.8L8.4 18L6.5 19.6L4.4 17.5L6 15.6L5.2 13.7L2.7 13.5L2.7 10.5L5.2 10.3L6 8.4L4.4 6.5L6.5 4.4L8.4 6z"/><circle class="a" cx="12" cy="12" r="3"/>',
  askGo: '<path class="a" stroke-width="2.2" d="M4.5 12h15M13.5 6l6 6-6 6"/>',
  search: '<circle cx="10.5" cy="10.5" r="6.75"/><path d="M15.5 15.5L21 21"/>',
  back: '<path stroke-width="1.8" d="M19.5 12h-15M10.5 6l-6 6 6 6"/>',
  close: '<path d="M5.5 5.5l13 13M18.5 5.5l-13 13"/>',
  check: '<path d="M4.5 12.5l5 5 10-11"/>',
  plus: '<path d="M12 4.5v15M4.5 12h15"/>',
  minimize: '<path d="M4.5 12h15"/>',
  maximize: '<path d="M5.25 5.25h13.5v13.5H5.25z"/>',
  restore: '<path d="M4.5 8.25h11.25V19.5H4.5z"/><path d="M8.25 8.25V4.5H19.5v11.25h-3.75"/>',
  chevDown: '<path d="M5 9l7 7 7-7"/>',
  chevLeft: '<path d="M15 5l-7 7 7 7"/>',
  chevRight: '<path d="M9 5l7 7-7 7"/>',
  launch: '<path d="M4.5 10.5v-6h6M9 9l10.5 10.5M19.5 12v7.5H12"/>',
}
