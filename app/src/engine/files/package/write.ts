// Saves a workbook as a package. Every part is made from the workbook; of an opened file only the bytes
// of an unchanged macro project are kept.

import { esc, HDR, tag } from '../../core/xml.ts'
import { reconcileVba, writeVbaProject } from '../../macros/project/index.ts'
import { themeXml } from '../../styles/themes.ts'
import { customPropertiesOf } from '../../workbook/custom-properties.ts'
import { isChartSheet, type KeptRelationship } from '../../workbook/kept.ts'
import { isLabelAsRead, propsToSave } from '../../workbook/labels.ts'
import type { MacroProject } from '../../workbook/macro-project.ts'
import type { DefinedName } from '../../workbook/names.ts'
import { isRecord } from '../../workbook/plain-data.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { BOOK_ELEMENTS, BOOK_FEATURES } from './features.ts'
import { fitsFile, printForName } from './formula.ts'
import { addKeptTheme, linksXml, tableStylesXml, withSettings } from './kept/book.ts'
import { metadataXml } from './kept/metadata.ts'
import { appPropertiesXml, corePropertiesXml, PROPERTY_PARTS, writeCustomProps } from './properties.ts'
import { canBeName } from './references.ts'
import { RelationshipList } from './relationships.ts'
import { writeChartSheet } from './sheet/chart-sheet.ts'
import { writeSheet } from './sheet/write.ts'
import { PackageWriting, type WritingOptions } from './writing.ts'
import { writeZip } from './zip.ts'

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.'

/** The package of a workbook. */
export async function writeXlsx(wb: Workbook, options: WritingOptions = {}): Promise<Uint8Array> {
  const out = await inSteps(wb, options)
  const { parts, contentTypes } = out
  return writeZip([{ name: '[Content_Types].xml', data: contentTypes.toXml() }, ...parts])
}

/** How often parts are made with pauses before the window has to wait for them. */
const MOST_ATTEMPTS = 3

/**
 * Makes all parts; with a progress report the window may paint meanwhile. When the workbook changes on the
 * way, what was written so far no longer belongs to it: everything is made again.
 */
async function inSteps(wb: Workbook, options: WritingOptions): Promise<PackageWriting> {
  for (let attempt = 1; ; attempt++) {
    const progress = attempt <= MOST_ATTEMPTS ? options.progress : undefined
    const { stamp } = wb
    const steps = writeParts(wb, options)
    let step = steps.next()
    while (!step.done) {
      if (progress) {
        await progress(step.value)
        if (wb.stamp !== stamp) break
      }
      step = steps.next()
    }
    if (step.done) return step.value
  }
}

const TOO_MANY_FORMATS = 'Some cells were saved without their format: files hold 65,490 different ones.'

function* writeParts(wb: Workbook, options: WritingOptions): Generator<number, PackageWriting> {
  if (!options.macros && hasMacros(wb)) options.onLoss?.(NO_MACROS)
  const out = new PackageWriting(wb, options)
  const macros = options.macros ? macroBytes(out) : null
  out.hasMacros = macros !== null
  const { rels, styles, strings, sheets } = out
  for (const [i, sheet] of sheets.entries()) {
    const kind = isChartSheet(sheet) ? 'chartsheet' : 'worksheet'
    rels.add(kind, `${kind}s/sheet${i + 1}.xml`)
  }
  rels.add('theme', 'theme/theme1.xml')
  rels.add('styles', 'styles.xml')
  rels.add('sharedStrings', 'sharedStrings.xml')
  for (const { prepare } of BOOK_FEATURES) prepare?.(out)
  for (const [index, sheet] of sheets.entries()) {
    const writing = { out, sheet, index, rels: new RelationshipList() }
    if (isChartSheet(sheet)) writeChartSheet(writing)
    else for (const done of writeSheet(writing)) yield (index + done) / sheets.length
  }
  if (styles.isFull) options.onLoss?.(TOO_MANY_FORMATS)
  const metadata = metadataXml(wb.kept?.metadata, out.spills)
  if (metadata) rels.add('sheetMetadata', 'metadata.xml')
  for (const { addParts } of BOOK_FEATURES) addParts?.(out)

  addProperties(out)
  // The kind goes by the file's name: other programs refuse an .xlsm that calls itself anything else.
  const kind = options.macros ? 'application/vnd.ms-excel.sheet.macroEnabled.main+xml' : `${TYPE}sheet.main+xml`
  out.addPart('xl/workbook.xml', workbookXml(out), kind)
  if (macros) {
    rels.add('http://schemas.microsoft.com/office/2006/relationships/vbaProject', 'vbaProject.bin')
    out.contentTypes.addExtension('bin', 'application/vnd.ms-office.vbaProject')
    out.addPart('xl/vbaProject.bin', macros)
    addSignatures(out, macros)
  }
  out.addRelationships('xl/workbook.xml', rels)
  out.addPart('xl/sharedStrings.xml', strings.toXml(), `${TYPE}sharedStrings+xml`)
  const tableStyles = tableStylesXml(out)
  out.addPart('xl/styles.xml', styles.toXml(wb.props.customStyles ?? [], tableStyles), `${TYPE}styles+xml`)
  const theme = 'application/vnd.openxmlformats-officedocument.theme+xml'
  if (!addKeptTheme(out)) out.addPart('xl/theme/theme1.xml', HDR + themeXml(wb.theme), theme)
  if (metadata) out.addPart('xl/metadata.xml', metadata, `${TYPE}sheetMetadata+xml`)
  return out
}

