// Icons of data from elsewhere and the steps that shape it.
import { CIRCLE, CYLINDER, EDITED, GRID, MERIDIANS, OPEN_CYLINDER, PAGE, SHEET, SQUARE, TABLE } from './parts.ts'

export const data = {
  getData: `${OPEN_CYLINDER}<path class="a" stroke-width="2" d="M16.5 12v8.25M12.75 16.5l3.75 3.75 3.75-3.75"/>`,
  csv: `${PAGE}<path class="a" d="M7.5 11.25h9M7.5 14.25h9M7.5 17.25h9M12 11.25v6"/>`,
  web: `${CIRCLE}<g class="a">${MERIDIANS}</g>`,
  fromTable: `${TABLE}<path d="M3 9h18M9 9v10.5"/><path class="a" stroke-width="1.8" d="M11.25 14.25h6.5M15.5 12l2.25 2.25-2.25 2.25"/>`,
  recentSources: `${OPEN_CYLINDER}<circle class="a" cx="16.5" cy="16.5" r="4.5"/><path class="a" d="M16.5 14.25v2.5h2"/>`,
  connections:
    '<path d="M9 3v4.5M15 3v4.5M6 7.5h12V12a6 6 0 0 1-12 0z"/><path class="a" stroke-width="2" d="M12 18v3.75"/>',
  refresh:
    '<path d="M20.25 10.5A8.5 8.5 0 0 0 4.5 8.25M4.5 3.75v4.5H9"/><path class="a" d="M3.75 13.5a8.5 8.5 0 0 0 15.75 2.25M19.5 20.25v-4.5H15"/>',
  queries: `${SQUARE}<path d="M3 7.5h18M9 7.5V21"/><path class="a" d="M12 11.25h6M12 14.25h6M12 17.25h3"/>`,
  closeLoad: `${GRID}<path class="a" stroke-width="2" d="M12.75 17.25l3 3 5.25-6"/>`,
  chooseCols: `${TABLE}<path d="M9 4.5v15M15 4.5v15"/><path class="f a" d="M9.75 5.25h4.5v13.5h-4.5z"/>`,
  removeCols: `${TABLE}<path d="M8.25 4.5v15M15.75 4.5v15"/><path class="a" d="M10 10l4 4M14 10l-4 4"/>`,
  keepRows: `${SQUARE}<path d="M3 9h18M3 15h18"/><path class="f a" d="M3.75 9.75h16.5v4.5H3.75z"/>`,
  removeRows: `${SQUARE}<path d="M3 8.25h18M3 15.75h18"/><path class="a" d="M10 10l4 4M14 10l-4 4"/>`,
  dataType:
    '<text x="1.5" y="10" font-size="9">1.2</text><text x="1.5" y="21" font-size="9">ABC</text><path class="a" d="M16.5 6h1.5a3 3 0 0 1 3 3M19.25 7.5L21 9.25l1.75-1.75"/>',
  headers: `${TABLE}<path class="f a" d="M3.75 5.25h16.5V9H3.75z"/><path d="M3 14.25h18M9 9.75v9.75M15 9.75v9.75"/>`,
  appendQ:
    '<path d="M3 3h12v6H3zM19.5 4.5v12M17.25 14.25l2.25 2.25 2.25-2.25"/><path class="a" d="M3 12h12v9H3zM3 16.5h12"/>',
  mergeQ: '<path d="M3 4.5h6v15H3zM9 12h6M3 9h6"/><path class="a" d="M15 4.5h6v15h-6zM15 9h6"/>',
  transpose:
    '<path d="M3 3h18v6H3zM3 9v12h6V3"/><path class="a" d="M18.75 12v2.25a4.5 4.5 0 0 1-4.5 4.5H12M14.25 16.5L12 18.75 14.25 21"/>',
  unpivot:
    '<path d="M3 3h18v6H3zM9 3v6M15 3v6"/><path class="a" stroke-width="2" d="M12 12v8.25M8.25 16.5L12 20.25l3.75-3.75"/>',
  formatText: `<path stroke-width="1.8" d="M2.25 16.5L7.5 4.5l4.5 10.5M4 12.75h7"/>${EDITED}`,
  customCol:
    '<path d="M3 3h7.5v18H3zM3 9h7.5M3 15h7.5"/><path class="a" stroke-width="2" d="M17.25 7.5v9M12.75 12h9"/>',
  indexCol: `${TABLE}<path d="M3 12h18"/><path class="a" d="M10.5 4.5v15"/><text x="4.75" y="10.75" font-size="7" font-weight="400">1</text><text x="4.75" y="18.5" font-size="7" font-weight="400">2</text>`,
  dupCol: '<path d="M3 3h9v13.5H3zM3 7.5h9"/><path class="a" d="M15 7.5h6V21h-9v-1.5M15 12h6"/>',
  database: `${CYLINDER}<path class="a" d="M4.5 12c0 1.65 3.35 3 7.5 3s7.5-1.35 7.5-3"/>`,
  workbookFile: `${PAGE}<path class="f a" d="M7.5 10.5h9v3h-9z"/><path class="a" d="M8.25 11.25h7.5v6.75h-7.5z"/>`,
  jsonFile: `${PAGE}<path class="a" d="M10.5 10.5C9 10.5 9 11.25 9 12s0 2.25-1.5 2.25C9 14.25 9 15.75 9 16.5s0 1.5 1.5 1.5M13.5 10.5c1.5 0 1.5.75 1.5 1.5s0 2.25 1.5 2.25c-1.5 0-1.5 1.5-1.5 2.25s0 1.5-1.5 1.5"/>`,
  properties: `${SHEET}<path d="M11.25 7.5h5.25M11.25 12h5.25M11.25 16.5h5.25"/><path class="a" stroke-width="2.4" d="M8 7.5h.01M8 12h.01M8 16.5h.01"/>`,
  editLinks: `<path d="M9.5 11.5a3.6 3.6 0 0 0 5.1.2l2.6-2.6a3.6 3.6 0 0 0-5.1-5.1l-1.4 1.4M12.25 8.5a3.6 3.6 0 0 0-5.1-.2l-2.6 2.6a3.6 3.6 0 0 0 5.1 5.1"/>${EDITED}`,
  relationships:
    '<path d="M3 3h7.5v7.5H3zM13.5 13.5H21V21h-7.5z"/><path class="a" stroke-width="1.8" d="M10.5 6.75h6.75v6.75"/>',
  findRelationships:
    '<path d="M3 3h7.5v7.5H3zM13.5 13.5H21V21h-7.5z"/><path stroke-dasharray="2 2.5" d="M6.75 12.75v4.5H12"/><path class="f a" d="M17.25 2l1.3 3.45L22 6.75l-3.45 1.3-1.3 3.45-1.3-3.45-3.45-1.3 3.45-1.3z"/>',
  xmlMap: `${SHEET}<path class="a" d="M9.75 9l-2.25 3 2.25 3M14.25 9l2.25 3-2.25 3"/>`,
  dataModel: `${OPEN_CYLINDER}<path class="a" d="M12 12.75h4.5v3H12zM16.5 18H21v3h-4.5zM14.25 15.75v3.75h2.25"/>`,
  xmlSource: '<path d="M7.5 6L3 12l4.5 6M16.5 6L21 12l-4.5 6"/><path class="a" d="M13.75 4.5l-3.5 15"/>',
}
