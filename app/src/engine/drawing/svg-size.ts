// How much there is to draw in an SVG picture. Its parts may show each other again and again: ten levels of ten copies
// are ten thousand million, in a file of a few lines.
import { parse, type XmlNode } from '../core/xml.ts'

/** No picture that people have shows that many parts. */
const MOST_PARTS = 2_000_000
/** With fewer references a picture can't grow beyond that. */
const FEW = 30

const REFERENCE = /url\(\s*["']?#([^"')]+)/g
const idsIn = (value: string): string[] => Array.from(value.matchAll(REFERENCE), ([, id = '']) => id)

/** The ids of the parts that an element shows besides its own. */
const shownBy = ({ name, attrs }: XmlNode): string[] =>
  [...attrs].flatMap(([attribute, value]) =>
    attribute === 'href' && name !== 'a' ? (value.startsWith('#') ? [value.slice(1)] : []) : idsIn(value),
  )

/** Whether a browser would draw at a picture without end. */
export function isEndlessSvg(text: string): boolean {
  if ((text.match(/href\s*=\s*["']#|url\(/g)?.length ?? 0) < FEW) return false
  const parts = new Map<string, XmlNode>()
  const collect = (node: XmlNode): void => {
    const id = node.attrs.get('id')
    if (id !== undefined && !parts.has(id)) parts.set(id, node)
    node.children.forEach(collect)
  }
  const known = new Map<XmlNode, number>()
  const sizeOf = (node: XmlNode): number => {
    let size = known.get(node)
    if (size !== undefined) return size
    // A part that shows itself is not drawn.
    known.set(node, 0)
    size = 1
    for (const child of node.children) size += sizeOf(child)
    for (const id of shownBy(node)) {
      const part = parts.get(id)
      if (part) size += sizeOf(part)
    }
    known.set(node, size)
    return size
  }
  try {
    const root = parse(text)
    collect(root)
    return sizeOf(root) > MOST_PARTS
  } catch {
    // Nested deeper than any picture.
    return true
  }
}
