// Whether a record still says what it said when its file was read: then the file's own text is written back. Places,
// sizes and ids don't count, nor do references, which follow their cells.
import { isRecord, isRect } from '../../../workbook/plain-data.ts'

/** Fields that say where a drawing stands, and what its sheet does with it. */
const OF_PLACE = 'id anchor w h z over placement kept range locked print link pictured'.split(' ')

/** Longer texts, such as pictures, are told by their length and a number made of all characters. */
const LONGEST = 10_000

/** The last long text and what tells it: thousands of objects may show one picture. */
let last = { text: '', told: '' }

function toldBy(text: string): string {
  if (text !== last.text) {
    let [a, b] = [0, 0]
    for (let i = 0; i < text.length; i++) {
      a = (Math.imul(a, 31) + text.charCodeAt(i)) | 0
      b = (Math.imul(b, 131) + text.charCodeAt(i)) | 0
    }
    last = { text, told: `${text.length}#${a}#${b}` }
  }
  return last.told
}

function textOf(data: unknown, left: ReadonlySet<string>): string {
  if (typeof data === 'string' && data.length > LONGEST) return toldBy(data)
  if (Array.isArray(data)) return `[${data.map(item => textOf(item, ONLY_IDS)).join()}]`
  if (!isRecord(data)) return JSON.stringify(data) ?? 'null'
  if (isRect(data)) return '#'
  const fields = Object.keys(data).filter(field => data[field] !== undefined && !left.has(field))
  return `{${fields
    .sort()
    .map(field => `${field}:${textOf(data[field], ONLY_IDS)}`)
    .join()}}`
}
/** Links and pictures of cells follow these, too. */
const ONLY_IDS: ReadonlySet<string> = new Set(['id', 'link', 'pictured'])

/** What a record says, as a text to compare; without `more` fields of its own. */
export const saidBy = (record: object, ...more: string[]): string => textOf(record, new Set([...OF_PLACE, ...more]))
