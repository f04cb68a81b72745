// Scripts for Windows PowerShell, which shows dialogs, opens files and knows the windows of other programs. Many
// companies restrict or block it: the caller has another way, or says that there is none.

/**
 * What makes `powershell.exe` run a script. What the script works on reaches it in its environment, never as a part of
 * its text.
 */
export const scriptArgs = (script: string): string[] => [
  ...['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-STA'],
  ...['-EncodedCommand', Buffer.from(script, 'utf16le').toString('base64')],
]
