// The words that the reader of questions knows, whatever the list holds.

import { MONTHS } from '../../core/index.ts'

const list = (words: string): readonly string[] => words.trim().split(/\s+/)

export const COUNT = ['how many', 'count', 'number of'] as const
export const AVERAGE = ['average', 'avg', 'mean', 'typical'] as const
export const MOST = ['max', 'maximum'] as const
export const LEAST = ['min', 'minimum'] as const
export const HIGH = ['highest', 'largest', 'biggest', 'most', 'top', 'best', 'greatest', ...MOST] as const
export const LOW = ['lowest', 'smallest', 'least', 'fewest', 'bottom', 'worst', ...LEAST] as const
export const TOTAL = ['total', 'sum'] as const
/** With these a question without a number column asks for the number of records. */
export const BY_COUNT = ['most', 'fewest', 'least'] as const

export const SCALES = [
  ['months', ['month', 'months', 'monthly']],
  ['years', ['year', 'years', 'yearly', 'annual', 'annually']],
  ['quarters', ['quarter', 'quarters', 'quarterly']],
  ['days', ['day', 'days', 'daily', 'date']],
  ['auto', ['over time', 'trend', 'trends', 'timeline']],
] as const

export const NUMBERS: readonly string[] = list('zero one two three four five six seven eight nine ten')

/** Directly before a column these say that it is listed by. */
export const LEADS: ReadonlySet<string> = new Set(list('by per each every which what across'))
/** Directly before a month or year these say that it is meant. */
export const PERIOD_LEADS: ReadonlySet<string> = new Set(list('in for during of'))

/** Words for the records of a list. */
export const RECORDS: ReadonlySet<string> = new Set(list('row rows record records entry entries line lines'))

/** With these a number is meant, and not how many records there are. */
export const TRADING: ReadonlySet<string> = new Set(
  list(
    'sell sells selling sold buy buys buying bought make makes made spend spends spent earn earns earned took taken take takes pay pays paid',
  ),
)

/** Lists that are called so hold amounts, and a question for them doesn't mean how many rows there are. */
export const AMOUNTS: ReadonlySet<string> = new Set(
  list(
    'sale sales revenue takings income cost costs expense expenses spending budget hours units amount amounts price prices stock inventory payroll donation donations payment payments purchase purchases turnover earnings fee fees bill bills grant grants wages',
  ),
)

/** Beside an average they ask for the average of totals. */
export const ADVERBIAL: ReadonlySet<string> = new Set(list('daily monthly quarterly yearly annual annually'))

/** What "how much did we sell" asks for. */
export const SALES = /\b(sales|revenue|turnover|takings)\b/i

/** What "how many did we sell" asks for. */
export const PIECES = /\b(qty|quantity|units|pieces)\b/i

/** Amounts of one person each, of which people want the highest and not the highest total. */
export const PAY = /\b(salary|salaries|wages?)\b/i

/** They change what is asked, and there is no answer to that yet. */
export const REFUSED: ReadonlySet<string> = new Set(
  list(`
    not no non none never without except excluding exclude excludes excluded ignoring besides apart minus nor neither
    isn't aren't wasn't weren't don't doesn't didn't hasn't haven't hadn't cannot can't won't
    other others rest over under above below more less fewer than older younger newer earlier later oldest youngest newest
    latest earliest cheapest cheaper higher lower bigger smaller larger greater exceeding exceeds beyond
    between before after since until till
    last previous next past recent recently current this today yesterday tomorrow ago
    q1 q2 q3 q4 h1 h2 week weeks weekly weekday weekdays weekend weekends
    monday tuesday wednesday thursday friday saturday sunday mondays tuesdays wednesdays thursdays fridays saturdays sundays
    versus vs compare compared comparison against difference differences differ growth grow grew growing grown
    increase increased increases decrease decreased decreases change changed changes drop dropped rise rose fell
    share shares percent percentage percentages % proportion ratio fraction half median mode deviation variance
    first second third fourth fifth 2nd 3rd 4th 5th cumulative running ytd
    starting ending beginning containing contains similar correlation correlated missing blank empty
    big small large
    remaining left leftover unspent unused
    once twice thrice go goes going up down ascending range spread net gross margin margins markup early late
    spring summer autumn winter christmas easter morning evening night
    longest shortest fastest slowest heaviest lightest tallest deepest hottest coldest warmest wettest driest strongest
    weakest richest poorest busiest quietest closest nearest farthest furthest hardest easiest widest thickest
    longer shorter faster slower heavier lighter taller warmer colder expensive cheap
    why forecast predict predicted expect expected will
  `),
)

/** Words that mean a value wherever a list has it: "sales on Monday", "how many are done". */
export const VALUES: ReadonlySet<string> = new Set(
  list(`
    big small large done left late early missing net gross q1 q2 q3 q4 h1 h2 weekday weekend
    monday tuesday wednesday thursday friday saturday sunday
    spring summer autumn winter christmas easter morning evening night
  `),
)

/** They say nothing that an answer needs. */
export const SMALL: ReadonlySet<string> = new Set(
  list(`
    a an the our my your their his her its we i you they it he she us me them
    is are was were be been being do does did done has have had having can could would should
    and or of in on at for from to with by per each every all across during within among as into
    show shows give tell list display find get see want need know please calculate compute work out draw chart graph plot
    that those these there here which what who whom whose where when how much many any some one both together overall
    sold sell sells selling made make makes bought buy buys buying got spent worked work earned took taken came come comes spend spends
    who's what's value values figure figures name names called number numbers amount amounts data table sheet only
    then so just also altogether combined different distinct unique common popular frequent often times regard according terms broken down split grouped group
    also us sort sorted rank ranked ranking descending add hi hello thanks thank ok
  `),
)

/** Unlike "male" or "failed", they leave a number of records as it is when they are passed over. */
export const HARMLESS: ReadonlySet<string> = new Set(
  list(
    'people persons still exactly actually really hired pay pays paid place placed order ordered supply supplies supplied',
  ),
)

const KEYS: ReadonlySet<string> = new Set(
  [...COUNT, ...AVERAGE, ...HIGH, ...LOW, ...TOTAL, ...SCALES.flatMap(([, words]) => words)].flatMap(words =>
    words.split(' '),
  ),
)

/** Key words and months that people misspell. */
export const SPELLED: readonly string[] = [
  ...[...KEYS, ...MONTHS].filter(word => word.length >= 5),
  ...['each', 'every', 'which', 'mean', 'june', 'july'],
]

/** Whether a word means something, or nothing, in any question. */
export const isVocabulary = (word: string): boolean =>
  KEYS.has(word) || SMALL.has(word) || REFUSED.has(word) || NUMBERS.includes(word)
