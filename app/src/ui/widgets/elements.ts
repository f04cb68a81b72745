// Page elements: finding them and building them with their attributes, handlers and children.

/** The first page element that matches a selector, or null. */
export const $ = <T extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): T | null =>
  root.querySelector<T>(selector)

/** Every page element that matches a selector, in page order. */
export const $$ = <T extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): T[] => [
  ...root.querySelectorAll<T>(selector),
]

/** An element of the page frame by its id. The frame holds it from the start, so it is never missing. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = $<T>(`#${id}`)
  if (!element) throw new Error(`The page has no element "${id}".`)
  return element
}

const ENTITIES = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
  ["'", '&#39;'],
])

/** A text as markup shows it. */
export const esc = (text: unknown): string => String(text ?? '').replace(/[&<>"']/g, sign => ENTITIES.get(sign)!)

export type Child = Node | string | number | boolean | null | undefined | readonly Child[]

/**
 * Attributes of a new element. "class" and "html" set class names and markup, a `style` record single
 * styles, and names that begin with "on" add event handlers; absent, null and false ones are skipped.
 */
export type Attributes = { readonly [name: string]: unknown }

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (value === null || value === undefined || value === false) return
  if (name === 'class') element.className = String(value)
  else if (name === 'html') element.innerHTML = String(value)
  else if (name === 'style' && typeof value === 'object') Object.assign(element.style, value)
  else if (name.startsWith('on') && typeof value === 'function') {
    element.addEventListener(name.slice(2).toLowerCase(), event => value.call(element, event))
  } else element.setAttribute(name, value === true ? '' : String(value))
}

function append(element: HTMLElement, child: Child): void {
  if (child === null || child === undefined || child === false) return
  if (Array.isArray(child)) for (const one of child) append(element, one)
  else element.append(child instanceof Node ? child : String(child))
}

/** A new page element with its attributes and children; what is no element becomes text. */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes?: Attributes | null,
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag)
  for (const [name, value] of Object.entries(attributes ?? {})) setAttribute(element, name, value)
  append(element, children)
  return element
}
