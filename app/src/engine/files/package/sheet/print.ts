// Print settings: paper, margins, scaling, headers and footers, print area and titles. Custom views keep the same
// elements.
import { MAX_COLS, MAX_ROWS } from '../../../core/index.ts'
import { clamp, wholeWithin } from '../../../core/numbers.ts'
import { inApostrophes } from '../../../core/texts.ts'
import { escText, kid, kids, parse, tag, textOf, unx, type XmlNode } from '../../../core/xml.ts'
import { hfFrom, hfTo } from '../../../pages/header-codes.ts'
import { PAPER2 } from '../../../pages/paper.ts'
import type { Rect } from '../../../types.ts'
import { chosenAreas, PRINT_AREAS } from '../../../workbook/kept.ts'
import { PAGE_DEFAULTS, type PageSetup, pageSetupOf } from '../../../workbook/page-setup.ts'
import type { SheetData } from '../../../workbook/record.ts'
import type { ForeignRecord } from '../../../workbook/records.ts'
import type { SheetFeature, SheetWriting } from '../features.ts'
import { elementXml, keptElementsOf, keptXml, pageSaid, setupBefore, textsSaid } from '../kept/sheet.ts'
import { isOn } from '../reading.ts'
import { absoluteArea, decodeRange, splitAreas, splitSheet } from '../references.ts'

const PAPER_ID: ReadonlyMap<string, number> = new Map([...PAPER2].map(([id, name]) => [name, id]))

/** Programs take longer headers and footers for damage. */
const LONGEST_TEXT = 255
const OTHER_PAGES = /<(?:[\w.-]+:)?(?:first|even)(?:Header|Footer)>[^<]/
const ONLY_USUAL = 'Headers and footers of first or even pages were left out, because the others were changed.'
const CUT = 'Long headers and footers were cut: files hold 255 characters.'
const fitting = (text: string): string =>
  text.length > LONGEST_TEXT ? text.slice(0, LONGEST_TEXT).replace(/&+$/, signs => signs.slice(signs.length % 2)) : text

const MOST_PAGES = 32_767
const pagesOf = (text: string | undefined): number | null =>
  text === '0' ? null : Math.min(Math.max(Math.round(Number(text ?? 1)) || 1, 1), MOST_PAGES)

/** Inches. */
const WIDEST_MARGIN = 49
const inches = (margin: number): number => clamp(margin, 0, WIDEST_MARGIN)

function readSetup(attrs: ReadonlyMap<string, string>, fits: boolean): ForeignRecord {
  const setup: ForeignRecord = {}
  if (attrs.get('orientation') === 'landscape') setup.landscape = true
  const paper = PAPER2.get(Number(attrs.get('paperSize')))
  if (paper) setup.paper = paper
  const scale = Math.min(Math.max(Number(attrs.get('scale')) || 0, 0), 400)
  if (fits) {
    setup.fitWide = pagesOf(attrs.get('fitToWidth'))
    setup.fitTall = pagesOf(attrs.get('fitToHeight'))
    if (scale > 0) setup.fittedScale = scale
  } else if (scale > 0) setup.scale = Math.max(scale, 10)
  if (attrs.get('pageOrder') === 'overThenDown') setup.order = 'over'
  const first = attrs.get('firstPageNumber')
  if (first && isOn(attrs.get('useFirstPageNumber'))) setup.firstPage = first
  if (isOn(attrs.get('blackAndWhite'))) setup.blackWhite = true
  return setup
}

/** What a worksheet or custom view says of printing; null when it says nothing. */
export function readPrint(element: XmlNode, fits: boolean): ForeignRecord | null {
  const setup: ForeignRecord = {}
  const margins = kid(element, 'pageMargins')?.attrs
  if (margins) {
    const edges = [...margins].map(([edge, size]) => [edge, Number(size)] as const)
    setup.margins = Object.fromEntries(
      edges.filter(([edge, size]) => edge in PAGE_DEFAULTS.margins && size >= 0 && size < WIDEST_MARGIN),
    )
  }
  const page = kid(element, 'pageSetup')?.attrs
  if (page) Object.assign(setup, readSetup(page, fits))
  const options = kid(element, 'printOptions')?.attrs
  if (isOn(options?.get('gridLines'))) setup.gridlines = true
  if (isOn(options?.get('headings'))) setup.headings = true
  if (isOn(options?.get('horizontalCentered'))) setup.centerH = true
  if (isOn(options?.get('verticalCentered'))) setup.centerV = true
  const { header, footer } = textsIn(kid(element, 'headerFooter'))
  if (header) setup.header = hfFrom(header)
  if (footer) setup.footer = hfFrom(footer)
  // Every sheet has margins in files; the usual ones alone are no page setup.
  const { margins: own, ...others } = setup
  const isUsual = Object.entries(PAGE_DEFAULTS.margins).every(
    ([edge, size]) => Reflect.get(own ?? PAGE_DEFAULTS.margins, edge) === size,
  )
  return Object.keys(others).length > 0 || !isUsual ? setup : null
}