// ---- macros ----

const NO_MACROS = 'The macros were left out: this kind of file holds none. Save as .xlsm to keep them.'

/** Whether macros would be missed; a project that can't be read may hold some. */
const hasMacros = ({ vba }: Workbook): boolean =>
  !!vba && (vba.modules.length === 0 ? vba.raw !== null : vba.modules.some(({ code }) => code !== ''))

/** The macro project as it goes into the package; null when there is none to write. */
function macroBytes({ wb, sheets, options: { onLoss } }: PackageWriting): Uint8Array | null {
  if (!wb.vba) return null
  reconcileVba(wb, sheets)
  const { raw, dirty, modules }: MacroProject = wb.vba
  if (raw && !dirty) return raw
  return modules.length > 0 ? writeVbaProject(wb.vba, raw, onLoss) : null
}

const UNSIGNED = 'The signature of the macros was left out: they are not what was signed any more.'

/** Signatures of macros go along with the project that they were made for. */
function addSignatures(out: PackageWriting, macros: Uint8Array): void {
  const { wb, options, kept } = out
  const signatures = wb.kept?.macroRels ?? []
  if (signatures.length === 0) return
  if (macros !== wb.vba?.raw) {
    options.onLoss?.(UNSIGNED)
    return
  }
  const path = 'xl/vbaProject.bin'
  const own = new RelationshipList()
  kept.relate(path, signatures, own)
  out.addRelationships(path, own)
}

// ---- what the workbook says to people who might change it ----

/** A password for changing the file goes back as it came. */
function sharingTag({ props }: Workbook): string {
  if (!props['readOnlyRecommended']) return ''
  const kept = isRecord(props['fileSharing']) ? props['fileSharing'] : {}
  const attributes = Object.entries(kept).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
  return tag('fileSharing', attributes.length > 0 ? Object.fromEntries(attributes) : { readOnlyRecommended: 1 })
}

// ---- properties ----

function addProperties(out: PackageWriting): void {
  const { wb, options } = out
  const { app, core, custom } = PROPERTY_PARTS
  const properties = propsToSave(customPropertiesOf(wb), wb.sensitivity)
  const types = 'application/vnd.openxmlformats-'
  const part = (id: number, kind: string, target: string): string =>
    tag('Relationship', { Id: `rId${id}`, Type: kind, Target: target })
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/'
  const metadata = 'http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties'
  const holds = ({ type }: KeptRelationship): boolean => isLabelAsRead(wb) || !type.endsWith('/classificationlabels')
  const kept = (wb.kept?.packageRels ?? []).filter(holds).flatMap(rel =>
    rel.part
      ? [
          tag('Relationship', {
            Id: `kept-${rel.id.replace(/^(?:kept-)+/, '')}`,
            Type: rel.type,
            Target: out.kept.add(rel.part),
          }),
        ]
      : [],
  )
  out.addPart(
    '_rels/.rels',
    HDR +
      tag(
        'Relationships',
        { xmlns: 'http://schemas.openxmlformats.org/package/2006/relationships' },
        part(3, `${office}extended-properties`, app) +
          part(2, metadata, core) +
          part(1, `${office}officeDocument`, 'xl/workbook.xml') +
          (properties.length > 0 ? part(4, `${office}custom-properties`, custom) : '') +
          kept.join(''),
      ),
  )
  if (properties.length > 0) {
    out.addPart(custom, writeCustomProps(properties), `${types}officedocument.custom-properties+xml`)
  }
  const coreXml = corePropertiesXml(wb.props, options.author ?? '', new Date())
  out.addPart(core, coreXml, `${types}package.core-properties+xml`)
  out.addPart(app, appPropertiesXml(wb.props), `${types}officedocument.extended-properties+xml`)
}

