// The pane for number formats. Each category shows its own options and turns them into a code, which a sample
// of the active cell shows at once. Only a pane that was used changes anything: opening it may already
// have put the nearest code it offers in the place of the cell's own.
import { CUSTOM_FORMATS, formatCategory, formatValue, TEXT_FORMAT } from '../../../../engine/format/index.ts'
import type { CellValue } from '../../../../engine/types.ts'
import { chk, field, fields, inp, num, remark, rowList, sel, stack } from '../../../widgets/dialogs.ts'
import { $, el } from '../../../widgets/index.ts'
import {
  CATEGORIES,
  type Category,
  codeOf,
  firstCode,
  type NumberOptions,
  optionsOf,
  SYMBOLS,
  TYPE_LISTS,
  type TypeList,
  withNegatives,
} from './number-codes.ts'
import type { Pane, Start } from './start.ts'

const NOTES: { readonly [category in Category]?: string } = {
  General: 'General format cells have no specific number format.',
  Text: 'Text format cells are treated as text even when a number is in the cell. The cell is displayed exactly as entered.',
}

const NEGATIVES = [0, 1, 2, 3] as const

function categoryOf(code: string): Category {
  const name = formatCategory(code).replace(/^(?:Short|Long) /, '')
  return CATEGORIES.find(category => category === name) ?? 'Custom'
}

class NumberPane {
  private readonly value: CellValue
  private readonly sample = el('output', { class: 'formatSample' })
  private readonly side = el('div', { class: 'stack' })
  private category: Category
  private code: string
  private isUsed = false
  readonly element: HTMLElement

  constructor({ value, style }: Start) {
    this.value = value
    this.code = style.numFmt ?? 'General'
    this.category = categoryOf(this.code)
    const categories = rowList(
      CATEGORIES.map(category => [category, category]),
      this.category,
      category => this.choose(category),
      { class: 'categories', 'aria-label': 'Category' },
    )
    $('input:checked', categories.element)?.setAttribute('autofocus', '')
    const chosen = stack(fields(field('Sample', this.sample)), this.side)
    this.element = el('div', { class: 'numberPane' }, categories.element, chosen)
    this.showOptions()
    for (const use of ['click', 'input']) {
      this.element.addEventListener(use, () => {
        this.isUsed = true
      })
    }
  }

  /** The code to apply; undefined when the pane was not used or changed nothing. */
  get chosenCode(): string | undefined {
    return this.isUsed ? this.code : undefined
  }

  private setCode(code: string): void {
    this.code = code
    const value = this.value ?? (this.category === 'Text' ? '' : 0)
    const { text, color } = formatValue(value, code)
    this.sample.textContent = text
    this.sample.style.color = color ?? ''
  }

  private choose(category: Category): void {
    this.category = category
    this.setCode(firstCode(category, this.code) ?? this.code)
    this.showOptions()
  }

  private showOptions(): void {
    const { category } = this
    const list = TYPE_LISTS[category]
    const note = NOTES[category]
    if (list) this.side.replaceChildren(this.typeList(list))
    else if (category === 'Custom') this.side.replaceChildren(this.customList())
    else if (note) {
      this.setCode(category === 'Text' ? TEXT_FORMAT : 'General')
      this.side.replaceChildren(remark(note))
    } else this.side.replaceChildren(this.numberOptions())
  }

  // ---- options of each kind ----

  private numberOptions(): HTMLElement {
    const { category } = this
    const options = optionsOf(category, this.code)
    const hasNegatives = category === 'Number' || category === 'Currency'
    const base = (): string => codeOf(category, options)!
    const negatives = rowList<NumberOptions['negative']>(
      [],
      0,
      negative => {
        options.negative = negative
        build()
      },
      { class: 'negatives', 'aria-label': 'Negative numbers:' },
    )
    const build = (): void => {
      this.setCode(hasNegatives ? withNegatives(base(), options.negative) : base())
    }
    const rebuild = (): void => {
      build()
      if (!hasNegatives) return
      const sampleOf = (negative: NumberOptions['negative']): HTMLElement =>
        el(
          'span',
          { class: negative % 2 === 1 ? 'red' : null },
          formatValue(-1234.1, withNegatives(base(), negative)).text,
        )
      negatives.value = options.negative
      negatives.show(NEGATIVES.map(negative => [negative, sampleOf(negative)]))
    }

    const decimals = num(options.decimals, { min: 0, max: 30, step: 1 })
    decimals.addEventListener('input', () => {
      options.decimals = Math.min(30, Math.max(0, Math.trunc(Number(decimals.value)) || 0))
      rebuild()
    })
    const [separator, hasSeparator] = chk('Use 1000 Separator (,)', options.separator)
    hasSeparator.addEventListener('change', () => {
      options.separator = hasSeparator.checked
      rebuild()
    })
    const symbol = sel(SYMBOLS, options.symbol)
    symbol.addEventListener('change', () => {
      options.symbol = symbol.value
      rebuild()
    })
    rebuild()
    return fields(
      field('Decimal places:', decimals),
      category === 'Number' && separator,
      (category === 'Currency' || category === 'Accounting') && field('Symbol:', symbol),
      hasNegatives && field('Negative numbers:', negatives.element),
    )
  }

  private typeList({ types, sample }: TypeList): HTMLElement {
    const value = typeof this.value === 'number' ? this.value : sample
    const known = types.find(([code]) => code === this.code) ?? types[0]!
    this.setCode(known[0])
    const list = rowList(
      types.map(([code, name]) => [code, name ?? formatValue(value, code).text]),
      known[0],
      code => this.setCode(code),
      { class: 'types' },
    )
    return fields(field('Type:', list.element))
  }

  private customList(): HTMLElement {
    const box = inp(this.code)
    const list = rowList(
      CUSTOM_FORMATS.map(code => [code, code]),
      this.code,
      code => {
        box.value = code
        this.setCode(code)
      },
      { class: 'types', 'aria-label': 'Codes' },
    )
    box.addEventListener('input', () => this.setCode(box.value || 'General'))
    this.setCode(this.code)
    return fields(field('Type:', box), list.element)
  }
}

export function numberPane(start: Start): Pane {
  const pane = new NumberPane(start)
  return {
    element: pane.element,
    collect() {
      const code = pane.chosenCode
      return code === undefined ? {} : { numFmt: code === 'General' ? undefined : code }
    },
  }
}
