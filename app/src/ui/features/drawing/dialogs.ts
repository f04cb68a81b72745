// Dialogs of drawing objects: size, look and alternative text. They show the first selected object; what is changed
// there changes for all of them, and they keep the rest.
import { placementOf } from '../../../engine/drawing/follow-cells.ts'
import type { DrawingObject, LineDash } from '../../../engine/drawing/records.ts'
import { inCircle } from '../../../engine/drawing/shape/boxes.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { PLACEMENTS } from '../../sheet/anchors.ts'
import { chk, colorField, complain, field, fields, group, num, sel, stack } from '../../widgets/dialogs.ts'
import { askForText } from '../../window/open-texts.ts'
import { isLineObject } from './frames.ts'
import { kindOf } from './kinds.ts'
import { inches, pixels, resize } from './size-boxes.ts'

const DASHES: readonly [LineDash | 'solid', string][] = [
  ['solid', 'Solid'],
  ['dot', 'Dots'],
  ['dash', 'Dashes'],
  ['longDash', 'Long Dashes'],
  ['dashDot', 'Dash and Dot'],
]

const EFFECTS = [
  ['theme', "The theme's"],
  ['none', 'None'],
  ['shadow', 'Shadow'],
  ['glow', 'Glow'],
] as const
type Effect = (typeof EFFECTS)[number][0]

function effectOf(o: DrawingObject): Effect {
  const effects = o.kind === 'shape' || o.kind === 'pic' ? o.effects : undefined
  if (!effects) return 'theme'
  return effects.shadow ? 'shadow' : effects.glow ? 'glow' : 'none'
}

/** Tells later whether a control has another value than now. */
function watched(control: { readonly value: unknown }): () => boolean {
  const { value } = control
  return () => control.value !== value
}

function setEffect(o: DrawingObject, effect: Effect): void {
  if (o.kind !== 'shape' && o.kind !== 'pic') return
  if (effect === 'theme') Reflect.deleteProperty(o, 'effects')
  else
    o.effects = effect === 'shadow' ? { shadow: true } : effect === 'glow' ? { glow: o.effects?.glow ?? '#f6b26b' } : {}
}

