import assert from 'node:assert/strict'
import { test } from 'node:test'
import { mismatches } from '../formula-cases.ts'

const XML = '"<r><b k=""v"">1</b><b>x</b><b>3</b><c>p<i>q</i>r</c><d><b>4</b><b>0x1F</b></d></r>"'

test('texts are written for web addresses', () => {
  const differences = mismatches(
    [],
    [
      ['=ENCODEURL("a b&c")', 'a%20b%26c'],
      ['=ENCODEURL("é~-_.!(*)\'")', '%C3%A9~-_.%21%28%2A%29%27'],
      ['=ENCODEURL(LEFT("x",1)&UNICHAR(55357))', '#VALUE!'],
    ],
  )
  assert.deepEqual(differences, [])
})

test('values are picked out of XML', () => {
  const differences = mismatches(
    [],
    [
      [`=FILTERXML(${XML},"/r/b")`, [[1], ['x'], [3]]],
      [`=FILTERXML(${XML},"//b[2]")`, [['x'], ['0x1F']]],
      [`=FILTERXML(${XML},"/r/b[last()]")`, 3],
      [`=FILTERXML(${XML},"/r/b/text()")`, [[1], ['x'], [3]]],
      [`=FILTERXML(${XML},"//b[@k='v']")`, 1],
      [`=FILTERXML(${XML},"//@k")`, 'v'],
      [`=FILTERXML(${XML},"//*[b='4']/b[1]")`, 4],
      [`=FILTERXML(${XML},"//c")`, 'pqr'],
      [`=FILTERXML(${XML},"//e")`, '#VALUE!'],
      [`=FILTERXML(${XML},"//b[position()=1]")`, '#VALUE!'],
      [`=FILTERXML(${XML},"b")`, '#VALUE!'],
      [`=FILTERXML("no xml","//b")`, '#VALUE!'],
      [`=FILTERXML(5,"//b")`, '#VALUE!'],
      [`=FILTERXML("<a></a></a>x<b/>","/a")`, '#VALUE!'],
    ],
  )
  assert.deepEqual(differences, [])
})
