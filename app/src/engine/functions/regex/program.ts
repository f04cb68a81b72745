// A regular expression as a list of steps for the matcher. Repetitions with counts are written out,
// so that a place in the list and a place in the text say all about what can still match.
import type { CharTest, RegexNode } from './syntax.ts'

export type Step =
  | { op: 'char'; test: CharTest; back: boolean }
  /** Tries `first`; when nothing comes of it, `second`. */
  | { op: 'split'; first: number; second: number; id: number; loops: readonly number[] }
  | { op: 'jump'; to: number }
  | { op: 'save'; slot: number }
  /** Forgets what groups captured in an earlier round of a repetition. */
  | { op: 'forget'; from: number; to: number }
  /** Fails when the text has not moved since the slot was saved: a round that matches nothing is none. */
  | { op: 'moved'; slot: number }
  /** Runs the steps behind it up to their end, then goes on at `next` from where it stood. */
  | { op: 'look'; negative: boolean; next: number }
  | { op: 'edge'; at: 'start' | 'end'; everyLine: boolean }
  | { op: 'word'; negative: boolean; isWord: CharTest }
  | { op: 'same'; groups: readonly number[]; ignoreCase: boolean; back: boolean }
  | { op: 'end' }

export interface Program {
  steps: Step[]
  /** Places to remember: start and end of each group, the whole match first, then those of loops. */
  slots: number
  /** Numbers given to the ways that splits can be met. */
  splitIds: number
  /** Whether what was captured decides what matches later. */
  hasBackReferences: boolean
}

/** Expressions with larger counts than this needs are refused. */
const MAX_STEPS = 200_000
/** Loops inside loops whose rounds may all match nothing. */
const MAX_LOOPS = 8
/** Thrown for an expression that is too large. */
export class TooLarge extends Error {}

/** Whether a part can match without taking a character. */
function canBeEmpty(node: RegexNode): boolean {
  switch (node.t) {
    case 'char':
      return false
    case 'sequence':
      return node.items.every(canBeEmpty)
    case 'either':
      return node.options.some(canBeEmpty)
    case 'repeat':
      return node.min === 0 || canBeEmpty(node.item)
    case 'group':
      return canBeEmpty(node.item)
    default:
      return true
  }
}

export function compile(root: RegexNode, groupCount: number): Program {
  const steps: Step[] = []
  let slots = (groupCount + 1) * 2
  let splitIds = 0
  let hasBackReferences = false
  /** Slots of the loops around the current step whose rounds may match nothing. */
  let loops: readonly number[] = []

  function add<T extends Step>(step: T): T {
    if (steps.push(step) > MAX_STEPS) throw new TooLarge()
    return step
  }
  function split() {
    if (loops.length > MAX_LOOPS) throw new TooLarge()
    const step = add({ op: 'split', first: 0, second: 0, id: splitIds, loops })
    splitIds += 2 ** loops.length
    return step
  }

  function write(node: RegexNode, back: boolean): void {
    switch (node.t) {
      case 'char':
        add({ op: 'char', test: node.test, back })
        return
      case 'sequence':
        for (const item of back ? node.items.toReversed() : node.items) write(item, back)
        return
      case 'either':
        writeOptions(node.options, back)
        return
      case 'repeat':
        writeRepeat(node, back)
        return
      case 'group':
        add({ op: 'save', slot: node.index * 2 + (back ? 1 : 0) })
        write(node.item, back)
        add({ op: 'save', slot: node.index * 2 + (back ? 0 : 1) })
        return
      case 'look': {
        const step = add({ op: 'look', negative: node.negative, next: 0 })
        write(node.item, node.behind)
        add({ op: 'end' })
        step.next = steps.length
        return
      }
      case 'edge':
        add({ op: 'edge', at: node.at, everyLine: node.everyLine })
        return
      case 'word':
        add({ op: 'word', negative: node.negative, isWord: node.isWord })
        return
      case 'same':
        hasBackReferences = true
        add({ op: 'same', groups: node.groups, ignoreCase: node.ignoreCase, back })
        return
    }
  }

  function writeOptions(options: readonly RegexNode[], back: boolean): void {
    const jumps: { to: number }[] = []
    options.forEach((option, i) => {
      const choice = i < options.length - 1 ? split() : null
      if (choice) choice.first = steps.length
      write(option, back)
      if (!choice) return
      jumps.push(add({ op: 'jump', to: 0 }))
      choice.second = steps.length
    })
    for (const jump of jumps) jump.to = steps.length
  }

  type Repeat = Extract<RegexNode, { t: 'repeat' }>

  function writeRound({ item, firstGroup, lastGroup }: Repeat, back: boolean): void {
    if (lastGroup >= firstGroup) add({ op: 'forget', from: firstGroup * 2, to: lastGroup * 2 + 1 })
    write(item, back)
  }

  /** One more round that need not be; returns the choice whose way out is still open. */
  function writeOptionalRound(node: Repeat, back: boolean): { leave: (to: number) => void; at: number } {
    const at = steps.length
    const choice = split()
    const inside = steps.length
    if (canBeEmpty(node.item)) {
      const slot = slots++
      const around = loops
      add({ op: 'save', slot })
      loops = [...around, slot]
      writeRound(node, back)
      loops = around
      add({ op: 'moved', slot })
    } else writeRound(node, back)
    const leave = (to: number) => {
      choice.first = node.lazy ? to : inside
      choice.second = node.lazy ? inside : to
    }
    return { leave, at }
  }

  function writeRepeat(node: Repeat, back: boolean): void {
    for (let i = 0; i < node.min; i++) writeRound(node, back)
    if (node.max === Number.POSITIVE_INFINITY) {
      const { leave, at } = writeOptionalRound(node, back)
      add({ op: 'jump', to: at })
      leave(steps.length)
      return
    }
    const exits: ((to: number) => void)[] = []
    for (let i = node.min; i < node.max; i++) exits.push(writeOptionalRound(node, back).leave)
    for (const leave of exits) leave(steps.length)
  }

  write(root, false)
  add({ op: 'end' })
  return { steps, slots, splitIds, hasBackReferences }
}
