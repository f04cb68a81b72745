// The named icons of the interface: line drawings on a grid of 24 × 24 in the text colour of the place
// they stand in. Class "a" draws in the accent colour, "f" fills instead of drawing a line.

const DRAWINGS: ReadonlyMap<string, string> = new Map([
  [
    'moreF',
    '<circle class="f" cx="5" cy="12" r="2"/><circle class="f a" cx="12" cy="12" r="2"/><circle class="f" cx="19" cy="12" r="2"/>',
  ],
  ['chevRight', '<path d="M9 5l7 7-7 7"/>'],
  ['fx', '<path d="M13 4c-3 0-4 2-4.5 5L7 17c-.5 3-1.5 4-4 4M5 10h7"/><path class="a" d="M13 12l7 8M20 12l-7 8"/>'],
  [
    'table',
    '<rect x="3" y="4" width="18" height="16" rx="1.5"/><path d="M3 14.5h18M12 9v11"/><path class="a" d="M3 9h18"/>',
  ],
  ['nameMgr', '<path d="M3 5h10l8 7-8 7H3z"/><circle class="a" cx="8" cy="12" r="1.5"/>'],
  [
    'colors',
    '<path d="M12 3a9 9 0 100 18c2 0 2-1.5 1.5-2.5-.7-1.5.3-2.5 1.5-2.5h3c2 0 3-1.5 3-4 0-5-4-9-9-9z"/><circle class="f a" cx="8" cy="10" r="1.5"/><circle class="f a" cx="13" cy="7.5" r="1.5"/>',
  ],
])

/** Markup of a named icon, with a further class for places that show it in another size; three dots for an unknown name. */
export const icon = (name: string, cls = ''): string =>
  `<svg class="ic${cls && ` ${cls}`}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${DRAWINGS.get(name) ?? DRAWINGS.get('moreF')}</svg>`
