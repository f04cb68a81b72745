import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CustomTab } from '../../frame/ribbon/custom-tabs.ts'
import { addCommand, addGroup, addTab, moveAt, type Place, removeAt } from './own-tabs.ts'

/** Tabs in short: "ab|c / d" has two groups in the first tab and one in the second. */
const tabsOf = (text: string): CustomTab[] =>
  text.split(' / ').map(tab => ({ label: '', groups: tab.split('|').map(cmds => ({ label: '', cmds: [...cmds] })) }))
const textOf = (tabs: readonly CustomTab[]): string =>
  tabs.map(({ groups }) => groups.map(({ cmds }) => cmds.join('')).join('|')).join(' / ')

test('tabs, groups and commands are added, moved and removed where something is chosen', () => {
  const cases: [string, (tabs: CustomTab[]) => Place, string, Place][] = [
    ['a', tabs => addTab(tabs), 'a / ', [1]],
    ['a / b', tabs => addGroup(tabs, [0, 0, 0]), 'a| / b', [0, 1]],
    ['ab|c', tabs => addCommand(tabs, [0, 0, 0], 'x'), 'axb|c', [0, 0, 1]],
    ['ab|c', tabs => addCommand(tabs, [0], 'x'), 'ab|cx', [0, 1, 1]],
    ['ab|c', tabs => addCommand(tabs, [0, 0, 1], 'a'), 'ab|c', [0, 0, 0]],
    ['ab|c', tabs => removeAt(tabs, [0, 0, 1]), 'a|c', [0, 0]],
    ['ab|c', tabs => removeAt(tabs, [0, 0]), 'c', [0]],
    ['a / b', tabs => removeAt(tabs, [1]), 'a', [0]],
    ['a / b', tabs => moveAt(tabs, [0], 1), 'b / a', [1]],
    ['a|b', tabs => moveAt(tabs, [0, 1], -1), 'b|a', [0, 0]],
    ['abc', tabs => moveAt(tabs, [0, 0, 2], 1), 'abc', [0, 0, 2]],
  ]
  for (const [before, change, after, place] of cases) {
    const tabs = tabsOf(before)
    assert.deepEqual([change(tabs), textOf(tabs)], [place, after], before)
  }
  const none: CustomTab[] = []
  assert.deepEqual([removeAt(none, []), moveAt(none, [], 1), none], [[], [], []])
  assert.deepEqual([addCommand(none, [], 'x'), textOf(none)], [[0, 0, 0], 'x'])
})
