import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Workbook } from '../../../index.ts'
import { openParts, relationships, savedParts } from '../package-fixture.ts'

const SHEET = 'xl/worksheets/sheet1.xml'
const DRAWING = 'xl/drawings/vmlDrawing1.vml'

test('documents that are embedded in a sheet go back, where their frames are now', async () => {
  const object = '<oleObject progId="Word.Document.12" shapeId="1025" r:id="doc"/>'
  const choice = object.replace('/>', '><objectPr r:id="icon"><anchor/></objectPr></oleObject>')
  const shape =
    '<v:shape id="Object_x0020_1" o:spid="_x0000_s1025" type="#_x0000_t75"><v:imagedata o:relid="icon" o:title=""/><x:ClientData ObjectType="Pict"><x:Anchor>1, 0, 2, 0, 3, 0, 6, 0</x:Anchor></x:ClientData></v:shape>'
  const wb = await openParts({
    [SHEET]: `<worksheet><sheetData/><legacyDrawing r:id="vml"/><oleObjects><mc:AlternateContent><mc:Choice Requires="x14">${choice}</mc:Choice><mc:Fallback>${object}</mc:Fallback></mc:AlternateContent></oleObjects></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['vml', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ['doc', 'package', '../embeddings/letter.docx'],
      ['icon', 'image', '../media/image1.emf'],
    ),
    [DRAWING]: `<xml xmlns:v="v" xmlns:o="o" xmlns:x="x">${shape}</xml>`,
    'xl/drawings/_rels/vmlDrawing1.vml.rels': relationships(['icon', 'image', '../media/image1.emf']),
    'xl/embeddings/letter.docx': 'letter',
    'xl/media/image1.emf': 'icon',
  })
  const [sheet] = wb.sheets
  assert.deepEqual(
    sheet!.objects.map(({ name, anchor }) => [name, anchor]),
    [['Embedded object (Word.Document.12)', { r: 2, c: 1, dx: 0, dy: 0 }]],
  )
  wb.insertRows(sheet!, 0, 2)
  sheet!.comments.set(0, { text: 'Read this', author: '' })
  const parts = await savedParts(Workbook.deserialize(structuredClone(wb.serialize())))
  assert.match(
    parts.get(SHEET)!,
    /<oleObjects><oleObject progId="Word.Document.12" shapeId="1026" r:id="(rId\d+)"\/><\/oleObjects>/,
  )
  const drawn = parts.get(DRAWING)!
  assert.match(drawn, /id="_x0000_s1026" type="#_x0000_t75"[^>]*><v:imagedata o:relid="rId1".*<x:Anchor>1, 0, 4, 0, /)
  assert.match(parts.get('xl/drawings/_rels/vmlDrawing1.vml.rels')!, /Id="rId1".*image1\.emf/)
  assert.equal(parts.get('xl/embeddings/letter.docx'), 'letter')

  sheet!.objects = []
  const without = await savedParts(wb)
  assert.ok(!without.get(SHEET)!.includes('oleObjects') && !without.has('xl/embeddings/letter.docx'))
})