/** Headers and footers as a file writes them. */
type HeaderTexts = Pick<PageSetup, 'header' | 'footer'>

/** Those of the usual pages in an element of a file. */
const textsIn = (element: XmlNode | undefined): HeaderTexts => ({
  header: unx(textOf(kid(element, 'oddHeader'))),
  footer: unx(textOf(kid(element, 'oddFooter'))),
})

function headerXml({ header, footer }: HeaderTexts): string {
  const text = (name: string, own: string): string => (own ? tag(name, {}, escText(fitting(own))) : '')
  const texts = text('oddHeader', header) + text('oddFooter', footer)
  return texts ? tag('headerFooter', {}, texts) : ''
}

/** The elements of a page setup; the caller places them. */
export function printParts(setup: PageSetup): { options: string; margins: string; setup: string; header: string } {
  const { gridlines, headings, centerH, centerV, margins, fitWide, fitTall, fittedScale, scale, firstPage } = setup
  const { left, right, top, bottom, header, footer } = margins
  const fits = Boolean(fitWide || fitTall)
  const first = Number.parseInt(String(firstPage), 10) || undefined
  return {
    options:
      gridlines || headings || centerH || centerV
        ? tag('printOptions', {
            horizontalCentered: centerH,
            verticalCentered: centerV,
            headings,
            gridLines: gridlines,
          })
        : '',
    margins: tag('pageMargins', {
      left: inches(left),
      right: inches(right),
      top: inches(top),
      bottom: inches(bottom),
      header: inches(header),
      footer: inches(footer),
    }),
    setup: tag('pageSetup', {
      paperSize: PAPER_ID.get(setup.paper) ?? 1,
      scale: fits ? (fittedScale ?? undefined) : scale && scale !== 100 ? wholeWithin(scale, 10, 400) : undefined,
      fitToWidth: fits ? String(wholeWithin(fitWide ?? 0, 0, MOST_PAGES)) : undefined,
      fitToHeight: fits ? String(wholeWithin(fitTall ?? 0, 0, MOST_PAGES)) : undefined,
      pageOrder: setup.order === 'over' ? 'overThenDown' : undefined,
      orientation: setup.landscape ? 'landscape' : 'portrait',
      blackAndWhite: setup.blackWhite,
      firstPageNumber: first,
      useFirstPageNumber: first !== undefined,
    }),
    header: headerXml({ header: hfTo(setup.header), footer: hfTo(setup.footer) }),
  }
}

/** Rows and columns that every page repeats, from the formula of a name. */
export function readTitles(formula: string): { titleRows?: string; titleCols?: string } {
  const titles: { titleRows?: string; titleCols?: string } = {}
  for (const area of splitAreas(formula.replace(/^=/, ''))) {
    const { range } = splitSheet(area)
    if (/^\$?\d+:\$?\d+$/.test(range)) titles.titleRows = range
    else if (/^\$?[A-Z]+:\$?[A-Z]+$/i.test(range)) titles.titleCols = range
  }
  return titles
}

/** The formula of the name that holds them; empty when nothing repeats. */
export const titlesFormula = (sheet: string, { titleCols, titleRows }: PageSetup): string =>
  [titleCols, titleRows]
    .filter(Boolean)
    .map(range => `${inApostrophes(sheet)}!${range}`)
    .join(',')

