import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type CustomProperty, customPropertiesOf } from './custom-properties.ts'
import { clean, labelFromProps, markHeaderFooter, propsToSave, setLabel } from './labels.ts'
import { Workbook } from './workbook.ts'

const props = (record: { readonly [name: string]: string }): CustomProperty[] =>
  Object.entries(record).map(([name, value]) => ({ name, type: 'lpwstr', value }))
const namesOf = (properties: readonly CustomProperty[]): string[] => properties.map(({ name }) => name)

test('a label is found in what this and other programs write', () => {
  const id = '0a1b-2c'
  const cases: [properties: { readonly [name: string]: string }, name: string | undefined, color?: string][] = [
    [{ Classification: 'confidential' }, 'confidential', '#e8772e'],
    [{ Sensitivity: 'Secret', Classification: 'Public' }, 'Secret', '#8a8f9a'],
    [{ 'quintabel sensitivity': '{"name":"Own","color":"red"}', Sensitivity: 'x' }, 'Own', '#8a8f9a'],
    [{ 'Quintabel Sensitivity': '{broken', Sensitivity: 'General' }, 'General', '#4f8cc9'],
    [{ [`MSIP_Label_${id}_Enabled`]: 'True', [`MSIP_Label_${id}_Name`]: 'General' }, 'General', '#4f8cc9'],
    [{ [`MSIP_Label_${id}_Enabled`]: 'True' }, undefined],
    [{ Client: 'Ann' }, undefined],
  ]
  for (const [record, name, color] of cases) {
    const label = labelFromProps(props(record))
    assert.deepEqual([label?.name, label?.color], [name, color], JSON.stringify(record))
  }
})

test("other programs' labels go back as they were read, until the workbook gets another one", () => {
  const id = '0a1b2c3d-0a1b-0a1b-0a1b-0a1b2c3d4e5f'
  const read = props({
    Client: 'Ann',
    MSIP_Label_1a_Enabled: 'true',
    MSIP_Label_1a_Name: 'General',
    MSIP_Label_2b_Name: id,
  })
  const label = labelFromProps(read)
  const own = ['Sensitivity', 'Quintabel Sensitivity']
  assert.deepEqual(namesOf(propsToSave(read, label)), [...namesOf(read), ...own])
  assert.deepEqual(labelFromProps(propsToSave(read, label)), label)
  const numbered = props({ MSIP_Label_2b_Enabled: 'true', MSIP_Label_2b_Name: id })
  assert.equal(labelFromProps(numbered), null)
  assert.deepEqual(propsToSave(numbered, null), numbered)

  const wb = new Workbook()
  wb.props['custom'] = read
  setLabel(wb, clean({ name: 'Public' }))
  assert.deepEqual(namesOf(propsToSave(customPropertiesOf(wb), wb.sensitivity)), ['Client', ...own])
  setLabel(wb, null)
  assert.deepEqual(namesOf(propsToSave(customPropertiesOf(wb), wb.sensitivity)), ['Client'])
})

test('a label that was taken off stays off', () => {
  const read = props({ Classification: 'Public' })
  assert.equal(labelFromProps(propsToSave(read, null)), null)
  assert.deepEqual(propsToSave([], null), [])
})

test('pages carry the text of a label where there is room', () => {
  assert.deepEqual(markHeaderFooter(['a', '', 'c'], 'X'), ['a', 'X', 'c'])
  assert.deepEqual(markHeaderFooter(['a', 'b', ''], 'X'), ['a', 'b', 'X'])
  assert.deepEqual(markHeaderFooter(['a', 'b', 'c'], 'X'), ['a', 'b · X', 'c'])
  assert.deepEqual(markHeaderFooter(['a', 'b', 'c'], ''), ['a', 'b', 'c'])
})
