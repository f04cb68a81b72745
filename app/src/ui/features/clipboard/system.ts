// The system's clipboard as a window uses it. What is copied here begins with a mark of its own there: as long as
// that stands, pasting brings the cells and drawings themselves, and nothing is read back. Other windows of the
// program get them packed as a small workbook, other programs as text, table or picture. Of many cells these
// follow while the person goes on.
import type { ClipContent, ClipCopy } from '../../../../bridge.ts'
import { areaOf, MAX_COLS, MAX_ROWS } from '../../../engine/core/index.ts'
import { pause, utf8Bytes, utf8Text } from '../../../engine/core/platform.ts'
import { type Carried, carriedText, Departure, unpack } from '../../../engine/edit/blocks/carried.ts'
import type { Block, Picked } from '../../../engine/edit/blocks/index.ts'
import { deflateRaw, inflateRaw } from '../../../engine/files/package/zip.ts'
import type { Rect } from '../../../engine/types.ts'
import { atOnce } from '../../../engine/workbook/record.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { toast } from '../../widgets/index.ts'
import { inSlices } from '../../window/lasting.ts'
import { copiedText, copying } from './copied-text.ts'

/** Copied cells, as they are read for this window. */
export interface CopiedCells {
  sheet: Sheet
  range: Rect
  picked: Picked | null
  /** Whole rows, or whole columns, were selected. */
  areRows: boolean
  areCols: boolean
  /** They are to be moved. */
  cut?: boolean
}

/** What is on the clipboard. */
export type OnClipboard = { isOwn: true } | ({ isOwn: false } & Partial<ClipContent>)

/** At most this many cells are ready for other programs at once. */
const FEW = 5000
/** A packed copy that would take more memory than this is none that a window made. */
const MOST_BYTES = 1_000_000_000

/** Some systems change the ends of lines. */
const isSameText = (a: string, b: string): boolean => a.replaceAll('\r', '') === b.replaceAll('\r', '')

/** What was packed behind the mark of a copy; empty for a mark alone. */
const packedIn = (own = ''): string => own.slice(own.indexOf(' ') + 1 || own.length)

/** A mark behind which nothing will follow: others need not wait for it. */
const nothingMore = (mark: string): string => `${mark} `

const newMark = (): string => crypto.randomUUID().replaceAll('-', '')

/** What other windows read of a copy, behind its mark. */
async function packed({ filePath }: App, mark: string, carried: Carried): Promise<string> {
  const pieces: string[] = []
  let since = performance.now()
  for (const piece of carriedText({ ...carried, ...(filePath !== null && { filePath }) })) {
    pieces.push(piece)
    if (performance.now() - since < 25) continue
    await pause()
    since = performance.now()
  }
  return `${mark} ${(await deflateRaw(utf8Bytes(pieces.join('')))).toBase64()}`
}

async function readPacked(data: string): Promise<Carried | null> {
  const bytes = await inflateRaw(Uint8Array.fromBase64(data), undefined, MOST_BYTES)
  return inSlices(unpack(utf8Text(bytes)), () => undefined)
}

/**
 * What another window has copied; null for anything else that a program may have written there. What is typed meanwhile
 * comes after it.
 */
export async function unpacked(own: string | undefined): Promise<Carried | null> {
  const data = packedIn(own)
  if (data === '') return null
  try {
    return await keysWaitFor(readPacked(data))
  } catch (failure) {
    console.error(failure)
    return null
  }
}

const state: {
  /** Tells what was copied last in this window from everything else on the clipboard; empty when that is nothing. */
  copyMark: string
  /** The text that other programs get of it: some keepers of the clipboard drop everything else. */
  copyText: string
  /** Settles when the clipboard has the mark: what is read there before may be older. */
  clipWritten: Promise<unknown>
  /** Settles when other programs can paste it, too. */
  clipComplete: Promise<unknown>
} = { copyMark: '', copyText: '', clipWritten: Promise.resolve(), clipComplete: Promise.resolve() }

