// Icons of what lies on a sheet, and of drawing by hand.
import { ADDED, CIRCLE, SHEET, SQUARE, TABLE } from './parts.ts'

export const objects = {
  picture: `${TABLE}<circle cx="16.5" cy="8.75" r="1.5"/><path class="a" d="M3 16.5l5.25-5.25 4.5 4.5 3-3L21 18"/>`,
  crop: '<path d="M6.75 2.25v15H21.75"/><path class="a" d="M2.25 6.75h15v15"/>',
  shapes: '<circle cx="8.25" cy="8.25" r="5.25"/><path class="a" d="M12 12h9v9h-9z"/>',
  shapeStyles: '<circle class="f a" cx="8.25" cy="8.25" r="5.25"/><path d="M12 12h9v9h-9z"/>',
  iconsI: `${CIRCLE}<path class="a" d="M8.25 14.25a4.75 4.75 0 0 0 7.5 0"/><path class="a" stroke-width="2.2" d="M9 9.5h.01M15 9.5h.01"/>`,
  model3d:
    '<path d="M12 2.25l8.25 4.5v10.5L12 21.75l-8.25-4.5V6.75z"/><path class="a" d="M3.75 6.75L12 11.25l8.25-4.5M12 11.25v10.5"/>',
  smartart:
    '<path d="M9 3h6v4.5H9zM3 16.5h6V21H3zM15 16.5h6V21h-6z"/><path class="a" d="M12 7.5V12M6 16.5V12h12v4.5"/>',
  screenshot: '<path d="M3 7.5h4.5l1.5-3h6l1.5 3H21v12H3z"/><circle class="a" cx="12" cy="13.25" r="3.5"/>',
  textbox: `${TABLE}<path class="a" stroke-width="1.8" d="M8.25 16.5L12 7.5l3.75 9M9.5 13.5h5"/>`,
  headerFooter: `${SHEET}<path class="a" stroke-width="2.2" d="M7.5 6.75h9M7.5 17.25h9"/>`,
  wordart:
    '<path class="a" stroke-width="2.4" d="M4.5 17.25L11.25 3h1.5l6.75 14.25M7.5 12.75h9"/><path d="M3 21c6-1.25 12-1.25 18 0"/>',
  signature:
    '<path d="M3 19.5h18"/><path class="a" d="M5.25 15.75c2.25-6 5.5-11.5 6.75-9.5s-4 8-2.25 8.75S12 11.25 13.5 12s.25 3 2 3 1.75-2.25 3.75-2.25"/>',
  object: `${SQUARE}<path class="a" d="M8.25 6.75h5.25l2.25 2.25v8.25h-7.5zM13.5 6.75V9h2.25"/>`,
  equation:
    '<path d="M2.25 13.5H4.5L7.5 19.5 11.25 4.5H21"/><path class="a" stroke-width="2" d="M13.5 10.5l6 7.5M19.5 10.5l-6 7.5"/>',
  symbol: '<path stroke-width="2" d="M4.5 19.5h5.25v-2.4a7 7 0 1 1 4.5 0v2.4h5.25"/>',
  arrange: '<path d="M3 3h10.5v10.5H3z"/><path class="a" d="M16.5 10.5H21V21H10.5v-4.5"/>',
  bringForward: '<path class="f a" d="M2.25 2.25h12v12h-12z"/><path d="M16.5 10.5H21V21H10.5v-4.5"/>',
  sendBackward: '<path class="f a" d="M15.75 9.75h6v12h-12v-6h6z"/><path d="M3 3h10.5v10.5H3z"/>',
  selectionPane: `${SQUARE}<path d="M10.5 3v18"/><path class="a" d="M13.5 7.5H18M13.5 12H18M13.5 16.5H18"/>`,
  alignObjects: '<path d="M3 3v18"/><path class="a" d="M6 4.5h13.5v6H6zM6 13.5h7.5v6H6z"/>',
  groupObjects: '<path stroke-dasharray="3 2" d="M3 3h18v18H3z"/><path class="a" d="M6 6h6v6H6zM12 12h6v6h-6z"/>',
  rotateObjects:
    '<path d="M3 12h10.5v9H3z"/><path class="a" stroke-width="1.8" d="M7.5 7.5c5-3.5 11.25-.5 11.25 6M15.75 10.5l3 3.25 3-3.25"/>',
  pen: '<path d="M5.5 16l1-4.25L15 3.25a1.4 1.4 0 0 1 2 0l1.25 1.25a1.4 1.4 0 0 1 0 2L9.75 15z"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  pencilTool:
    '<path d="M5.5 16l1-4.25L15 3.25l3.25 3.25L9.75 15zM12.75 5.5L16 8.75M6.5 11.75L9.75 15"/><path class="sw" stroke-width="3" d="M4 21h16"/>',
  highlighter:
    '<path d="M7.5 15.75h4.75l7-9L15 3.5l-7.5 8.75zM7.5 12.25l4.75 3.5"/><path class="sw" stroke-width="3.5" d="M4 21h16"/>',
  eraser: '<path d="M13.5 4.5h4.5l3 3v3.75l-8.25 8.25H7.5L3 15z"/><path class="a" d="M8.25 9.75l7.5 7.5"/>',
  lasso:
    '<path stroke-dasharray="3 2" d="M12 4.5c5 0 9 2.4 9 5.6S17 15.75 12 15.75s-9-2.4-9-5.65S7 4.5 12 4.5z"/><path class="a" d="M7.5 15.5c-2 .25-2.6 2-1.25 3s1 2.5-.5 2.75"/>',
  drawRulerIc:
    '<g transform="rotate(-20 12 12)"><rect x="2.25" y="8.25" width="19.5" height="7.5" rx="1"/><path class="a" d="M6 8.25v3M9.75 8.25v4.25M13.5 8.25v3M17.25 8.25v4.25"/></g>',
  inkShape:
    '<path d="M2.25 13.5c1.5-5 3-5 3.75-1.5s2.25 3.5 3.75-1.5"/><path class="a" d="M13.5 7.5H21V15h-7.5zM12 19.5"/>',
  drawSelect: '<path d="M6 2.25L18.75 12.5l-6 .75L9.5 18.5z"/><path class="a" stroke-width="2" d="M13 13.75l3.5 6.5"/>',
  addPen: `<path d="M3.5 16l1-4.25L13 3.25a1.4 1.4 0 0 1 2 0l1.25 1.25a1.4 1.4 0 0 1 0 2L7.75 15z"/>${ADDED}`,
  inkReplay:
    '<path d="M2.25 15c1.5-6 3-6 3.75-2.25s2.25 4 3.75-2.25"/><path class="f a" d="M13.5 6.75L21.75 12l-8.25 5.25z"/>',
}
