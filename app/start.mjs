// Starts the program with the code that the runtime compiled last time. Plain JavaScript, because the runtime
// then does without its TypeScript part, which takes as long to load as the program.
import { spawn } from 'node:child_process'
import { enableCompileCache } from 'node:module'
import { fileURLToPath } from 'node:url'

// A file on a network drive that hangs keeps one of these threads for good. Of the usual four none would soon be
// left, and no window could save or close any more.
const isSet = process.env.UV_THREADPOOL_SIZE !== undefined
process.env.UV_THREADPOOL_SIZE ??= '64'

if (process.platform === 'win32' && !isSet) {
  // There the runtime only knows the variables that it was started with.
  const program = spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], { stdio: 'inherit' })
  program.once('exit', code => process.exit(code ?? 1))
  // The program hears of them, too, and ends when its windows agree.
  for (const signal of ['SIGINT', 'SIGBREAK', 'SIGHUP']) process.on(signal, () => {})
} else {
  enableCompileCache(fileURLToPath(new URL('../node_modules/.cache/code', import.meta.url)))
  await import('./main.ts')
}
