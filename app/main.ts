// The program's entry. The code that the runtime has compiled stays beside the user's settings, so that
// the next start needs half the time.
import { existsSync } from 'node:fs'
import { enableCompileCache } from 'node:module'
import { join } from 'node:path'
import { dataFolder } from './host/folders.ts'

const data = dataFolder()
if (existsSync(data)) enableCompileCache(join(data, 'Code'))
await import('./host/start.ts')
