// Where the program keeps what is its user's, and where its user keeps documents.
import { execFile } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import nodePath, { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { isThere } from '../toolkit/index.ts'
import type { Host } from './requests.ts'

/** The folder of the user's settings, and the one of what this computer can make again. */
export function ownFolders(
  platform = process.platform,
  home = homedir(),
  env = process.env,
  { join } = nodePath,
): { data: string; local: string } {
  const both = (folder: string) => ({ data: folder, local: folder })
  if (env['QUINTABEL_DATA']) return both(env['QUINTABEL_DATA'])
  if (platform === 'darwin') return both(join(home, 'Library', 'Application Support', 'Quintabel'))
  if (platform !== 'win32') return both(join(env['XDG_CONFIG_HOME'] || join(home, '.config'), 'quintabel'))
  // Companies keep the first of these on a server, and copy it at every start of the computer.
  const roaming = env['APPDATA'] ?? join(home, 'AppData', 'Roaming')
  const local = env['LOCALAPPDATA'] ?? join(home, 'AppData', 'Local')
  return { data: join(roaming, 'Quintabel'), local: join(local, 'Quintabel') }
}

const SHELL_FOLDERS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders'

/**
 * What Windows calls the Documents folder. Only a file has all its letters: what `reg` prints is in an old code page.
 */
async function namedByWindows(): Promise<string | undefined> {
  const file = join(tmpdir(), `quintabel-folders-${process.pid}.reg`)
  try {
    await promisify(execFile)('reg', ['export', SHELL_FOLDERS, file, '/y'], { windowsHide: true })
    const found = /^"Personal"="(.+)"/m.exec(await readFile(file, 'utf16le'))
    return found?.[1]?.replaceAll('\\\\', '\\')
  } finally {
    await rm(file, { force: true })
  }
}

async function namedByDesktop(): Promise<string | undefined> {
  const folders = await readFile(join(homedir(), '.config', 'user-dirs.dirs'), 'utf8')
  return /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(folders)?.[1]?.replace('$HOME', homedir())
}

const NAMED: Partial<Record<NodeJS.Platform, () => Promise<string | undefined>>> = {
  win32: namedByWindows,
  linux: namedByDesktop,
}

/** Milliseconds that a server may take to say that it has no such folder. */
const PATIENCE = 2000

/** The Documents folder, which its user may have moved or which has another name in their language. */
async function documentsFolder(): Promise<string> {
  const named = await NAMED[process.platform]?.().catch(() => undefined)
  for (const folder of [named, join(homedir(), 'Documents')]) {
    if (folder && (await isThere(folder, PATIENCE))) return folder
  }
  return homedir()
}

/** The folders of this computer's user. */
export const systemFolders = async (): Promise<Host['folders'] & { local: string }> => ({
  ...ownFolders(),
  documents: await documentsFolder(),
  resources: fileURLToPath(new URL('../src/ui/data', import.meta.url)),
})
