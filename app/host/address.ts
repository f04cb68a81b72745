// Web and mail addresses as other programs get them.

/** Parameters by which some mail programs add a file of the computer to the message, unasked. */
const ATTACHES = /^attach(ment)?s?$/i

/**
 * A web or mail address in which nothing can end the argument that a program gets it as, and nothing
 * attaches files to a message.
 */
export function plainAddress(address: string): string {
  const url = new URL(address)
  if (url.protocol === 'mailto:') {
    const parameters = url.search.slice(1).split(/&(?:amp;)?/)
    const kept = parameters.filter(parameter => !ATTACHES.test(nameOf(parameter)))
    if (kept.length < parameters.length) url.search = kept.join('&')
  }
  return url.href.replace(/[ "]/g, encodeURIComponent)
}

function nameOf(parameter: string): string {
  const name = parameter.split('=', 1)[0] ?? ''
  try {
    return decodeURIComponent(name).trim()
  } catch {
    return name
  }
}
