import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type CfbNode, cfbFind, ENTRY, isCfb, readCfbTree } from './compound-file.ts'
import { writeCfb } from './compound-file-write.ts'

const bytes = (length: number): Uint8Array => Uint8Array.from({ length }, (_, i) => (i * 31 + length) & 0xff)
const stream = (name: string, length: number): CfbNode => ({ name, type: 'stream', data: bytes(length) })
const storage = (name: string, ...children: CfbNode[]): CfbNode => ({ name, type: 'storage', children })
const root = (...children: CfbNode[]): CfbNode => ({ name: 'any', type: 'root', children })

/** A tree as text: names, and how long the streams are. */
const outline = (node: CfbNode): string =>
  node.type === 'stream'
    ? `${node.name}:${node.data!.length}`
    : `${node.name}(${(node.children ?? []).map(outline).join(' ')})`

test('a written tree is read back, with the children in the order of directories', () => {
  const cases: [tree: CfbNode, outline: string][] = [
    [root(), 'Root Entry()'],
    [root(stream('b', 0), stream('A', 4095), stream('AB', 4096)), 'Root Entry(A:4095 b:0 AB:4096)'],
    [
      root(storage('VBA', storage('x', stream('dir', 1))), stream('PROJECT', 65)),
      'Root Entry(VBA(x(dir:1)) PROJECT:65)',
    ],
    [root(stream('x'.repeat(40), 9000)), `Root Entry(${'x'.repeat(31)}:9000)`],
  ]
  const same = (read: CfbNode, path = ''): void => {
    if (read.type === 'stream') assert.deepEqual(read.data, bytes(read.data!.length), path)
    for (const child of read.children ?? []) same(child, `${path}/${child.name}`)
  }
  for (const [tree, expected] of cases) {
    const read = readCfbTree(writeCfb(tree))
    assert.equal(outline(read), expected)
    same(read)
  }
})

test('files larger than the header can list are whole, and so are storages with many entries', () => {
  const read = readCfbTree(writeCfb(root(stream('large', 7_500_000))))
  assert.deepEqual(read.children![0]!.data, bytes(7_500_000))
  const many = Array.from({ length: 300 }, (_, i) => stream(`Module${i}`, i))
  assert.equal(readCfbTree(writeCfb(root(...many))).children!.length, 300)
})

test('a path finds a node in any case', () => {
  const tree = root(storage('VBA', stream('dir', 3)))
  assert.equal(cfbFind(tree, '/vba//DIR')?.data?.length, 3)
  assert.equal(cfbFind(tree, ''), tree)
  assert.equal(cfbFind(tree, 'VBA/dir/x'), null)
})

/** Links every entry of the directory to the next one on its right: an unbalanced tree, which the format allows. */
function unbalance(file: Uint8Array, count: number): void {
  const view = new DataView(file.buffer)
  const start = (view.getUint32(48, true) + 1) * 512
  view.setUint32(start + 76, 1, true)
  for (let i = 1; i <= count; i++) {
    view.setUint32(start + i * ENTRY + 68, 0xffffffff, true)
    view.setUint32(start + i * ENTRY + 72, i < count ? i + 1 : 0xffffffff, true)
  }
}

test('a list of siblings of any depth is read whole', () => {
  const file = writeCfb(root(...Array.from({ length: 200 }, (_, i) => stream(`M${1000 + i}`, 5))))
  unbalance(file, 200)
  assert.equal(readCfbTree(file).children!.length, 200)
})

test('what is no compound file says so; a damaged one ends soon and copies little', () => {
  assert.equal(isCfb(null), false)
  assert.throws(() => readCfbTree(bytes(511)), /^Error: This is not a compound file\.$/)

  const sound = writeCfb(root(stream('a', 5000), stream('b', 100_000), storage('s', stream('c', 10))))
  let random = 1
  const next = (below: number): number => {
    random = (random * 48271) % 0x7fffffff
    return random % below
  }
  for (let round = 0; round < 3000; round++) {
    const damaged = sound.slice(0, next(4) ? sound.length : 512 + next(sound.length - 512))
    for (let i = 0; i < 8; i++) {
      const at = 28 + next(next(2) ? 4000 : damaged.length - 28)
      if (at < damaged.length) damaged[at] = next(3) ? next(256) : 0xff * next(2)
    }
    try {
      let total = 0
      const count = (node: CfbNode): void => {
        total += node.data?.length ?? 0
        node.children?.forEach(count)
      }
      count(readCfbTree(damaged))
      assert.ok(total <= 2 * damaged.length)
    } catch (error) {
      assert.match(String(error), /This (is not a |)compound file/)
    }
  }
})
