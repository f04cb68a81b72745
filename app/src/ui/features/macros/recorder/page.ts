// Page setup as macro lines: only what a command changed.
import { sectionTo } from '../../../../engine/pages/header-codes.ts'
import { headerParts } from '../../../../engine/pages/header-texts.ts'
import { type Margins, type PageSetup, pageSetupOf } from '../../../../engine/workbook/page-setup.ts'
import type { RecordedStep } from './step.ts'
import { addressOf, textLiteral, trueOrFalse } from './writing.ts'

const MARGINS: readonly (readonly [edge: keyof Margins, member: string])[] = [
  ['left', 'LeftMargin'],
  ['right', 'RightMargin'],
  ['top', 'TopMargin'],
  ['bottom', 'BottomMargin'],
  ['header', 'HeaderMargin'],
  ['footer', 'FooterMargin'],
]

const texts = (where: 'Header' | 'Footer', now: string, before: string): string[] => {
  const earlier = headerParts(before)
  return headerParts(now).flatMap((text, i) =>
    text === earlier[i] ? [] : [`.${['Left', 'Center', 'Right'][i]}${where} = ${textLiteral(sectionTo(text))}`],
  )
}

type Lines = (now: PageSetup, before: PageSetup) => readonly string[]
const pages = (count: number | null): string | number => count || 'False'

/** The members for each field. */
const FIELDS: { readonly [field in keyof PageSetup]?: Lines } = {
  titleRows: ({ titleRows }) => [`.PrintTitleRows = ${textLiteral(titleRows)}`],
  titleCols: ({ titleCols }) => [`.PrintTitleColumns = ${textLiteral(titleCols)}`],
  header: (now, before) => texts('Header', now.header, before.header),
  footer: (now, before) => texts('Footer', now.footer, before.footer),
  headings: ({ headings }) => [`.PrintHeadings = ${trueOrFalse(headings)}`],
  gridlines: ({ gridlines }) => [`.PrintGridlines = ${trueOrFalse(gridlines)}`],
  centerH: ({ centerH }) => [`.CenterHorizontally = ${trueOrFalse(centerH)}`],
  centerV: ({ centerV }) => [`.CenterVertically = ${trueOrFalse(centerV)}`],
  landscape: ({ landscape }) => [`.Orientation = ${landscape ? 'xlLandscape' : 'xlPortrait'}`],
  paper: ({ paper }) => [`.PaperSize = xlPaper${paper}`],
  firstPage: ({ firstPage }) => [`.FirstPageNumber = ${firstPage || 'xlAutomatic'}`],
  order: ({ order }) => [`.Order = ${order === 'over' ? 'xlOverThenDown' : 'xlDownThenOver'}`],
  blackWhite: ({ blackWhite }) => [`.BlackAndWhite = ${trueOrFalse(blackWhite)}`],
}

function scaling(now: PageSetup, before: PageSetup): string[] {
  const { scale, fitWide, fitTall } = now
  if (scale === before.scale && fitWide === before.fitWide && fitTall === before.fitTall) return []
  if (!fitWide && !fitTall) return [`.Zoom = ${scale}`]
  return ['.Zoom = False', `.FitToPagesWide = ${pages(fitWide)}`, `.FitToPagesTall = ${pages(fitTall)}`]
}

export function pageSetupLines(step: RecordedStep): string[] {
  const earlier = step.before(['pageSetup'])
  if (!earlier) return []
  const before = pageSetupOf(earlier)
  const now = pageSetupOf(step.sheet)
  const lines = [
    ...Object.entries(FIELDS).flatMap(([field, lines]) =>
      now[field as keyof PageSetup] === before[field as keyof PageSetup] ? [] : lines(now, before),
    ),
    ...MARGINS.flatMap(([edge, member]) =>
      now.margins[edge] === before.margins[edge]
        ? []
        : [`.${member} = Application.InchesToPoints(${now.margins[edge]})`],
    ),
    ...scaling(now, before),
  ]
  const [only, ...others] = lines
  if (!only) return []
  if (others.length === 0) return [`ActiveSheet.PageSetup${only}`]
  return ['With ActiveSheet.PageSetup', ...lines.map(line => `    ${line}`), 'End With']
}

export function printAreaLines({ sheet: { printArea } }: RecordedStep): string[] {
  return [`ActiveSheet.PageSetup.PrintArea = "${printArea ? addressOf(printArea, true) : ''}"`]
}
