// The shape of documents, as a sample shows it: every element and attribute that occurs, what repeats, and what of it
// becomes the row and the columns of a list.
import type { XmlNode } from '../../core/xml.ts'
import { XmlMapError, type XmlSchemaNode } from '../../workbook/xml-map-records.ts'
import { declaredPrefixes, readDocument, type XmlDocument } from './document.ts'

const NO_ELEMENTS = "This file doesn't have any XML elements."

const elementNode = (name: string, parent: string): XmlSchemaNode => ({
  name,
  path: `${parent}/${name}`,
  repeats: false,
  leaf: true,
  attr: false,
  kids: [],
})

/** Adds the elements and attributes of one occurrence after the other to a schema. */
class Inference {
  readonly #document: XmlDocument
  readonly #hasPrefixes: boolean
  /** The kids of each node by their names. */
  readonly #kids = new Map<XmlSchemaNode, Map<string, XmlSchemaNode>>()
  /** Elements that hold a text. */
  readonly #withText = new Set<XmlSchemaNode>()

  constructor(document: XmlDocument) {
    this.#document = document
    this.#hasPrefixes = document.text.includes('xmlns:')
  }

  #kid(node: XmlSchemaNode, name: string): XmlSchemaNode {
    let kids = this.#kids.get(node)
    if (!kids) this.#kids.set(node, (kids = new Map()))
    let kid = kids.get(name)
    if (!kid) {
      kid = { ...elementNode(name, node.path), attr: name.startsWith('@') }
      kids.set(name, kid)
      node.kids.push(kid)
    }
    node.leaf = false
    return kid
  }

  add(element: XmlNode, node: XmlSchemaNode): void {
    const { attrs, children, text } = element
    if (text !== '' && text.trim() !== '') this.#withText.add(node)
    const prefixes = attrs.size > 0 && this.#hasPrefixes ? declaredPrefixes(this.#document, element) : null
    for (const name of attrs.keys()) {
      if (!name.startsWith('xmlns') && !prefixes?.has(name)) this.#kid(node, `@${name}`)
    }
    const met = new Set<XmlSchemaNode>()
    for (const child of children) {
      const kid = this.#kid(node, child.name)
      if (met.has(kid)) kid.repeats = true
      met.add(kid)
      this.add(child, kid)
    }
  }

  /** Marks elements that have a text beside attributes. Words between other elements are no value. */
  finish(): void {
    for (const node of this.#withText) if (!node.leaf && node.kids.every(({ attr }) => attr)) node.hasText = true
  }
}

/** The schema of documents like this one; its root. */
export function schemaOf(document: XmlDocument): XmlSchemaNode {
  const { root } = document
  if (root.name === '' || root.name === '#root') throw new XmlMapError(NO_ELEMENTS)
  const schema = elementNode(root.name, '')
  const inference = new Inference(document)
  inference.add(root, schema)
  inference.finish()
  return schema
}

/** The same for an XML text. Throws a sentence for the user when there is none. */
export const inferSchema = (text: string): XmlSchemaNode => schemaOf(readDocument(text))

// ---- finding nodes ----

export interface NodeAtDepth {
  node: XmlSchemaNode
  /** The node that was asked for has depth 0. */
  depth: number
}

/** A node and all below it, each parent before its kids. */
export const schemaNodes = (node: XmlSchemaNode, depth = 0): NodeAtDepth[] => [
  { node, depth },
  ...node.kids.flatMap(kid => schemaNodes(kid, depth + 1)),
]

export function findNode(root: XmlSchemaNode, path: string): XmlSchemaNode | null {
  if (root.path === path) return root
  const kid = root.kids.find(kid => path === kid.path || path.startsWith(`${kid.path}/`))
  return kid ? findNode(kid, path) : null
}

/** The deepest repeating element on the way to a path, the path's own included. */
export function repeatingAncestor(root: XmlSchemaNode, path: string): XmlSchemaNode | null {
  let found: XmlSchemaNode | null = null
  for (let node: XmlSchemaNode | undefined = root; node; ) {
    if (node.repeats && !node.attr) found = node
    node = node.kids.find(kid => path === kid.path || path.startsWith(`${kid.path}/`))
  }
  return found
}

/** Whether an element or attribute has a value that a cell can show. */
export const hasValue = ({ leaf, hasText }: XmlSchemaNode): boolean => leaf || hasText === true

/** The paths of values that a document has and a schema doesn't. */
export function unknownLeaves(schema: XmlSchemaNode, document: XmlSchemaNode): string[] {
  const known = new Set(schemaNodes(schema).map(({ node }) => node.path))
  return schemaNodes(document).flatMap(({ node }) => (hasValue(node) && !known.has(node.path) ? [node.path] : []))
}

// ---- lists ----

/** The deepest repeating element with values right below it: a new list has a row for each. */
export function rowElement(root: XmlSchemaNode): XmlSchemaNode | null {
  let deepest: NodeAtDepth | null = null
  for (const found of schemaNodes(root)) {
    const { node, depth } = found
    const isRow = node.repeats && node.kids.some(({ leaf }) => leaf)
    if (isRow && (!deepest || depth > deepest.depth)) deepest = found
  }
  return deepest?.node ?? null
}

/** The columns of a list of some element. What repeats inside it belongs to a list of its own. */
export function rowColumns(row: XmlSchemaNode): { rel: string; header: string }[] {
  const columnsOf = (node: XmlSchemaNode): { rel: string; header: string }[] => [
    ...node.kids.filter(({ repeats, attr }) => attr || !repeats).flatMap(columnsOf),
    ...(hasValue(node) ? [{ rel: node.path.slice(row.path.length + 1) || '.', header: plainName(node) }] : []),
  ]
  return columnsOf(row)
}

/** The name of a node as people read it. */
export const plainName = ({ name }: Pick<XmlSchemaNode, 'name'>): string => name.replace(/^@/, '')
