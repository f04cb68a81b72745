import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject, ShapeObject } from '../../../drawing/records.ts'
import { Workbook } from '../../../index.ts'
import { writeXlsx } from '../index.ts'
import { openParts, relationships, reopened, savedParts } from '../package-fixture.ts'
import { readZip } from '../zip.ts'
import type { ControlObject } from './control-shapes.ts'

const at = (r: number) => ({ anchor: { r, c: 1, dx: 5, dy: 3 }, w: 120, h: 24 })
const control = (r: number, record: object, more: object = {}): DrawingObject =>
  ({ kind: 'control', id: `k${r}`, ...at(r), control: record, ...more }) as unknown as DrawingObject

test('controls are written for other programs, and read as other programs write them', async () => {
  const wb = new Workbook()
  wb.setInput(wb.sheets[0]!, 1, 3, 'TRUE')
  wb.sheets[0]!.objects = [
    control(1, { type: 'checkbox', value: 1, linked: '$D$2', caption: 'Paid & sent' }),
    control(3, { type: 'spin', value: 40, min: 10, max: 90, inc: 5 }, { macro: 'Count' }),
    control(5, { type: 'combo', value: 2, items: '$F$1:$F$9' }),
  ]
  const own = (await reopened(wb)).sheets[0]!.objects
  assert.deepEqual(own, wb.sheets[0]!.objects, 'this program keeps all that they had')

  // As another program's file: without the item in which this program keeps what it has.
  const parts = [...(await savedParts(wb))].filter(([name]) => !name.startsWith('customXml/'))
  const objects = (await openParts(Object.fromEntries(parts))).sheets[0]!.objects as unknown as ControlObject[]
  const place = ({ anchor, w, h }: ControlObject) => ({ anchor, w, h })
  assert.deepEqual(objects.map(place), [1, 3, 5].map(at))
  assert.deepEqual(
    objects.map(({ control, macro }) => ({ ...control, macro })),
    [
      { type: 'checkbox', value: 1, linked: '$D$2', caption: 'Paid & sent', macro: undefined },
      { type: 'spin', value: 40, min: 10, max: 90, inc: 5, page: 10, macro: 'Count' },
      { type: 'combo', value: 2, items: '$F$1:$F$9', dropLines: 8, macro: undefined },
    ],
  )
})

test('files have the ticks, choices and numbers that cells hold since a list was sorted or typed in', async () => {
  const wb = new Workbook()
  const [sheet] = wb.sheets
  sheet!.objects = [
    control(1, { type: 'checkbox', value: true, linked: 'D1' }),
    control(2, { type: 'checkbox', value: false, linked: 'D2' }),
    control(3, { type: 'option', value: 1, linked: 'D3' }),
    control(4, { type: 'option', value: 0, linked: 'D3' }),
    control(5, { type: 'spin', value: 40, linked: 'D4' }),
    control(6, { type: 'checkbox', value: 1 }),
  ]
  for (const [r, input] of ['FALSE', 'TRUE', '2', '55'].entries()) wb.setInput(sheet!, r, 3, input)
  const valuesIn = ({ sheets }: Workbook) =>
    sheets[0]!.objects.map(o => Number((o as unknown as ControlObject).control.value ?? 0))
  assert.deepEqual(valuesIn(await reopened(wb)), [0, 1, 0, 1, 55, 1])
  const parts = [...(await savedParts(wb))].filter(([name]) => !name.startsWith('customXml/'))
  assert.deepEqual(valuesIn(await openParts(Object.fromEntries(parts))), [0, 1, 0, 1, 55, 1])
})

