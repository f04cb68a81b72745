// Keys that come too early. A person types on while a dialog is still loading, or while an event procedure runs that
// the user didn't start. Such keys are kept, and pressed again in their order where the keyboard belongs then. What the
// mouse does after them waits with them: a click elsewhere would take them there.
import { pause } from '../../engine/core/platform.ts'
import { doAgain, pressAgain } from './again.ts'
import { isCharacter } from './characters.ts'

/** What came too early: a key, or something that is done before the next one. */
type Early = KeyboardEvent | (() => void)
/** What is still to come, in its order. */
const kept: Early[] = []
const keyOf = (early: Early | undefined): KeyboardEvent | undefined => (typeof early === 'function' ? undefined : early)
/** Whether they are entries for cells. */
let areEntries = false
/** How many things keys wait for, and how many of them the mouse waits for although no key was pressed since. */
let awaited = 0
let awaitedByMouse = 0
/** Tells whether a key has to wait, or the keyboard as a whole. */
type WaitTest = (event?: KeyboardEvent) => boolean
/** Tests of what they wait for only at times. */
const waits = new Set<WaitTest>()
/** Covers rest while a macro waits for its form: that can be used. */
const isCovered = (): boolean =>
  document.querySelector('.cover') !== null && !document.body.classList.contains('coversRest')
// A cover has a say of its own: some keys give up what lasts.
const isAwaited = (event?: KeyboardEvent): boolean =>
  awaited > 0 || (!isCovered() && [...waits].some(test => test(event)))
/** How many messages are open that the kept keys are not meant for. */
let messages = 0
/** What has to happen before the next of the kept keys is pressed. */
let beforeNext: (() => void) | undefined
let isPressing = false

/** Reading a message and answering it takes longer than this many milliseconds. */
const UNREAD = 1000
interface Press {
  event: KeyboardEvent
  /** When all that it did was done: a busy computer may take long for it. */
  doneAt: number
}
/** The key that was pressed last, and the last one before a message came. */
let latest: Press | null = null
let interrupted: Press | null = null
/** Whether a key was pressed a moment before a time, as `performance.now()` counts. */
const isJustBefore = (press: Press | null, time: number): press is Press =>
  press !== null && time - press.doneAt < UNREAD

/** What the mouse does. */
const MOUSE = ['mousedown', 'mousemove', 'mouseup', 'click', 'dblclick', 'contextmenu'] as const

/** Whether the last press of the button waits: what belongs to it does, too, under a cover that came meanwhile. */
let isPressHeld = false

/** Has what the mouse does wait for the keys that were pressed before it, and for what they started. */
function keepMouse(event: MouseEvent): void {
  const isPress = event.type === 'mousedown'
  if (isPress) isPressHeld = false
  const isNext = kept.length > 0 || awaitedByMouse > 0
  const isHeld = isNext && (awaited > 0 || isPressing) && messages === 0 && (isPressHeld || !isCovered())
  if (!isHeld || !event.isTrusted || (event.type === 'mousemove' && event.buttons === 0)) return
  if (isPress) isPressHeld = true
  event.preventDefault()
  event.stopImmediatePropagation()
  kept.push(() => doAgain(event))
}

/** Keeps a press of a key for later. */
export function keepKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopImmediatePropagation()
  kept.push(event)
}

/** Keeps a key that is typed for the cells while the window is busy with them. */
export function keepEntryKey(event: KeyboardEvent): void {
  keepKey(event)
  areEntries = true
}

/** Whether what is typed now comes too early: a composed text has to wait as keys do. */
export const isTypingEarly = (): boolean => isAwaited() || isPressing || (areEntries && kept.length > 0)

/** Has something done after the keys that were kept so far, and before those that are kept from now on. */
export function doAfterKeptKeys(step: () => void): void {
  kept.push(step)
}

/**
 * Resolves once the keys that wait for a part of the program have been pressed, or after some milliseconds. Keys behind a
 * message or a cover may have to wait for long: it resolves at once.
 */
export const keptKeysPressed = (longest: number): Promise<void> =>
  new Promise(resolve => {
    if (!areKeysKept() || messages > 0 || isCovered()) return resolve()
    doAfterKeptKeys(resolve)
    setTimeout(resolve, longest)
  })

const mayPress = (): boolean => !isAwaited(keyOf(kept[0])) && messages === 0 && !isCovered()

/** Presses the keys that were kept again, once nothing holds them back. */
export async function pressKeptKeys(): Promise<void> {
  if (isPressing || kept.length === 0) return
  isPressing = true
  await pause()
  while (mayPress() && kept.length > 0) {
    beforeNext?.()
    beforeNext = undefined
    const early = kept.shift()!
    if (typeof early === 'function') early()
    else pressAgain(early, document)
    // What a key does may take another step, such as opening a dialog or closing it. Characters only go into texts.
    if (typeof early === 'function' || !isCharacter(early)) await pause()
  }
  if (kept.length === 0) areEntries = false
  isPressing = false
}

