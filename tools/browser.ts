// Makes sure that a Chromium-family browser is there to show windows in. As root on Debian it
// installs one; elsewhere it says in one sentence what to install.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findBrowser, MISSING_BROWSER } from '../app/toolkit/find-browser.ts'

if (!findBrowser()) {
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing Chromium, which shows the windows ...')
    spawnSync('sh', [fileURLToPath(new URL('debian.sh', import.meta.url)), 'chromium'], { stdio: 'inherit' })
  }
  if (!findBrowser()) {
    console.error(MISSING_BROWSER)
    process.exit(1)
  }
}
