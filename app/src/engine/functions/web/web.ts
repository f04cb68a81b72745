// ENCODEURL and FILTERXML.
import { decimalNumber, ERR, Matrix } from '../../core/index.ts'
import { parse, type XmlNode } from '../../core/xml.ts'
import { def, str, takes } from '../../evaluate/services.ts'
import { xpathSelect } from './xpath.ts'

const percentCode = (c: string): string => `%${c.charCodeAt(0).toString(16).toUpperCase()}`

def(
  'ENCODEURL',
  takes([str], ([s]) => (s.isWellFormed() ? encodeURIComponent(s).replace(/[!'()*]/g, percentCode) : ERR.VALUE)),
  { min: 1, max: 1, lift: [0] },
)

/** The document element, or null for a text that is no XML. */
function readXml(xml: string): XmlNode | null {
  try {
    const root = parse(xml)
    return root.name === '#root' ? null : root
  } catch {
    return null
  }
}

def(
  'FILTERXML',
  takes([str, str], ([xml, path]) => {
    const root = readXml(xml)
    const found = root && xpathSelect(root, path)
    if (!found || found.length === 0) return ERR.VALUE
    const values = found.map(s => decimalNumber(s.trim()) ?? s)
    return values.length === 1 ? values[0] : new Matrix(values.map(v => [v]))
  }),
  { min: 2, max: 2 },
)