test('controls with a part of their own are read with their class, place and cells', async () => {
  const corner = (c: number, r: number) => `<col>${c}</col><colOff>9525</colOff><row>${r}</row><rowOff>0</rowOff>`
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><controls><control shapeId="1" r:id="a" name="Agree">
      <controlPr linkedCell="B2"><anchor><from>${corner(1, 2)}</from><to>${corner(2, 4)}</to></anchor></controlPr></control>
      <control r:id="b"><controlPr><anchor><from>${corner(1, 2)}</from><to>${corner(2, 4)}</to></anchor></controlPr></control></controls></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['a', 'control', '../activeX/activeX1.xml'],
      ['b', 'control', '../activeX/activeX2.xml'],
    ),
    'xl/activeX/activeX1.xml': '<ocx ax:classid="{8BD21D40-EC42-11CE-9E0D-00AA006002F3}"/>',
    'xl/activeX/activeX2.xml': '<ocx ax:classid="{00000000-0000-0000-0000-000000000000}"/>',
  })
  const found = wb.sheets[0]!.objects as unknown as ControlObject[]
  assert.deepEqual(
    found.map(({ name, anchor, control }) => ({ name, anchor, control })),
    [
      {
        name: 'Agree',
        anchor: { r: 2, c: 1, dx: 1, dy: 0 },
        control: { type: 'checkbox', activeX: true, linked: 'B2' },
      },
    ],
  )
  assert.deepEqual(wb.importWarnings, ['Some ActiveX controls of other programs were left out.'])
})

test('captions are read without the blanks between tags, and controls of both drawings count once', async () => {
  const wb = await openParts({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><legacyDrawing r:id="v"/><controls><control shapeId="1" r:id="p" name="Check Box 1">
      <controlPr><anchor><from><col>1</col><row>5</row></from><to><col>3</col><row>7</row></to></anchor></controlPr></control></controls></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['v', 'vmlDrawing', '/xl/drawings/vmlDrawing1.vml'],
      ['p', 'ctrlProp', '../ctrlProps/ctrlProp1.xml'],
    ),
    'xl/ctrlProps/ctrlProp1.xml': '<formControlPr objectType="CheckBox"/>',
    'xl/drawings/vmlDrawing1.vml': `<xml>
 <v:shape id="_x0000_s1025" type="#_x0000_t201" style='position:absolute;
  margin-left:48pt'>
  <v:textbox style='mso-direction-alt:auto'>
   <div style='text-align:left'><font face="Calibri">Paid
   and<br>
   sent</font></div>
  </v:textbox>
  <x:ClientData ObjectType="Checkbox"><x:Anchor>
    1, 0, 5, 0, 3, 0, 7, 0</x:Anchor></x:ClientData>
 </v:shape></xml>`,
  })
  const objects = wb.sheets[0]!.objects as unknown as ControlObject[]
  assert.deepEqual(
    objects.map(({ name, text }) => [name, text]),
    [['Check Box 1', 'Paid and\nsent']],
  )
  assert.deepEqual(wb.importWarnings, [])
})

const vml = (...shapes: string[]): string =>
  `<xml xmlns:v="v" xmlns:o="o" xmlns:x="x">${shapes.map((shape, i) => shape.replaceAll('ANCHOR', `<x:Anchor>1, 0, ${i}, 0, 2, 0, ${i + 1}, 0</x:Anchor>`)).join('')}</xml>`
const option = (id: number, more: string): string =>
  `<v:shape id="_x0000_s${id}"><x:ClientData ObjectType="Radio">ANCHOR${more}</x:ClientData></v:shape>`
const withDrawing = (drawing: string, more: { [path: string]: string } = {}) => ({
  'xl/worksheets/sheet1.xml': '<worksheet><sheetData/><legacyDrawing r:id="v"/></worksheet>',
  'xl/worksheets/_rels/sheet1.xml.rels': relationships(['v', 'vmlDrawing', '../drawings/vmlDrawing1.vml']),
  'xl/drawings/vmlDrawing1.vml': drawing,
  ...more,
})

test('option buttons of a group share the cell that files give to the first, and controls keep their names', async () => {
  const first = '<x:FirstButton/><x:FmlaLink>'
  const wb = await openParts(
    withDrawing(
      vml(
        option(1027, ''),
        option(1026, `${first}$A$1</x:FmlaLink>`),
        option(1030, `${first}$A$2</x:FmlaLink>`),
        '<v:shape id="My_x0020_box" o:spid="_x0000_s1031"><x:ClientData ObjectType="Checkbox">ANCHOR</x:ClientData></v:shape>',
      ),
    ),
  )
  // Their cell counts them by the numbers of their shapes.
  const seen = [
    ['Option Button 2', '$A$1'],
    ['Option Button 3', '$A$1'],
    ['Option Button 6', '$A$2'],
    ['My box', undefined],
  ]
  const told = ({ sheets }: Workbook) =>
    (sheets[0]!.objects as ControlObject[]).map(({ name, control }) => [name, control.linked])
  assert.deepEqual(told(wb), seen)
  // Another program saved the file and moved a link.
  const saved = Object.fromEntries(await savedParts(wb))
  const drawing = saved['xl/drawings/vmlDrawing1.vml']!
  assert.equal(drawing.match(/FirstButton/g)!.length, 2)
  const changed = { ...saved, 'xl/drawings/vmlDrawing1.vml': drawing.replace('$A$2', '$B$9') }
  assert.deepEqual(told(await openParts(changed))[2], ['Option Button 6', '$B$9'])
})

