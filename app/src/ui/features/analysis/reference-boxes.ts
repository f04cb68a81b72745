// Reference boxes of dialogs that leave the sheet in use: the box that had the focus last takes the cells that are
// selected meanwhile. Clicking another kind of field ends that, until a reference box is clicked again.
import { readRef } from '../../../engine/analysis/references.ts'
import { quoteSheet, type RangeRef } from '../../../engine/core/index.ts'
import type { Rect } from '../../../engine/types.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { absoluteText, inp } from '../../widgets/dialogs.ts'
import type { Attributes } from '../../widgets/index.ts'

/** An absolute reference to cells, with the name of their sheet unless that is the base. */
export const refText = (sheet: Sheet, rect: Rect, base: Sheet | null): string =>
  (sheet === base ? '' : `${quoteSheet(sheet.name)}!`) + absoluteText(rect)

/** The reference boxes of one dialog. Release them when it closes, however that happens. */
export interface RefBoxes {
  /** A new box. */
  make(value?: string, attributes?: Attributes): HTMLInputElement
  /** A field of the dialog that takes no cells, unchanged. */
  other<T extends HTMLElement>(field: T): T
  /** Runs something that selects cells by itself: the boxes don't follow until it is done. */
  hold<T>(run: () => T | Promise<T>): Promise<T>
  release(): void
}

function makeBoxes(app: App, base: Sheet): RefBoxes {
  const boxes = new Set<EventTarget>()
  const before = app._refTarget
  let target: HTMLInputElement | null = null
  let isHeld = false

  const follow = (): void => {
    if (isHeld || !target?.isConnected) return
    target.value = app.sel.ranges.map(rect => refText(app.sheet, rect, base)).join(',')
    target.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const onFocus = ({ target: element }: FocusEvent): void => {
    if (!(element instanceof HTMLElement) || !element.closest('.dialog')) return
    target = element instanceof HTMLInputElement && boxes.has(element) ? element : null
  }
  /** After pointing at cells the keyboard is the box's again. */
  const goBack = ({ target: element }: PointerEvent): void => {
    const isPointing = element === app.grid.canvas && target?.isConnected && !target.closest('[hidden]')
    if (isPointing && !isHeld && !app.editor.active) target?.focus({ preventScroll: true })
  }
  app._refTarget = follow
  addEventListener('focusin', onFocus, true)
  addEventListener('pointerup', goBack)

  return {
    make(value = '', attributes = {}) {
      const box = inp(value, { ...attributes, class: `reference ${attributes.class ?? ''}`.trim() })
      boxes.add(box)
      return box
    },
    other: field => field,
    async hold(run) {
      isHeld = true
      try {
        return await run()
      } finally {
        isHeld = false
      }
    },
    release() {
      removeEventListener('focusin', onFocus, true)
      removeEventListener('pointerup', goBack)
      if (app._refTarget === follow) app._refTarget = before
    },
  }
}

const state: {
  /** Has the reference box in use take the selected cells. */
  _refTarget: (() => void) | null
} = { _refTarget: null }

const operations = {
  ...state,

  /** Reference boxes for a dialog that is about to open without a mask; `base` is the sheet it is about. */
  refBoxes(this: App, base?: Sheet): RefBoxes {
    return makeBoxes(this, base ?? this.sheet)
  },
  /** The cells that a text names; null when it is blank, undefined when it names none. */
  readRef(this: App, text: string, base?: Sheet): RangeRef | null | undefined {
    return readRef(text, base ?? this.sheet)
  },
}
type ReferenceBoxes = typeof operations
declare module '../../app.ts' {
  interface App extends ReferenceBoxes {}
}

export function installReferenceBoxes(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'afterSelect',
    'referenceBoxes',
    previous =>
      function () {
        previous.call(this)
        this._refTarget?.()
      },
  )
}
