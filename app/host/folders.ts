// Where the program keeps what is its user's, and where its user keeps documents.
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Host } from './requests.ts'

function dataFolder(): string {
  const { QUINTABEL_DATA, APPDATA, XDG_CONFIG_HOME } = process.env
  if (QUINTABEL_DATA) return QUINTABEL_DATA
  if (process.platform === 'win32') return join(APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Quintabel')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Quintabel')
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'quintabel')
}

/** The Documents folder, which its user may have moved or which has another name in their language. */
function documentsFolder(): string {
  try {
    if (process.platform === 'win32') {
      const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders'
      const found = /Personal\s+REG_SZ\s+(.+)/.exec(
        execFileSync('reg', ['query', key, '/v', 'Personal'], { encoding: 'utf8' }),
      )
      if (found?.[1]) return found[1].trim()
    } else if (process.platform === 'linux') {
      const folders = readFileSync(join(homedir(), '.config', 'user-dirs.dirs'), 'utf8')
      const found = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(folders)?.[1]?.replace('$HOME', homedir())
      if (found && existsSync(found)) return found
    }
  } catch {
    // The usual place then.
  }
  const usual = join(homedir(), 'Documents')
  return existsSync(usual) ? usual : homedir()
}

/** The folders of this computer's user. */
export const systemFolders = (): Host['folders'] => ({
  data: dataFolder(),
  documents: documentsFolder(),
  resources: fileURLToPath(new URL('../src/ui/data', import.meta.url)),
})
