// The rules for what may be typed into the cells of a range.
import { contains, holdsCell, overlaps } from '../../../core/rects.ts'
import { clearValidations, validate } from '../../../rules/placing.ts'
import type { Validation } from '../../../workbook/records.ts'
import type { MacroArgs, MacroValue, Runtime } from '../../language/index.ts'
import { arg, bool, err1004, type Member, type Members, ModelObject, members, num, str } from '../model-object.ts'
import type { XRange } from '../range/range.ts'

const TYPES: readonly string[] = ['any', 'whole', 'decimal', 'list', 'date', 'time', 'textLength', 'custom']
const STYLES = ['stop', 'warning', 'information'] as const
/** Comparisons by their numbers, from 1. */
export const OPERATORS: readonly string[] = ['between', 'notBetween', 'eq', 'ne', 'gt', 'lt', 'ge', 'le']

const place = (value: MacroValue, rt: Runtime): number => Math.round(num(value, rt))

type Texts = 'inputTitle' | 'inputMessage' | 'errorTitle' | 'errorMessage'
type Flags = 'inCellDropdown' | 'ignoreBlank' | 'showInput' | 'showError'

const flag = (key: Flags): Member<XValidation> => ({
  read: ({ rule }) => (rule ? rule[key] !== false : false),
  write: (validation, v, rt) => validation.change({ [key]: bool(v, rt) }),
})
const text = (key: Texts): Member<XValidation> => ({
  read: ({ rule }) => rule?.[key] ?? '',
  write: (validation, v, rt) => validation.change({ [key]: str(v, rt) }),
})

function add(validation: XValidation, args: MacroArgs, rt: Runtime): void {
  const { om, sheet, areas, first } = validation.range
  // Replaced by a new rule, a wider one stays whole below it.
  if (validation.cut?.after === sheet.validations) sheet.validations = validation.cut.before
  const type = TYPES[place(arg(args, 0, 'type') ?? 0, rt)] ?? 'any'
  const style = arg(args, 1, 'alertstyle')
  const operator = arg(args, 2, 'operator')
  const first1 = om.local(str(arg(args, 3, 'formula1'), rt))
  const second = str(arg(args, 4, 'formula2'), rt)
  const rule: Omit<Validation, 'range'> = { type }
  const op = operator === undefined ? undefined : OPERATORS[place(operator, rt) - 1]
  const errorStyle = style === undefined ? undefined : STYLES[place(style, rt) - 1]
  if (errorStyle && errorStyle !== 'stop') rule.errorStyle = errorStyle
  if (type === 'list') rule.source = first1
  else if (type === 'custom') rule.formula = first1.startsWith('=') ? first1 : `=${first1}`
  else {
    Object.assign(rule, { op: op ?? 'between', v1: first1.replace(/^=/, '') })
    if (second !== '') rule.v2 = second.replace(/^=/, '')
  }
  // It counts before wider rules that the cells have.
  validate(sheet, areas, rule, { r: first.r1, c: first.c1 })
  om.changed(sheet)
}

function formula1({ rule }: XValidation): string {
  if (rule?.type === 'list') return rule.source ?? ''
  return String((rule?.type === 'custom' ? rule.formula : rule?.v1) ?? '')
}

const MEMBERS = members<XValidation>({
  add: { call: add },
  delete: {
    call(validation) {
      const { om, sheet, areas } = validation.range
      const before = sheet.validations
      for (const area of areas) clearValidations(sheet, area)
      validation.cut = { before, after: sheet.validations }
      om.changed(sheet)
    },
  },
  type: {
    read({ rule }) {
      if (!rule) throw err1004()
      return TYPES.indexOf(rule.type)
    },
  },
  operator: { read: ({ rule }) => OPERATORS.indexOf(rule?.op ?? 'between') + 1 },
  alertstyle: { read: ({ rule }) => STYLES.indexOf(rule?.errorStyle ?? 'stop') + 1 },
  formula1: { read: formula1 },
  formula2: { read: ({ rule }) => String(rule?.v2 ?? '') },
  incelldropdown: flag('inCellDropdown'),
  ignoreblank: flag('ignoreBlank'),
  showinput: flag('showInput'),
  showerror: flag('showError'),
  inputtitle: text('inputTitle'),
  inputmessage: text('inputMessage'),
  errortitle: text('errorTitle'),
  errormessage: text('errorMessage'),
  imemode: { write: () => undefined },
  value: { read: () => true },
})

export class XValidation extends ModelObject {
  readonly range: XRange
  /** The sheet's rules before and after the range was freed of its own. */
  cut: { before: Validation[]; after: Validation[] } | null = null
  constructor(range: XRange) {
    super(range.om)
    this.range = range
  }
  override get typeName(): string {
    return 'Validation'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
  /** The rule of the first cell. */
  get rule(): Validation | undefined {
    const { r1, c1 } = this.range.first
    return this.range.sheet.validations.find(({ range }) => holdsCell(range, r1, c1))
  }
  /** Changes the range's own rules; one without any changes those that it meets. */
  change(changes: Partial<Validation>): void {
    const { om, sheet, areas } = this.range
    const own = sheet.validations.filter(rule => areas.some(area => contains(area, rule.range)))
    const met = own.length > 0 ? own : sheet.validations.filter(rule => areas.some(area => overlaps(area, rule.range)))
    for (const rule of met) Object.assign(rule, changes)
    if (met.length > 0) om.changed(sheet)
  }
}
