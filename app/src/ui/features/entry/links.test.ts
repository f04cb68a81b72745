import assert from 'node:assert/strict'
import { test } from 'node:test'
import { linkTo } from './links.ts'

test('an address that does not say how to open it is a file, a web page or a person', () => {
  const whole = [
    'HTTP://a.b',
    'mailto:a@b.c',
    'tel:555',
    'file:///a',
    '#Sheet1!A1',
    'C:\\docs\\a.xlsx',
    '\\\\server\\a',
    '/home/me/Budget.xlsx',
    '/mnt/plans',
    '../2026/Budget',
    'plan.pdf',
    'My plan 1.2.docx',
    'plans/May/plan.pdf',
    'Prices 2027.xlsx#Bread!B3',
    '~/plans/May',
  ]
  for (const address of whole) assert.equal(linkTo(address), address)
  for (const address of [
    'example.com',
    'example.com:80/a',
    'localhost:3000',
    'a/b?c=d:e',
    'example.com/plan.pdf',
    'www.a.b/c.html',
  ]) {
    assert.equal(linkTo(address), `https://${address}`)
  }
  assert.equal(linkTo('ada.b@example.org'), 'mailto:ada.b@example.org')
})
