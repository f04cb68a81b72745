// Icons of pages, themes, views and windows.
import { CIRCLE, PAGE, SHEET, SQUARE, TABLE } from './parts.ts'

export const pages = {
  themes: `${CIRCLE}<path class="f a" d="M12 3a9 9 0 0 1 0 18z"/>`,
  colors:
    '<path d="M12 3a9 9 0 1 0 0 18c2 0 2-1.5 1.5-2.5-.7-1.5.3-2.5 1.5-2.5h3c2 0 3-1.5 3-4 0-5-4-9-9-9z"/><circle class="f a" cx="8" cy="10" r="1.5"/><circle class="f a" cx="13" cy="7.5" r="1.5"/>',
  fonts:
    '<path stroke-width="1.8" d="M2.25 18L7.5 4.5 12.75 18M4 13.5h7"/><path class="a" stroke-width="1.8" d="M21 18v-7.5M21 14.25a3 3.4 0 1 1-6 0 3 3.4 0 0 1 6 0z"/>',
  effects: '<path d="M3 3h13.5v13.5H3z"/><path class="a" stroke-width="2.2" d="M19.5 7.5v12h-12"/>',
  margins: `${SHEET}<path class="a" stroke-dasharray="2.25 1.75" d="M8.25 3v18M15.75 3v18M4.5 7.5h15M4.5 16.5h15"/>`,
  pageOrient: '<path d="M3 3h9v7.5M3 3v13.5h4.5"/><path class="a" d="M7.5 12H21v9H7.5z"/>',
  pageSize:
    '<path d="M3 3h10.5v13.5H3z"/><path class="a" d="M18 3v13.5M15.75 5.25L18 3l2.25 2.25M15.75 14.25L18 16.5l2.25-2.25M3 20.25h10.5M5.25 18.5L3 20.25 5.25 22M11.25 18.5l2.25 1.75L11.25 22"/>',
  printArea: `${SHEET}<path class="a" stroke-width="2" stroke-dasharray="3 2" d="M7.5 7.5h9v7.5h-9z"/>`,
  breaks:
    '<path d="M4.5 8.25V3h15v5.25M4.5 15.75V21h15v-5.25"/><path class="a" stroke-width="2" stroke-dasharray="3 2.25" d="M2.25 12h19.5"/>',
  background: `${SQUARE}<path class="a" d="M3 12L12 3M3 20.25L20.25 3M12 21l9-9"/>`,
  printTitles: `${SHEET}<path class="f a" d="M5.25 3.75h13.5V8.5H5.25z"/><path d="M7.5 12h9M7.5 16.5h9"/>`,
  normalView: `${SQUARE}<path d="M3 9h18M9 3v18M15 9v12M9 15h12"/>`,
  pageBreakView: `${SQUARE}<path class="a" stroke-dasharray="2.5 2" d="M12 3v18M3 12h18"/>`,
  pageLayoutView: `${PAGE}<path class="a" d="M7.5 12h9M7.5 16.5h9"/>`,
  customViews: `${TABLE}<path d="M3 8.25h18"/><path class="f a" d="M12 9.5l1.26 3.24 3.24 1.26-3.24 1.26-1.26 3.24-1.26-3.24-3.24-1.26 3.24-1.26z"/>`,
  fullScreen:
    '<path d="M3 8.25V3h5.25M15.75 3H21v5.25M21 15.75V21h-5.25M8.25 21H3v-5.25"/><path class="a" d="M3 3l6 6M21 3l-6 6M21 21l-6-6M3 21l6-6"/>',
  ruler:
    '<g transform="rotate(20 12 12)"><rect x="2.25" y="8.25" width="19.5" height="7.5" rx="1"/><path class="a" d="M6 15.75v-3M9.75 15.75V11.5M13.5 15.75v-3M17.25 15.75V11.5"/></g>',
  gridlines:
    '<path d="M4.5 4.5h15v15h-15z"/><path class="a" stroke-dasharray="2 1.75" d="M9.75 4.5v15M14.25 4.5v15M4.5 9.75h15M4.5 14.25h15"/>',
  formulaBar:
    '<rect x="3" y="6" width="18" height="12" rx="1.5"/><path class="a" d="M10.5 9c-1.5 0-1.9.8-2.1 2l-.6 3c-.2 1-.7 1.5-1.8 1.5M6.75 11.5h3.5"/><path d="M13.5 12h4.5"/>',
  headings: `${SQUARE}<path d="M9 9v12M9 15h12"/><path class="a" d="M3 9h18M9 3v6"/>`,
  zoom: '<circle cx="10.5" cy="10.5" r="6.75"/><path d="M15.75 15.75L21 21"/><path class="a" stroke-width="1.8" d="M10.5 7.5v6M7.5 10.5h6"/>',
  zoom100: '<text x="1.5" y="14" font-size="11.5">100</text><path class="a" d="M4.5 18h15"/>',
  zoomSel:
    '<path stroke-dasharray="2.5 2" d="M9 16.5H3V3h15v6"/><circle class="a" cx="14.75" cy="14.75" r="4"/><path class="a" stroke-width="2" d="M17.75 17.75L21.5 21.5"/>',
  newWindow: `${TABLE}<path d="M3 8.25h18"/><path class="a" stroke-width="1.8" d="M12 10.5v6.75M8.6 13.9h6.8"/>`,
  arrangeAll: '<path d="M3 3h8.25v18H3zM14.25 3H21v7.5h-6.75z"/><path class="a" d="M14.25 13.5H21V21h-6.75z"/>',
  freeze: `${SQUARE}<path d="M3 15h18M15 3v18"/><path class="a" stroke-width="2.2" d="M3 9h18M9 3v18"/>`,
  split: `${SQUARE}<path d="M3 12h18M12 3v18"/>`,
  hideWin: `${TABLE}<path d="M3 9h18"/><path class="a" d="M4.5 21L19.5 3"/>`,
  unhideWin: `${TABLE}<path d="M3 9h18"/><path class="a" d="M8.25 14.25l2.5 2.5 5-5"/>`,
  sideBySide: '<path d="M3 4.5h8.25v15H3zM3 8.25h8.25"/><path class="a" d="M12.75 4.5H21v15h-8.25zM12.75 8.25H21"/>',
  syncScroll:
    '<path d="M3 4.5h8.25v15H3zM12.75 4.5H21v15h-8.25z"/><path class="a" d="M7.1 8.25v7.5M5.25 10.1L7.1 8.25l1.9 1.85M5.25 13.9l1.85 1.85L9 13.9M16.9 8.25v7.5M15 10.1l1.9-1.85 1.85 1.85M15 13.9l1.9 1.85 1.85-1.85"/>',
  resetWin: '<path d="M3 4.5h6.75v15H3zM14.25 4.5H21v15h-6.75z"/><path class="a" stroke-width="2" d="M6.75 12h10.5"/>',
  switchWin: '<path d="M3 3h12v9H3zM3 5.25h12"/><path class="a" d="M18 9h3v12H9v-6"/>',
}
