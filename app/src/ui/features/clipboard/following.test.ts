// Whatever refers to cells goes on meaning them, whichever command moves or copies them: one of each kind of reference,
// every command, and a thousand random steps beside a plain model of where the cells are.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { addr } from '../../../engine/core/index.ts'
import { reopened } from '../../../engine/files/package/package-fixture.ts'
import { Workbook } from '../../../engine/index.ts'
import { parse, refToString, someNode } from '../../../engine/parser/index.ts'
import type { Rect, SheetRef } from '../../../engine/types.ts'
import type { ForeignRecord, SparklineRecord } from '../../../engine/workbook/records.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { headlessApp } from '../../testing/headless.ts'
import { dice } from '../../testing/random.ts'
import { cutTo, rect } from '../../testing/sheet-fixture.ts'

interface Place {
  sheet: Sheet
  r: number
  c: number
}
const areaOf = ({ r, c }: Place): Rect => ({ r1: r, c1: c, r2: r, c2: c })
const named = ({ name }: Sheet, area: Pick<Rect, 'r1' | 'c1'>): string => `${name}!${addr(area.r1, area.c1)}`

/** A reference to a cell as a formula on a sheet has it. */
const refFrom = (home: Sheet, { sheet, r, c }: Place): string =>
  home === sheet ? addr(r, c, true, true) : `'${sheet.name}'!${addr(r, c, true, true)}`