const operations = {
  async objSizeDialog(this: App): Promise<void> {
    const [first] = this.selectedObjs()
    if (!first || this.drawingsLocked([first])) return
    const height = num(inches(first.h), { min: 0, step: 0.1 })
    const width = num(inches(first.w), { min: 0, step: 0.1 })
    const turn = num(Math.round(first.rot ?? 0), { step: 15 })
    const [lock, keeps] = chk('Lock aspect ratio', first.lockAspect === true)
    const placement = sel(PLACEMENTS, placementOf(first))
    const ratio = first.h > 0 ? first.w / first.h : 0
    /** The side that the other one follows; null when each is as it stands there. */
    let leading: 'w' | 'h' | null = null
    height.addEventListener('input', () => {
      leading = keeps.checked && ratio > 0 ? 'h' : null
      if (leading) width.value = String(Math.round(Number(height.value) * ratio * 100) / 100)
    })
    width.addEventListener('input', () => {
      leading = keeps.checked && ratio > 0 ? 'w' : null
      if (leading) height.value = String(Math.round((Number(width.value) / ratio) * 100) / 100)
    })
    const isUsable = (box: HTMLInputElement): boolean => {
      const size = Number(box.value)
      const least = isLineObject(first) ? 0 : 0.01
      return (box.value !== '' && size >= least && size <= 100) || complain(box, 'Enter a size up to 100 inches.')
    }
    const body = fields(
      field('Height:', height, 'inches'),
      field('Width:', width, 'inches'),
      kindOf(first).turns && field('Rotation:', turn, 'degrees'),
      lock,
      field('Placement:', placement),
    )
    const isNew = { h: watched(height), w: watched(width), turn: watched(turn), placement: watched(placement) }
    if (!(await this.dialogs.form('Size and Properties', body, { check: () => isUsable(height) && isUsable(width) })))
      return
    const wasLocked = first.lockAspect === true
    this.objAct('Size', o => {
      // What was not typed keeps its exact pixels; in proportion, each object follows its own.
      for (const [side, box] of [['h', height] as const, ['w', width] as const]) {
        if (isNew[side]() && (leading ?? side) === side) resize(o, side, pixels(box.value), leading !== null)
      }
      if (isNew.turn() && kindOf(o).turns && Number.isFinite(Number(turn.value))) {
        const rot = inCircle(Number(turn.value))
        if (rot) o.rot = rot
        else Reflect.deleteProperty(o, 'rot')
      }
      const chosen = PLACEMENTS.find(([value]) => value === placement.value)?.[0]
      if (isNew.placement() && chosen) o.placement = chosen
      if (keeps.checked === wasLocked) return
      if (keeps.checked || o.kind === 'pic') o.lockAspect = keeps.checked
      else Reflect.deleteProperty(o, 'lockAspect')
    })
  },

  async formatObjDialog(this: App): Promise<void> {
    const [first] = this.selectedObjs()
    if (!first || this.drawingsLocked([first])) return
    const { label, format } = kindOf(first)
    if (format) {
      format(this, first)
      return
    }
    const filled = (first.kind === 'shape' && !isLineObject(first)) || first.kind === 'icon' ? first : null
    const lined = first.kind === 'shape' || first.kind === 'pic' ? first : null
    const fill = colorField(filled?.fill ?? null, 'No Fill')
    const clear = num(Math.round((1 - (first.kind === 'shape' ? (first.fillAlpha ?? 1) : 1)) * 100), {
      min: 0,
      max: 100,
      step: 5,
    })
    const line = colorField(lined?.line ?? null, 'No Line')
    const width = num(lined?.lineW ?? 1, { min: 0.25, max: 20, step: 0.25 })
    const dash = sel(DASHES, (first.kind === 'shape' && first.dash) || 'solid')
    const effect = sel(EFFECTS, effectOf(first))
    const body = stack(
      filled &&
        group(
          'Fill',
          fields(field('Color:', fill.element), first.kind === 'shape' && field('Transparency:', clear, '%')),
        ),
      lined &&
        group(
          'Line',
          fields(
            field('Color:', line.element),
            field('Width:', width, 'pt'),
            first.kind === 'shape' && field('Dashes:', dash),
          ),
        ),
      lined && group('Effects', fields(field('Effect:', effect))),
    )
    const inRange = (box: HTMLInputElement, low: number, high: number): boolean =>
      (box.value !== '' && Number(box.value) >= low && Number(box.value) <= high) ||
      complain(box, `Enter a number from ${low} to ${high}.`)
    const title = `Format ${label}`
    const check = (): boolean => (!filled || inRange(clear, 0, 100)) && (!lined || inRange(width, 0.25, 20))
    if (!filled && !lined) {
      await this.objSizeDialog()
      return
    }
    const isNew = {
      fill: watched(fill),
      clear: watched(clear),
      line: watched(line),
      width: watched(width),
      dash: watched(dash),
      effect: watched(effect),
    }
    if (!(await this.dialogs.form(title, body, { check }))) return
    this.objAct(title, o => {
      const isFilled = o.kind === 'icon' || (o.kind === 'shape' && !isLineObject(o))
      if (isFilled && isNew.fill()) o.fill = fill.value
      if (isFilled && o.kind === 'shape' && isNew.clear()) {
        const alpha = 1 - Number(clear.value) / 100
        if (alpha < 1) o.fillAlpha = alpha
        else Reflect.deleteProperty(o, 'fillAlpha')
      }
      if (o.kind !== 'shape' && o.kind !== 'pic') return
      if (isNew.line()) o.line = line.value
      if (isNew.width()) o.lineW = Number(width.value)
      if (isNew.dash() && o.kind === 'shape') {
        const chosen = DASHES.find(([value]) => value === dash.value)?.[0]
        if (chosen && chosen !== 'solid') o.dash = chosen
        else Reflect.deleteProperty(o, 'dash')
      }
      const chosen = EFFECTS.find(([value]) => value === effect.value)?.[0]
      if (isNew.effect() && chosen) setEffect(o, chosen)
    })
  },

  async objAltText(this: App): Promise<void> {
    const [first] = this.selectedObjs()
    if (!first || this.drawingsLocked([first])) return
    const { id } = first
    const question = "Describe this object in a sentence or two for people who can't see it:"
    await askForText(this, 'Alt Text', question, first.alt ?? '', text =>
      this.objAct('Alt Text', o => {
        if (o.id !== id) return
        if (text.trim()) o.alt = text.trim()
        else Reflect.deleteProperty(o, 'alt')
      }),
    )
  },
}
type ObjectDialogs = typeof operations
declare module '../../app.ts' {
  interface App extends ObjectDialogs {}
}

export function installObjectDialogs(app: typeof App): void {
  extend(app, operations)
}