const operations = {
  ...state,

  /**
   * Keeps copied cells as they are now. The function that it returns puts them on the
   * clipboard, and fails when it can't.
   */
  keepCells(this: App, block: Block, cells: CopiedCells): () => Promise<void> {
    const { sheet, range, picked, areRows, areCols, cut = false } = cells
    const { stamp } = sheet
    const whole = { areRows: areRows && !picked, areCols: areCols && !picked }
    const { r1, c1, r2, c2 } = block.rect
    const reach = {
      r1: whole.areCols ? 0 : r1,
      c1: whole.areRows ? 0 : c1,
      r2: whole.areCols ? MAX_ROWS - 1 : r2,
      c2: whole.areRows ? MAX_COLS - 1 : c2,
    }
    const departure = new Departure(block, reach, { ...whole, isCut: cut })
    return async () => {
      const mark = newMark()
      Object.assign(this, { copyMark: mark, copyText: '' })
      if (areaOf(block.rect) > FEW) {
        this.clipWritten = this.api.clipWrite({ own: mark })
        this.clipComplete = this.clipWritten.then(
          () => completeCopy(this, mark, departure),
          () => {},
        )
      } else {
        const carried = atOnce(departure.pack())
        // Cells tell best how they look as long as they are the same.
        const isSame = sheet.stamp === stamp
        const content = isSame
          ? copiedText(this, sheet, range, picked)
          : copiedText(this, carried.sheet, carried.range!)
        this.copyText = content.text
        this.clipWritten = packed(this, mark, carried).then(own => writeOrTell(this, { ...content, own }, AS_SHOWN))
        this.clipComplete = this.clipWritten
      }
      await this.clipWritten
    }
  },
  /** Puts a picture of drawings there, and the drawings themselves for other windows of the program. */
  offerPicture(this: App, picture: string | null, carried: Carried | null = null): Promise<void> {
    const mark = newMark()
    Object.assign(this, { copyMark: mark, copyText: '' })
    const write = async (): Promise<void> => {
      const own = carried ? await packed(this, mark, carried) : nothingMore(mark)
      const isThere = picture !== null && (await this.api.clipWriteImage?.(picture, own).catch(() => false))
      if (!isThere) await writeOrTell(this, { own }, DRAWINGS_STAY).catch(() => {})
    }
    const written = write()
    this.clipWritten = written
    this.clipComplete = written
    return written
  },

  /** Whether cells were copied last, in this window or in another one. */
  async hasCopiedCells(this: App): Promise<boolean> {
    const now = await this.clipboardNow(this.clip?.active === true)
    return now.isOwn || (packedIn(now.own) !== '' && (this.clip?.isApart === true || !this.isOwnCopy(now.own)))
  },
  /** Whether the program's own text on the clipboard is that of the last copy in this window. */
  isOwnCopy(this: App, own = ''): boolean {
    return this.copyMark !== '' && own.startsWith(this.copyMark)
  },
  /** All that is on the clipboard. */
  async clipboardContent(this: App): Promise<Partial<ClipContent>> {
    await keysWaitFor(this.clipComplete).catch(() => {})
    return keysWaitFor(this.api.clipRead()).catch(() => ({}))
  },
  /**
   * What is on the clipboard; `isWanted` when something is kept here that was copied in this window: that isn't read
   * back.
   */
  async clipboardNow(this: App, isWanted: boolean): Promise<OnClipboard> {
    await keysWaitFor(this.clipWritten).catch(() => {})
    const { copyText } = this
    const mark = isWanted ? this.copyMark : ''
    // Without the system's clipboard, what was copied here is all there is.
    const content = await keysWaitFor(readWhole(this, mark)).catch(() => null)
    if (!content) return isWanted ? { isOwn: true } : { isOwn: false }
    const { text = '', html, image, own } = content
    // An empty clipboard is no copy of ours.
    const isEmpty = !text && !html && !image
    const isKept = own ? this.isOwnCopy(own) : isEmpty || (copyText !== '' && isSameText(text, copyText))
    return content.isHeld || (mark !== '' && isKept) ? { isOwn: true } : { ...content, isOwn: false }
  },
}
type SystemClipboard = typeof operations
declare module '../../app.ts' {
  interface App extends SystemClipboard {}
}

/** Milliseconds after which another look is taken for what another window is still writing, and after which none is. */
const LOOK_AGAIN = 100
const LONGEST = 20_000

/** Reads the clipboard; of a large copy in another window there may be only its mark yet. */
async function readWhole({ api }: App, mark: string): Promise<Partial<ClipContent>> {
  for (const end = Date.now() + LONGEST; ; ) {
    const content = await api.clipRead(mark)
    const { own, text, html, image } = content
    const isComing = own && !own.includes(' ') && !text && !html && !image && !(mark && own.startsWith(mark))
    if (!isComing || Date.now() > end) return content
    await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN))
  }
}

const AS_SHOWN =
  'This is too much for other workbooks: there the cells arrive as they show, without formulas, formats and pictures. In this window you can paste them whole.'
const DRAWINGS_STAY = 'This is too much for other workbooks. You can paste it in this window.'

/** Writes a copy, and says so when there is no room for what other workbooks read of it. */
async function writeOrTell({ api }: App, copy: ClipCopy, notice: string): Promise<void> {
  if (!(await api.clipWrite(copy))) toast(notice, 8000)
}

/** Gives other programs and windows their forms of a copy; says when there is too much for them. */
async function completeCopy(app: App, mark: string, departure: Departure): Promise<void> {
  try {
    await writeForms(app, mark, departure)
  } catch (failure) {
    console.error(failure)
    toast('These cells are too many for other programs. You can paste them in this window.', 8000)
    await app.api.clipWrite({ own: nothingMore(mark), completes: mark }).catch(() => {})
  }
}

/** Writes them, unless something else has been copied since. */
async function writeForms(app: App, mark: string, departure: Departure): Promise<void> {
  const isLast = (): boolean => app.copyMark === mark
  const carried = await inSlices(departure.pack(), () => undefined)
  if (!isLast()) return
  const content = await inSlices(copying(app, carried.sheet, carried.range!), () => undefined)
  const own = await packed(app, mark, carried)
  if (!isLast()) return
  app.copyText = content.text
  await writeOrTell(app, { ...content, own, completes: mark }, AS_SHOWN)
}

/** Waits for something, but not for ever. */
async function awaitFor(ms: number, something: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise(resolve => {
    timer = setTimeout(resolve, ms)
  })
  await Promise.race([something.catch(() => {}), late])
  clearTimeout(timer)
}

export function installSystemClipboard(app: typeof App): void {
  extend(app, operations)
  wrap(app, 'requestClose', 'clipboard', close => {
    return async function (atOnce) {
      // What was copied stays on the clipboard when its window is gone: others wait as long for it.
      if (!atOnce) await awaitFor(LONGEST, this.clipComplete)
      await close.call(this, atOnce)
    }
  })
}
