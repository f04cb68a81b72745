// What several icons are made of.

export const TABLE = '<rect x="3" y="4.5" width="18" height="15" rx="1.5"/>'
export const SQUARE = '<rect x="3" y="3" width="18" height="18" rx="1.5"/>'
export const CIRCLE = '<circle cx="12" cy="12" r="9"/>'
export const SHEET = '<path d="M4.5 3h15v18h-15z"/>'
export const BUBBLE =
  '<path d="M4.5 4.5h15A1.5 1.5 0 0 1 21 6v9a1.5 1.5 0 0 1-1.5 1.5H12L7.5 21v-4.5h-3A1.5 1.5 0 0 1 3 15V6a1.5 1.5 0 0 1 1.5-1.5z"/>'
export const PAGE =
  '<path d="M6 3h8.5L19.5 8v11.5A1.5 1.5 0 0 1 18 21H6a1.5 1.5 0 0 1-1.5-1.5v-15A1.5 1.5 0 0 1 6 3z"/><path d="M14.25 3v5.25h5.25"/>'
export const SHIELD = '<path d="M12 2.25l8.25 3v6c0 5-3.5 8.5-8.25 10.5-4.75-2-8.25-5.5-8.25-10.5v-6z"/>'
export const PUZZLE = '<path d="M3 9h4.6a2.6 2.6 0 1 1 4.8 0H17v4.1a2.6 2.6 0 1 1 0 4.8V21H3z"/>'
export const CYLINDER =
  '<path d="M4.5 6c0-1.65 3.35-3 7.5-3s7.5 1.35 7.5 3-3.35 3-7.5 3-7.5-1.35-7.5-3zM4.5 6v12c0 1.65 3.35 3 7.5 3s7.5-1.35 7.5-3V6"/>'
/** A cylinder with room for a mark at its lower right. */
export const OPEN_CYLINDER =
  '<path d="M3 6c0-1.65 3-3 6.75-3s6.75 1.35 6.75 3-3 3-6.75 3S3 7.65 3 6zM3 6v12c0 1.25 1.75 2.35 4.25 2.8M16.5 6v3"/>'
/** Tables with room for a mark at their lower right. */
export const GRID = '<path d="M18 10.5V3H3v15h7.5M3 8.25h15M8.25 3v15"/>'
export const CUT_TABLE =
  '<path d="M21 11.25V6a1.5 1.5 0 0 0-1.5-1.5h-15A1.5 1.5 0 0 0 3 6v12a1.5 1.5 0 0 0 1.5 1.5h6M3 9.75h18M9 9.75v9.75"/>'
/** The lines of a globe. */
export const MERIDIANS =
  '<path d="M3 12h18M12 3c2.5 2.5 3.75 5.5 3.75 9S14.5 18.5 12 21c-2.5-2.5-3.75-5.5-3.75-9S9.5 5.5 12 3z"/>'

/** Marks at the lower right: something is added, taken away or edited. */
export const ADDED = '<path class="a" stroke-width="2" d="M18 13.5V21M14.25 17.25h7.5"/>'
export const REMOVED = '<path class="a" stroke-width="2" d="M14.25 14.25l6.75 6.75M21 14.25L14.25 21"/>'
export const EDITED = '<path class="a" d="M12.75 21.5l.5-3 6-6 2.5 2.5-6 6z"/>'

/** The edges and inner lines of cells that a border command leaves alone. */
export const FRAME = '<path opacity="0.5" stroke-dasharray="1.5 2" d="M4.5 4.5h15v15h-15z"/>'
export const INNER = '<path opacity="0.5" stroke-dasharray="1.5 2" d="M12 4.5v15M4.5 12h15"/>'
