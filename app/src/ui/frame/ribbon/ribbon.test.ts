import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { DrawingObject } from '../../../engine/drawing/records.ts'
import { COMMAND_ORDER } from '../../features/command-order.ts'
import { kindOf } from '../../features/drawing/kinds.ts'
import { gridShortcut } from '../../sheet/keys/grid.ts'
import { windowShortcut } from '../../sheet/keys/window.ts'
import { headlessApp } from '../../testing/headless.ts'
import { call } from '../../window/calls.ts'
import { findMenu } from '../../window/commands.ts'
import { menuItems, offered } from '../../window/menus.ts'
import { contextTabs } from './context-tabs.ts'
import { arrangeTabs } from './custom-tabs.ts'
import { looksFor } from './fitting.ts'
import type { RibbonItem } from './items.ts'
import { searchCommands } from './registry.ts'
import { HELP_TAB, MAIN_TABS } from './tabs.ts'

test('commands are found by how their names begin, by the words in them, by further words, then by what these contain', () => {
  const command = (id: string, label: string, extra = {}) => ({ id, label, icon: '', run: () => {}, ...extra })
  const commands = [
    command('fill', 'Fill Color', { keywords: 'bold paint' }),
    command('semi', 'Semibold'),
    command('boldFace', 'Bold Face'),
    command('bold', 'Bold'),
    command('silent', '', { keywords: 'bold' }),
  ]
  const found = (text: string): string[] => searchCommands(commands, text).map(({ id }) => id)
  assert.deepEqual(found(' BOLD '), ['boldFace', 'bold', 'fill', 'semi'])
  assert.deepEqual([found('  '), found('color fill')], [[], []])
})

test('every command has its place in the order, and search follows it', () => {
  const { ribbon } = headlessApp()
  assert.deepEqual([...ribbon.cmds.keys()], COMMAND_ORDER)
  assert.equal(new Set(COMMAND_ORDER).size, COMMAND_ORDER.length)
  const cases = {
    refresh: 'pvRefresh refreshAll qRefresh tblQRefresh',
    sort: 'sortAZ sortZA sortDialog customSort',
    merge: 'mergeCenter mergeAcross mergeCells combineMerge qMerge unmerge',
    'number format':
      'fmtGeneral fmtNumber fmtCurrency fmtAccounting fmtShortDate fmtLongDate fmtTime fmtPercentage fmtFraction fmtScientific fmtText',
    pivot: 'pivotTable pvStyles pivotChart ppPivot',
  }
  for (const [text, ids] of Object.entries(cases)) {
    const expected = ids.split(' ')
    const found = ribbon.search(text).map(({ id }) => id)
    assert.deepEqual(found.slice(0, expected.length), expected, text)
  }
  // Registered again, a command keeps its place.
  ribbon.cmd('paste', 'Sort of Paste', 'paste', () => {})
  assert.equal(ribbon.search('sort')[0]!.id, 'paste')
  assert.equal(ribbon.commandList().length, COMMAND_ORDER.length)
})

test('what stands on the ribbon names commands and menus that exist', () => {
  const app = headlessApp()
  const missing: string[] = []
  const check = ({ cmd, menu, items = [] }: RibbonItem): void => {
    if (cmd !== undefined && !app.ribbon.cmds.has(cmd)) missing.push(cmd)
    if (menu !== undefined && !findMenu(menu)) missing.push(menu)
    for (const item of items) check(item)
  }
  const kinds = ['shape', 'pic', 'icon', 'group', 'ink', 'slicer', 'timeline', 'control'] as const
  const ofKinds = kinds.flatMap(kind => kindOf({ kind } as DrawingObject).tab ?? [])
  for (const { groups } of [...MAIN_TABS, ...contextTabs(), HELP_TAB, ...ofKinds]) {
    for (const { launch, items } of typeof groups === 'function' ? groups(app) : groups) {
      for (const item of items) check(item)
      if (launch !== undefined) check({ t: 'small', cmd: launch })
    }
  }
  assert.deepEqual(missing, [])
})

test('commands of one tab differ in their icons', () => {
  const app = headlessApp()
  const commandsIn = (items: readonly RibbonItem[]): string[] =>
    items.flatMap(({ t, cmd, items: inside = [] }) => (cmd === undefined || t === 'check' ? commandsIn(inside) : [cmd]))
  const alike: string[] = []
  for (const { id, groups } of [...MAIN_TABS, ...contextTabs(), HELP_TAB]) {
    const shown = (typeof groups === 'function' ? groups(app) : groups).flatMap(({ items }) => commandsIn(items))
    const byIcon = Map.groupBy(new Set(shown), cmd => app.ribbon.cmds.get(cmd)?.icon)
    for (const [icon, commands] of byIcon) if (icon && commands.length > 1) alike.push(`${id}: ${commands.join(' ')}`)
  }
  // The first two open the same dialog; pens show their colours.
  assert.deepEqual(alike, ['insert: getAddins myAddins', 'draw: pen_pen1 pen_pen2'])
})