// ---- the workbook part ----

function protectionXml({ protection }: Workbook): string {
  if (!protection) return ''
  const { hashValue, algorithmName, saltValue, spinCount, legacy, windows } = protection
  const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
  const password = text(hashValue)
    ? {
        workbookAlgorithmName: text(algorithmName) ?? 'SHA-512',
        workbookHashValue: text(hashValue),
        workbookSaltValue: text(saltValue),
        workbookSpinCount: Number(spinCount) || 0,
      }
    : { workbookPassword: text(legacy) }
  return tag('workbookProtection', { ...password, lockStructure: true, lockWindows: windows === true })
}

function namesXml(out: PackageWriting): string {
  const { wb, names } = out
  const lost: string[] = []
  // What features write again may also stand among the names of the file.
  const written = new Set(
    names.flatMap(xml =>
      Array.from(
        xml.matchAll(/ name="([^"]*)" localSheetId="(\d+)"/g),
        ([, name, place]) => `${name!.toLowerCase()}|${place}`,
      ),
    ),
  )
  const isWritten = ({ name, sheet }: DefinedName): boolean =>
    sheet !== null && written.has(`${name.toLowerCase()}|${wb.sheets.indexOf(sheet)}`)
  const own = [...wb.names.values()].map(defined => {
    if (written.size > 0 && isWritten(defined)) return ''
    const { name, sheet, comment, ast, formula } = defined
    // Names that all programs know are out of sight here, but not hidden.
    const hidden = defined.hidden && !/^_xlnm\.(?!_FilterDatabase)/i.test(name)
    let text = formula
    try {
      text = printForName(ast, out.namesFor(sheet))
    } catch {
      // The formula as it is kept says the same to this program.
    }
    if (!fitsFile(ast, text) || !canBeName(name)) {
      lost.push(name)
      return ''
    }
    const place = sheet ? wb.sheets.indexOf(sheet) : undefined
    return tag('definedName', { name, localSheetId: place, comment: comment || undefined, hidden }, esc(text))
  })
  if (lost.length === 1) out.options.onLoss?.(`The name "${lost[0]}" was left out: files can't hold it.`)
  else if (lost.length > 1) {
    out.options.onLoss?.(`${lost.length} names, "${lost[0]}" among them, were left out: files can't hold them.`)
  }
  const all = names.join('') + own.join('')
  return all && tag('definedNames', {}, all)
}

function workbookXml(out: PackageWriting): string {
  const { wb, sheets, hasMacros } = out
  const { enabled, max, change } = wb.iterative
  const elements = (some: readonly (typeof BOOK_ELEMENTS)[number][]): string =>
    some.map(element => BOOK_FEATURES.map(({ write }) => write?.[element]?.(out) ?? '').join('')).join('')
  const extensions = elements(BOOK_ELEMENTS.filter(element => element.includes(':')))
  const entries = sheets.map(({ name, hidden, veryHidden }, i) =>
    tag('sheet', {
      name,
      sheetId: i + 1,
      state: veryHidden ? 'veryHidden' : hidden ? 'hidden' : undefined,
      'r:id': `rId${i + 1}`,
    }),
  )
  const view = { xWindow: 0, yWindow: 0, windowWidth: 28800, windowHeight: 15000, activeTab: out.activeTab }
  return (
    HDR +
    tag(
      'workbook',
      {
        xmlns: 'http://schemas.openxmlformats.org/spreadsheetml/2006/main',
        'xmlns:r': 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
      },
      sharingTag(wb) +
        withSettings(
          wb,
          'workbookPr',
          tag('workbookPr', {
            date1904: out.from1904,
            codeName: hasMacros ? wb.codeName || 'ThisWorkbook' : undefined,
            defaultThemeVersion: 166925,
          }),
        ) +
        protectionXml(wb) +
        tag('bookViews', {}, withSettings(wb, 'workbookView', tag('workbookView', view))) +
        tag('sheets', {}, entries.join('')) +
        linksXml(out) +
        namesXml(out) +
        withSettings(
          wb,
          'calcPr',
          tag('calcPr', {
            calcId: 191029,
            calcMode: wb.calcMode === 'manual' ? 'manual' : wb.calcModeDetail === 'semi' ? 'autoNoTable' : undefined,
            fullCalcOnLoad: 1,
            iterate: enabled,
            iterateCount: enabled || max !== 100 ? max : undefined,
            iterateDelta: enabled || change !== 0.001 ? change : undefined,
          }),
        ) +
        elements(BOOK_ELEMENTS.filter(element => !element.includes(':'))) +
        (extensions && tag('extLst', {}, extensions)),
    )
  )
}
