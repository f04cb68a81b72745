// Whole HTML documents of laid-out pages: what the host prints and writes as PDF files. They bring their fonts
// along and need nothing from elsewhere.
import type { PageLayout } from '../../../engine/pages/layout.ts'
import { INCH } from '../../../engine/pages/paper.ts'
import type { Workbook } from '../../../engine/workbook/workbook.ts'
import { esc } from '../../widgets/index.ts'
import type { PageLink } from './page-painter.ts'

const isFontRule = (rule: CSSRule): rule is CSSFontFaceRule => rule instanceof CSSFontFaceRule

function fontRules(sheets: Iterable<CSSStyleSheet>): CSSFontFaceRule[] {
  return [...sheets].flatMap(({ cssRules }) =>
    [...cssRules].flatMap(rule => {
      if (rule instanceof CSSImportRule) return rule.styleSheet ? fontRules([rule.styleSheet]) : []
      return isFontRule(rule) ? [rule] : []
    }),
  )
}

const spelled = (family: string): string => family.replace(/["']/g, '').toLowerCase()
const weightOf = (weight: string): string => (weight === 'normal' ? '400' : weight === 'bold' ? '700' : weight)

/** Whether some text of the window has needed a font file. */
function isInUse({ style }: CSSFontFaceRule): boolean {
  const value = (name: string): string => style.getPropertyValue(name)
  return [...document.fonts].some(
    font =>
      font.status === 'loaded' &&
      spelled(font.family) === spelled(value('font-family')) &&
      weightOf(font.weight) === weightOf(value('font-weight') || '400') &&
      font.style === (value('font-style') || 'normal') &&
      font.unicodeRange.replaceAll(' ', '').toLowerCase() ===
        (value('unicode-range') || 'U+0-10FFFF').replaceAll(' ', '').toLowerCase(),
  )
}

async function fontData(address: string): Promise<string> {
  const bytes = new Uint8Array(await (await fetch(address)).arrayBuffer())
  return `url(data:font/woff2;base64,${bytes.toBase64()}) format("woff2")`
}

let embedded: { fonts: number; css: Promise<string> } | undefined

/** The fonts that the program itself brings, as far as they are in use, as rules of a style sheet. */
export async function ownFonts(): Promise<string> {
  await document.fonts.ready
  const fonts = [...document.fonts].filter(({ status }) => status === 'loaded').length
  if (embedded?.fonts === fonts) return embedded.css
  const rules = fontRules(document.styleSheets).filter(isInUse)
  const css = Promise.all(
    rules.map(async rule => {
      const address = /url\("?([^")]+\.woff2[^")]*)"?\)/.exec(rule.style.getPropertyValue('src'))?.[1]
      if (!address) return ''
      const base = rule.parentStyleSheet?.href ?? location.href
      const source = await fontData(new URL(address, base).href).catch(() => null)
      return source === null ? '' : rule.cssText.replace(/src:[^;]+;/, `src:${source};`)
    }),
  ).then(texts => texts.join('\n'))
  embedded = { fonts, css }
  return css
}

/** The beginning of a document whose pages have a size. */
export function documentStart(title: string, { size: { w, h } }: PageLayout, fonts: string): string {
  const style = `
@page{size:${w / INCH}in ${h / INCH}in;margin:0}
html,body{margin:0;background:#fff;-webkit-print-color-adjust:exact;print-color-adjust:exact}
div.page{position:relative;width:${w}px;height:${h - 0.5}px;overflow:hidden;break-after:page}
div.page:last-of-type{break-after:auto}
div.page a{position:absolute}
svg.page{display:block;width:100%;height:100%}
svg.shared{position:absolute;width:0;height:0}
text{white-space:pre}
${fonts}`
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${esc(title)}</title><style>${style}</style></head><body>`
}

/** Links inside the picture of a page would be lost in PDF files: empty ones lie over it. */
const linkMarkup = ({ address, box: { x, y, w, h } }: PageLink): string =>
  `<a href="${esc(address)}" style="left:${x}px;top:${y}px;width:${w}px;height:${h}px"></a>`

/** One page around its content. */
export const pageMarkup = (
  { size: { w, h } }: PageLayout,
  { content, links }: { content: string; links: readonly PageLink[] },
): string => {
  const picture = `<svg class="page" viewBox="0 0 ${w} ${h}" xmlns="http://www.w3.org/2000/svg">${content}</svg>`
  return `<div class="page">${picture}${links.map(linkMarkup).join('')}</div>`
}

/** What a document is called: the title of the workbook where it has one. */
export const titleOf = ({ props }: Workbook, otherwise: string): string => props.title.trim() || otherwise

/** Pictures that pages refer to. */
export const sharedMarkup = (content: string): string =>
  content ? `<svg class="shared"><defs>${content}</defs></svg>` : ''

export const documentEnd = (styles: string): string => `<style>${styles}</style></body></html>`