test('menus at cells leave out separators that separate nothing', () => {
  const app = headlessApp()
  const menu = offered(app, [
    '-',
    { label: 'Insert', does: call('insertSheet') },
    '-',
    null,
    { label: 'More', offers: ['-', { label: 'Undo', does: call('doUndo') }, null, '-'] },
    '-',
  ])
  assert.deepEqual(
    menu.map(({ label, sep, sub }) => [label ?? sep, Array.isArray(sub) ? sub.map(entry => entry.label) : null]),
    [
      ['Insert', null],
      [true, null],
      ['More', ['Undo']],
    ],
  )
  menu[0]!.run?.()
  assert.equal(app.wb.sheets.length, 2)
})

test('menus of the ribbon follow the workbook', () => {
  const app = headlessApp()
  const labels = (id: string): unknown[] => {
    const items = menuItems(app, id)
    return Array.isArray(items) ? items.map(item => item && (item.label ?? item.header ?? '-')) : []
  }
  assert.deepEqual(labels('freezeMenu'), ['Freeze Panes', 'Freeze Top Row', 'Freeze First Column'])
  app.freeze('row')
  assert.equal(labels('freezeMenu')[0], 'Unfreeze Panes')
  assert.deepEqual(labels('useInFormula'), ['(No names defined)', '-', 'Paste Names...'])
  app.wb.defineName('Rate', '=0.05', app.wb.addSheet('Old Prices'))
  assert.equal(labels('useInFormula')[0], "'Old Prices'!Rate")
  assert.deepEqual(labels('fncat:Web').slice(-2), ['-', 'Insert Function'])
  assert.deepEqual(labels('no such menu'), [])
})

test('groups lose words, then fold, from the right, and only where that makes room', () => {
  const widths = { normal: [100, 100, 60], tight: [70, 60, 60], folded: [50, 50, 62] }
  const asked: string[] = []
  const looks = (room: number): string =>
    looksFor(room, look => {
      asked.push(look)
      return widths[look]
    }).join(' ')
  assert.equal(looks(260), 'normal normal normal')
  assert.deepEqual(asked, ['normal'])
  assert.equal(looks(259), 'normal tight normal')
  assert.equal(looks(200), 'tight tight normal')
  assert.equal(looks(185), 'tight folded normal')
  assert.equal(looks(10), 'folded folded normal')
})

test('the keys that commands show are the keys that run them', () => {
  const { ribbon } = headlessApp()
  const names = new Map([
    ['Right', 'ArrowRight'],
    ['Left', 'ArrowLeft'],
  ])
  // These look at more than the command does: at another key that is held, where a key is, or
  // what is under the active cell.
  const own = [
    'paste',
    'pasteSpecial',
    'filter',
    'insertSheet',
    'underline',
    'hideRows',
    'hideCols',
    'unhideRows',
    'dictate',
  ]
  for (const { id, kbd } of ribbon.cmds.values()) {
    if (!kbd || own.includes(id)) continue
    const modifiers = kbd.split(/\+(?!$)/)
    const last = modifiers.pop()!
    const key = names.get(last) ?? (last.length === 1 ? last.toLowerCase() : last)
    const [ctrl, shift, alt] = ['Ctrl', 'Shift', 'Alt'].map(name => modifiers.includes(name)) as [
      boolean,
      boolean,
      boolean,
    ]
    const press = { key, ctrl, shift, alt }
    const found = windowShortcut(press) ?? gridShortcut(press)
    assert.ok(found === id || typeof found === 'function', `${kbd} runs ${JSON.stringify(found)}, not ${id}`)
  }
})

test('users hide tabs and make their own, which stand before those for what is selected', () => {
  const options = {
    hidden: ['home', 'help', 'tableDesign'],
    custom: [
      {
        label: '',
        groups: [
          { label: 'Mine', cmds: ['bold', 'italic', 'no longer there', 'copy'] },
          { label: '', cmds: ['cut', 'paste'] },
        ],
      },
    ],
  }
  const tabs = arrangeTabs([...MAIN_TABS, ...contextTabs(), HELP_TAB], options, headlessApp().ribbon.cmds)
  const ids = tabs.map(({ id }) => id)
  assert.deepEqual(
    [ids[0], ids.at(-1), ids.indexOf('pivotAnalyze') - ids.indexOf('cust0')],
    ['insert', 'shapeFormat', 1],
  )
  const own = tabs.find(({ custom }) => custom)!
  assert.equal(own.label, 'New Tab')
  assert.deepEqual(
    typeof own.groups !== 'function' &&
      own.groups.map(({ label, items }) => [label, items.map(({ t, cmd }) => `${t} ${cmd}`)]),
    [
      ['Mine', ['small bold', 'small italic', 'small copy']],
      ['New Group', ['big cut', 'big paste']],
    ],
  )
})
