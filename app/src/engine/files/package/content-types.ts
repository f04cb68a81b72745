// The part that says what kind every other part is: by its extension, or by its name.
import { HDR, tag } from '../../xml.ts'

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