/** The first reference in the text of a formula, with its sheet. */
function firstRef(home: Sheet, text: unknown): string | undefined {
  let found: string | undefined
  someNode(parse(String(text).replace(/^[=#]*/, '=')), node => {
    if (node.t !== 'ref') return false
    const sheet = node.sheet === undefined ? home : home.wb.getSheet(node.sheet)
    found = node.deleted || !sheet ? refToString(node) : named(sheet, node)
    return true
  })
  return found
}
const sheetRef = (home: Sheet, ref: SheetRef | undefined): string | undefined => {
  const sheet = ref && (ref.s == null ? home : home.wb.sheetByUid(ref.s))
  return sheet ? named(sheet, ref) : undefined
}

/** A kind of thing on a sheet that refers to a cell. What it stands in is far from the cells that the steps move. */
interface Kind {
  make(home: Sheet, at: Place): void
  /** What it refers to, with the sheet. */
  read(home: Sheet): string | undefined
  /** It can only mean cells of its own sheet. */
  isOwn?: true
  /** Files of other programs have no such thing. */
  isLocal?: true
}
const FAR = { r: 9000, c: 900 }
const anchor = { ...FAR, dx: 0, dy: 0 }
const FAR_CELL = { r1: FAR.r, c1: FAR.c, r2: FAR.r, c2: FAR.c }
const drawn = { anchor, w: 60, h: 40 }
const ofKind = (home: Sheet, kind: string): ForeignRecord | undefined => home.objects.find(o => o.kind === kind)

const KINDS: { readonly [kind: string]: Kind } = {
  formula: {
    make: (home, at) => void home.wb.setInput(home, FAR.r, FAR.c, `=${refFrom(home, at)}+0`),
    read: home => firstRef(home, home.wb.sheets.includes(home) && home.getCell(...hostOf(home))?.input),
  },
  name: {
    make: (home, { sheet, r, c }) => home.wb.defineName('Input', `'${sheet.name}'!${addr(r, c, true, true)}`, home),
    read: home => firstRef(home, home.wb.getName('Input', home)?.formula),
  },
  chart: {
    make: (home, at) =>
      void home.charts.push({
        ...drawn,
        id: `chart${home.uid}`,
        type: 'column',
        series: [{ val: { s: at.sheet.uid, ...areaOf(at) } }],
      }),
    read: home => sheetRef(home, home.charts[0]?.series[0]?.val ?? undefined),
  },
  condition: {
    make: (home, at) =>
      void home.condFormats.push({ type: 'formula', formula: `=${refFrom(home, at)}>5`, ranges: [FAR_CELL] }),
    read: home => firstRef(home, home.condFormats[0]?.formula),
  },
  validation: {
    make: (home, at) => void home.validations.push({ type: 'list', source: `=${refFrom(home, at)}`, range: FAR_CELL }),
    read: home => firstRef(home, home.validations[0]?.source),
  },
  control: {
    make: (home, at) =>
      void home.objects.push({
        ...drawn,
        id: `control${home.uid}`,
        kind: 'control',
        control: { type: 'checkbox', linked: refFrom(home, at) },
      }),
    read: home => firstRef(home, (ofKind(home, 'control')?.control as ForeignRecord | undefined)?.linked),
  },
  shape: {
    make: (home, at) =>
      void home.objects.push({
        ...drawn,
        id: `shape${home.uid}`,
        kind: 'shape',
        shape: 'rect',
        textCell: { s: at.sheet.uid, ...areaOf(at) },
      }),
    read: home => sheetRef(home, ofKind(home, 'shape')?.textCell as SheetRef | undefined),
  },
  map: {
    make: (home, at) =>
      void home.objects.push({
        ...drawn,
        id: `map${home.uid}`,
        kind: 'pic',
        src: 'data:,',
        rich: { type: 'map', data: { ref: `'${at.sheet.name}'!${addr(at.r, at.c)}` } },
      }),
    read: home =>
      firstRef(
        home,
        ((ofKind(home, 'pic')?.rich as ForeignRecord | undefined)?.data as ForeignRecord | undefined)?.ref,
      ),
    isLocal: true,
  },
  sparkline: {
    make: (home, at) =>
      void home.sparklines.push({ ...FAR, type: 'line', src: { s: at.sheet.uid, ...areaOf(at) } } as SparklineRecord),
    read: home => sheetRef(home, home.sparklines[0]?.src),
  },
  pivot: {
    make: (home, at) =>
      void home.pivots.push({
        id: `pivot${home.uid}`,
        name: `Pivot${home.uid}`,
        anchor: { ...FAR },
        src: { s: at.sheet.uid, ...areaOf(at) },
        rows: [],
        cols: [],
        vals: [],
        filters: [],
      }),
    read: home => sheetRef(home, home.pivots[0]?.src as SheetRef | undefined),
    isLocal: true,
  },
  link: {
    make: (home, at) => void home.links.set(FAR.r * 16384 + FAR.c, `#'${at.sheet.name}'!${addr(at.r, at.c)}`),
    read: home => firstRef(home, [...home.links.values()][0]),
  },
  printArea: {
    make: (home, at) => {
      home.printArea = areaOf(at)
    },
    read: home => (home.printArea ? named(home, home.printArea) : undefined),
    isOwn: true,
  },
  scenario: {
    // With all its cells, it would go to another sheet.
    make(home, { r, c }) {
      const cells = [{ r, c }, FAR].map(cell => ({ ...cell, v: 1 }))
      home.scenarios.push({ name: 'Low', cells, comment: '' })
    },
    read: home =>
      home.scenarios[0] && named(home, { r1: home.scenarios[0].cells[0]!.r, c1: home.scenarios[0].cells[0]!.c }),
    isOwn: true,
  },
  allowRange: {
    make: (home, at) => void home.allowRanges.push({ name: 'Entries', range: areaOf(at) }),
    read: home => home.allowRanges[0] && named(home, home.allowRanges[0].range),
    isOwn: true,
  },
  solver: {
    make: (home, at) => {
      home.solver = { obj: addr(at.r, at.c, true, true), vars: addr(at.r, at.c, true, true), cons: [] }
    },
    read: home => firstRef(home, home.solver?.obj),
    isOwn: true,
    isLocal: true,
  },
}
/** The cell with the formula of a sheet, which may have moved. */
const hostOf = (home: Sheet): [r: number, c: number] => {
  const host = [...home.cells.values()].find(({ input }) => input?.endsWith('+0'))
  return host ? [host.r, host.c] : [0, 0]
}

/** Has one of each kind on a sheet refer to a cell; those that only know their own sheet mean the same place there. */
function referTo(home: Sheet, placeOf: (kind: number) => Place): void {
  for (const [i, { make, isOwn }] of Object.values(KINDS).entries()) {
    make(home, isOwn ? { ...placeOf(i), sheet: home } : placeOf(i))
  }
}
/** What each kind on a sheet refers to. */
const read = (home: Sheet, kinds: readonly string[] = Object.keys(KINDS)): { [kind: string]: string | undefined } =>
  Object.fromEntries(kinds.map(kind => [kind, KINDS[kind]!.read(home)]))

/** Two sheets with one of each kind on both. They mean B2 of the first unless told otherwise. */
function appWithAll(placeOf: (kind: number, data: Sheet) => Place = (_, sheet) => ({ sheet, r: 1, c: 1 })): App {
  const app = headlessApp()
  app.dialogs.confirm = async () => true
  const [data] = app.wb.sheets
  app.wb.renameSheet(data!, 'Data')
  const refs = app.wb.addSheet('Refs')
  for (const [r, row] of ['Item Price', 'b 7', 'a 9'].entries()) {
    for (const [c, text] of row.split(' ').entries()) app.wb.setInput(data!, r, c, text)
  }
  for (const home of [data!, refs]) referTo(home, kind => placeOf(kind, data!))
  app.wb.recalc()
  app.undo.clear()
  return app
}

/** What a person does, and where B2 of the first sheet is then. */
const COMMANDS: readonly (readonly [what: string, run: (app: App) => unknown, now: string, own?: string])[] = [
  ['rows inserted above', app => app.insertRows(), 'Data!B3'],
  ['columns inserted before', app => app.insertCols(), 'Data!C2'],
  ['a row deleted above', app => app.deleteRows(), 'Data!B1'],
  ['cells inserted above', app => app.shiftCells(rect('B1:B3'), 'down', true), 'Data!B5'],
  ['cells inserted before', app => app.shiftCells(rect('A2'), 'right', true), 'Data!C2'],
  ['cells deleted above', app => app.shiftCells(rect('B1'), 'down', false), 'Data!B1'],
  ['the cell dragged', app => app.moveRange(rect('B2'), rect('D7'), false), 'Data!D7'],
  ['a block dragged over a part of itself', app => app.moveRange(rect('A1:B3'), rect('B2:C4'), false), 'Data!C3'],
  ['the row cut', app => cutTo(app, 'A2:XFD2', 'A9'), 'Data!B9'],
  ['the cell cut to another sheet', app => cutTo(app, 'B2', 'F5', app.wb.sheets[1]!), 'Refs!F5', 'Data!B2'],
  ['another cell moved onto it', app => app.moveRange(rect('B3'), rect('B2'), false), 'Data!B2'],
  ['the sheet renamed', app => app.wb.renameSheet(app.sheet, "Year's end"), "Year's end!B2"],
  ['rows sorted', app => [app.setSelection(rect('A1:B3')), app.sortQuick(1)], 'Data!B2'],
  ['the cells copied', app => app.moveRange(rect('A1:B3'), rect('D1:E3'), true), 'Data!B2'],
  ['cells filled over it', app => app.fillDrag(rect('B1'), rect('B1:B3'), false), 'Data!B2'],
]

for (const [what, run, now, own = now] of COMMANDS) {
  test(`all that refers to a cell means it afterwards: ${what}`, async () => {
    const app = appWithAll()
    const [data, refs] = app.wb.sheets
    const before = [read(data!), read(refs!)]
    assert.deepEqual(new Set(Object.values(before[0]!)), new Set(['Data!B2']))
    const step = run(app)
    await (Array.isArray(step) ? Promise.all(step) : step)
    const expected = Object.entries(KINDS).map(([kind, { isOwn }]) => [kind, isOwn ? own : now] as const)
    assert.deepEqual(read(data!), Object.fromEntries(expected))
    const others = Object.keys(KINDS).filter(kind => !KINDS[kind]!.isOwn)
    assert.deepEqual(new Set(Object.values(read(refs!, others))), new Set([now]))

    const after = app.wb.sheets.map(sheet => read(sheet))
    const saved = Workbook.deserialize(JSON.parse(JSON.stringify(app.wb.serialize())))
    assert.deepEqual(
      saved.sheets.map(sheet => read(sheet)),
      after,
    )
    const common = Object.keys(KINDS).filter(kind => !KINDS[kind]!.isLocal)
    const file = await reopened(app.wb)
    assert.deepEqual(
      file.sheets.map(sheet => read(sheet, common)),
      app.wb.sheets.map(sheet => read(sheet, common)),
    )
    if (app.undo.undos.length === 0) return
    app.doUndo()
    assert.deepEqual([read(app.wb.sheets[0]!), read(app.wb.sheets[1]!)], before)
  })
}

test('everything on a duplicated sheet that referred to its cells means the copy', () => {
  const app = appWithAll()
  const { wb } = app
  const [data] = wb.sheets
  const before = wb.sheets.map(sheet => read(sheet))
  app.duplicateSheet(data!)
  const copy = wb.sheets[1]!
  assert.deepEqual(new Set(Object.values(read(copy))), new Set([`${copy.name}!B2`]))
  assert.deepEqual([read(data!), read(wb.sheets[2]!)], before)
  app.doUndo()
  assert.deepEqual(
    wb.sheets.map(sheet => read(sheet)),
    before,
  )
})

// ---- random steps ----

/** Where a cell is expected, by the number of its sheet. */
type Cell = readonly [uid: number, r: number, c: number]
/**
 * The plain model: for each sheet and kind the cell that it means. `move` says where a cell of a sheet goes; references
 * that only know their own sheet don't go to another one.
 */
class Expected {
  cells: Map<string, Cell>
  constructor(cells: Iterable<readonly [string, Cell]>) {
    this.cells = new Map(cells)
  }
  move(uid: number, move: (r: number, c: number) => Cell): Expected {
    return new Expected(
      [...this.cells].map(([key, cell]) => {
        const now = cell[0] === uid ? move(cell[1], cell[2]) : cell
        const isOwn = KINDS[key.split(' ')[1]!]!.isOwn
        return [key, isOwn && now[0] !== cell[0] ? cell : now]
      }),
    )
  }
  isMeant(uid: number, { r1, c1, r2, c2 }: Rect): boolean {
    return [...this.cells.values()].some(([on, r, c]) => on === uid && r >= r1 && r <= r2 && c >= c1 && c <= c2)
  }
}

/** A step for the program, and what the model makes of it; null for one that would delete what something means. */
type Step = { run: () => unknown; now: Expected } | null

function randomStep(app: App, model: Expected, roll: (sides: number) => number): Step {
  const { sheet, wb } = app
  const { uid } = sheet
  // Near something that is meant: elsewhere there is nothing to lose.
  const near = [...model.cells.values()].filter(([on]) => on === uid)
  const [, atRow, atCol] = near[roll(near.length)] ?? [uid, 9, 9]
  const [r, c] = [Math.max(0, atRow + roll(7) - 4), Math.max(0, atCol + roll(5) - 3)]
  const [rows, cols] = [1 + roll(5), 1 + roll(4)]
  const area = { r1: r, c1: c, r2: r + rows - 1, c2: c + cols - 1 }
  const isIn = (row: number, col: number): boolean => row >= r && row <= area.r2 && col >= c && col <= area.c2
  const whole = { r1: r, c1: 0, r2: area.r2, c2: 16_383 }
  const columns = { r1: 0, c1: c, r2: 1_048_575, c2: area.c2 }
  const select =
    (range: Rect, then: () => unknown): (() => unknown) =>
    () => {
      app.setSelection(range)
      return then()
    }
  const [toRow, toCol] = [roll(40), roll(20)]
  const target = { r1: toRow, c1: toCol, r2: toRow + rows - 1, c2: toCol + cols - 1 }
  const moved = (to: number): Expected =>
    model.move(uid, (row, col) => (isIn(row, col) ? [to, row - r + toRow, col - c + toCol] : [uid, row, col]))
  switch (roll(9)) {
    case 0:
      return {
        run: select(whole, () => app.insertRows()),
        now: model.move(uid, (row, col) => [uid, row >= r ? row + rows : row, col]),
      }
    case 1:
      return {
        run: select(columns, () => app.insertCols()),
        now: model.move(uid, (row, col) => [uid, row, col >= c ? col + cols : col]),
      }
    case 2:
      if (model.isMeant(uid, whole)) return null
      return {
        run: select(whole, () => app.deleteRows()),
        now: model.move(uid, (row, col) => [uid, row > area.r2 ? row - rows : row, col]),
      }
    case 3:
      if (model.isMeant(uid, columns)) return null
      return {
        run: select(columns, () => app.deleteCols()),
        now: model.move(uid, (row, col) => [uid, row, col > area.c2 ? col - cols : col]),
      }
    case 4:
      return {
        run: () => app.shiftCells(area, 'down', true),
        now: model.move(uid, (row, col) => [uid, row >= r && col >= c && col <= area.c2 ? row + rows : row, col]),
      }
    case 5:
      if (model.isMeant(uid, area)) return null
      return {
        run: () => app.shiftCells(area, 'right', false),
        now: model.move(uid, (row, col) => [uid, row, col > area.c2 && row >= r && row <= area.r2 ? col - cols : col]),
      }
    case 6:
      return { run: () => app.moveRange(area, target, false), now: moved(uid) }
    case 7: {
      const to = wb.sheets[roll(wb.sheets.length)]!
      const run = async (): Promise<void> => {
        await cutTo(app, `${addr(r, c)}:${addr(area.r2, area.c2)}`, addr(toRow, toCol), to)
      }
      return { run, now: moved(to.uid) }
    }
    default:
      return { run: () => app.moveRange(area, target, true), now: model }
  }
}

test('a thousand random steps keep every reference right, and undo takes them back', async () => {
  const placeOf = (kind: number) => ({ r: 2 + (kind % 5) * 3, c: 1 + (kind % 4) * 2 })
  const app = appWithAll((kind, sheet) => ({ sheet, ...placeOf(kind) }))
  const { wb } = app
  wb.addSheet('Third')
  const roll = dice(7)
  const homes = wb.sheets.slice(0, 2).map(({ uid }) => uid)
  const cells = homes.flatMap(home =>
    Object.entries(KINDS).map(([kind, { isOwn }], i): readonly [string, Cell] => {
      const { r, c } = placeOf(i)
      return [`${home} ${kind}`, [isOwn ? home : homes[0]!, r, c]]
    }),
  )
  let model = new Expected(cells)
  const past: Expected[] = []
  const now = (): { [key: string]: string | undefined } =>
    Object.fromEntries(
      homes.flatMap(uid => Object.entries(read(wb.sheetByUid(uid)!)).map(([kind, at]) => [`${uid} ${kind}`, at])),
    )
  const told = (): { [key: string]: string } =>
    Object.fromEntries([...model.cells].map(([key, [uid, r, c]]) => [key, `${wb.sheetByUid(uid)!.name}!${addr(r, c)}`]))
  const log: string[] = []
  for (let done = 0; done < 1000; ) {
    app.activateSheet(wb.sheets[roll(wb.sheets.length)]!)
    if (past.length > 0 && roll(8) === 0) {
      app.doUndo()
      model = past.pop()!
      log.push('undo')
    } else {
      const step = randomStep(app, model, roll)
      if (!step) continue
      const steps = app.undo.undos.length
      await step.run()
      log.push(`${app.undo.undos.at(-1)?.label}`)
      // What moves onto itself is no step.
      if (app.undo.undos.length === steps && steps < app.undo.limit) continue
      past.push(model)
      if (past.length > 50) past.shift()
      model = step.now
    }
    done++
    assert.deepEqual(now(), told(), `${done}: ${log.slice(-3).join(', ')}`)
  }
})
