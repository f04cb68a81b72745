// The words that the program knows, in the order of their small letters: looking one up needs no more than the text of
// the list, and a search for words like it reads only those that begin with the same letter.

/** No word is farther than this from one that it is suggested for. */
const FARTHEST = 2
const ALPHABET = [...'abcdefghijklmnopqrstuvwxyz']

/**
 * How many letters must be typed, left out, replaced or swapped with the next one to make one word of another; more
 * than 2 only says that it is too much.
 */
function distance(word: string, other: string): number {
  if (Math.abs(word.length - other.length) > FARTHEST) return FARTHEST + 1
  let before: number[] = []
  let last = Array.from({ length: other.length + 1 }, (_, j) => j)
  for (let i = 1; i <= word.length; i++) {
    const row = [i]
    let best = i
    for (let j = 1; j <= other.length; j++) {
      const isSame = word[i - 1] === other[j - 1]
      let steps = Math.min(last[j]! + 1, row[j - 1]! + 1, last[j - 1]! + (isSame ? 0 : 1))
      const isSwapped = i > 1 && j > 1 && word[i - 1] === other[j - 2] && word[i - 2] === other[j - 1]
      if (isSwapped) steps = Math.min(steps, before[j - 2]! + 1)
      row.push(steps)
      if (steps < best) best = steps
    }
    if (best > FARTHEST) return FARTHEST + 1
    before = last
    last = row
  }
  return last[other.length]!
}

const swappedAt = (word: string, i: number): string => word.slice(0, i) + word[i + 1]! + word[i]! + word.slice(i + 2)

/** Whether a word was written as people do in a hurry: without one of its letters, or with one of them twice. */
function isHasty(written: string, word: string): boolean {
  const [short, long] = written.length < word.length ? [written, word] : [word, written]
  if (long.length !== short.length + 1) return false
  let i = 0
  while (i < short.length && short[i] === long[i]) i++
  const isOneOff = short.slice(i) === long.slice(i + 1)
  return isOneOff && (long === word || long[i] === long[i - 1])
}

interface Candidate {
  word: string
  score: number
  /** How many letters it is longer or shorter. */
  off: number
}

export class WordList {
  private readonly text: string

  /** The text has a word a line, in the order of their small letters. */
  constructor(text: string) {
    this.text = text.endsWith('\n') ? text : `${text}\n`
  }

  /** Where the first word stands that does not come before some small letters. */
  private placeOf(letters: string): number {
    const { text } = this
    let low = 0
    let high = text.length
    while (low < high) {
      const middle = (low + high) >>> 1
      const start = middle === 0 ? 0 : text.lastIndexOf('\n', middle - 1) + 1
      const end = text.indexOf('\n', start)
      if (text.slice(start, end).toLowerCase() < letters) low = end + 1
      else high = start
    }
    return low
  }
  private *wordsFrom(place: number): Generator<string> {
    for (let start = place; start < this.text.length; ) {
      const end = this.text.indexOf('\n', start)
      yield this.text.slice(start, end)
      start = end + 1
    }
  }

  /** The ways in which a word is written: "turkey" and "Turkey". Empty for one that the list does not have. */
  formsOf(word: string): string[] {
    const letters = word.toLowerCase()
    const forms: string[] = []
    for (const form of this.wordsFrom(this.placeOf(letters))) {
      if (form.toLowerCase() !== letters) break
      forms.push(form)
    }
    return forms
  }
  /** Whether it has a word, in whatever capitals. */
  has(word: string): boolean {
    return this.formsOf(word).length > 0
  }

  /** Words that may be meant by one that is not in the list, the likeliest first; at most 8. */
  suggestionsFor(word: string): string[] {
    const letters = word.toLowerCase()
    // The first letter is the one that people rarely get wrong.
    const places = [...Array(Math.max(0, letters.length - 1)).keys()]
    const swapped = [...places.slice(1), ...places.slice(0, 1)].map(i => swappedAt(letters, i))
    let found = this.likeWord(letters)
    if (found.length < 3) found = [...found, ...this.withOtherStart(letters)]
    found.sort((a, b) => a.score - b.score || a.off - b.off || (a.word.toLowerCase() < b.word.toLowerCase() ? -1 : 1))
    const contracted = places.map(i => `${letters.slice(0, i + 1)}'${letters.slice(i + 1)}`)
    const words = [
      ...swapped.flatMap(other => (other === letters ? [] : this.formsOf(other))),
      ...contracted.flatMap(other => this.formsOf(other)),
      ...found.filter(({ word: other }) => isHasty(letters, other.toLowerCase())).map(f => f.word),
      ...found.map(f => f.word),
    ]
    const isCapital = /^\p{Lu}/u.test(word)
    const shown = words.map(other => (isCapital ? other[0]!.toUpperCase() + other.slice(1) : other))
    return [...new Set(shown)].slice(0, 8)
  }
  /** Words with the same first letter. */
  private likeWord(letters: string): Candidate[] {
    const first = letters.slice(0, 1)
    const found: Candidate[] = []
    for (const word of this.wordsFrom(this.placeOf(first))) {
      const off = Math.abs(word.length - letters.length)
      if (off > FARTHEST) {
        if (word[0]!.toLowerCase() !== first) break
        continue
      }
      const other = word.toLowerCase()
      if (other[0] !== first) break
      const score = distance(letters, other)
      if (score <= FARTHEST) found.push({ word, score, off })
    }
    return found
  }
  /** Words that begin otherwise: one letter was left out, typed too much or is another one. */
  private withOtherStart(letters: string): Candidate[] {
    const rest = letters.slice(1)
    const others = [rest, ...ALPHABET.flatMap(letter => [letter + rest, letter + letters])]
    return others
      .filter(other => other !== '' && other[0] !== letters[0])
      .flatMap(other => this.formsOf(other))
      .map(word => ({ word, score: 1.5, off: 0 }))
  }
}
