// What a spoken phrase means: one of the commands, or text whose signs were said as words.

export type SpokenCommand = 'down' | 'right' | 'up' | 'left' | 'newline' | 'undo' | 'clear' | 'cancel' | 'stop'

/** Each command with the phrases that call it; nothing else may be said with them. */
const COMMANDS: readonly (readonly [SpokenCommand, string])[] = [
  ['down', 'next cell, enter, next row, go down, move down'],
  ['right', 'next column, tab, go right, move right'],
  ['up', 'previous cell, previous row, go up, move up'],
  ['left', 'previous column, go left, move left'],
  ['newline', 'new line, next line'],
  ['undo', 'undo, undo that, scratch that, delete that, strike that'],
  ['clear', 'clear cell, clear that, clear the cell'],
  ['cancel', 'cancel, cancel that'],
  ['stop', 'stop listening, stop dictation, stop dictating, stop dictate'],
]
const BY_PHRASE = new Map(COMMANDS.flatMap(([name, phrases]) => phrases.split(', ').map(phrase => [phrase, name])))

/** The command that a phrase is; null for text. */
export function spokenCommand(phrase: string): SpokenCommand | null {
  const words = phrase
    .toLowerCase()
    .replace(/[.,!?]+\s*$/, '')
    .replace(/\s+/g, ' ')
    .trim()
  return BY_PHRASE.get(words) ?? null
}

/** Words and the signs that they stand for, in the order in which they are looked for: longer ones first. */
const PUNCT: readonly (readonly [RegExp, string | ((...parts: string[]) => string)])[] = [
  [/\s*\bfull stop\s*$/i, '.'],
  // After fewer words a period is a period of time.
  [/^(\S+(?:\s+\S+){3,})\s+period\s*$/i, (_, words) => `${words}.`],
  [/\bcomma\b/gi, ','],
  [/\bquestion mark\b/gi, '?'],
  [/\bexclamation (?:point|mark)\b/gi, '!'],
  [/\bsemicolon\b/gi, ';'],
  [/\bcolon\b/gi, ':'],
  [/\b(?:hyphen|dash)\b/gi, '-'],
  [/\bopen (?:parenthesis|paren|bracket)\b/gi, '('],
  [/\bclose (?:parenthesis|paren|bracket)\b/gi, ')'],
  [/\bpercent sign\b/gi, '%'],
  [/\bat sign\b/gi, '@'],
  [/\bampersand\b/gi, '&'],
  [/\s*\bdot (com|net|org|edu|gov|io|co|us|uk|ca)\b/gi, (_, ending) => `.${ending}`],
  [/\b(?:forward slash|slash)\b/gi, '/'],
  [/\bplus sign\b/gi, '+'],
  [/\bequals sign\b/gi, '='],
  [/\bdollar sign\b/gi, () => '$'],
]

/** The text that a phrase is typed as. */
export function spokenText(phrase: string): string {
  let text = phrase.trim()
  for (const [words, sign] of PUNCT) {
    text = typeof sign === 'string' ? text.replace(words, sign) : text.replace(words, sign)
  }
  return text
    .replace(/\s*@\s*/g, '@')
    .replace(/\s+([.,?!:;)%])/g, '$1')
    .replace(/([($])\s+/g, '$1')
    .replace(/\s{2,}/g, ' ')
    .trim()
}

/**
 * A phrase as it goes on from the text before the caret: with a blank between them, or a
 * capital at the start of a cell.
 */
export function continued(before: string, text: string, isCell: boolean): string {
  if (before.trim() === '') return isCell ? text.replace(/^\p{L}/u, letter => letter.toUpperCase()) : text
  return /\s$/.test(before) || /^[.,?!:;)%]/.test(text) ? text : ` ${text}`
}
