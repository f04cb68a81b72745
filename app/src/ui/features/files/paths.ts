// Paths as every system writes them: names after a slash or a backslash, extensions after the last dot.

/** The last part of a path. */
export const fileNameOf = (path: string): string => path.split(/[\\/]/).at(-1) ?? path

/** The folder of a path, with the slash at its end; empty for a name alone. */
export const folderOf = (path: string): string => path.slice(0, path.length - fileNameOf(path).length)

/** The extension of a path in lower case, without its dot; empty when there is none. */
export function extensionOf(path: string): string {
  const name = fileNameOf(path)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase()
}

/** A name without its last extension. */
export const withoutExtension = (name: string): string => name.replace(/\.[^.]*$/, '')

/** Whether a path says where its file is from any folder; links may lead to other systems and the web. */
const isWhole = (path: string): boolean => /^(?:[a-z]:|[\\/]|[a-z]+:)/i.test(path)

/** Where a file is that a document names from its own folder, or with the signs of another system. */
export function placeFrom(document: string | null, target: string): string {
  const path = isWhole(target) || !document ? target : withoutSteps(folderOf(document) + target)
  return isOfWindows(path) ? path : path.replaceAll('\\', '/')
}

const isOfWindows = (path: string): boolean => /^[a-z]:|^\\\\/i.test(path)

/** A path without "." and without ".." behind the folder that it leaves again. */
function withoutSteps(path: string): string {
  const shorter = path.replace(/([\\/])\.[\\/]/, '$1').replace(/([\\/])(?!\.\.[\\/])[^\\/]+[\\/]\.\.[\\/]/, '$1')
  return shorter === path ? path : withoutSteps(shorter)
}

/** How a document names a file with a whole path: from its own folder, if the file is there or below. */
export function pathFrom(document: string | null, path: string): string {
  const slashed = (text: string): string => text.replaceAll('\\', '/')
  const folder = slashed(folderOf(document ?? ''))
  return folder && slashed(path).startsWith(folder) ? path.slice(folder.length) : path
}