/** A function of a formula, outside the names of sheets. */
const hasFunction = (formula: string): boolean => /[\w.]\(/.test(formula.replaceAll(/'(?:[^']|'')*'/g, ''))

/** The areas that a name's formula lists; none where it works them out. */
const areasIn = (formula: string): Rect[] =>
  hasFunction(formula)
    ? []
    : splitAreas(formula.replace(/^=/, '')).flatMap(
        area => decodeRange(splitSheet(area).range.replaceAll('$', '')) ?? [],
      )

export const firstArea = (formula: string): Rect | null => areasIn(formula)[0] ?? null

/** Reads what is to be printed. False for a formula, or cells that are gone: that stays among the names. */
export function readPrintAreas(data: SheetData, formula: string): boolean {
  const areas = areasIn(formula)
  if (areas.length > 0) data.printArea = areas[0]!
  if (areas.length > 1) {
    const element = { name: PRINT_AREAS, element: { xml: '', rels: [] }, areas: [areas] }
    data.kept = { ...data.kept, elements: [...(data.kept?.elements ?? []), element] }
  }
  return areas.length > 0
}

// ---- page breaks ----

/** Breaks that people set; other programs list those of their own beside them. */
const breaksIn = (element: XmlNode | undefined): number[] =>
  kids(element, 'brk').flatMap(({ attrs }) => {
    const at = Number(attrs.get('id'))
    return isOn(attrs.get('man')) && at > 0 ? [at] : []
  })

function breaksXml(name: string, all: readonly number[] = [], last: number): string {
  // Before the first row or column there is no page.
  const breaks = all.filter(id => id > 0)
  if (breaks.length === 0) return ''
  const elements = breaks.map(id => tag('brk', { id, max: last, man: 1 }))
  return tag(name, { count: breaks.length, manualBreakCount: breaks.length }, elements.join(''))
}

const partsOf = ({ sheet }: SheetWriting): ReturnType<typeof printParts> => printParts(pageSetupOf(sheet))

/** An element as the file had it, "" where it had none; undefined once the page setup says something else. */
function keptPart(writing: SheetWriting, name: 'pageMargins' | 'pageSetup'): string | undefined {
  const said = pageSaid(name, writing.sheet.pageSetup)
  const kept = keptElementsOf(writing, name).find(own => own.said === said)
  return kept && elementXml(writing, kept)
}

/**
 * The `pageSetup` element of a file with what differs between two that this program wrote. What a printer said of the
 * page goes, because it holds for the old one.
 */
function changedSetup(own: string, before: string, now: string): string {
  const attributes = (xml: string): Map<string, string> =>
    new Map(Array.from(xml.matchAll(/\s(?!xmlns)(\w+)="([^"]*)"/g), ([, name = '', value = '']) => [name, value]))
  const [result, old, wanted] = [attributes(own), attributes(before), attributes(now)]
  for (const name of new Set([...old.keys(), ...wanted.keys()])) {
    const value = wanted.get(name)
    if (value === old.get(name)) continue
    if (value === undefined) result.delete(name)
    else result.set(name, value)
  }
  return `<pageSetup${[...result].map(([name, value]) => ` ${name}="${value}"`).join('')}/>`
}

/** The page setup of a sheet whose file said something else of it; without one in the file a new one is written. */
function setupXml(writing: SheetWriting): string {
  const { pageSetup } = writing.sheet
  if (!pageSetup) return ''
  const { setup } = partsOf(writing)
  const [kept] = keptElementsOf(writing, 'pageSetup')
  const before = kept?.element.xml && setupBefore(kept.said)
  return before ? changedSetup(kept.element.xml, printParts(pageSetupOf({ pageSetup: before })).setup, setup) : setup
}

export const printSettings: SheetFeature = {
  read({ part, data }) {
    const fits = kid(kid(part, 'sheetPr'), 'pageSetUpPr')?.attrs.get('fitToPage')
    const setup = readPrint(part, isOn(fits))
    if (setup) data.pageSetup = setup
    const rows = breaksIn(kid(part, 'rowBreaks'))
    const cols = breaksIn(kid(part, 'colBreaks'))
    if (rows.length > 0 || cols.length > 0) data.breaks = { rows, cols }
  },
  readName(data, name, text) {
    if (/^_xlnm\.print_area$/i.test(name)) return readPrintAreas(data, text)
    if (!/^_xlnm\.print_titles$/i.test(name)) return false
    const titles = readTitles(text)
    if (titles.titleRows || titles.titleCols) data.pageSetup = { ...data.pageSetup, ...titles }
    return true
  },
  write: {
    rowBreaks: ({ sheet }) => breaksXml('rowBreaks', sheet.breaks?.rows, MAX_COLS - 1),
    colBreaks: ({ sheet }) => breaksXml('colBreaks', sheet.breaks?.cols, MAX_ROWS - 1),
    printOptions: sheet => partsOf(sheet).options,
    pageMargins: sheet => keptPart(sheet, 'pageMargins') ?? partsOf(sheet).margins,
    pageSetup: sheet => keptPart(sheet, 'pageSetup') ?? setupXml(sheet),
    headerFooter(writing) {
      const kept = keptXml(writing, 'headerFooter', textsSaid(writing.sheet.pageSetup))
      if (kept) return kept
      const before = keptElementsOf(writing, 'headerFooter')[0]?.element.xml
      if (before && OTHER_PAGES.test(before)) writing.out.options.onLoss?.(ONLY_USUAL)
      const had = textsIn(before ? parse(before) : undefined)
      const setup = pageSetupOf(writing.sheet)
      const texts = { header: hfTo(setup.header, had.header), footer: hfTo(setup.footer, had.footer) }
      if (Object.values(texts).some(text => text.length > LONGEST_TEXT)) writing.out.options.onLoss?.(CUT)
      return headerXml(texts)
    },
  },
  writeNames({ sheet, index }) {
    const named = (name: string, formula: string): string =>
      tag('definedName', { name, localSheetId: String(index) }, escText(formula))
    const printed = chosenAreas(sheet).map(area => absoluteArea(sheet.name, area))
    const area = printed.length > 0 ? named('_xlnm.Print_Area', printed.join(',')) : ''
    const titles = titlesFormula(sheet.name, pageSetupOf(sheet))
    return area + (titles ? named('_xlnm.Print_Titles', titles) : '')
  },
}
