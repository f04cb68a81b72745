// Starts the program with the code that the runtime compiled last time. Plain JavaScript, because the runtime
// then does without its TypeScript part, which takes as long to load as the program.
import { enableCompileCache } from 'node:module'
import { fileURLToPath } from 'node:url'

// A file on a network drive that hangs keeps one of these threads for good. Of the usual four none would soon be
// left, and no window could save or close any more.
process.env.UV_THREADPOOL_SIZE ??= '64'

enableCompileCache(fileURLToPath(new URL('../node_modules/.cache/code', import.meta.url)))
await import('./main.ts')
