// Icons of cells: their contents, lists, sorting and filters, rows and columns, sheets.
import { CUT_TABLE, REMOVED, SQUARE, TABLE } from './parts.ts'

export const cells = {
  paste:
    '<path d="M9 4.5H6A1.5 1.5 0 0 0 4.5 6v13.5A1.5 1.5 0 0 0 6 21h12a1.5 1.5 0 0 0 1.5-1.5V6A1.5 1.5 0 0 0 18 4.5h-3"/><rect x="9" y="3" width="6" height="3" rx="1"/><path class="a" d="M8.25 11.25h7.5M8.25 15h5"/>',
  cut: '<circle cx="6.5" cy="18" r="2.75"/><circle cx="17.5" cy="18" r="2.75"/><path d="M8 15.7L16.5 3M16 15.7L7.5 3"/>',
  copy: '<rect x="9" y="7.5" width="12" height="13.5" rx="1.5"/><path d="M6 16.5H4.5A1.5 1.5 0 0 1 3 15V4.5A1.5 1.5 0 0 1 4.5 3H12a1.5 1.5 0 0 1 1.5 1.5"/>',
  clear:
    '<path d="M9 20.25h10.5"/><path d="M8.25 20L3.6 15.4a1.4 1.4 0 0 1 0-2l9.3-9.3a1.4 1.4 0 0 1 2 0l5.5 5.5a1.4 1.4 0 0 1 0 2L12 20"/><path class="a" d="M8.5 8.5l7.5 7.5"/>',
  insertCells:
    '<path d="M3 4.5h7.5v6H3zM3 15h7.5v6H3zM10.5 15H18v6h-7.5"/><path class="a" d="M17.25 3.75v7.5M13.5 7.5H21"/>',
  deleteCells:
    '<path d="M3 4.5h7.5v6H3zM3 15h7.5v6H3zM10.5 15H18v6h-7.5"/><path class="a" d="M14.25 4.5l6 6M20.25 4.5l-6 6"/>',
  selectCells: `<path d="M10.5 19.5h-6a1.5 1.5 0 0 1-1.5-1.5V6a1.5 1.5 0 0 1 1.5-1.5h15A1.5 1.5 0 0 1 21 6v4.5M3 10.5h9M10.5 4.5v6"/><path class="f a" d="M13 12.5l9 3.4-3.9 1.5-1.6 3.9z"/>`,
  table: `${TABLE}<path d="M3 15h18M12 9v10.5"/><path class="a" d="M3 9h18"/>`,
  resize:
    '<path d="M12 3H4.5A1.5 1.5 0 0 0 3 4.5v15A1.5 1.5 0 0 0 4.5 21h15a1.5 1.5 0 0 0 1.5-1.5V12"/><path class="a" d="M12 12l9-9M15 3h6v6"/>',
  convert:
    '<rect x="3" y="3" width="9" height="9" rx="1"/><path d="M3 7.5h9M7.5 3v9M16.5 12H21v9h-9v-4.5"/><path class="a" d="M15.5 4.5c2.5 0 3.5 1 3.5 3.5M17 6l2 2 2-2"/>',
  sort: '<path d="M4.5 6h7.5M4.5 12h6M4.5 18h4.5"/><path class="a" d="M17.25 4.5v15M13.5 15.75l3.75 3.75L21 15.75"/>',
  sortAZ:
    '<text x="2.5" y="10.5" font-size="10">A</text><text x="2.5" y="21.5" font-size="10">Z</text><path class="a" d="M16.5 4.5v15M12.75 15.75l3.75 3.75 3.75-3.75"/>',
  sortZA:
    '<text x="2.5" y="10.5" font-size="10">Z</text><text x="2.5" y="21.5" font-size="10">A</text><path class="a" d="M16.5 4.5v15M12.75 15.75l3.75 3.75 3.75-3.75"/>',
  sortFilter:
    '<text x="1.5" y="10.5" font-size="10">A</text><text x="1.5" y="21.5" font-size="10">Z</text><path class="a" d="M10.5 6H21l-3.75 5.25v7.5l-3-1.5v-6z"/>',
  filter: '<path d="M3.75 4.5h16.5L14.25 12v8.25L9.75 17.5V12z"/>',
  clearFilter:
    '<path d="M3 4.5h15L12.75 11.25v3M8.25 11.25V16.5l1.5 1M3 4.5l5.25 6.75"/><path class="a" d="M14.25 15l6 6M20.25 15l-6 6"/>',
  reapply:
    '<path d="M3 4.5h15L12.75 11.25M8.25 11.25V18M3 4.5l5.25 6.75"/><path class="a" d="M20.5 15.5a4.25 4.25 0 1 0 .25 3.25M21 12.75v3h-3"/>',
  advFilter:
    '<path d="M3 4.5h15l-5.25 6.75V18l-4.5-2.25v-4.5z"/><path class="a" d="M16.5 13.5H21M16.5 17.25H21M16.5 21H21"/>',
  autosum: '<path stroke-width="1.8" d="M17.25 7.5v-3H6l6.75 7.5L6 19.5h11.25v-3"/>',
  fillDown: '<path d="M4.5 3h15v6h-15z"/><path class="a" d="M12 12v8.25M8.25 16.5L12 20.25l3.75-3.75"/>',
  series: '<path d="M3 19.5h18"/><path class="a" stroke-width="2.5" d="M5.5 19v-3.5M10 19v-7M14.5 19V8.5M19 19V5"/>',
  flashFill: `${TABLE}<path d="M3 9h18M9 9v10.5"/><path class="a" d="M16.5 7.5l-3 4.5h4.5l-3 4.5"/>`,
  find: '<circle cx="10.5" cy="10.5" r="6.75"/><path class="a" stroke-width="2" d="M15.75 15.75L21 21"/>',
  replace:
    '<text x="2" y="11" font-size="11">a</text><text x="13.5" y="21" font-size="11">b</text><path class="a" d="M11.25 6h4.5A3.75 3.75 0 0 1 19.5 9.75M17.25 7.5l2.25 2.5 2.25-2.5"/>',
  goto: '<path d="M15 4.5h6v15h-6"/><path class="a" stroke-width="2" d="M3 12h10.5M9 7.5l4.5 4.5L9 16.5"/>',
  textToCols:
    '<path d="M3 3h18v4.5H3zM3 13.5h7.5V21H3zM13.5 13.5H21V21h-7.5z"/><path class="a" d="M9 9l-2.25 2.25M15 9l2.25 2.25"/>',
  removeDup: `<path d="M3 3h13.5v4.5H3zM3 10.5h9V15H3z"/>${REMOVED}`,
  validation: `${CUT_TABLE}<path class="a" stroke-width="2" d="M12.75 17.25l3 3 5.25-6"/>`,
  consolidate: '<path d="M3 3h6v6H3zM3 15h6v6H3z"/><path class="a" d="M15 9h6v6h-6zM9 6h3v4.5M9 18h3v-4.5"/>',
  group: '<path d="M10.5 6H21M10.5 12H21M10.5 18H21"/><path class="a" d="M7.5 6H3v12h4.5"/>',
  ungroup: '<path d="M10.5 6H21M10.5 12H21M10.5 18H21"/><path class="a" d="M3 6l4.5 4.5M7.5 6L3 10.5M3 18h3"/>',
  clearOutline: `<path d="M9 4.5h12M9 9h12M9 13.5h3"/><path d="M6 4.5H3v13.5h3"/>${REMOVED}`,
  subtotal:
    '<path d="M3 4.5h18M3 9h18M3 13.5h7.5M3 18h7.5"/><path class="a" stroke-width="1.8" d="M21 14.25v-1.5h-6.5l3.25 3.75-3.25 3.75H21v-1.5"/>',
  showDetail: `${SQUARE}<path class="a" stroke-width="2" d="M12 7.5v9M7.5 12h9"/>`,
  hideDetail: `${SQUARE}<path class="a" stroke-width="2" d="M7.5 12h9"/>`,
  rowHeight:
    '<path d="M3 4.5h9M3 19.5h9M3 12h6"/><path class="a" d="M17.25 4.5v15M14.25 7.5l3-3 3 3M14.25 16.5l3 3 3-3"/>',
  colWidth:
    '<path d="M4.5 3v9M19.5 3v9M12 3v6"/><path class="a" d="M4.5 17.25h15M7.5 14.25l-3 3 3 3M16.5 14.25l3 3-3 3"/>',
  hideRows:
    '<path d="M3 4.5h18M3 19.5h18"/><path stroke-dasharray="2 2.5" d="M3 9.75h18M3 14.25h18"/><path class="a" d="M4.5 3L19.5 21"/>',
  tabColor: '<path d="M3 4.5h18M6 4.5l1.5 9h9l1.5-9"/><path class="sw" stroke-width="3" d="M4 19.5h16"/>',
  rename:
    '<path d="M10.5 7.5h-6A1.5 1.5 0 0 0 3 9v6a1.5 1.5 0 0 0 1.5 1.5h6M16.5 7.5h3A1.5 1.5 0 0 1 21 9v6a1.5 1.5 0 0 1-1.5 1.5h-3"/><path class="a" d="M13.5 4.5v15M11.25 3c1.5 0 2.25.5 2.25 1.5 0-1 .75-1.5 2.25-1.5M11.25 21c1.5 0 2.25-.5 2.25-1.5 0 1 .75 1.5 2.25 1.5"/>',
  sheet: `${TABLE}<path d="M3 9h18M9 9v10.5M15 9v10.5"/><path class="a" d="M3 14.25h18"/>`,
}
