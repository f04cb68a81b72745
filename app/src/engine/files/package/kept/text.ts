// Texts of parts and elements that are carried as they were read: cut out with the namespaces that they need, and
// changed in single places.
import { tagEnd, type XmlNode } from '../../../core/xml.ts'

/** Changes of single places in a text, given in any order. */
export class TextEdits {
  private readonly edits: { from: number; to: number; text: string }[] = []

  replace(from: number, to: number, text: string): void {
    this.edits.push({ from, to, text })
  }
  apply(source: string): string {
    let text = ''
    let at = 0
    // What is added at a place stands before what is replaced there.
    for (const edit of this.edits.sort((a, b) => a.from - b.from || Number(a.to > a.from) - Number(b.to > b.from))) {
      if (edit.from < at) continue
      text += source.slice(at, edit.from) + edit.text
      at = edit.to
    }
    return text + source.slice(at)
  }
}

/** Where the content of an element stands; null for one that is empty. */
export function insideOf(source: string, { from, to }: XmlNode): { from: number; to: number } | null {
  const start = tagEnd(source, from + 1) + 1
  const end = source.lastIndexOf('<', to - 1)
  return end >= start ? { from: start, to: end } : null
}

const DECLARATION = /\sxmlns(?::([\w.-]+))?\s*=\s*("[^"]*"|'[^']*')/g

/** The namespaces that a start tag declares, by prefix; "" is the one without. */
function declarations(tag: string): Map<string, string> {
  return new Map(Array.from(tag.matchAll(DECLARATION), ([, prefix = '', uri = '']) => [prefix, uri]))
}

/** Namespaces that the elements around some place declare. `path` leads there from the outermost element on. */
export function namespacesAt(source: string, path: readonly XmlNode[]): Map<string, string> {
  const found = new Map<string, string>()
  for (const { from } of path) {
    for (const [prefix, uri] of declarations(source.slice(from, tagEnd(source, from + 1)))) found.set(prefix, uri)
  }
  return found
}

/** Numbers that programs give to elements; a part must declare that others may ignore them. */
const UIDS = /\s[\w.-]+:uid="[^"]*"/g

/** An element cut out of a text, without some of those in it: the namespaces around it that it uses come along. */
export function cutOut(
  source: string,
  node: Pick<XmlNode, 'from' | 'to'>,
  around: ReadonlyMap<string, string>,
  without: readonly XmlNode[] = [],
): string {
  const edits = new TextEdits()
  for (const { from, to } of without) edits.replace(from - node.from, to - node.from, '')
  const xml = edits.apply(source.slice(node.from, node.to)).replace(UIDS, '')
  const end = tagEnd(xml, 1)
  const start = xml.slice(0, xml[end - 1] === '/' ? end - 1 : end)
  const own = declarations(start)
  const used = new Set(Array.from(xml.matchAll(/[<\s/]([\w.-]+):[\w.-]+(?=[\s=/>])/g), ([, prefix = '']) => prefix))
  // Names in "Requires" and "Ignorable" are prefixes, too.
  for (const [, list = ''] of xml.matchAll(/\s(?:Requires|Ignorable|\w+:Ignorable)="([^"]*)"/g)) {
    for (const prefix of list.split(/\s+/)) used.add(prefix)
  }
  if (/<[\w.-]+[\s/>]/.test(xml)) used.add('')
  let added = ''
  for (const [prefix, uri] of around) {
    if (used.has(prefix) && !own.has(prefix)) added += ` xmlns${prefix && `:${prefix}`}=${uri}`
  }
  return start + added + xml.slice(start.length)
}
