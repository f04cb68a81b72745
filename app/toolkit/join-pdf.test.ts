import assert from 'node:assert/strict'
import { test } from 'node:test'
import { joinPdfs } from './join-pdf.ts'

/** A document with one page that shows a text, written as the browser writes it. */
function pdfOf(text: string, title: string): Buffer {
  const stream = `BT (${text}) Tj ET`
  const objects = [
    `<</Title (${title})>>`,
    '<</Type /Page\n/Contents 3 0 R\n/Parent 4 0 R>>',
    `<</Length ${stream.length}>> stream\n${stream}\nendstream`,
    '<</Type /Pages\n/Count 1\n/Kids [2 0 R]>>',
    '<</Type /Catalog\n/Pages 4 0 R>>',
  ]
  let body = '%PDF-1.4\n'
  const places = objects.map((object, i) => {
    const at = body.length
    body += `${i + 1} 0 obj\n${object}\nendobj\n`
    return `${String(at).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 6\n0000000000 65535 f \n${places.join('')}trailer\n<</Size 6\n/Root 5 0 R\n/Info 1 0 R>>`
  return Buffer.from(`${body}${table}\nstartxref\n${body.length}\n%%EOF\n`, 'latin1')
}

/** An object of a document by its number, found as readers find it. */
function objectOf(pdf: string, number: number): string {
  const table = Number(/startxref\n(\d+)/.exec(pdf)![1])
  const line = pdf.slice(table).split('\n')[number + 2]!
  const at = Number(line.slice(0, 10))
  assert.ok(pdf.startsWith(`${number} 0 obj`, at), `object ${number}`)
  return pdf.slice(at, pdf.indexOf('endobj', at))
}
const referenceIn = (object: string, name: string): number =>
  Number(new RegExp(`/${name} \\[?(\\d+) 0 R`).exec(object)![1])

test('joined documents hold the pages of all, in their order', () => {
  const pdf = joinPdfs([pdfOf('one 2 0 R', 'Book 9 0 R'), pdfOf('two', ''), pdfOf('three', '')]).toString('latin1')
  const pages = objectOf(pdf, referenceIn(objectOf(pdf, referenceIn(pdf, 'Root')), 'Pages'))
  assert.match(pages, /\/Count 3/)
  const lists = [...pages.matchAll(/(\d+) 0 R/g)].map(([, number]) => Number(number))
  const texts = lists.map(list => {
    const page = objectOf(pdf, referenceIn(objectOf(pdf, list), 'Kids'))
    assert.equal(referenceIn(page, 'Parent'), list)
    return /\((.*)\) Tj/.exec(objectOf(pdf, referenceIn(page, 'Contents')))![1]
  })
  assert.deepEqual(texts, ['one 2 0 R', 'two', 'three'])
  assert.match(objectOf(pdf, referenceIn(pdf, 'Info')), /\(Book 9 0 R\)/)
})

test('a document of another kind is refused', () => {
  const one = pdfOf('one', '')
  assert.throws(() => joinPdfs([one, Buffer.from('%PDF-1.7 without a table')]), /unknown kind/)
})
