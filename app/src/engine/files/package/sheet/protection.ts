// What a protected sheet still allows, its password's hash, and the ranges that anyone may edit.

import { kid, kids, tag, type XmlAttributes, type XmlNode } from '../../../core/xml.ts'
import type { AllowRange, SheetProtection } from '../../../workbook/records.ts'
import type { SheetFeature } from '../features.ts'
import { keptXml } from '../kept/sheet.ts'
import { isOn } from '../reading.ts'
import { decodeRange, encodeRange } from '../references.ts'

/** What can be allowed on a protected sheet, and its attribute, which says the opposite. */
export const SP_ALLOW = [
  ['formatCells', 'formatCells'],
  ['formatCols', 'formatColumns'],
  ['formatRows', 'formatRows'],
  ['insertCols', 'insertColumns'],
  ['insertRows', 'insertRows'],
  ['insertLinks', 'insertHyperlinks'],
  ['deleteCols', 'deleteColumns'],
  ['deleteRows', 'deleteRows'],
  ['sort', 'sort'],
  ['filter', 'autoFilter'],
  ['pivotTables', 'pivotTables'],
] as const

const DEFAULT_HASH = 'SHA-512'

/** The record of a `sheetProtection` element. */
function readSheetProtection(attrs: ReadonlyMap<string, string>): SheetProtection {
  const isSet = (name: string): boolean => isOn(attrs.get(name))
  const record: SheetProtection = {
    selectLocked: !isSet('selectLockedCells'),
    selectUnlocked: !isSet('selectUnlockedCells'),
    editObjects: !isSet('objects'),
    editScenarios: !isSet('scenarios'),
  }
  for (const [key, name] of SP_ALLOW) record[key] = attrs.has(name) && !isSet(name)
  const hashValue = attrs.get('hashValue')
  const legacy = attrs.get('password')
  if (hashValue) {
    Object.assign(record, {
      algorithmName: attrs.get('algorithmName') ?? DEFAULT_HASH,
      hashValue,
      saltValue: attrs.get('saltValue') ?? '',
      spinCount: Number(attrs.get('spinCount')) || 0,
    })
  } else if (legacy) record.legacy = legacy
  return record
}

function passwordOf(record: SheetProtection): XmlAttributes {
  const { algorithmName, hashValue, saltValue, spinCount, legacy } = record
  if (!hashValue) return legacy ? { password: String(legacy) } : {}
  return {
    algorithmName: String(algorithmName ?? DEFAULT_HASH),
    hashValue: String(hashValue),
    saltValue: String(saltValue ?? ''),
    spinCount: String(Number(spinCount) || 0),
  }
}

function sheetProtectionXml(record: SheetProtection): string {
  const allowed = SP_ALLOW.filter(([key]) => record[key] === true).map(([, name]) => [name, '0'] as const)
  return tag('sheetProtection', {
    ...passwordOf(record),
    sheet: 1,
    objects: record.editObjects !== true,
    scenarios: record.editScenarios !== true,
    ...Object.fromEntries(allowed),
    selectLockedCells: record.selectLocked === false,
    selectUnlockedCells: record.selectUnlocked === false,
  })
}

/** A range that asks for a password, or for who you are, must not open to everyone: its file keeps it. */
export const isLockedRange = ({ attrs }: XmlNode): boolean =>
  attrs.has('password') || attrs.has('hashValue') || attrs.has('securityDescriptor')

/** Names of ranges as files hold them: plain, and each only once, also among those of the elements in `others`. */
function rangeNames(ranges: readonly AllowRange[], others: string): string[] {
  /** Names that are taken, with the last number put behind each. */
  const taken = new Map(Array.from(others.matchAll(/\sname="([^"]*)"/g), ([, name = '']) => [name.toLowerCase(), 1]))
  return ranges.map(({ title }) => {
    const plain = String(title || 'Range').replace(/[^A-Za-z0-9_]/g, '_')
    let n = taken.get(plain.toLowerCase()) ?? 1
    let name = plain
    while (taken.has(name.toLowerCase())) name = `${plain}_${++n}`
    taken.set(plain.toLowerCase(), n)
    taken.set(name.toLowerCase(), taken.get(name.toLowerCase()) ?? 1)
    return name
  })
}

export const protection: SheetFeature = {
  read({ part, data }) {
    const attrs = kid(part, 'sheetProtection')?.attrs
    if (attrs && isOn(attrs.get('sheet'))) data.protection = readSheetProtection(attrs)
    const ranges: AllowRange[] = []
    for (const node of kids(kid(part, 'protectedRanges'), 'protectedRange')) {
      const { attrs: own } = node
      if (isLockedRange(node)) continue
      const range = decodeRange((own.get('sqref') ?? '').split(' ')[0]!)
      if (range) ranges.push({ title: own.get('name') ?? 'Range', range })
    }
    if (ranges.length > 0) data.allowRanges = ranges
  },
  write: {
    sheetProtection: ({ sheet }) => (sheet.protection ? sheetProtectionXml(sheet.protection) : ''),
    protectedRanges(writing) {
      const { sheet } = writing
      const locked = keptXml(writing, 'protectedRange')
      const names = rangeNames(sheet.allowRanges, locked)
      const ranges = sheet.allowRanges.map(({ range }, i) =>
        tag('protectedRange', { sqref: encodeRange(range), name: names[i] }),
      )
      return ranges.length > 0 || locked ? tag('protectedRanges', {}, ranges.join('') + locked) : ''
    },
  },
}
