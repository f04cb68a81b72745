import assert from 'node:assert/strict'
import { test } from 'node:test'
import { utf8Bytes } from '../../core/platform.ts'
import { checksumOf } from './exact-colors.ts'
import { readXls } from './index.ts'
import { format, number, record, u16, u32, workbookFile } from './xls-fixture.ts'

test('the check value of cell formats is that of other programs', () => {
  assert.equal(checksumOf([utf8Bytes('123456789')]), 3_171_672_888)
})

test('colours beyond the palette count while the formats are the same', async () => {
  const own = format({ fill: 1, colors: 10 })
  const plain = Array.from({ length: 16 }, () => format())
  const sum = checksumOf([...plain, own].map(bytes => bytes.subarray(4)))
  const color = (part: number, ...body: Uint8Array[]): Uint8Array[] => [u16(part, 20), ...body, new Uint8Array(8)]
  const colors = record(
    0x87d,
    new Uint8Array(14),
    u16(16, 0, 2),
    ...color(4, u16(2, 0), u32(0x00563412)),
    ...color(13, u16(3, 0x3fff), u32(4)),
  )
  const opened = async (checksum: number): Promise<unknown> => {
    const globals = [record(0x87c, new Uint8Array(16), u32(checksum)), colors]
    const wb = await readXls(workbookFile({ globals, formats: [own], sheets: { S: [number(0, 0, 1, 16)] } }))
    return wb.sheets[0]!.getStyle(0, 0)
  }
  assert.deepEqual(await opened(sum), { size: 10, fill: '#123456', color: '#a1b8e1' })
  assert.deepEqual(await opened(sum + 1), { size: 10, fill: '#ff0000' })
})
