import assert from 'node:assert/strict'
import { test } from 'node:test'
import { plainAddress } from './address.ts'

test('a mail link fills in a message, but attaches no file to it', () => {
  const cases: [string, string][] = [
    ['mailto:ann@example.com?subject=Plan&body=a%20b', 'mailto:ann@example.com?subject=Plan&body=a%20b'],
    ['mailto:ann@example.com?attach=/home/ann/.ssh/id&subject=Plan', 'mailto:ann@example.com?subject=Plan'],
    ['MAILTO:ann@example.com?Attachment=C:%5Ckeys', 'mailto:ann@example.com'],
    ['mailto:ann@example.com?subject=a&amp;%61ttach=/etc/passwd', 'mailto:ann@example.com?subject=a'],
    ['https://example.com/?attach=1', 'https://example.com/?attach=1'],
    ['https://example.com/a b"c', 'https://example.com/a%20b%22c'],
  ]
  for (const [address, plain] of cases) assert.equal(plainAddress(address), plain)
})