/** Presses the kept keys in another page: that of a dialog which lies over this one. */
export function pressKeptKeysIn(page: Document): void {
  for (const early of kept.splice(0)) if (typeof early !== 'function') pressAgain(early, page)
}

/** Drops the kept keys, except for some: what they were meant for never came. */
export function forgetKeptKeys(stays: (event: KeyboardEvent) => boolean = () => false): void {
  kept.splice(0, kept.length, ...kept.filter(early => typeof early !== 'function' && stays(early)))
  beforeNext = undefined
}

/** Whether keys were pressed that are still to come. */
export const areKeysKept = (): boolean => kept.some(early => typeof early !== 'function')

/** Keys that end an entry and go on in its row. */
const ACROSS = /^(?:Tab|Arrow(?:Left|Right))$/
/** Keys that end an entry, or correct it. */
const IN_ENTRIES = /^(?:Enter|Tab|Backspace|Delete|Arrow\w+)$/

/**
 * Whether an entry is on its way: it was kept, or the last one was ended in a form or one of some boxes a moment ago.
 */
export function isNextEntryNear(boxes: readonly HTMLElement[]): boolean {
  if (areEntries && kept.length > 0) return true
  if (!isJustBefore(latest, performance.now())) return false
  const { key, target } = latest.event
  const isEntry =
    boxes.some(box => box === target) || (target instanceof Element && target.closest('.userForm') !== null)
  return (key === 'Enter' || key === 'Tab') && isEntry
}

/**
 * Whether a key goes on with what is typed by a user who has not seen a message yet: a character, the next key of
 * an entry that began after the message or right before it, one that passes over a cell, or Home, which begins the
 * next record. Enter alone is for the message.
 */
export function isTypedOn(event: KeyboardEvent): boolean {
  // It may have been pressed long before it comes here, and before the message showed.
  const before = isJustBefore(interrupted, event.timeStamp) ? interrupted.event : undefined
  const last = keyOf(kept.at(-1)) ?? before
  const isNear = last === before || (last !== undefined && event.timeStamp - last.timeStamp < UNREAD)
  if (last && isNear && ACROSS.test(last.key) && ACROSS.test(event.key)) return true
  if (event.key === 'Home' && isNear && last !== before && last?.key === 'Enter') return true
  const isInEntry = last !== undefined && (isCharacter(last) || last.key === 'Backspace')
  return (isCharacter(event) && event.key !== ' ') || (isInEntry && (event.key === ' ' || IN_ENTRIES.test(event.key)))
}

/**
 * Keeps the keys for after a message; what is returned is called when that closes. `before` runs once it is closed, if
 * there are any.
 */
export function keepForLater(before?: () => void): () => void {
  messages++
  interrupted = latest
  return () => {
    messages--
    if (kept.length > 0) {
      beforeNext = before
      areEntries = true
    }
    void pressKeptKeys()
  }
}

/**
 * Has the keys wait for something that will take the keyboard, such as a part of the program that loads or what a
 * dialog has to know before it opens.
 */
export async function keysWaitFor<T>(work: Promise<T>): Promise<T> {
  awaited++
  try {
    return await work
  } finally {
    void letKeysGo()
  }
}

/**
 * The same for the mouse, too: for work that goes on at once where it was asked for. A double-click would begin an entry
 * there, and a button change what isn't there yet.
 */
export async function inputWaitsFor<T>(work: Promise<T>): Promise<T> {
  awaitedByMouse++
  try {
    return await keysWaitFor(work)
  } finally {
    awaitedByMouse--
  }
}

/** Has the keys wait for some work, as long as a test says that they are meant for what comes of it. */
export async function keysWaitWhile(test: WaitTest, work: Promise<unknown>): Promise<void> {
  waits.add(test)
  try {
    await work
  } finally {
    waits.delete(test)
    void pressKeptKeys()
  }
}

async function letKeysGo(): Promise<void> {
  // What was waited for goes on now, and may wait for something more.
  await pause()
  awaited--
  await pressKeptKeys()
}

/** Starts to keep keys that come too early; before all others that listen to the keyboard and the mouse. */
export function catchEarlyKeys(): void {
  for (const type of MOUSE) addEventListener(type, keepMouse, true)
  addEventListener(
    'keydown',
    event => {
      const press: Press = { event, doneAt: Number.POSITIVE_INFINITY }
      latest = press
      setTimeout(() => {
        press.doneAt = performance.now()
      })
      const isEarly = isAwaited(event) || isPressing
      if (isEarly && event.isTrusted && !event.isComposing && event.keyCode !== 229) keepKey(event)
    },
    true,
  )
}
