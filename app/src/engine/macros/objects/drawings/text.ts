// The text of shapes, with its font.
import type { ShapeFont, ShapeObject } from '../../../drawing/records.ts'
import type { MacroValue } from '../../language/index.ts'
import { bgr, colorIndexHex, hexOf } from '../colors.ts'
import { bool, type Member, type Members, ModelObject, members, num, str } from '../model-object.ts'
import { XLooks } from '../records/looks.ts'
import type { ExcelOM } from '../root.ts'
import { XColorFormat } from './colors.ts'

const CENTER = -4108
const RIGHT = -4152
const LEFT = -4131
const BOTTOM = -4107
const TOP = -4160

/** Views of one shape's text. */
abstract class OfText extends ModelObject {
  readonly shape: ShapeObject
  readonly told: () => void
  constructor(om: ExcelOM, shape: ShapeObject, told: () => void) {
    super(om)
    this.shape = shape
    this.told = told
  }
  change(changes: Partial<ShapeObject>): void {
    Object.assign(this.shape, changes)
    this.told()
  }
  changeFont(changes: ShapeFont): void {
    this.change({ font: { ...this.shape.font, ...changes } })
  }
}

const looks: Member<OfText> = { read: () => new XLooks(), write: () => undefined }

// ---- font ----

const flag = (key: 'bold' | 'italic' | 'underline'): Member<XShapeFont> => ({
  read: ({ shape }) => shape.font?.[key] === true,
  write: (font, v, rt) => font.changeFont({ [key]: bool(v, rt) }),
})

const FONT = members<XShapeFont>({
  size: { read: ({ shape }) => shape.font?.size ?? 11, write: (font, v, rt) => font.changeFont({ size: num(v, rt) }) },
  bold: flag('bold'),
  italic: flag('italic'),
  underline: flag('underline'),
  color: {
    read: ({ shape }) => bgr(shape.font?.color),
    write: (font, v, rt) => font.changeFont({ color: hexOf(num(v, rt)) }),
  },
  name: {
    read: ({ shape }) => shape.font?.name ?? 'Calibri',
    write(font, v, rt) {
      // Names such as +mn-lt mean the font of the theme, which texts have anyway.
      const name = str(v, rt)
      if (!name.startsWith('+')) font.changeFont({ name })
    },
  },
  colorindex: {
    read: () => -4105,
    write: (font, v, rt) => font.changeFont({ color: colorIndexHex(num(v, rt)) ?? '#000000' }),
  },
  fontstyle: {
    read: () => 'Regular',
    write(font, v, rt) {
      const words = str(v, rt).toLowerCase()
      font.changeFont({ bold: words.includes('bold'), italic: words.includes('italic') })
    },
  },
  namecomplexscript: looks,
  namefareast: looks,
  nameascii: looks,
  strikethrough: looks,
  superscript: looks,
  subscript: looks,
  outlinefont: looks,
  shadow: looks,
  tintandshade: looks,
  themefont: looks,
  // The colour of letters, as text of drawing objects is recorded.
  fill: { read: font => new XFontFill(font.om, font.shape, font.told) },
})

class XShapeFont extends OfText {
  override get typeName(): string {
    return 'Font'
  }
  override get members(): Members<ModelObject> {
    return FONT
  }
}

const FONT_FILL = members<XFontFill>({
  forecolor: {
    read: fill =>
      new XColorFormat(fill.om, {
        read: () => fill.shape.font?.color,
        write: color => fill.changeFont({ color: color ?? '#000000' }),
      }),
  },
  visible: { read: () => -1, write: () => undefined },
  transparency: { read: () => 0, write: () => undefined },
  solid: { call: () => undefined },
})

class XFontFill extends OfText {
  override get typeName(): string {
    return 'FillFormat'
  }
  override get members(): Members<ModelObject> {
    return FONT_FILL
  }
}

// ---- characters ----

const text: Member<XTextRange> = {
  read: ({ shape }) => shape.text ?? '',
  // A text of its own takes the place of a cell's.
  write(range, v, rt) {
    delete range.shape.textCell
    delete range.shape.textPlace
    return range.change({ text: str(v, rt).replace(/\r\n?/g, '\n') })
  },
}

const ALIGNMENTS = ['l', 'c', 'r'] as const

const TEXT = members<XTextRange>({
  text,
  caption: text,
  count: { read: ({ shape }) => (shape.text ?? '').length },
  length: { read: ({ shape }) => (shape.text ?? '').length },
  font: { read: ({ om, shape, told }) => new XShapeFont(om, shape, told) },
  characters: { call: range => range },
  paragraphformat: { read: ({ om, shape, told }) => new XParagraphs(om, shape, told) },
})

export class XTextRange extends OfText {
  override get typeName(): string {
    return 'Characters'
  }
  override get members(): Members<ModelObject> {
    return TEXT
  }
  override defaultGet(): MacroValue {
    return this.shape.text ?? ''
  }
}

const PARAGRAPHS = members<XParagraphs>({
  alignment: {
    read: ({ shape }) => ALIGNMENTS.indexOf(shape.align ?? 'l') + 1,
    write: (format, v, rt) => format.change({ align: ALIGNMENTS[num(v, rt) - 1] ?? 'l' }),
  },
  firstlineindent: looks,
  leftindent: looks,
  spacebefore: looks,
  spaceafter: looks,
  spacewithin: looks,
})
class XParagraphs extends OfText {
  override get typeName(): string {
    return 'ParagraphFormat'
  }
  override get members(): Members<ModelObject> {
    return PARAGRAPHS
  }
}

// ---- frame ----

const characters: Member<XTextFrame> = { call: ({ om, shape, told }) => new XTextRange(om, shape, told) }

const FRAME = members<XTextFrame>({
  characters,
  textrange: { read: ({ om, shape, told }) => new XTextRange(om, shape, told) },
  hastext: { read: ({ shape }) => Boolean(shape.text) },
  horizontalalignment: {
    read({ shape }) {
      const align = shape.align ?? (shape.textBox ? 'l' : 'c')
      return align === 'c' ? CENTER : align === 'r' ? RIGHT : LEFT
    },
    write(frame, v, rt) {
      const n = num(v, rt)
      frame.change({ align: n === CENTER ? 'c' : n === RIGHT ? 'r' : 'l' })
    },
  },
  verticalalignment: {
    read({ shape }) {
      const align = shape.valign ?? (shape.textBox ? 't' : 'm')
      return align === 'm' ? CENTER : align === 'b' ? BOTTOM : TOP
    },
    write(frame, v, rt) {
      const n = num(v, rt)
      frame.change({ valign: n === CENTER ? 'm' : n === BOTTOM ? 'b' : 't' })
    },
  },
  verticalanchor: {
    read: ({ shape }) => (shape.valign === 'm' ? 3 : shape.valign === 'b' ? 4 : 1),
    write(frame, v, rt) {
      const n = num(v, rt)
      frame.change({ valign: n === 3 ? 'm' : n === 4 ? 'b' : 't' })
    },
  },
  wordwrap: {
    read: ({ shape }) => shape.wrap !== false,
    write: (frame, v, rt) => frame.change({ wrap: bool(v, rt) }),
  },
  autosize: looks,
  marginleft: looks,
  margintop: looks,
  marginright: looks,
  marginbottom: looks,
  orientation: looks,
})

export class XTextFrame extends OfText {
  override get typeName(): string {
    return 'TextFrame'
  }
  override get members(): Members<ModelObject> {
    return FRAME
  }
}
