// Paths as every system writes them: names after a slash or a backslash, extensions after the last dot.

/** The last part of a path. */
export const fileNameOf = (path: string): string => path.split(/[\\/]/).at(-1) ?? path

/** The extension of a path in lower case, without its dot; empty when there is none. */
export function extensionOf(path: string): string {
  const name = fileNameOf(path)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}

/** A name without its last extension. */
export const withoutExtension = (name: string): string => name.replace(/\.[^.]*$/, '')
