import assert from 'node:assert/strict'
import { posix, win32 } from 'node:path'
import { test } from 'node:test'
import { ownFolders } from './folders.ts'

test('the program keeps its own things where each system has a place for them', () => {
  const roaming = { APPDATA: 'C:\\Users\\Jörg\\AppData\\Roaming', LOCALAPPDATA: 'D:\\Local' }
  const cases: [NodeJS.Platform, string, NodeJS.ProcessEnv, string, string][] = [
    ['win32', 'C:\\Users\\Jörg', roaming, 'C:\\Users\\Jörg\\AppData\\Roaming\\Quintabel', 'D:\\Local\\Quintabel'],
    ['win32', 'C:\\U', {}, 'C:\\U\\AppData\\Roaming\\Quintabel', 'C:\\U\\AppData\\Local\\Quintabel'],
    ['win32', 'C:\\U', { ...roaming, QUINTABEL_DATA: 'E:\\Q' }, 'E:\\Q', 'E:\\Q'],
    ['linux', '/home/ann', {}, '/home/ann/.config/quintabel', '/home/ann/.config/quintabel'],
    ['linux', '/home/ann', { XDG_CONFIG_HOME: '/c' }, '/c/quintabel', '/c/quintabel'],
  ]
  for (const [platform, home, env, data, local] of cases) {
    assert.deepEqual(ownFolders(platform, home, env, platform === 'win32' ? win32 : posix), { data, local })
  }
})
