// Several PDF documents as one. It reads what the browser writes: plain objects with a table of their places; their
// numbers move up, and one list of pages takes the place of all others.

interface Document {
  /** Objects by number, without the line that numbers them. */
  objects: Map<number, Buffer>
  /** Numbers of the catalog and of the document's own description. */
  root: number
  info: number | null
}

const UNREADABLE = 'The browser wrote a PDF document of an unknown kind.'

const numberAfter = (text: string, name: string): number | null => {
  const found = new RegExp(`/${name} (\\d+) 0 R`).exec(text)
  return found ? Number(found[1]) : null
}

function read(pdf: Buffer): Document {
  const end = pdf.subarray(-1024).toString('latin1')
  const table = Number(/startxref\s+(\d+)/.exec(end)?.[1])
  const [, count, lines] = /^xref\n0 (\d+)\n([\s\S]*?)trailer/.exec(pdf.subarray(table).toString('latin1')) ?? []
  const trailer = pdf.subarray(pdf.lastIndexOf('trailer')).toString('latin1')
  const root = numberAfter(trailer, 'Root')
  if (!count || !lines || root === null) throw new Error(UNREADABLE)
  const places = lines
    .split('\n')
    .map((line, number) => ({ number, at: Number(line.slice(0, 10)), isUsed: line[17] === 'n' }))
    .filter(({ isUsed }) => isUsed)
    .sort((a, b) => a.at - b.at)
  const objects = new Map<number, Buffer>()
  for (const [i, { number, at }] of places.entries()) {
    const start = pdf.indexOf('obj', at) + 3
    objects.set(number, pdf.subarray(start, places[i + 1]?.at ?? table))
  }
  return { objects, root, info: numberAfter(trailer, 'Info') }
}

/** Texts in brackets, which may hold anything, or a reference to an object. */
const REFERENCE = /\((?:\\[\s\S]|[^\\()])*\)|\b(\d+) 0 R\b/g

/** An object whose references are moved up; what a stream holds stays as it is. */
function moved(object: Buffer, by: number): Buffer[] {
  const stream = object.indexOf('stream')
  const head = stream < 0 ? object : object.subarray(0, stream)
  const text = head
    .toString('latin1')
    .replace(REFERENCE, (whole, number?: string) => (number ? `${Number(number) + by} 0 R` : whole))
  return stream < 0 ? [Buffer.from(text, 'latin1')] : [Buffer.from(text, 'latin1'), object.subarray(stream)]
}

/** Joins documents in their order. */
export function joinPdfs(pdfs: readonly Buffer[]): Buffer {
  if (pdfs.length === 1) return pdfs[0]!
  const parts = pdfs.map(read)
  const pieces: Buffer[] = [Buffer.from('%PDF-1.4\n%\xd3\xeb\xe9\xe1\n', 'latin1')]
  const places: number[] = [0]
  let length = pieces[0]!.length
  const add = (number: number, ...content: Buffer[]): void => {
    places[number] = length
    for (const piece of [Buffer.from(`${number} 0 obj`), ...content]) {
      pieces.push(piece)
      length += piece.length
    }
  }

  // 1 is the catalog, 2 the list of all pages.
  let by = 2
  const lists: number[] = []
  let pages = 0
  let info = ''
  for (const { objects, root, info: description } of parts) {
    const list = numberAfter(objects.get(root)?.toString('latin1') ?? '', 'Pages')
    const own = list === null ? undefined : objects.get(list)?.toString('latin1')
    if (list === null || !own) throw new Error(UNREADABLE)
    pages += Number(/\/Count (\d+)/.exec(own)?.[1])
    lists.push(list + by)
    if (info === '' && description !== null) info = `\n/Info ${description + by} 0 R`
    for (const [number, object] of objects) {
      if (number === root) add(number + by, Buffer.from('\nnull\nendobj\n'))
      else if (number !== list) add(number + by, ...moved(object, by))
      else {
        const [content] = moved(object, by)
        add(number + by, Buffer.from(content!.toString('latin1').replace('<<', '<</Parent 2 0 R\n'), 'latin1'))
      }
    }
    by += Math.max(...objects.keys())
  }
  add(1, Buffer.from('\n<</Type /Catalog\n/Pages 2 0 R>>\nendobj\n'))
  const kids = lists.map(number => `${number} 0 R`).join(' ')
  add(2, Buffer.from(`\n<</Type /Pages\n/Count ${pages}\n/Kids [${kids}]>>\nendobj\n`))

  const lines = Array.from({ length: by + 1 }, (_, number) => {
    const at = places[number]
    return number > 0 && at !== undefined ? `${String(at).padStart(10, '0')} 00000 n \n` : '0000000000 65535 f \n'
  })
  const end = `xref\n0 ${by + 1}\n${lines.join('')}trailer\n<</Size ${by + 1}\n/Root 1 0 R${info}>>\nstartxref\n${length}\n%%EOF\n`
  return Buffer.concat([...pieces, Buffer.from(end, 'latin1')])
}
