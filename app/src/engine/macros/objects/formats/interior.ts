// The fill of cells.
import type { StylePatch } from '../../../types.ts'
import type { MacroValue } from '../../language/index.ts'
import { bgr, colorIndexHex, colorOrNone, nearestIndex, themeHex, tint } from '../colors.ts'
import { type Member, type Members, ModelObject, members, num } from '../model-object.ts'
import type { StyleTarget } from './target.ts'

export const NONE = -4142
export const AUTOMATIC = -4105
const WHITE = 16_777_215
const SOLID = 1

/** One colour instead of whatever fills the cells. */
const filled = (fill: string | null | undefined): StylePatch => ({ fill: fill ?? null, pattern: null, gradient: null })

const ignored: Member<XInterior> = { read: () => 0, write: () => undefined }

function setPattern({ target }: XInterior, value: MacroValue): void {
  const pattern = num(value, null)
  if (pattern === NONE) target.format(filled(null))
  else if (pattern !== SOLID && pattern !== AUTOMATIC && !target.style.fill) target.format(filled('#c0c0c0'))
}

function setTint(interior: XInterior, value: MacroValue): void {
  const { target, theme, om } = interior
  const by = num(value, null)
  const color = themeHex(om.wb.theme, theme)
  if (color) target.format(filled(tint(color, by)))
  else if (by !== 0 && target.style.fill) target.format(filled(tint(target.style.fill, by)))
}

const MEMBERS = members<XInterior>({
  color: {
    read: ({ target: { style } }) => (style.fill ? bgr(style.fill) : WHITE),
    write: ({ target }, v, rt) => target.format(filled(colorOrNone(num(v, rt)))),
  },
  colorindex: {
    read: ({ target: { style } }) => (style.fill ? nearestIndex(style.fill) : NONE),
    write: ({ target }, v, rt) => target.format(filled(colorIndexHex(num(v, rt)))),
  },
  pattern: { read: ({ target: { style } }) => (style.fill ? SOLID : NONE), write: setPattern },
  themecolor: {
    read: interior => interior.theme,
    write(interior, v, rt) {
      interior.theme = num(v, rt)
      const color = themeHex(interior.om.wb.theme, interior.theme)
      if (color) interior.target.format(filled(color))
    },
  },
  tintandshade: { read: () => 0, write: setTint },
  patterncolorindex: { read: () => AUTOMATIC, write: () => undefined },
  patterncolor: ignored,
  patterntintandshade: ignored,
  patternthemecolor: ignored,
  gradient: { write: () => undefined },
  invertifnegative: ignored,
  parent: { read: ({ target }) => target },
  application: { read: ({ om }) => om.app },
})

export class XInterior extends ModelObject {
  readonly target: StyleTarget
  /** The theme colour that this very object was given last; TintAndShade changes that one. */
  theme = 0
  constructor(target: StyleTarget) {
    super(target.om)
    this.target = target
  }
  override get typeName(): string {
    return 'Interior'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
