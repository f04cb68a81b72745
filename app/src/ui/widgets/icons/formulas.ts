// Icons of functions, names and the auditing of formulas.
import { CIRCLE, REMOVED, TABLE } from './parts.ts'

export const formulas = {
  fx: '<path d="M13 4c-3 0-4 2-4.5 5L7 17c-.5 3-1.5 4-4 4M5 10.5h7"/><path class="a" d="M13 12l7 8M20 12l-7 8"/>',
  recent: `${CIRCLE}<path class="a" stroke-width="1.8" d="M12 6.75V12l3.75 2.25"/>`,
  financial: `${CIRCLE}<path class="a" d="M15 9.25c0-1.5-1.35-2.25-3-2.25s-3 .75-3 2.35c0 3.3 6 1.9 6 5.25 0 1.6-1.35 2.4-3 2.4s-3-.8-3-2.3M12 5.25V7M12 17v1.75"/>`,
  logical:
    '<path d="M12 2.25L21.75 12 12 21.75 2.25 12z"/><path class="a" stroke-width="2" d="M8.25 12.25l2.5 2.5 4.75-5"/>',
  textF:
    '<path stroke-width="2" d="M4.5 7.5v-3h15v3M12 4.5v12M9 16.5h6"/><path class="a" stroke-width="2" d="M4.5 21h15"/>',
  dateF:
    '<rect x="3" y="4.5" width="18" height="16.5" rx="1.5"/><path d="M3 9h18M7.5 2.25v4.5M16.5 2.25v4.5"/><path class="f a" d="M12.75 12.75h5.25v5.25h-5.25z"/>',
  lookupF:
    '<path d="M16.5 9V3H3v13.5h6M3 7.5h13.5M7.5 3v13.5"/><circle class="a" cx="14.75" cy="14.75" r="4"/><path class="a" stroke-width="2" d="M17.75 17.75L21.5 21.5"/>',
  mathF:
    '<path d="M3 6.75h7.5M6.75 3v7.5M13.5 6.75H21M4 14.5l5.5 5.5M9.5 14.5L4 20"/><path class="a" stroke-width="2" d="M13.5 15.75H21M13.5 19.5H21"/>',
  moreF:
    '<circle class="f" cx="5" cy="12" r="2"/><circle class="f a" cx="12" cy="12" r="2"/><circle class="f" cx="19" cy="12" r="2"/>',
  nameMgr: '<path d="M3 6h10.5l7.5 6-7.5 6H3z"/><circle class="a" cx="7.5" cy="12" r="1.5"/>',
  defineName: '<path d="M3 6h10.5l7.5 6-7.5 6H3z"/><path class="a" d="M8.25 9v6M5.25 12h6"/>',
  useFormula: '<path d="M3 4.5h9l6 4.5-6 4.5H3z"/><path class="a" d="M9 19.5h12M17.25 15.75L21 19.5"/>',
  fromSel:
    '<path stroke-dasharray="2.5 2" d="M10.5 15H3V3h15v6"/><path class="a" d="M10.5 12h6.25l4.75 4.5-4.75 4.5H10.5z"/>',
  tracePrec:
    '<path d="M15 7.5h6v9h-6z"/><circle class="f" cx="4.5" cy="12" r="2"/><path class="a" stroke-width="1.8" d="M6.75 12h6M9.75 9l3 3-3 3"/>',
  traceDep: '<path d="M3 7.5h6v9H3z"/><path class="a" stroke-width="1.8" d="M10.5 12H21M17.25 8.25L21 12l-3.75 3.75"/>',
  removeArrows: `<path d="M3 15L13.5 4.5M7.5 4.5h6v6"/>${REMOVED}`,
  showFormulas: `${TABLE}<path d="M3 8.25h18"/><path class="a" stroke-width="2" d="M8.25 12h7.5M8.25 15.75h7.5"/>`,
  errorCheck: '<path d="M12 3l9.75 17.25H2.25z"/><path class="a" stroke-width="2" d="M12 9v5.25M12 17.25h.01"/>',
  evaluate: `${TABLE}<path d="M3 8.25h18M6 12h4.5M6 15.75h4.5"/><path class="f a" d="M13.5 10.75l5.25 3.25-5.25 3.25z"/>`,
  watch:
    '<path d="M1.5 12c3-4.75 6.5-6.75 10.5-6.75S19.5 7.25 22.5 12c-3 4.75-6.5 6.75-10.5 6.75S4.5 16.75 1.5 12z"/><circle class="a" stroke-width="2" cx="12" cy="12" r="3"/>',
  calcOptions:
    '<rect x="4.5" y="2.25" width="15" height="19.5" rx="1.5"/><path d="M7.5 6h9v2.25h-9z"/><path class="a" stroke-width="2.4" d="M8.25 12.75h.01M12 12.75h.01M15.75 12.75h.01M8.25 17.25h.01M12 17.25h.01M15.75 17.25h.01"/>',
  calcNow:
    '<rect x="4.5" y="2.25" width="15" height="19.5" rx="1.5"/><path d="M7.5 6h9v2.25h-9z"/><path class="f a" d="M13.25 10.5L8.5 15.75h2.75L10.5 20l5-5.5h-2.9z"/>',
  calcSheet: `${TABLE}<path d="M3 8.25h18"/><path class="a" stroke-width="1.8" d="M15 11.25H9.5l2.75 2.75-2.75 2.75H15"/>`,
}
