// Starts the program with the code that the runtime compiled last time. Plain JavaScript, because the runtime
// then does without its TypeScript part, which takes as long to load as the program.
import { enableCompileCache } from 'node:module'
import { fileURLToPath } from 'node:url'

enableCompileCache(fileURLToPath(new URL('../node_modules/.cache/code', import.meta.url)))
await import('./main.ts')
