// The part that says what kind every other part is: by its extension, or by its name.
import { HDR, parse, tag } from '../../core/xml.ts'

const PICTURES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
])

/** Parts are listed by kind, in this order; those of one kind as they were added. */
const ORDER = [
  /^xl\/ink\//,
  /^xl\/workbook/,
  /^xl\/(worksheets|comments)/,
  /^xl\/theme\//,
  /^xl\/styles/,
  /^xl\/sharedStrings/,
  /^xl\/tables\//,
  /^xl\/drawings\//,
  /^xl\/charts\/chart\d/,
  /^xl\/charts\//,
  /^xl\/metadata/,
  /^xl\/pivot/,
  /^xl\/(slicer|timeline)Caches\//,
  /^xl\/(slicers|timelines)\//,
  /^customXml\//,
  /^docProps\//,
]

/** Tells the types of parts by what a package says of them. */
export function contentTypes(xml: string | null): (path: string) => string {
  const types = new Map<string, string>()
  for (const { attrs } of xml === null ? [] : parse(xml).children) {
    const name = attrs.get('PartName') ?? `.${attrs.get('Extension')}`
    types.set(name.toLowerCase(), attrs.get('ContentType') ?? '')
  }
  return path => {
    const name = path.toLowerCase()
    return types.get(`/${name}`) ?? types.get(name.slice(name.lastIndexOf('.'))) ?? 'application/octet-stream'
  }
}

export class ContentTypes {
  private readonly byExtension = new Map<string, string>()
  private readonly byName: { name: string; type: string }[] = []

  add(name: string, type: string): void {
    this.byName.push({ name, type })
  }
  /** Says what all parts of an extension are. */
  addExtension(extension: string, type: string): void {
    if (!this.byExtension.has(extension)) this.byExtension.set(extension, type)
  }
  addPicture(extension: string): void {
    this.addExtension(extension, PICTURES.get(extension) ?? 'image/png')
  }

  toXml(): string {
    const defaults = [
      ['rels', 'application/vnd.openxmlformats-package.relationships+xml'],
      ['xml', 'application/xml'],
      ...this.byExtension,
    ].map(([extension, type]) => tag('Default', { Extension: extension, ContentType: type }))
    const place = (name: string): number => ORDER.findIndex(kind => kind.test(name))
    const overrides = this.byName
      .toSorted((a, b) => place(a.name) - place(b.name))
      .map(({ name, type }) => tag('Override', { PartName: `/${name}`, ContentType: type }))
    const types = 'http://schemas.openxmlformats.org/package/2006/content-types'
    return HDR + tag('Types', { xmlns: types }, defaults.join('') + overrides.join(''))
  }
}