test('form buttons are buttons in files again, with the font, name and macro that they have', async () => {
  const text =
    '<v:textbox><div><font face="Arial" size="280" color="#FF0000"><b>Sort<br>all</b></font></div></v:textbox>'
  const parts = withDrawing(
    vml(
      `<v:shape id="_x0000_s1025" fillcolor="buttonFace">${text}<x:ClientData ObjectType="Button">ANCHOR<x:PrintObject>False</x:PrintObject><x:FmlaMacro>[0]!SortAll</x:FmlaMacro></x:ClientData></v:shape>`,
    ),
  )
  const wb = await openParts(parts)
  const [button] = wb.sheets[0]!.objects as ShapeObject[]
  const font = { name: 'Arial', size: 14, color: '#ff0000', bold: true }
  const told = ({ sheets }: Workbook) =>
    (sheets[0]!.objects as ShapeObject[]).map(o => [o.name, o.text, o.macro, o.font, o.anchor.r])
  assert.deepEqual(told(wb), [['Button 1', 'Sort\nall', 'SortAll', font, 0]])
  const drawing = async (): Promise<string> => {
    const saved = await savedParts(wb)
    assert.ok(!saved.has('xl/drawings/drawing1.xml'))
    return saved.get('xl/drawings/vmlDrawing1.vml')!
  }
  assert.match(await drawing(), /fillcolor="buttonFace".*color="#FF0000".*ObjectType="Button".*PrintObject/s)

  Object.assign(button!, { name: 'Sorter', text: 'Sort', macro: 'SortSome' })
  wb.insertRows(wb.sheets[0]!, 0, 2)
  const changed = await drawing()
  assert.match(changed, /id="Sorter".*<b>Sort<\/b>.*PrintObject/s)
  assert.deepEqual(told(await reopened(wb)), [['Sorter', 'Sort', 'SortSome', font, 2]])
  // Form controls are grey.
  button!.fill = '#00ff00'
  const back = await reopened(wb)
  assert.deepEqual(told(back), [['Sorter', 'Sort', 'SortSome', font, 2]])
  assert.equal((back.sheets[0]!.objects[0] as ShapeObject).fill, '#00ff00')
})

