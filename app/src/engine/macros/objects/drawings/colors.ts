// Fill, line and colour of drawing objects.
import type { IconObject, PictureObject, ShapeObject } from '../../../drawing/records.ts'
import { COLOR_KEYS, type ColorRole } from '../../../styles/themes.ts'
import type { MacroArgs, MacroResult, MacroValue, Runtime } from '../../language/index.ts'
import { bgr, hexOf, tint } from '../colors.ts'
import { bool, type Member, type Members, ModelObject, members, noSuch, num } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'

/** A colour of a record, with what to do when a macro changes it. */
export interface Paint {
  read(): string | null | undefined
  write(color: string | null): void
}

/** Theme colours by their numbers, from 1; drawing objects count text before paper. */
const THEME: readonly ColorRole[] = [...COLOR_KEYS, ...COLOR_KEYS.slice(0, 4)]

const tinted: Member<XColorFormat> = {
  read: () => 0,
  write({ paint }, v, rt) {
    const color = paint.read()
    const by = num(v, rt)
    if (color && by !== 0) paint.write(tint(color, by))
  },
}
const ignored: Member<XColorFormat> = { read: () => 0, write: () => undefined }

const COLOR = members<XColorFormat>({
  rgb: { read: ({ paint }) => bgr(paint.read()), write: ({ paint }, v, rt) => paint.write(hexOf(num(v, rt))) },
  objectthemecolor: {
    read: () => 0,
    write({ om, paint }, v, rt) {
      const role = THEME[num(v, rt) - 1]
      if (role) paint.write(`#${om.wb.theme.colors[role].toLowerCase()}`)
    },
  },
  schemecolor: ignored,
  type: ignored,
  brightness: tinted,
  tintandshade: tinted,
})

export class XColorFormat extends ModelObject {
  readonly paint: Paint
  constructor(om: ExcelOM, paint: Paint) {
    super(om)
    this.paint = paint
  }
  override get typeName(): string {
    return 'ColorFormat'
  }
  override get members(): Members<ModelObject> {
    return COLOR
  }
  override defaultGet(): MacroValue {
    return bgr(this.paint.read())
  }
}

/** What has a fill or a line. */
export type Painted = ShapeObject | IconObject | PictureObject

const USUAL = '#4472c4'
const DASHES = ['dot', 'dot', 'dash', 'dashDot', 'dashDot', 'longDash', 'dashDot'] as const

/** Members that only lines have. */
const ofLine = (name: string, member: Member<XFillFormat>): Member<XFillFormat> => ({
  read(fill, rt) {
    if (!fill.isLine) throw noSuch('FillFormat', name)
    return member.read!(fill, rt)
  },
  write(fill, v, rt, args) {
    if (!fill.isLine) throw noSuch('FillFormat', name)
    return member.write!(fill, v, rt, args)
  },
})
const color: Member<XFillFormat> = { read: ({ om, paint }) => new XColorFormat(om, paint) }

const FILL = members<XFillFormat>({
  forecolor: color,
  backcolor: { read: ({ om }) => new XColorFormat(om, { read: () => null, write: () => undefined }) },
  visible: {
    read: ({ paint }) => (paint.read() ? -1 : 0),
    write({ paint }, v, rt) {
      if (!bool(v, rt)) paint.write(null)
      else if (!paint.read()) paint.write(USUAL)
    },
  },
  weight: ofLine('weight', {
    read: ({ record }) => (record.kind === 'icon' ? 1 : (record.lineW ?? 1)),
    write(fill, v, rt) {
      if (fill.record.kind !== 'icon') fill.record.lineW = num(v, rt)
      fill.told()
    },
  }),
  dashstyle: ofLine('dashstyle', {
    read: () => 1,
    write(fill, v, rt) {
      const dash = DASHES[num(v, rt) - 2]
      if (fill.record.kind !== 'shape') return
      if (dash) fill.record.dash = dash
      else delete fill.record.dash
      fill.told()
    },
  }),
  transparency: {
    read: ({ record, isLine }) => (record.kind === 'shape' && !isLine ? 1 - (record.fillAlpha ?? 1) : 0),
    write(fill, v, rt) {
      if (fill.record.kind !== 'shape' || fill.isLine) return
      fill.record.fillAlpha = Math.min(1, Math.max(0, 1 - num(v, rt)))
      fill.told()
    },
  },
  solid: { call: () => undefined, write: () => undefined },
})

export class XFillFormat extends ModelObject {
  readonly record: Painted
  readonly isLine: boolean
  readonly told: () => void
  constructor(om: ExcelOM, record: Painted, isLine: boolean, told: () => void) {
    super(om)
    this.record = record
    this.isLine = isLine
    this.told = told
  }
  get paint(): Paint {
    const { record, isLine, told } = this
    return {
      read: () => (isLine ? (record.kind === 'icon' ? null : record.line) : record.kind === 'pic' ? null : record.fill),
      write(value) {
        if (isLine && record.kind !== 'icon') record.line = value
        else if (!isLine && record.kind !== 'pic') record.fill = value
        told()
      },
    }
  }
  override get typeName(): string {
    return this.isLine ? 'LineFormat' : 'FillFormat'
  }
  override get members(): Members<ModelObject> {
    return FILL
  }
  override unknown(name: string, _args: MacroArgs, _rt: Runtime): MacroResult {
    throw noSuch('FillFormat', name)
  }
  override unknownWrite(name: string, _args: MacroArgs, _value: MacroValue, _rt: Runtime): MacroResult {
    throw noSuch('FillFormat', name)
  }
}
