// The named icons of the interface: line drawings on a grid of 24 × 24 in the text colour of the place
// they stand in. Straight lines lie on multiples of 1.5, which are whole pixels at the usual size.
//
// Classes say what a shape is drawn in: "a" in the accent colour, "f" filled instead of outlined, "sw" in
// the colour that the button around it would apply.

const TABLE = '<rect x="3" y="4.5" width="18" height="15" rx="1.5"/>'
const SQUARE = '<rect x="3" y="3" width="18" height="18" rx="1.5"/>'
const BUBBLE =
  '<path d="M4.5 4.5h15A1.5 1.5 0 0 1 21 6v9a1.5 1.5 0 0 1-1.5 1.5H12L7.5 21v-4.5h-3A1.5 1.5 0 0 1 3 15V6a1.5 1.5 0 0 1 1.5-1.5z"/>'
const PAGE =
  '<path d="M6 3h8.5L19.5 8v11.5A1.5 1.5 0 0 1 18 21H6a1.5 1.5 0 0 1-1.5-1.5v-15A1.5 1.5 0 0 1 6 3z"/><path d="M14.25 3v5.25h5.25"/>'

/** The edges and inner lines of cells that a border command leaves alone. */
const FRAME = '<path opacity="0.5" stroke-dasharray="1.5 2" d="M4.5 4.5h15v15h-15z"/>'
const INNER = '<path opacity="0.5" stroke-dasharray="1.5 2" d="M12 4.5v15M4.5 12h15"/>'