test('controls stand where their elements say, whatever the screen on which the file was saved', async () => {
  const parts = withDrawing(
    vml('<v:shape id="_x0000_s1025"><x:ClientData ObjectType="Checkbox">ANCHOR</x:ClientData></v:shape>'),
  )
  const corner = (c: number, x: number) => `<col>${c}</col><colOff>${x * 9525}</colOff><row>4</row><rowOff>0</rowOff>`
  const wb = await openParts({
    ...parts,
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><legacyDrawing r:id="v"/><controls><control shapeId="1025" r:id="p" name="Paid">
      <controlPr><anchor><from>${corner(1, 46.7)}</from><to>${corner(3, 10)}</to></anchor></controlPr></control></controls></worksheet>`,
  })
  const [box] = wb.sheets[0]!.objects as ControlObject[]
  assert.deepEqual([box!.name, box!.anchor, box!.w], ['Paid', { r: 4, c: 1, dx: 47, dy: 0 }, 91])
})

test('controls follow their cells, and those with parts go back with them', async () => {
  const corner = (c: number, r: number) => `<col>${c}</col><colOff>0</colOff><row>${r}</row><rowOff>0</rowOff>`
  const wb = await openParts({
    ...withDrawing(
      vml('<v:shape id="_x0000_s1030"><x:ClientData ObjectType="Pict">ANCHOR<x:MapOCX/></x:ClientData></v:shape>'),
    ),
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><legacyDrawing r:id="v"/><controls><control shapeId="1030" r:id="a" name="Agree">
      <controlPr linkedCell="B2"><anchor><from>${corner(1, 2)}</from><to>${corner(2, 4)}</to></anchor></controlPr></control></controls></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['v', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ['a', 'control', '../activeX/activeX1.xml'],
    ),
    'xl/activeX/activeX1.xml': '<ocx ax:classid="{8BD21D40-EC42-11CE-9E0D-00AA006002F3}"/>',
  })
  wb.insertRows(wb.sheets[0]!, 0, 1)
  const parts = await savedParts(wb)
  assert.match(
    parts.get('xl/worksheets/sheet1.xml')!,
    /<control shapeId="1025" r:id="rId\d" name="Agree"><controlPr[^>]* linkedCell="B3"/,
  )
  assert.match(parts.get('xl/activeX/activeX1.xml')!, /8BD21D40/)
  assert.match(parts.get('xl/drawings/vmlDrawing1.vml')!, /<v:shape id="_x0000_s1025"[\s\S]*MapOCX/)
  const [control] = (await reopened(wb)).sheets[0]!.objects
  assert.ok(control?.ocx, 'the part is kept beside what the program itself saved')
})

test('other programs find the values that controls with parts were given here', async () => {
  const corner = (c: number, r: number) => `<col>${c}</col><colOff>0</colOff><row>${r}</row><rowOff>0</rowOff>`
  const place = `<controlPr><anchor><from>${corner(1, 2)}</from><to>${corner(2, 4)}</to></anchor></controlPr>`
  const saved = [
    [
      '8BD21D10-EC42-11CE-9E0D-00AA006002F3',
      'EB3Si0LszhGeDQCqAGAC8wACHABAAUCAAAAAAAEAAAAEAACATQkAAEYCAAAwLjYwAAIYADUAAAAGAACApQAAAAACAABUYWhvbWEAAA==',
    ],
    [
      '8BD21D40-EC42-11CE-9E0D-00AA006002F3',
      'QB3Si0LszhGeDQCqAGAC8wACNABBAcCAAQAAABkIgCwEAAAAAQAAgAQAAIAGAACATQkAAEYCAAAxAAAAUGFpZFNoZWV0MQAAAAIYADUAAAAGAACApQAAAAACAABUYWhvbWEAAA==',
    ],
    ['DFD181E0-5E2F-11CE-A449-00AA004A803D', '4IHR3y9ezhGkSQCqAEqAPQACGADoAAAAAQAAAAwAAAADAAAAiRAAANwBAAA='],
  ] as const
  const parts = saved.flatMap(([id, bytes], i): [string, string | Uint8Array][] => [
    [`xl/activeX/activeX${i}.xml`, `<ax:ocx xmlns:ax="a" xmlns:r="r" ax:classid="{${id}}" r:id="b"/>`],
    [`xl/activeX/_rels/activeX${i}.xml.rels`, relationships(['b', 'activeXControlBinary', `activeX${i}.bin`])],
    [`xl/activeX/activeX${i}.bin`, Uint8Array.fromBase64(bytes)],
  ])
  const wb = await openParts({
    ...withDrawing(
      vml(
        ...saved.map(
          (_, i) => `<v:shape id="_x0000_s${i + 1}"><x:ClientData ObjectType="Pict">ANCHOR</x:ClientData></v:shape>`,
        ),
      ),
    ),
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData/><legacyDrawing r:id="v"/><controls>${saved
      .map((_, i) => `<control shapeId="${i + 1}" r:id="a${i}" name="C${i}">${place}</control>`)
      .join('')}</controls></worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationships(
      ['v', 'vmlDrawing', '../drawings/vmlDrawing1.vml'],
      ...saved.map((_, i): [string, string, string] => [`a${i}`, 'control', `../activeX/activeX${i}.xml`]),
    ),
    ...Object.fromEntries(parts),
  })
  const values = ({ sheets }: Workbook) => (sheets[0]!.objects as ControlObject[]).map(({ control }) => control.value)
  assert.deepEqual(values(wb), ['0.60', 1, 3])
  for (const [i, value] of ['Łódź', false, 12].entries())
    (wb.sheets[0]!.objects as ControlObject[])[i]!.control.value = value
  // Without the item in which this program keeps what it has.
  const others = [...(await readZip(await writeXlsx(wb)))].filter(([name]) => !name.startsWith('customXml/'))
  assert.deepEqual(values(await openParts(Object.fromEntries(others))), ['Łódź', 0, 12])
})
