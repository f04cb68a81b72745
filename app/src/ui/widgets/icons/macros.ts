// Icons of macros, controls and the code editor.
import { ADDED, CIRCLE, PAGE, PUZZLE, SQUARE, TABLE } from './parts.ts'

export const macros = {
  macros: `${TABLE}<path d="M3 9h18"/><path class="a" d="M9.75 11.25l-3 3 3 3M14.25 11.25l3 3-3 3"/>`,
  record: `${CIRCLE}<circle class="f a" cx="12" cy="12" r="4.5"/>`,
  stopRecording: '<rect class="f a" x="6" y="6" width="12" height="12" rx="1.5"/>',
  relRef:
    '<path d="M3 3h7.5v7.5H3z"/><path stroke-dasharray="2 1.75" d="M13.5 13.5H21V21h-7.5z"/><path class="a" d="M6.75 13.5v3.75h4.5M9 15l2.25 2.25L9 19.5"/>',
  vba: `${SQUARE}<path d="M3 7.5h18"/><path class="a" d="M8.25 11.25l-2.5 3 2.5 3M15.75 11.25l2.5 3-2.5 3M13 10.5l-2 7.5"/>`,
  addins: `${PUZZLE}<path class="a" stroke-width="2" d="M7.5 15.75h5.25"/>`,
  comAddins: `${PUZZLE}`,
  insertCtrl: `<rect x="3" y="4.5" width="15" height="7.5" rx="1.5"/><path d="M3 16.5h6"/>${ADDED}`,
  designMode:
    '<path d="M3 6v15h15zM6.75 14.25v3h3z"/><path class="a" d="M12.75 10.5l.4-2.4L19 2.25 21 4.25l-5.85 5.85z"/>',
  viewCode: `${PAGE}<path class="a" d="M10.25 11.25L8 13.75l2.25 2.5M13.75 11.25L16 13.75l-2.25 2.5"/>`,
  runDialog: `${TABLE}<path d="M3 9h18"/><path class="f a" d="M9.75 10.75l6 3.5-6 3.5z"/>`,
  stepInto: '<path d="M12 3v9M8.25 8.25L12 12l3.75-3.75"/><circle class="f a" cx="12" cy="18" r="2.75"/>',
  stepOver: '<path d="M4.5 12.75a7.6 7.6 0 0 1 14.5-1.5M19.5 6v5.5H14"/><circle class="f a" cx="12" cy="18" r="2.75"/>',
  stepOut: '<path d="M12 12V3M8.25 6.75L12 3l3.75 3.75"/><circle class="f a" cx="12" cy="18" r="2.75"/>',
  breakpoint: '<circle class="f a" cx="12" cy="12" r="6"/>',
  run: '<path class="f a" d="M7 4l12.5 8L7 20z"/>',
  stop: '<path class="f a" d="M6 6h12v12H6z"/>',
  add: '<path class="a" stroke-width="2.2" d="M12 4.5v15M4.5 12h15"/>',
  delete: '<path d="M4.5 6h15M9 6V3h6v3M6 6l.75 15h10.5L18 6"/><path class="a" d="M10.5 10.5v6M13.5 10.5v6"/>',
  immediate: `${TABLE}<path d="M3 9h18"/><path class="a" d="M6.75 12l2.5 2.25-2.5 2.25M12 16.5h5.25"/>`,
  workbook:
    '<path d="M6 3h13.5v18H6a1.5 1.5 0 0 1-1.5-1.5v-15A1.5 1.5 0 0 1 6 3zM8.25 3v18"/><path class="a" d="M11.25 7.5h5.25v6h-5.25zM11.25 10.5h5.25"/>',
  userform: `${TABLE}<path d="M3 8.25h18M13.5 14.25H18v2.25h-4.5z"/><path class="a" d="M6 11.25h9M6 15h3.75"/>`,
  classMod: '<path d="M3 7.5L12 3l9 4.5-9 4.5z"/><path class="a" d="M3 12l9 4.5 9-4.5M3 16.5L12 21l9-4.5"/>',
  module: '<path d="M4.5 3h15v18h-15z"/><path class="a" d="M8.25 7.5h7.5M10.5 12h5.25M8.25 16.5h7.5"/>',
  button: '<rect x="2.25" y="7.5" width="19.5" height="9" rx="2"/><path class="a" stroke-width="2" d="M7.5 12h9"/>',
}
