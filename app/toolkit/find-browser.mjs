// Finds the Chromium-family browser whose windows the program uses: on the PATH, then in the
// places where its installers put it. Plain JavaScript, because the set-up asks here before the project's own
// Node.js is installed.
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

/** What to tell a person whose computer has no usable browser. */
export const MISSING_BROWSER =
  process.platform === 'win32'
    ? 'Quintabel shows its windows with Microsoft Edge or Google Chrome: install one of them and start again.'
    : process.platform === 'darwin'
      ? 'Quintabel shows its windows with Google Chrome, Microsoft Edge or Chromium: install one of them and start again.'
      : 'Quintabel shows its windows with Chromium, Google Chrome or Microsoft Edge: install one of them (for example with "sudo apt install chromium") and start again.'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']

function usualPlaces() {
  if (process.platform === 'win32') {
    const roots = [process.env['ProgramFiles'], process.env['ProgramFiles(x86)'], process.env['LOCALAPPDATA']]
    const apps = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
    return apps.flatMap(app => roots.filter(root => root !== undefined).map(root => join(root, app)))
  }
  if (process.platform === 'darwin') {
    return ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(app => `/Applications/${app}.app/Contents/MacOS/${app}`)
  }
  return ['/usr/bin', '/usr/local/bin', '/snap/bin', '/opt/google/chrome'].flatMap(dir =>
    NAMES.map(name => join(dir, name)),
  )
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/**
 * Full path of a usable browser, or null when the computer has none.
 * @returns {string | null}
 */
export function findBrowser() {
  const onPath = (process.env['PATH'] ?? '')
    .split(delimiter)
    .flatMap(dir => (dir ? NAMES.map(name => join(dir, name)) : []))
  return [...onPath, ...usualPlaces()].find(isProgram) ?? null
}
