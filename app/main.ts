// The program's entry. The code that the runtime has compiled stays beside the user's settings, so that
// the next start needs half the time.
import { mkdirSync } from 'node:fs'
import { enableCompileCache } from 'node:module'
import { join } from 'node:path'
import { dataFolder } from './host/folders.ts'

const data = dataFolder()
// Unsaved work is kept there: it is nobody else's business.
mkdirSync(data, { recursive: true, mode: 0o700 })
enableCompileCache(join(data, 'Code'))
await import('./host/start.ts')
