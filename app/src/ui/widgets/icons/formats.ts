// Icons of formats: letters, lines, colours, borders, alignment, numbers and rules.
import { ADDED, EDITED, FRAME, GRID, INNER, REMOVED, SQUARE, TABLE } from './parts.ts'

export const formats = {
  painter:
    '<path d="M10.5 3h3v6H18a1.5 1.5 0 0 1 1.5 1.5v3h-15v-3A1.5 1.5 0 0 1 6 9h4.5z"/><path class="a" d="M5.5 13.5L4.5 21h15l-1-7.5M9 21v-3M13.5 21v-4.5"/>',
  bold: '<path stroke-width="2.5" d="M7.5 4.5h5a3.5 3.5 0 0 1 0 7h-5zM7.5 11.5h6.25a4 4 0 0 1 0 8H7.5z"/>',
  italic: '<path stroke-width="1.8" d="M10.5 4.5H18M6 19.5h7.5M14.25 4.5l-4.5 15"/>',
  underline:
    '<path stroke-width="1.8" d="M7.5 3v7.5a4.5 4.5 0 0 0 9 0V3"/><path class="a" stroke-width="2" d="M6 19.5h12"/>',
  strike:
    '<path stroke-width="1.8" d="M16.5 7.5C16 5.5 14.25 4.25 12 4.25c-2.6 0-4.5 1.35-4.5 3.5 0 1.6 1.1 2.6 3 3.2M13.5 13.2c2 .7 3.25 1.7 3.25 3.3 0 2.1-2 3.4-4.75 3.4-2.5 0-4.25-1.2-4.75-3.4"/><path class="a" d="M3.75 12h16.5"/>',
  sub: '<path stroke-width="1.8" d="M4.5 4.5l9 12M13.5 4.5l-9 12"/><path class="a" d="M16.5 16.5c.4-1.6 3.9-1.6 3.9.6 0 1.5-3.9 2.6-3.9 4.4h4.2"/>',
  sup: '<path stroke-width="1.8" d="M4.5 7.5l9 12M13.5 7.5l-9 12"/><path class="a" d="M16.5 4.5c.4-1.6 3.9-1.6 3.9.6 0 1.5-3.9 2.6-3.9 4.4h4.2"/>',
  borders: `${FRAME}${INNER}<path class="a" stroke-width="2.2" d="M4.5 19.5h15"/>`,
  bAll: '<path d="M4.5 4.5h15v15h-15zM12 4.5v15M4.5 12h15"/>',
  bOut: `${INNER}<path stroke-width="2" d="M4.5 4.5h15v15h-15z"/>`,
  bNone: `${FRAME}${INNER}`,
  bTop: `${FRAME}<path stroke-width="2.2" d="M4.5 4.5h15"/>`,
  bBottom: `${FRAME}<path stroke-width="2.2" d="M4.5 19.5h15"/>`,
  bLeft: `${FRAME}<path stroke-width="2.2" d="M4.5 4.5v15"/>`,
  bRight: `${FRAME}<path stroke-width="2.2" d="M19.5 4.5v15"/>`,
  bThick: '<path stroke-width="3" d="M4.5 4.5h15v15h-15z"/>',
  bDouble: `${FRAME}<path d="M4.5 18h15M4.5 21h15"/>`,
  bThickBottom: `${FRAME}<path stroke-width="3.5" d="M4.5 19.5h15"/>`,
  bTopBottom: `${FRAME}<path stroke-width="2.2" d="M4.5 4.5h15M4.5 19.5h15"/>`,
  bTopThickBottom: `${FRAME}<path stroke-width="2.2" d="M4.5 4.5h15"/><path stroke-width="3.5" d="M4.5 19.5h15"/>`,
  bTopDoubleBottom: `${FRAME}<path stroke-width="2.2" d="M4.5 4.5h15"/><path d="M4.5 18h15M4.5 21h15"/>`,
  bInside: `${FRAME}<path stroke-width="2.2" d="M12 4.5v15M4.5 12h15"/>`,
  bInsideH: `${FRAME}<path stroke-width="2.2" d="M4.5 12h15"/>`,
  bInsideV: `${FRAME}<path stroke-width="2.2" d="M12 4.5v15"/>`,
  bDiagDown: `${FRAME}<path stroke-width="2" d="M4.5 4.5l15 15"/>`,
  bDiagUp: `${FRAME}<path stroke-width="2" d="M4.5 19.5l15-15"/>`,
  fill: '<path d="M10.5 3.5l8 8-6.6 6.1a1.5 1.5 0 0 1-2.1 0L5 12.8a1.5 1.5 0 0 1 0-2.1z"/><path class="a" d="M20.5 13.5c1 1.5 1.2 2.2.6 2.9a.9.9 0 0 1-1.3 0c-.6-.7-.3-1.4.7-2.9z"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  fontColor:
    '<path stroke-width="1.8" d="M6.5 16L12 3l5.5 13M8.5 11.25h7"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  growFont: '<path stroke-width="1.8" d="M3 19.5L9 4.5l6 15M5.25 14.25h7.5"/><path class="a" d="M16.5 9l2.6-3 2.6 3"/>',
  shrinkFont:
    '<path stroke-width="1.8" d="M4.5 19.5l4.5-12 4.5 12M6.4 15h5.2"/><path class="a" d="M16.5 6l2.6 3 2.6-3"/>',
  alignTop: '<path d="M4 4.5h16"/><path class="a" d="M12 20V9M8.25 12.5L12 8.75l3.75 3.75"/>',
  alignMiddle:
    '<path d="M4 12h16"/><path class="a" d="M12 3v5.25M9.5 6L12 8.5 14.5 6M12 21v-5.25M9.5 18l2.5-2.5 2.5 2.5"/>',
  alignBottom: '<path d="M4 19.5h16"/><path class="a" d="M12 4v11M8.25 11.5L12 15.25l3.75-3.75"/>',
  alignLeft: '<path d="M4 4.5h16M4 9h10M4 13.5h16M4 18h10"/>',
  alignCenter: '<path d="M4 4.5h16M7 9h10M4 13.5h16M7 18h10"/>',
  alignRight: '<path d="M4 4.5h16M10 9h10M4 13.5h16M10 18h10"/>',
  justify: '<path d="M4 4.5h16M4 9h16M4 13.5h16M4 18h16"/>',
  orientation:
    '<g transform="rotate(-45 9 12)"><text x="3" y="15" font-size="10">ab</text></g><path class="a" d="M9 21L21 9M15.75 9H21v5.25"/>',
  indentDec: '<path d="M12 4.5h8M12 9h8M12 13.5h8M4 18h16"/><path class="a" d="M7.5 6L4.5 9l3 3"/>',
  indentInc: '<path d="M12 4.5h8M12 9h8M12 13.5h8M4 18h16"/><path class="a" d="M4.5 6l3 3-3 3"/>',
  wrap: '<path d="M4.5 4.5h15M4.5 19.5h6"/><path class="a" d="M4.5 12h12.25a3.6 3.6 0 0 1 0 7.25H14M16.25 16.75l-2.5 2.5 2.5 2.5"/>',
  merge: `${TABLE}<path d="M12 4.5v3M12 16.5v3"/><path class="a" d="M6 12h12M8 10l-2 2 2 2M16 10l2 2-2 2"/>`,
  currency:
    '<rect x="3" y="6" width="18" height="12" rx="1.5"/><circle class="a" cx="12" cy="12" r="2.75"/><path d="M6.25 12h.01M17.75 12h.01"/>',
  percent: '<circle cx="7" cy="7" r="3"/><circle cx="17" cy="17" r="3"/><path class="a" d="M18.5 4.5l-13 15"/>',
  comma:
    '<path class="f" d="M9.5 9.5a2.75 2.75 0 1 1 5.4.8c-.3 3-1.9 5.5-4.7 7.2l-.9-1.2c1.5-1.1 2.4-2.4 2.7-4a2.75 2.75 0 0 1-2.5-2.8z"/>',
  decInc:
    '<text x="2" y="10.5" font-size="9">.0</text><text x="9" y="21" font-size="9">.00</text><path class="a" d="M20.25 6h-6.5M16 3.75L13.75 6 16 8.25"/>',
  decDec:
    '<text x="2" y="10.5" font-size="9">.00</text><text x="13.5" y="21" font-size="9">.0</text><path class="a" d="M3 18h6.5M7.25 15.75L9.5 18l-2.25 2.25"/>',
  formatCells: `${TABLE}<path d="M3 9h18M9 9v10.5"/><path class="a" d="M12.5 16.5l5-5 1.75 1.75-5 5h-1.75z"/>`,
  condFormat: `${SQUARE}<path d="M3 9h18M3 15h18M9 3v18"/><path class="f a" d="M9.75 9.75h10.5v4.5H9.75z"/>`,
  cellStyles:
    '<path d="M3 4.5h7.5v6H3zM13.5 4.5H21v6h-7.5zM3 13.5h7.5v6H3z"/><path class="f a" d="M12.75 12.75h9v7.5h-9z"/>',
  dataBars:
    '<path d="M3 3v18"/><path class="f a" d="M4.5 4.5H18v4.25H4.5zM4.5 10h7.5v4.25H4.5zM4.5 15.5H21v4.25H4.5z"/>',
  colorScales:
    '<path fill="#5aa469" stroke="none" d="M3 4.5h18V9H3z"/><path fill="#e6c34f" stroke="none" d="M3 9.75h18v4.5H3z"/><path fill="#d9603b" stroke="none" d="M3 15h18v4.5H3z"/>',
  iconSets:
    '<path fill="#5aa469" stroke="none" d="M6 2.5l3.25 5.25h-6.5z"/><circle fill="#e6c34f" stroke="none" cx="6" cy="12" r="2.75"/><path fill="#d9603b" stroke="none" d="M6 21.5l3.25-5.25h-6.5z"/><path d="M12 5.25h9M12 12h9M12 18.75h9"/>',
  highlightRules: `${SQUARE}<path class="f a" d="M3.75 3.75h16.5v4.5H3.75z"/><path d="M9 11.25l5.25 3-5.25 3"/>`,
  topBottom: '<text x="1.5" y="14" font-size="11.5">10</text><path class="a" d="M18.75 4.5v15M15.75 7.5l3-3 3 3"/>',
  newRule: `${GRID}${ADDED}`,
  manageRules: `${GRID}${EDITED}`,
  clearRules: `${GRID}${REMOVED}`,
}
