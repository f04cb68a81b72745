// The dialog for the link of the active cell: to a page or file, to a place in this workbook, or to a person.
import { KEY, quoteSheet, toStr } from '../../../engine/core/index.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { Dialogs, field, fields, inp, refPicker, sel, textIn } from '../../widgets/dialogs.ts'

const KINDS = [
  ['web', 'Existing File or Web Page'],
  ['place', 'Place in This Document'],
  ['email', 'E-mail Address'],
] as const
type Kind = (typeof KINDS)[number][0]

const kindOf = (link: string): Kind => (link.startsWith('#') ? 'place' : /^mailto:/i.test(link) ? 'email' : 'web')

/** A link as people write it, without what marks places and addresses of persons. */
const withoutKind = (link: string): string => link.replace(/^(?:mailto:|#)/i, '')

/** A web address with a port, which begins like one with a scheme. */
const HOST_WITH_PORT = /^(?:localhost|[^:/]*\.[^:/]*):\d/i

/** Paths from the root of a drive or of the network, from the folder of the workbook, and from the user's own. */
const PATH = /^(?:\/|\\|(?:\.{1,2}|~)[\\/])/
const PERSON = /^[^\s/@:]+@[^\s/@:]+\.[^\s/@:]+$/
/** How the names of documents end. Few of these endings are domains, too. */
const DOCUMENT =
  /\.(?:pdf|docx?|docm|dotx?|rtf|txt|log|odt|quinta|xls[xmb]?|xlt[xm]?|csv|tsv|ods|pptx?|pptm|ppsx?|odp|vsdx?|pub|epub|eml|msg|ics|vcf|png|jpe?g|gif|bmp|tiff?|webp|svg|heic|mp[34]|m4a|wav|ogg|avi|mkv|mov|zip|7z|json|xml|html?|dwg|dxf)$/i
const DOMAIN = /^(?:www\.|[^\s/]+\.[a-z]{2,}\/)/i

/** Whether an address without a scheme is a file: a path, or a name like that of a document, and a place in it. */
const isFile = (address: string): boolean =>
  PATH.test(address) || (DOCUMENT.test(address.split('#')[0]!) && !DOMAIN.test(address))

/** An address as it is kept: one that does not say how to open it is a file, a person or a web page. */
export function linkTo(address: string): string {
  const isWhole = /^(?:[a-z][a-z\d+.-]*:|#)/i.test(address) && !HOST_WITH_PORT.test(address)
  if (isWhole || isFile(address)) return address
  return `${PERSON.test(address) ? 'mailto:' : 'https://'}${address}`
}

/**
 * A place as links keep it: with its sheet's name as formulas write it, so that the link follows its cells. A sheet
 * alone is its first cell.
 */
function placeIn(app: App, text: string): string {
  const place = app.parseRefText(text) ? text : `${text}!A1`
  const cells = place.includes('!') && app.parseRefText(place)
  return cells ? `${quoteSheet(cells.sheet.name)}!${place.slice(place.lastIndexOf('!') + 1)}` : text
}

const operations = {
  /** Gives the active cell a link and a text, or takes the links of the selection away. */
  async hyperlink(this: Dialogs): Promise<void> {
    const { app } = this
    const { sheet } = app
    const { r, c } = app.sel.active
    const before = sheet.links.get(KEY(r, c)) ?? ''
    const value = sheet.getValue(r, c)
    const shown = value === null ? '' : String(toStr(value))

    const kind = sel(KINDS, kindOf(before))
    const text = inp(shown)
    const address = inp(kindOf(before) === 'place' ? '' : before, {
      placeholder: 'https://',
      autofocus: kindOf(before) === 'web',
    })
    const place = before.startsWith('#') ? before.slice(1) : ''
    const [cells, cellsBox] = refPicker(app, place, { withSheet: true })
    cellsBox.placeholder = 'Sheet1!A1'
    const person = inp(kindOf(before) === 'email' ? withoutKind(before) : '')
    const rows: { readonly [kind in Kind]: HTMLElement } = {
      web: field('Address:', address),
      place: field('Cell reference:', cells),
      email: field('E-mail address:', person),
    }
    const chosen = (): Kind => KINDS.find(([own]) => own === kind.value)![0]
    const show = (): void => {
      for (const [own, row] of Object.entries(rows)) row.hidden = own !== kind.value
    }
    kind.addEventListener('change', show)
    show()

    /** What was typed, without what the kind of link adds; empty when there is nothing to link to. */
    const typed = (): string => {
      const text = { web: address, place: cellsBox, email: person }[chosen()].value.trim()
      return chosen() === 'web' ? text : withoutKind(text)
    }
    const linkOf = (target: string): string => {
      if (chosen() === 'place') return `#${placeIn(app, target)}`
      if (chosen() === 'email') return `mailto:${target}`
      return target === before ? before : linkTo(target)
    }
    const apply = (): false | undefined => {
      const target = typed()
      if (target === '' || target === '#') return false
      app.act('Insert Hyperlink', { type: 'cells', sheet, rects: [{ r1: r, c1: c, r2: r, c2: c }] }, () => {
        sheet.links.set(KEY(r, c), linkOf(target))
        if (value !== null && textIn(text) === shown) return
        // A sheet's name may begin with the sign that marks texts.
        const label = text.value || withoutKind(target).replace(/^'/, "''")
        app.wb.setInput(sheet, r, c, label, { recalc: false })
      })
      return undefined
    }
    const remove = { label: 'Remove Link', run: (): void => app.removeLinks() }
    const buttons = [
      ...(before ? [remove] : []),
      { label: 'OK', primary: true, run: apply },
      { label: 'Cancel', value: null },
    ]
    const body = fields(field('Link to:', kind), field('Text to display:', text), Object.values(rows))
    await this.modal('Insert Hyperlink', body, buttons, { width: 476 }).promise
  },
}
type LinkDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends LinkDialog {}
}

export function installLinkDialog(): void {
  extend(Dialogs, operations)
}
