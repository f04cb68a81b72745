// The program's own icons for sheets: line drawings on a grid of 24 units with a margin of 2, drawn with round lines of
// 1.6 units. Small solid parts, such as eyes and dots, stand beside the lines.

export interface Icon {
  /** Lower case with hyphens. */
  name: string
  category: string
  /** Outlines, as the "d" of a path. */
  lines: string
  /** Filled parts. */
  solid?: string
  /** Further words that search finds it by. */
  words?: string
}

const circle = (x: number, y: number, r: number): string =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`
const box = (x: number, y: number, w: number, h: number, r = 1.5): string =>
  `M${x + r} ${y}h${w - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${h - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}h${2 * r - w}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - h}a${r} ${r} 0 0 1 ${r} ${-r}z`
const dot = (x: number, y: number, r = 1.1): string => circle(x, y, r)

type Row = readonly [name: string, lines: string, words?: string, solid?: string]

const BUSINESS: readonly Row[] = [
  ['briefcase', `${box(3, 7, 18, 13)}M9 7V5a1 1 0 0 1 1-1h4a1 1 0 0 1 1 1v2M3 12.5h18M12 11.5v2`, 'work job'],
  ['bar-chart', 'M4 4v16h16M8.5 16.5v-5M12.5 16.5v-9M16.5 16.5v-7', 'graph report column'],
  ['line-chart', 'M4 4v16h16M7.5 15l3.5-4 3 2.5L19.5 7M16 7h3.5v3.5', 'graph trend growth'],
  ['pie-chart', 'M11 4.5a8 8 0 1 0 8.5 8.5H11zM14.5 3.5v6h6a6 6 0 0 0-6-6z', 'graph share'],
  [
    'coins',
    `M4 7c0-1.5 2.5-2.5 5.5-2.5S15 5.5 15 7s-2.5 2.5-5.5 2.5S4 8.5 4 7zM4 7v9c0 1.5 2.5 2.5 5.5 2.5M15 7v2.5M4 11.5c0 1.5 2.5 2.5 5.5 2.5M9.5 14c0-1.5 2.5-2.5 5.5-2.5s5.5 1 5.5 2.5-2.5 2.5-5.5 2.5-5.5-1-5.5-2.5zM9.5 14v4c0 1.5 2.5 2.5 5.5 2.5s5.5-1 5.5-2.5v-4`,
    'money cash',
  ],
  ['banknote', `${box(2.5, 6, 19, 12)}${circle(12, 12, 2.8)}M6 10v4M18 10v4`, 'money cash bill'],
  ['credit-card', `${box(2.5, 5.5, 19, 13)}M2.5 10h19M6 15h4`, 'pay bank'],
  [
    'wallet',
    `M4 7.5v10A2 2 0 0 0 6 19.5h13a1.5 1.5 0 0 0 1.5-1.5V9.5A1.5 1.5 0 0 0 19 8H5.5A1.75 1.75 0 0 1 5.5 4.5H17V8`,
    'money purse',
    dot(16.5, 13.75, 1.2),
  ],
  [
    'calculator',
    `${box(5, 3, 14, 18)}M8 6.5h8v3H8z`,
    'math sum',
    [8.75, 12, 15.25].map(x => dot(x, 13.5, 0.9) + dot(x, 17, 0.9)).join(''),
  ],
  [
    'clipboard',
    `M9 5H6.5A1.5 1.5 0 0 0 5 6.5v13A1.5 1.5 0 0 0 6.5 21h11a1.5 1.5 0 0 0 1.5-1.5v-13A1.5 1.5 0 0 0 17.5 5H15${box(9, 3, 6, 4, 1)}M8.5 12h7M8.5 16h5`,
    'list tasks',
  ],
  [
    'calendar',
    `${box(3.5, 5, 17, 15.5)}M3.5 10h17M8 3v4M16 3v4`,
    'date month plan',
    [8, 12, 16].map(x => dot(x, 14, 0.9)).join('') + dot(8, 17.2, 0.9) + dot(12, 17.2, 0.9),
  ],
  ['target', `${circle(12, 12, 9)}${circle(12, 12, 5)}`, 'goal aim', dot(12, 12, 1.4)],
  [
    'receipt',
    'M5.5 3.5v17l2.2-1.5 2.1 1.5L12 19l2.2 1.5 2.1-1.5 2.2 1.5v-17L16.3 5l-2.1-1.5L12 5 9.8 3.5 7.7 5zM9 9.5h6M9 13.5h6',
    'bill invoice',
  ],
  [
    'price-tag',
    'M3.5 5v6.7a2 2 0 0 0 .6 1.4l7 7a1.8 1.8 0 0 0 2.6 0l6.4-6.4a1.8 1.8 0 0 0 0-2.6l-7-7a2 2 0 0 0-1.4-.6H5A1.5 1.5 0 0 0 3.5 5z',
    'label sale',
    dot(8, 8, 1.3),
  ],
  [
    'shopping-cart',
    'M2.5 4h2.3a1 1 0 0 1 1 .8L7.8 15h10.4a1 1 0 0 0 1-.8L20.5 7.5h-14',
    'buy shop',
    dot(9, 18.7, 1.5) + dot(17, 18.7, 1.5),
  ],
  [
    'scales',
    'M12 4v16M8 20h8M5 7c3 0 5-1 7-1s4 1 7 1M5.5 7 3 13.5h5zM18.5 7 16 13.5h5zM3 13.5a2.5 2.5 0 0 0 5 0M16 13.5a2.5 2.5 0 0 0 5 0',
    'balance law justice',
  ],
  [
    'trophy',
    'M7.5 4h9v6a4.5 4.5 0 0 1-9 0zM7.5 5.5h-3c0 3 1 4.5 3.3 5M16.5 5.5h3c0 3-1 4.5-3.3 5M12 14.5V18M8.5 20.5c0-1.5 1-2.5 2.5-2.5h2c1.5 0 2.5 1 2.5 2.5z',
    'win prize award',
  ],
]

const PEOPLE: readonly Row[] = [
  ['person', `${circle(12, 7.5, 3.8)}M4.5 20.5a7.5 7.5 0 0 1 15 0`, 'user man woman'],
  [
    'people',
    `${circle(9, 8, 3.3)}M2.5 19.5a6.5 6.5 0 0 1 13 0M15.5 4.9a3.3 3.3 0 0 1 0 6.2M17.5 13.7a6.5 6.5 0 0 1 4 5.8`,
    'team group users',
  ],
  ['add-person', `${circle(10, 7.5, 3.8)}M2.5 20.5a7.5 7.5 0 0 1 12-6M18.5 14.5v6M15.5 17.5h6`, 'user invite new'],
  ['smile', `${circle(12, 12, 9)}M8 14.2c1.8 2.7 6.2 2.7 8 0`, 'happy face', dot(9, 9.7, 1.2) + dot(15, 9.7, 1.2)],
  ['sad', `${circle(12, 12, 9)}M8 16.3c1.8-2.7 6.2-2.7 8 0`, 'unhappy face', dot(9, 9.7, 1.2) + dot(15, 9.7, 1.2)],
  [
    'heart',
    'M12 20C7.5 16.7 3.5 13.2 3.5 9.2A4.5 4.5 0 0 1 12 7a4.5 4.5 0 0 1 8.5 2.2c0 4-4 7.5-8.5 10.8z',
    'love like health',
  ],
  [
    'eye',
    `M2.5 12C5 7.5 8.5 5.5 12 5.5s7 2 9.5 6.5c-2.5 4.5-6 6.5-9.5 6.5S5 16.5 2.5 12z${circle(12, 12, 3)}`,
    'see view',
  ],
  ['graduation-cap', 'M12 5 2 10l10 5 10-5zM6 12v4.5c3 2.7 9 2.7 12 0V12M22 10v5.5', 'school study education'],
  [
    'first-aid',
    `${box(3, 7, 18, 13)}M9 7V5a1 1 0 0 1 1-1h4a1 1 0 0 1 1 1v2M12 10.5v6M9 13.5h6`,
    'health doctor medical',
  ],
  ['crown', 'M4 18.5 3 8l5 4 4-7 4 7 5-4-1 10.5zM4 18.5h16', 'king queen best'],
  [
    'glasses',
    `${circle(6.5, 14.5, 3.7)}${circle(17.5, 14.5, 3.7)}M10.2 14c1-1 2.6-1 3.6 0M3 13.5 5.5 6.5h1.5M21 13.5l-2.5-7H17`,
    'read see',
  ],
  [
    'id-card',
    `${box(2.5, 5, 19, 14)}${circle(8, 10.5, 2)}M4.8 16a3.3 3.3 0 0 1 6.4 0M14 9.5h4.5M14 13h4.5`,
    'badge name',
  ],
]

const COMMUNICATION: readonly Row[] = [
  ['mail', `${box(3, 5.5, 18, 13)}M3.5 7l8.5 6.5L20.5 7`, 'letter envelope'],
  [
    'phone',
    'M5 3.5h3.5l1.8 4.6L8 9.8a13 13 0 0 0 6.2 6.2l1.7-2.3 4.6 1.8V19a1.8 1.8 0 0 1-2 1.8A17 17 0 0 1 3.2 5.5a1.8 1.8 0 0 1 1.8-2z',
    'call telephone',
  ],
  [
    'speech-bubble',
    'M4.5 4.5h15A1.5 1.5 0 0 1 21 6v9a1.5 1.5 0 0 1-1.5 1.5H12L7.5 20.5v-4h-3A1.5 1.5 0 0 1 3 15V6a1.5 1.5 0 0 1 1.5-1.5zM7.5 8.5h9M7.5 12.5h6',
    'talk chat comment',
  ],
  [
    'chat',
    'M4 4h11a1.5 1.5 0 0 1 1.5 1.5v6A1.5 1.5 0 0 1 15 13H9l-3.5 3v-3H4a1.5 1.5 0 0 1-1.5-1.5v-6A1.5 1.5 0 0 1 4 4zM19 8.5h1a1.5 1.5 0 0 1 1.5 1.5v6a1.5 1.5 0 0 1-1.5 1.5h-1.5v3l-3.5-3h-4',
    'talk speech discuss',
  ],
  [
    'megaphone',
    'M4 10v4a1 1 0 0 0 1 1h3l9 4.5v-15L8 9H5a1 1 0 0 0-1 1zM8 9v6M8.5 15.5 10 20h2.5l-1.2-3.3M20 9.5a4 4 0 0 1 0 5',
    'announce loud marketing',
  ],
  [
    'bell',
    'M12 3.5a6 6 0 0 0-6 6c0 5-2 6.5-2 7.5h16c0-1-2-2.5-2-7.5a6 6 0 0 0-6-6zM9.8 20a2.3 2.3 0 0 0 4.4 0',
    'alarm notice',
  ],
  [
    'globe',
    `${circle(12, 12, 9)}M3 12h18M12 3c5.5 5.5 5.5 12.5 0 18M12 3c-5.5 5.5-5.5 12.5 0 18`,
    'world web internet',
  ],
  [
    'link',
    'M10 14a4 4 0 0 0 5.7 0l3.2-3.2a4 4 0 0 0-5.7-5.7L12 6.3M14 10a4 4 0 0 0-5.7 0l-3.2 3.2a4 4 0 0 0 5.7 5.7L12 17.7',
    'chain web',
  ],
  ['paper-plane', 'M21 3.5 3 10.5l6.5 3L12.5 20zM21 3.5 9.5 13.5', 'send message'],
  [
    'newspaper',
    `M4.5 4.5h12V18a2 2 0 0 0 2 2H6a1.5 1.5 0 0 1-1.5-1.5zM16.5 9H20v9a1.75 1.75 0 0 1-3.5 0M7.5 8h6v3.5h-6zM7.5 14.5h6M7.5 17h6`,
    'news press',
  ],
  ['microphone', `${box(9, 3, 6, 11, 3)}M5.5 11.5a6.5 6.5 0 0 0 13 0M12 18v3M8.5 21h7`, 'speak record voice'],
  [
    'wifi',
    'M2.5 9.5a14 14 0 0 1 19 0M5.8 13a9.2 9.2 0 0 1 12.4 0M9 16.3a4.5 4.5 0 0 1 6 0',
    'network internet',
    dot(12, 19.2, 1.3),
  ],
]

const DEVICES: readonly Row[] = [
  ['laptop', `${box(5, 5, 14, 10)}M2.5 18.5h19l-1.5-3.5H4z`, 'computer notebook'],
  ['monitor', `${box(3, 4, 18, 12)}M12 16v4M8 20h8`, 'screen computer display'],
  ['smartphone', `${box(7, 2.5, 10, 19, 2)}M11 18.5h2`, 'mobile phone'],
  [
    'printer',
    `M7 8.5v-5h10v5M7 16.5H4.5A1.5 1.5 0 0 1 3 15v-5a1.5 1.5 0 0 1 1.5-1.5h15A1.5 1.5 0 0 1 21 10v5a1.5 1.5 0 0 1-1.5 1.5H17M7 13.5h10v7H7z`,
    'paper print',
    dot(17.7, 11, 0.9),
  ],
  [
    'camera',
    `M4.5 7.5h3L9 5h6l1.5 2.5h3A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18V9a1.5 1.5 0 0 1 1.5-1.5z${circle(12, 13, 3.7)}`,
    'photo picture',
  ],
  ['headphones', `M4 15v-3a8 8 0 0 1 16 0v3${box(3.5, 14, 4, 6.5, 1.5)}${box(16.5, 14, 4, 6.5, 1.5)}`, 'music listen'],
  ['battery', `${box(2.5, 7.5, 16.5, 9)}M21.5 10.5v3M6 10.5v3M9.5 10.5v3M13 10.5v3`, 'power energy'],
  ['plug', 'M9 3v5M15 3v5M6 8h12v3a6 6 0 0 1-12 0zM12 17v4', 'power electric'],
  [
    'light-bulb',
    'M12 3a6.5 6.5 0 0 0-4 11.6c.9.8 1 1.6 1 2.9h6c0-1.3.1-2.1 1-2.9A6.5 6.5 0 0 0 12 3zM9.5 20.5h5M12 17.5V12l-2-2M12 12l2-2',
    'idea lamp',
  ],
  [
    'gear',
    `${circle(12, 12, 3.2)}M10.3 3h3.4l.5 2.6 1.9.8 2.2-1.5 2.4 2.4-1.5 2.2.8 1.9 2.6.5v.2l-2.6 1.6-.8 1.9 1.5 2.2-2.4 2.4-2.2-1.5-1.9.8-.5 2.5h-3.4l-.5-2.5-1.9-.8-2.2 1.5-2.4-2.4 1.5-2.2-.8-1.9L1.5 12l2.6-1.6.8-1.9-1.5-2.2 2.4-2.4L8 5.4l1.9-.8z`,
    'settings options machine',
  ],
  ['padlock', `${box(5, 10.5, 14, 10)}M8 10.5V8a4 4 0 0 1 8 0v2.5M12 14.5v2.5`, 'lock secure password'],
  ['key', `${circle(7.5, 16.5, 4)}M10.5 13.5 20 4M16 8l3 3M13.5 10.5l2 2`, 'lock password access'],
  [
    'server',
    `${box(4, 3.5, 16, 7.5)}${box(4, 13, 16, 7.5)}M12 7.25h5M12 16.75h5`,
    'data computer storage',
    dot(7.5, 7.25) + dot(7.5, 16.75),
  ],
]

const TRAVEL: readonly Row[] = [
  ['house', 'M3 11.5 12 4l9 7.5M5.5 9.5v10.5h13V9.5M10 20v-6h4v6', 'home building'],
  [
    'office',
    `M5 20.5V4h9v16.5M14 9h5v11.5M3 20.5h18M8 7.5h3M8 11h3M8 14.5h3M16.5 12.5v.01M16.5 16v.01`,
    'building company city',
  ],
  ['factory', 'M3.5 20V9.5l5.5 3.5V9.5l5.5 3.5V4.5h3.5l2.5 15.5zM7.5 16.5h2M12.5 16.5h2', 'industry plant production'],
  [
    'car',
    `M4 12.5 6 7a1.5 1.5 0 0 1 1.4-1h9.2A1.5 1.5 0 0 1 18 7l2 5.5M3 17.5v-3.5a1.5 1.5 0 0 1 1.5-1.5h15A1.5 1.5 0 0 1 21 14v3.5zM5 17.5V20M19 17.5V20`,
    'drive auto',
    dot(7, 15) + dot(17, 15),
  ],
  [
    'truck',
    `M2.5 6h11.5v11H9.5M4.5 17h-2V6M14 9.5h4l3.5 4V17h-2M14.5 17H14${circle(7, 17.5, 2.2)}${circle(17, 17.5, 2.2)}`,
    'delivery transport',
  ],
  [
    'airplane',
    'M12 2.5c-1 0-1.7 1.2-1.7 3v3.7L3 14v2l7.3-2.3v4.3L8 19.8v1.7l4-1.2 4 1.2v-1.7l-2.3-1.8v-4.3L21 16v-2l-7.3-4.8V5.5c0-1.8-.7-3-1.7-3z',
    'flight travel plane',
  ],
  [
    'ship',
    'M4.5 13.5V9h15v4.5M3 13.5l9-2.5 9 2.5-2.5 5h-13zM8 9V5.5h8V9M2.5 20.5c1.5 1 3 1 4.5 0 1.5 1 3.5 1 5 0 1.5 1 3.5 1 5 0 1.5 1 3 1 4.5 0',
    'boat sea freight',
  ],
  [
    'train',
    `${box(5.5, 3, 13, 14, 3)}M5.5 11h13M8 17l-2.5 3.5M16 17l2.5 3.5M9.5 6h5`,
    'rail travel',
    dot(9, 14) + dot(15, 14),
  ],
  [
    'bicycle',
    `${circle(6, 16, 3.7)}${circle(18, 16, 3.7)}M6 16l4-7h5.5l2.5 7M10 9l3 7H6M13 16l3-7-1-3h-2.5M8 7h3`,
    'bike ride',
  ],
  [
    'map-pin',
    `M12 21.5c-4-4.5-6.5-8-6.5-11.5a6.5 6.5 0 0 1 13 0c0 3.5-2.5 7-6.5 11.5z${circle(12, 10, 2.4)}`,
    'place location address',
  ],
  ['compass', `${circle(12, 12, 9)}M15.8 8.2 13.5 13.5 8.2 15.8 10.5 10.5z`, 'direction navigate'],
  ['suitcase', `${box(4, 7.5, 16, 12.5)}M9 7.5V4.5h6v3M8.5 11v5.5M15.5 11v5.5`, 'travel trip bag'],
  ['flag', 'M5.5 21V4c4-2 6.5 2 13 0v9.5c-6.5 2-9-2-13 0', 'finish milestone'],
]

const NATURE: readonly Row[] = [
  [
    'sun',
    `${circle(12, 12, 4)}M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4M17.3 17.3l1.4 1.4M18.7 5.3l-1.4 1.4M6.7 17.3l-1.4 1.4`,
    'weather day summer',
  ],
  ['moon', 'M20 14.5A8.5 8.5 0 1 1 9.5 4a7 7 0 0 0 10.5 10.5z', 'night sleep'],
  ['cloud', 'M7 18.5a4 4 0 0 1-.5-8 5.5 5.5 0 0 1 10.7-1A4.5 4.5 0 0 1 17 18.5z', 'weather sky'],
  [
    'rain',
    'M7 14.5a3.8 3.8 0 0 1-.5-7.5 5.5 5.5 0 0 1 10.7-1 4.3 4.3 0 0 1-.2 8.5zM8 17.5l-1 3M12.5 17.5l-1 3M17 17.5l-1 3',
    'weather wet',
  ],
  [
    'snowflake',
    'M12 2.5v19M3.8 7.2l16.4 9.6M20.2 7.2 3.8 16.8M9.5 4.5 12 7l2.5-2.5M9.5 19.5 12 17l2.5 2.5M4 11l3.5-1-.9-3.5M20 13l-3.5 1 .9 3.5M4 13l3.5 1-.9 3.5M20 11l-3.5-1 .9-3.5',
    'winter cold weather',
  ],
  [
    'umbrella',
    'M3 12.5a9 9 0 0 1 18 0c-1.5-1.5-4.5-1.5-6 0-1.5-1.5-4.5-1.5-6 0-1.5-1.5-4.5-1.5-6 0zM12 3.5v-1M12 12v6.5a2 2 0 0 1-4 0',
    'rain insurance',
  ],
  [
    'thermometer',
    'M14 13.7V5.5a2.5 2.5 0 0 0-5 0v8.2a4.5 4.5 0 1 0 5 0zM11.5 9v8.5',
    'temperature heat',
    dot(11.5, 17.5, 1.9),
  ],
  [
    'tree',
    'M12 21v-8M12 16.5l3-2.5M12 3c-3 0-5 2-5 4.3A4.3 4.3 0 0 0 6.5 15.5h11A4.3 4.3 0 0 0 17 7.3C17 5 15 3 12 3z',
    'forest plant',
  ],
  ['leaf', 'M5 19C4 9 9.5 4.5 20 4c.5 10.5-4 16.5-15 15zM4 21 14 10', 'plant green eco'],
  [
    'flower',
    `${circle(12, 8.5, 2)}M12 6.5a2.6 2.6 0 1 1 2 2.8 2.6 2.6 0 1 1-2 1.2 2.6 2.6 0 1 1-2-1.2 2.6 2.6 0 1 1 2-2.8zM12 13.5V21M12 20c-3.5 0-5-1.5-5.5-4 3 0 5 1.5 5.5 4z`,
    'plant garden spring',
  ],
  ['drop', 'M12 3c4 4.8 6.5 8 6.5 11.5a6.5 6.5 0 0 1-13 0C5.5 11 8 7.8 12 3zM9 15a3 3 0 0 0 2.5 2.8', 'water liquid'],
  [
    'fire',
    'M12 21a6.5 6.5 0 0 1-6.5-6.5c0-3 1.8-4.5 2.5-7 1.2.7 2 1.8 2.2 3C12 8.5 12.5 6 11.5 3c4 1.5 7 6 7 11A6.5 6.5 0 0 1 12 21zM12 21a3 3 0 0 1-3-3c0-1.8 1.5-2.5 2.5-4.5 2 1 3.5 2.7 3.5 4.5a3 3 0 0 1-3 3z',
    'hot flame burn',
  ],
  ['mountains', 'M2.5 19.5 9 8l4 7M11 19.5l5-8 5.5 8zM2.5 19.5h19M7 11.5l2 1.5 2-1.5', 'hills landscape'],
]

const SIGNS: readonly Row[] = [
  ['bolt', 'M13.5 2.5 5 13.5h6.5l-1 8 8.5-11h-6.5z', 'lightning power energy fast'],
  ['check', `${circle(12, 12, 9)}M7.5 12.5l3 3 6-6.5`, 'done yes ok tick'],
  ['cross', `${circle(12, 12, 9)}M8.5 8.5l7 7M15.5 8.5l-7 7`, 'no wrong close'],
  ['plus', `${circle(12, 12, 9)}M12 7.5v9M7.5 12h9`, 'add new'],
  ['question', `${circle(12, 12, 9)}M9.2 9.5a2.8 2.8 0 1 1 4 2.6c-.9.4-1.2 1-1.2 1.9`, 'help what', dot(12, 16.7, 1.1)],
  ['information', `${circle(12, 12, 9)}M12 11v5.5`, 'about help', dot(12, 7.8, 1.1)],
  ['warning', 'M12 4 2.8 19.5h18.4zM12 10v4.5', 'danger attention caution', dot(12, 17, 1.1)],
  ['star', 'M12 3l2.8 5.7 6.2.9-4.5 4.4 1.1 6.2L12 17.3l-5.6 2.9 1.1-6.2L3 9.6l6.2-.9z', 'favorite rating'],
  ['magnifier', `${circle(10.5, 10.5, 6.5)}M15.3 15.3 21 21`, 'search find zoom'],
  ['clock', `${circle(12, 12, 9)}M12 6.5V12l3.5 2`, 'time hour'],
  [
    'hourglass',
    'M6.5 3h11M6.5 21h11M7.5 3v3.5c0 2.5 4.5 4 4.5 5.5s-4.5 3-4.5 5.5V21M16.5 3v3.5c0 2.5-4.5 4-4.5 5.5s4.5 3 4.5 5.5V21M10 18.5h4',
    'time wait',
  ],
  ['arrow-up', `${circle(12, 12, 9)}M12 16.5v-9M8 11l4-4 4 4`, 'rise more'],
  ['arrow-down', `${circle(12, 12, 9)}M12 7.5v9M8 13l4 4 4-4`, 'fall less'],
  ['play', `${circle(12, 12, 9)}M10 8l6 4-6 4z`, 'start video'],
  ['percent', `M18.5 5.5l-13 13${circle(7.5, 7.5, 2.8)}${circle(16.5, 16.5, 2.8)}`, 'share discount rate'],
  [
    'recycle',
    'M9 6.5 10.7 3.8a1.5 1.5 0 0 1 2.6 0l2.2 3.9M16.5 4.5l-1 3.2-3.2-1M18 11.5l2.7 4.7a1.5 1.5 0 0 1-1.3 2.3H14.5M16.5 16l-2 2.5 2 2.5M10 18.5H4.6a1.5 1.5 0 0 1-1.3-2.3L6 11.5M3 12.8l3-1.3 1.3 3',
    'reuse environment waste',
  ],
]

const EVERYDAY: readonly Row[] = [
  [
    'coffee',
    'M4.5 9.5H17V15a4.5 4.5 0 0 1-4.5 4.5H9A4.5 4.5 0 0 1 4.5 15zM17 11h1.5a2.5 2.5 0 0 1 0 5H17M8 3.5c-1 1.5 1 2 0 3.5M12.5 3.5c-1 1.5 1 2 0 3.5',
    'cup tea drink break',
  ],
  [
    'apple',
    'M12 8c-2-1.5-7.5-1.5-7.5 4.5 0 4 2.5 8 4.7 8 1.2 0 1.6-.7 2.8-.7s1.6.7 2.8.7c2.2 0 4.7-4 4.7-8C19.5 6.5 14 6.5 12 8zM12 8c0-2.5 1-4 3-5',
    'fruit food',
  ],
  ['fork-and-knife', 'M7 3v18M4 3v5a3 3 0 0 0 6 0V3M17 21v-6.5h-2.5c0-5 .5-9.5 2.5-11.5z', 'eat restaurant food'],
  [
    'cake',
    'M4.5 20.5v-8A1.5 1.5 0 0 1 6 11h12a1.5 1.5 0 0 1 1.5 1.5v8M3 20.5h18M4.5 15.5c1.5 1.5 3.5 1.5 5 0 1.5 1.5 3.5 1.5 5 0 1.5 1.5 3.5 1.5 5 0M12 11V7.5',
    'birthday party food',
    'M12 3c1.3 1.4 1.3 3 0 3s-1.3-1.6 0-3z',
  ],
  [
    'gift',
    `${box(3.5, 8, 17, 4, 1)}M5 12v8.5h14V12M12 8v12.5M12 8c-5 0-6-4.5-3-4.5C11 3.5 12 8 12 8s1-4.5 3-4.5c3 0 2 4.5-3 4.5z`,
    'present birthday',
  ],
  ['book', 'M12 6c-2-1.5-5-2-9-2v14.5c4 0 7 .5 9 2 2-1.5 5-2 9-2V4c-4 0-7 .5-9 2zM12 6v14.5', 'read learn'],
  [
    'pencil',
    'M4 20l1-4.5L16.5 4a1.8 1.8 0 0 1 2.5 0l1 1a1.8 1.8 0 0 1 0 2.5L8.5 19zM14.5 6l3.5 3.5',
    'write edit draw',
  ],
  ['scissors', `${circle(6, 18, 2.7)}${circle(18, 18, 2.7)}M7.5 15.8 17 3M16.5 15.8 7 3`, 'cut'],
  [
    'paperclip',
    'M19.5 11.5 12 19a5 5 0 0 1-7-7l8-8a3.4 3.4 0 0 1 4.8 4.8l-8 8a1.7 1.7 0 0 1-2.4-2.4l7-7',
    'attach file',
  ],
  [
    'wrench',
    'M20.5 7.5a5 5 0 0 1-6.7 5.7L7.3 19.7a2.1 2.1 0 0 1-3-3l6.5-6.5A5 5 0 0 1 16.5 3.5L13.7 6.3l.5 3.5 3.5.5z',
    'tool repair fix',
  ],
  ['hammer', 'M13.5 10.5 5.3 18.7a1.6 1.6 0 0 1-2.3-2.3l8.2-8.2M9 6l3-3 7 3v3l2 2-3 3-7-7z', 'tool build'],
  ['music', `M9 17.5V5.5L19.5 3.5v12${circle(6.5, 17.5, 2.5)}${circle(17, 15.5, 2.5)}`, 'note song sound'],
  [
    'ball',
    `${circle(12, 12, 9)}M12 8l3.8 2.8-1.5 4.5H9.7l-1.5-4.5zM12 8V3M15.8 10.8l4.7-1.6M14.3 15.3l2.9 4M9.7 15.3l-2.9 4M8.2 10.8 3.5 9.2`,
    'football soccer sport',
  ],
  [
    'balloon',
    'M12 16.5c4-1.5 6-4.8 6-8a6 6 0 0 0-12 0c0 3.2 2 6.5 6 8zM10.5 18.5 12 16.5l1.5 2zM12 18.5c0 1.5-1 1.5-1 3',
    'party birthday',
  ],
]

const CATEGORIES: readonly [category: string, rows: readonly Row[]][] = [
  ['Business', BUSINESS],
  ['People', PEOPLE],
  ['Communication', COMMUNICATION],
  ['Devices', DEVICES],
  ['Places and Travel', TRAVEL],
  ['Nature and Weather', NATURE],
  ['Signs', SIGNS],
  ['Everyday', EVERYDAY],
]

/** Every icon, category by category. */
export const ICONS: readonly Icon[] = CATEGORIES.flatMap(([category, rows]) =>
  rows.map(([name, lines, words, solid]) => ({
    name,
    category,
    lines,
    ...(words && { words }),
    ...(solid && { solid }),
  })),
)