const DRAWINGS: ReadonlyMap<string, string> = new Map([
  [
    'logo',
    '<path class="f a" d="M5.5 1.5H15L21 7.5v13.5a1.5 1.5 0 0 1-1.5 1.5h-14A1.5 1.5 0 0 1 4 21V3a1.5 1.5 0 0 1 1.5-1.5z"/><path stroke="#1b1d22" d="M7.5 10.5h10M7.5 14h10M7.5 17.5h10M11 10.5v7"/>',
  ],
  [
    'moreF',
    '<circle class="f" cx="5" cy="12" r="2"/><circle class="f a" cx="12" cy="12" r="2"/><circle class="f" cx="19" cy="12" r="2"/>',
  ],

  // clipboard and contents
  [
    'paste',
    '<path d="M9 4.5H6A1.5 1.5 0 0 0 4.5 6v13.5A1.5 1.5 0 0 0 6 21h12a1.5 1.5 0 0 0 1.5-1.5V6A1.5 1.5 0 0 0 18 4.5h-3"/><rect x="9" y="3" width="6" height="3" rx="1"/><path class="a" d="M8.25 11.25h7.5M8.25 15h5"/>',
  ],
  [
    'cut',
    '<circle cx="6.5" cy="18" r="2.75"/><circle cx="17.5" cy="18" r="2.75"/><path d="M8 15.7L16.5 3M16 15.7L7.5 3"/>',
  ],
  [
    'copy',
    '<rect x="9" y="7.5" width="12" height="13.5" rx="1.5"/><path d="M6 16.5H4.5A1.5 1.5 0 0 1 3 15V4.5A1.5 1.5 0 0 1 4.5 3H12a1.5 1.5 0 0 1 1.5 1.5"/>',
  ],
  [
    'clear',
    '<path d="M9 20.25h10.5"/><path d="M8.25 20L3.6 15.4a1.4 1.4 0 0 1 0-2l9.3-9.3a1.4 1.4 0 0 1 2 0l5.5 5.5a1.4 1.4 0 0 1 0 2L12 20"/><path class="a" d="M8.5 8.5l7.5 7.5"/>',
  ],
  [
    'insertCells',
    '<path d="M3 4.5h7.5v6H3zM3 15h7.5v6H3zM10.5 15H18v6h-7.5"/><path class="a" d="M17.25 3.75v7.5M13.5 7.5H21"/>',
  ],
  [
    'deleteCells',
    '<path d="M3 4.5h7.5v6H3zM3 15h7.5v6H3zM10.5 15H18v6h-7.5"/><path class="a" d="M14.25 4.5l6 6M20.25 4.5l-6 6"/>',
  ],

  // formats
  ['bold', '<path stroke-width="2.5" d="M7.5 4.5h5a3.5 3.5 0 0 1 0 7h-5zM7.5 11.5h6.25a4 4 0 0 1 0 8H7.5z"/>'],
  ['italic', '<path stroke-width="1.8" d="M10.5 4.5H18M6 19.5h7.5M14.25 4.5l-4.5 15"/>'],
  [
    'underline',
    '<path stroke-width="1.8" d="M7.5 3v7.5a4.5 4.5 0 0 0 9 0V3"/><path class="a" stroke-width="2" d="M6 19.5h12"/>',
  ],
  [
    'strike',
    '<path stroke-width="1.8" d="M16.5 7.5C16 5.5 14.25 4.25 12 4.25c-2.6 0-4.5 1.35-4.5 3.5 0 1.6 1.1 2.6 3 3.2M13.5 13.2c2 .7 3.25 1.7 3.25 3.3 0 2.1-2 3.4-4.75 3.4-2.5 0-4.25-1.2-4.75-3.4"/><path class="a" d="M3.75 12h16.5"/>',
  ],
  [
    'sub',
    '<path stroke-width="1.8" d="M4.5 4.5l9 12M13.5 4.5l-9 12"/><path class="a" d="M16.5 16.5c.4-1.6 3.9-1.6 3.9.6 0 1.5-3.9 2.6-3.9 4.4h4.2"/>',
  ],
  [
    'sup',
    '<path stroke-width="1.8" d="M4.5 7.5l9 12M13.5 7.5l-9 12"/><path class="a" d="M16.5 4.5c.4-1.6 3.9-1.6 3.9.6 0 1.5-3.9 2.6-3.9 4.4h4.2"/>',
  ],
  ['borders', `${FRAME}${INNER}<path class="a" stroke-width="2.2" d="M4.5 19.5h15"/>`],
  ['bAll', '<path d="M4.5 4.5h15v15h-15zM12 4.5v15M4.5 12h15"/>'],
  ['bOut', `${INNER}<path stroke-width="2" d="M4.5 4.5h15v15h-15z"/>`],
  ['bNone', `${FRAME}${INNER}`],
  ['bTop', `${FRAME}<path stroke-width="2.2" d="M4.5 4.5h15"/>`],
  ['bBottom', `${FRAME}<path stroke-width="2.2" d="M4.5 19.5h15"/>`],
  ['bLeft', `${FRAME}<path stroke-width="2.2" d="M4.5 4.5v15"/>`],
  ['bRight', `${FRAME}<path stroke-width="2.2" d="M19.5 4.5v15"/>`],
  ['bThick', '<path stroke-width="3" d="M4.5 4.5h15v15h-15z"/>'],
  ['bDiagDown', `${FRAME}<path stroke-width="2" d="M4.5 4.5l15 15"/>`],
  ['bDiagUp', `${FRAME}<path stroke-width="2" d="M4.5 19.5l15-15"/>`],
  ['bDouble', `${FRAME}<path d="M4.5 18h15M4.5 21h15"/>`],
  [
    'fill',
    '<path d="M10.5 3.5l8 8-6.6 6.1a1.5 1.5 0 0 1-2.1 0L5 12.8a1.5 1.5 0 0 1 0-2.1z"/><path class="a" d="M20.5 13.5c1 1.5 1.2 2.2.6 2.9a.9.9 0 0 1-1.3 0c-.6-.7-.3-1.4.7-2.9z"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  ],
  [
    'fontColor',
    '<path stroke-width="1.8" d="M6.5 16L12 3l5.5 13M8.5 11.25h7"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  ],
  [
    'growFont',
    '<path stroke-width="1.8" d="M3 19.5L9 4.5l6 15M5.25 14.25h7.5"/><path class="a" d="M16.5 9l2.6-3 2.6 3"/>',
  ],
  [
    'shrinkFont',
    '<path stroke-width="1.8" d="M4.5 19.5l4.5-12 4.5 12M6.4 15h5.2"/><path class="a" d="M16.5 6l2.6 3 2.6-3"/>',
  ],
  ['alignTop', '<path d="M4 4.5h16"/><path class="a" d="M12 20V9M8.25 12.5L12 8.75l3.75 3.75"/>'],
  [
    'alignMiddle',
    '<path d="M4 12h16"/><path class="a" d="M12 3v5.25M9.5 6L12 8.5 14.5 6M12 21v-5.25M9.5 18l2.5-2.5 2.5 2.5"/>',
  ],
  ['alignBottom', '<path d="M4 19.5h16"/><path class="a" d="M12 4v11M8.25 11.5L12 15.25l3.75-3.75"/>'],
  ['alignLeft', '<path d="M4 4.5h16M4 9h10M4 13.5h16M4 18h10"/>'],
  ['alignCenter', '<path d="M4 4.5h16M7 9h10M4 13.5h16M7 18h10"/>'],
  ['alignRight', '<path d="M4 4.5h16M10 9h10M4 13.5h16M10 18h10"/>'],
  ['indentDec', '<path d="M12 4.5h8M12 9h8M12 13.5h8M4 18h16"/><path class="a" d="M7.5 6L4.5 9l3 3"/>'],
  ['indentInc', '<path d="M12 4.5h8M12 9h8M12 13.5h8M4 18h16"/><path class="a" d="M4.5 6l3 3-3 3"/>'],
  [
    'orientation',
    '<g transform="rotate(-45 9 12)"><text x="3" y="15" font-size="10">ab</text></g><path class="a" d="M9 21L21 9M15.75 9H21v5.25"/>',
  ],
  [
    'wrap',
    '<path d="M4.5 4.5h15M4.5 19.5h6"/><path class="a" d="M4.5 12h12.25a3.6 3.6 0 0 1 0 7.25H14M16.25 16.75l-2.5 2.5 2.5 2.5"/>',
  ],
  ['merge', `${TABLE}<path d="M12 4.5v3M12 16.5v3"/><path class="a" d="M6 12h12M8 10l-2 2 2 2M16 10l2 2-2 2"/>`],
  [
    'currency',
    '<rect x="3" y="6" width="18" height="12" rx="1.5"/><circle class="a" cx="12" cy="12" r="2.75"/><path d="M6.25 12h.01M17.75 12h.01"/>',
  ],
  ['percent', '<circle cx="7" cy="7" r="3"/><circle cx="17" cy="17" r="3"/><path class="a" d="M18.5 4.5l-13 15"/>'],
  [
    'comma',
    '<path class="f" d="M9.5 9.5a2.75 2.75 0 1 1 5.4.8c-.3 3-1.9 5.5-4.7 7.2l-.9-1.2c1.5-1.1 2.4-2.4 2.7-4a2.75 2.75 0 0 1-2.5-2.8z"/>',
  ],
  [
    'decInc',
    '<text x="2" y="10.5" font-size="9">.0</text><text x="9" y="21" font-size="9">.00</text><path class="a" d="M20.25 6h-6.5M16 3.75L13.75 6 16 8.25"/>',
  ],
  [
    'decDec',
    '<text x="2" y="10.5" font-size="9">.00</text><text x="13.5" y="21" font-size="9">.0</text><path class="a" d="M3 18h6.5M7.25 15.75L9.5 18l-2.25 2.25"/>',
  ],
  ['formatCells', `${TABLE}<path d="M3 9h18M9 9v10.5"/><path class="a" d="M12.5 16.5l5-5 1.75 1.75-5 5h-1.75z"/>`],

  // tables, sorting, filters
  ['table', `${TABLE}<path d="M3 15h18M12 9v10.5"/><path class="a" d="M3 9h18"/>`],
  [
    'resize',
    '<path d="M12 3H4.5A1.5 1.5 0 0 0 3 4.5v15A1.5 1.5 0 0 0 4.5 21h15a1.5 1.5 0 0 0 1.5-1.5V12"/><path class="a" d="M12 12l9-9M15 3h6v6"/>',
  ],
  [
    'convert',
    '<rect x="3" y="3" width="9" height="9" rx="1"/><path d="M3 7.5h9M7.5 3v9M16.5 12H21v9h-9v-4.5"/><path class="a" d="M15.5 4.5c2.5 0 3.5 1 3.5 3.5M17 6l2 2 2-2"/>',
  ],
  [
    'sort',
    '<path d="M4.5 6h7.5M4.5 12h6M4.5 18h4.5"/><path class="a" d="M17.25 4.5v15M13.5 15.75l3.75 3.75L21 15.75"/>',
  ],
  [
    'sortAZ',
    '<text x="2.5" y="10.5" font-size="10">A</text><text x="2.5" y="21.5" font-size="10">Z</text><path class="a" d="M16.5 4.5v15M12.75 15.75l3.75 3.75 3.75-3.75"/>',
  ],
  [
    'sortZA',
    '<text x="2.5" y="10.5" font-size="10">Z</text><text x="2.5" y="21.5" font-size="10">A</text><path class="a" d="M16.5 4.5v15M12.75 15.75l3.75 3.75 3.75-3.75"/>',
  ],
  ['filter', '<path d="M3.75 4.5h16.5L14.25 12v8.25L9.75 17.5V12z"/>'],
  [
    'clearFilter',
    '<path d="M3 4.5h15L12.75 11.25v3M8.25 11.25V16.5l1.5 1M3 4.5l5.25 6.75"/><path class="a" d="M14.25 15l6 6M20.25 15l-6 6"/>',
  ],
  [
    'reapply',
    '<path d="M3 4.5h15L12.75 11.25M8.25 11.25V18M3 4.5l5.25 6.75"/><path class="a" d="M20.5 15.5a4.25 4.25 0 1 0 .25 3.25M21 12.75v3h-3"/>',
  ],
  ['topBottom', '<text x="1.5" y="14" font-size="11.5">10</text><path class="a" d="M18.75 4.5v15M15.75 7.5l3-3 3 3"/>'],
  ['autosum', '<path stroke-width="1.8" d="M17.25 7.5v-3H6l6.75 7.5L6 19.5h11.25v-3"/>'],
  ['fillDown', '<path d="M4.5 3h15v6h-15z"/><path class="a" d="M12 12v8.25M8.25 16.5L12 20.25l3.75-3.75"/>'],
  [
    'series',
    '<path d="M3 19.5h18"/><path class="a" stroke-width="2.5" d="M5.5 19v-3.5M10 19v-7M14.5 19V8.5M19 19V5"/>',
  ],
  ['flashFill', `${TABLE}<path d="M3 9h18M9 9v10.5"/><path class="a" d="M16.5 7.5l-3 4.5h4.5l-3 4.5"/>`],
  ['find', '<circle cx="10.5" cy="10.5" r="6.75"/><path class="a" stroke-width="2" d="M15.75 15.75L21 21"/>'],

  // notes, links, names
  ['comment', `${BUBBLE}<path class="a" d="M7.5 9h9M7.5 12h6"/>`],
  ['deleteComment', `${BUBBLE}<path class="a" d="M9.5 8l5 5M14.5 8l-5 5"/>`],
  [
    'note',
    '<path d="M4.5 3h15A1.5 1.5 0 0 1 21 4.5V15l-6 6H4.5A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3z"/><path d="M21 15h-6v6"/><path class="a" d="M7.5 7.5h9M7.5 12H12"/>',
  ],
  [
    'link',
    '<path d="M10 14a4.3 4.3 0 0 0 6.1.3l3.1-3.1a4.3 4.3 0 0 0-6.1-6.1L11.5 6.7"/><path class="a" d="M14 10a4.3 4.3 0 0 0-6.1-.3l-3.1 3.1a4.3 4.3 0 0 0 6.1 6.1l1.6-1.6"/>',
  ],
  ['defineName', '<path d="M3 6h10.5l7.5 6-7.5 6H3z"/><path class="a" d="M8.25 9v6M5.25 12h6"/>'],
  ['nameMgr', '<path d="M3 6h10.5l7.5 6-7.5 6H3z"/><circle class="a" cx="7.5" cy="12" r="1.5"/>'],
  ['fx', '<path d="M13 4c-3 0-4 2-4.5 5L7 17c-.5 3-1.5 4-4 4M5 10.5h7"/><path class="a" d="M13 12l7 8M20 12l-7 8"/>'],
  [
    'colors',
    '<path d="M12 3a9 9 0 1 0 0 18c2 0 2-1.5 1.5-2.5-.7-1.5.3-2.5 1.5-2.5h3c2 0 3-1.5 3-4 0-5-4-9-9-9z"/><circle class="f a" cx="8" cy="10" r="1.5"/><circle class="f a" cx="13" cy="7.5" r="1.5"/>',
  ],

  // rows, columns, sheets
  [
    'rowHeight',
    '<path d="M3 4.5h9M3 19.5h9M3 12h6"/><path class="a" d="M17.25 4.5v15M14.25 7.5l3-3 3 3M14.25 16.5l3 3 3-3"/>',
  ],
  [
    'colWidth',
    '<path d="M4.5 3v9M19.5 3v9M12 3v6"/><path class="a" d="M4.5 17.25h15M7.5 14.25l-3 3 3 3M16.5 14.25l3 3-3 3"/>',
  ],
  [
    'hideRows',
    '<path d="M3 4.5h18M3 19.5h18"/><path stroke-dasharray="2 2.5" d="M3 9.75h18M3 14.25h18"/><path class="a" d="M4.5 3L19.5 21"/>',
  ],
  ['hideWin', `${TABLE}<path d="M3 9h18"/><path class="a" d="M4.5 21L19.5 3"/>`],
  ['unhideWin', `${TABLE}<path d="M3 9h18"/><path class="a" d="M8.25 14.25l2.5 2.5 5-5"/>`],
  [
    'rename',
    '<path d="M10.5 7.5h-6A1.5 1.5 0 0 0 3 9v6a1.5 1.5 0 0 0 1.5 1.5h6M16.5 7.5h3A1.5 1.5 0 0 1 21 9v6a1.5 1.5 0 0 1-1.5 1.5h-3"/><path class="a" d="M13.5 4.5v15M11.25 3c1.5 0 2.25.5 2.25 1.5 0-1 .75-1.5 2.25-1.5M11.25 21c1.5 0 2.25-.5 2.25-1.5 0 1 .75 1.5 2.25 1.5"/>',
  ],
  ['tabColor', '<path d="M3 4.5h18M6 4.5l1.5 9h9l1.5-9"/><path class="sw" stroke-width="3" d="M4 19.5h16"/>'],
  [
    'protectSheet',
    '<rect x="4.5" y="10.5" width="15" height="10.5" rx="1.5"/><path class="a" d="M7.5 10.5V7.5a4.5 4.5 0 0 1 9 0v3"/><path d="M12 14.5v2.5"/>',
  ],
  ['sheet', `${TABLE}<path d="M3 9h18M9 9v10.5M15 9v10.5"/><path class="a" d="M3 14.25h18"/>`],

  // views
  ['normalView', `${SQUARE}<path d="M3 9h18M9 3v18M15 9v12M9 15h12"/>`],
  ['pageLayoutView', `${PAGE}<path class="a" d="M7.5 12h9M7.5 16.5h9"/>`],
  ['pageBreakView', `${SQUARE}<path class="a" stroke-dasharray="2.5 2" d="M12 3v18M3 12h18"/>`],
  [
    'gridlines',
    '<path d="M4.5 4.5h15v15h-15z"/><path class="a" stroke-dasharray="2 1.75" d="M9.75 4.5v15M14.25 4.5v15M4.5 9.75h15M4.5 14.25h15"/>',
  ],
  ['freeze', `${SQUARE}<path d="M3 15h18M15 3v18"/><path class="a" stroke-width="2.2" d="M3 9h18M9 3v18"/>`],
  ['split', `${SQUARE}<path d="M3 12h18M12 3v18"/>`],
  ['headings', `${SQUARE}<path d="M9 9v12M9 15h12"/><path class="a" d="M3 9h18M9 3v6"/>`],
  [
    'formulaBar',
    '<rect x="3" y="6" width="18" height="12" rx="1.5"/><path class="a" d="M10.5 9c-1.5 0-1.9.8-2.1 2l-.6 3c-.2 1-.7 1.5-1.8 1.5M6.75 11.5h3.5"/><path d="M13.5 12h4.5"/>',
  ],
  ['zoom100', '<text x="1.5" y="14" font-size="11.5">100</text><path class="a" d="M4.5 18h15"/>'],

  // files
  ['newDoc', `${PAGE}<path class="a" d="M12 11.25v6M9 14.25h6"/>`],
  [
    'open',
    '<path d="M3 18.5V6a1.5 1.5 0 0 1 1.5-1.5h4.75l2.5 3h6.75A1.5 1.5 0 0 1 20 9v1.5"/><path class="a" d="M3.2 19.5L6 11.25A1.1 1.1 0 0 1 7 10.5h13.7a.8.8 0 0 1 .8 1.1l-2.3 7.1a1.2 1.2 0 0 1-1.1.8z"/>',
  ],
  [
    'save',
    '<path d="M4.5 3H16.5L21 7.5v12a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3z"/><path d="M7.5 3v4.5H15V3"/><path class="a" d="M7.5 21v-7.5h9V21"/>',
  ],
  [
    'saveAs',
    '<path d="M10.5 21h-6A1.5 1.5 0 0 1 3 19.5v-15A1.5 1.5 0 0 1 4.5 3H16.5L21 7.5v2.25"/><path d="M7.5 3v4.5H15V3M7.5 21v-7.5h4.5"/><path class="a" d="M14.25 21l.5-2.5 5-5 2 2-5 5z"/>',
  ],
  [
    'print',
    '<path d="M7.5 9V3h9v6M7.5 17.25h-3A1.5 1.5 0 0 1 3 15.75V10.5A1.5 1.5 0 0 1 4.5 9h15a1.5 1.5 0 0 1 1.5 1.5v5.25a1.5 1.5 0 0 1-1.5 1.5h-3"/><path class="a" d="M7.5 14.25h9V21h-9z"/>',
  ],

  // the window
  ['undo', '<path stroke-width="1.8" d="M9 19.5h5.25a5.25 5.25 0 0 0 0-10.5H4.5M9 4.5L4.5 9 9 13.5"/>'],
  ['redo', '<path stroke-width="1.8" d="M15 19.5H9.75a5.25 5.25 0 0 1 0-10.5h9.75M15 4.5L19.5 9 15 13.5"/>'],
  ['info', '<circle cx="12" cy="12" r="9"/><path class="a" stroke-width="2" d="M12 11.25v5.25M12 7.5h.01"/>'],
  ['search', '<circle cx="10.5" cy="10.5" r="6.75"/><path d="M15.5 15.5L21 21"/>'],
  ['plus', '<path d="M12 4.5v15M4.5 12h15"/>'],
  [
    'selectCells',
    `<path d="M10.5 19.5h-6a1.5 1.5 0 0 1-1.5-1.5V6a1.5 1.5 0 0 1 1.5-1.5h15A1.5 1.5 0 0 1 21 6v4.5M3 10.5h9M10.5 4.5v6"/><path class="f a" d="M13 12.5l9 3.4-3.9 1.5-1.6 3.9z"/>`,
  ],
  ['close', '<path d="M5.5 5.5l13 13M18.5 5.5l-13 13"/>'],
  ['check', '<path d="M4.5 12.5l5 5 10-11"/>'],
  ['launch', '<path d="M4.5 10.5v-6h6M9 9l10.5 10.5M19.5 12v7.5H12"/>'],
  ['chevDown', '<path d="M5 9l7 7 7-7"/>'],
  ['chevLeft', '<path d="M15 5l-7 7 7 7"/>'],
  ['chevRight', '<path d="M9 5l7 7-7 7"/>'],
])

/**
 * Markup of a named icon, with a further class for places that show it in another size; three dots for an
 * unknown name.
 */
export const icon = (name: string, cls = ''): string =>
  `<svg class="ic${cls && ` ${cls}`}" viewBox="0.75 0.75 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${DRAWINGS.get(name) ?? DRAWINGS.get('moreF')}</svg>`
