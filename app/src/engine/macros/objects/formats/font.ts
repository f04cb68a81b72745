// The font of cells.
import type { Style } from '../../../types.ts'
import type { MacroValue, Runtime } from '../../language/index.ts'
import { bgr, colorIndexHex, colorOrNone, nearestIndex, themeHex, tint } from '../colors.ts'
import { bool, type Member, type Members, ModelObject, members, num, str } from '../model-object.ts'
import { AUTOMATIC, NONE } from './interior.ts'
import type { StyleTarget } from './target.ts'

const flag = (key: 'bold' | 'italic' | 'strike'): Member<XFont> => ({
  read: ({ target }) => target.style[key] === true,
  write: ({ target }, v, rt) => target.format({ [key]: bool(v, rt) || null }),
})

/** Superscript and subscript exclude each other. */
const script = (key: 'sup' | 'sub', other: 'sup' | 'sub'): Member<XFont> => ({
  read: ({ target }) => target.style[key] === true,
  write: ({ target }, v, rt) => target.format(bool(v, rt) ? { [key]: true, [other]: null } : { [key]: null }),
})

const UNDERLINES: ReadonlyMap<number, NonNullable<Style['underline']>> = new Map([
  [2, 'single'],
  [-4119, 'double'],
  [4, 'singleAccounting'],
  [5, 'doubleAccounting'],
])
function underline(value: MacroValue, rt: Runtime): Style['underline'] | null {
  if (typeof value === 'boolean') return value ? 'single' : null
  const n = num(value, rt)
  return n === NONE || n === 0 ? null : (UNDERLINES.get(n) ?? 'single')
}
const underlineNumber = (kind: Style['underline']): number =>
  [...UNDERLINES].find(([, name]) => name === kind)?.[0] ?? NONE

function fontStyle({ bold, italic }: Style): string {
  if (bold) return italic ? 'Bold Italic' : 'Bold'
  return italic ? 'Italic' : 'Regular'
}

/** Points of texts whose format names no size. */
const USUAL_SIZE = 11

const ignored: Member<XFont> = { read: () => false, write: () => undefined }

const MEMBERS = members<XFont>({
  bold: flag('bold'),
  italic: flag('italic'),
  strikethrough: flag('strike'),
  superscript: script('sup', 'sub'),
  subscript: script('sub', 'sup'),
  underline: {
    read: ({ target }) => underlineNumber(target.style.underline),
    write: ({ target }, v, rt) => target.format({ underline: underline(v, rt) }),
  },
  size: {
    read: ({ target }) => target.style.size ?? USUAL_SIZE,
    write: ({ target }, v, rt) => target.format({ size: Math.min(409, Math.max(1, num(v, rt))) }),
  },
  name: {
    read: ({ target, om }) => target.style.font ?? om.env.defaultFont().name,
    write: ({ target }, v, rt) => target.format({ font: str(v, rt) }),
  },
  fontstyle: {
    read: ({ target }) => fontStyle(target.style),
    write({ target }, v, rt) {
      const text = str(v, rt).toLowerCase()
      target.format({ bold: text.includes('bold') || null, italic: text.includes('italic') || null })
    },
  },
  color: {
    read: ({ target }) => bgr(target.style.color),
    write: ({ target }, v, rt) => target.format({ color: colorOrNone(num(v, rt)) }),
  },
  colorindex: {
    read: ({ target: { style } }) => (style.color ? nearestIndex(style.color) : AUTOMATIC),
    write: ({ target }, v, rt) => target.format({ color: colorIndexHex(num(v, rt)) ?? null }),
  },
  themecolor: {
    read: font => font.theme,
    write(font, v, rt) {
      font.theme = num(v, rt)
      const color = themeHex(font.om.wb.theme, font.theme)
      if (color) font.target.format({ color })
    },
  },
  tintandshade: {
    read: () => 0,
    write({ target, theme, om }, v, rt) {
      const color = themeHex(om.wb.theme, theme)
      if (color) target.format({ color: tint(color, num(v, rt)) })
    },
  },
  themefont: { read: () => 0, write: () => undefined },
  outlinefont: ignored,
  shadow: ignored,
  background: ignored,
  parent: { read: ({ target }) => target },
  application: { read: ({ om }) => om.app },
})

export class XFont extends ModelObject {
  readonly target: StyleTarget
  /** The theme colour that this very object was given last; TintAndShade changes that one. */
  theme = 0
  constructor(target: StyleTarget) {
    super(target.om)
    this.target = target
  }
  override get typeName(): string {
    return 'Font'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
