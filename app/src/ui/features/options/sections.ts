// The plain sections of the Options dialog.
import type { App } from '../../app.ts'
import { FONTS, SIZES } from '../../sheet/grid/fonts.ts'
import { button, chk, complain, field, fields, group, inp, num, remark, sel, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'
import { ADDINS } from '../analysis/addins.ts'
import type { OptionSection } from './index.ts'

/** A field for a whole number, which complains about others. */
function wholeNumber(value: number, least: number, most: number): { box: HTMLInputElement; check: () => boolean } {
  const box = num(value, { min: least, max: most })
  const check = (): boolean => {
    const now = box.value.trim() === '' ? Number.NaN : Number(box.value)
    return (
      (Number.isInteger(now) && now >= least && now <= most) ||
      complain(box, `Enter a whole number from ${least} to ${most}.`)
    )
  }
  return { box, check }
}

export function generalSection(app: App): OptionSection {
  const { options } = app
  const userName = inp(options.userName)
  const fonts = FONTS.includes(options.fontName) ? FONTS : [options.fontName, ...FONTS]
  const font = sel(
    fonts.map(name => [name, name] as const),
    options.fontName,
  )
  const size = inp(options.fontSize, { list: 'optionSizes', style: { maxWidth: '84px' } })
  const sizes = el(
    'datalist',
    { id: 'optionSizes' },
    SIZES.map(value => el('option', { value })),
  )
  const sheets = wholeNumber(options.sheetsInNew, 1, 255)
  const recent = wholeNumber(options.recentCount, 0, 50)
  const [formulaBar, showFormulaBar] = chk('Show the formula bar', options.showFormulaBar)
  const [statusBar, showStatusBar] = chk('Show the status bar', options.showStatusBar)
  const [dark, darkCells] = chk('Dark grid (dark cells instead of white)', options.darkCells)
  return {
    name: 'General',
    body: stack(
      group('You', fields(field('User name:', userName))),
      group(
        'New workbooks',
        fields(field('Font:', font), field('Font size:', size), field('Number of sheets:', sheets.box)),
        sizes,
      ),
      group('Window', stack(formulaBar, statusBar, dark)),
      group('File view', fields(field('Recent workbooks listed:', recent.box, '0 means 25'))),
    ),
    check() {
      const points = Number(size.value)
      if (!(points >= 1 && points <= 409)) return complain(size, 'Enter a size from 1 to 409.')
      return sheets.check() && recent.check()
    },
    store() {
      Object.assign(options, {
        userName: userName.value.trim(),
        fontName: font.value,
        fontSize: Number(size.value),
        sheetsInNew: Number(sheets.box.value),
        recentCount: Number(recent.box.value),
        showFormulaBar: showFormulaBar.checked,
        showStatusBar: showStatusBar.checked,
        darkCells: darkCells.checked,
      })
      app.settings.recent = app.settings.recent.slice(0, options.recentCount || 25)
    },
  }
}

const MODES = [
  ['auto', 'Automatic'],
  ['semi', 'Automatic except for data tables'],
  ['manual', 'Manual'],
] as const

export function formulasSection(app: App): OptionSection {
  const { options, wb } = app
  const now = wb.calcMode === 'manual' ? 'manual' : wb.calcModeDetail === 'semi' ? 'semi' : 'auto'
  const mode = sel(MODES, now)
  const [completes, autoComplete] = chk('Formula AutoComplete', options.autoComplete)
  const [numbered, r1c1] = chk('R1C1 reference style', options.r1c1)
  return {
    name: 'Formulas',
    body: stack(
      group('Calculation of this workbook', fields(field('Calculate:', mode))),
      group('Working with formulas', stack(completes, numbered)),
    ),
    store() {
      options.autoComplete = autoComplete.checked
      options.r1c1 = r1c1.checked
      const picked = MODES.find(([value]) => value === mode.value)?.[0]
      if (picked && picked !== now) app.setCalcMode(picked)
    },
  }
}

const DIRECTIONS = [
  ['down', 'Down'],
  ['right', 'Right'],
  ['up', 'Up'],
  ['left', 'Left'],
] as const

export function editingSection({ options }: App): OptionSection {
  const [moves, moveAfterEnter] = chk('After pressing Enter, move the selection', options.moveAfterEnter)
  const direction = sel(DIRECTIONS, options.enterDirection)
  const follow = (): void => {
    direction.disabled = !moveAfterEnter.checked
  }
  moveAfterEnter.addEventListener('change', follow)
  follow()
  return {
    name: 'Editing',
    body: stack(group('Enter', stack(moves, fields(field('Direction:', direction))))),
    store() {
      options.moveAfterEnter = moveAfterEnter.checked
      options.enterDirection = DIRECTIONS.find(([value]) => value === direction.value)?.[0] ?? 'down'
    },
  }
}

export function saveSection({ options }: App): OptionSection {
  const minutes = wholeNumber(options.autoRecoverMinutes, 0, 120)
  const [saves, autoSave] = chk('AutoSave: save Quintabel workbooks every few seconds', options.autoSave)
  return {
    name: 'Save',
    body: stack(
      group(
        'Saving by itself',
        stack(
          saves,
          fields(field('Keep a recovery copy every:', minutes.box, 'minutes')),
          remark('0 keeps no copies of unsaved work.'),
        ),
      ),
    ),
    check: minutes.check,
    store() {
      options.autoRecoverMinutes = Number(minutes.box.value)
      options.autoSave = autoSave.checked
    },
  }
}

export function proofingSection(app: App): OptionSection {
  return {
    name: 'Proofing',
    body: stack(
      group(
        'AutoCorrect',
        stack(
          remark('Change how Quintabel corrects text as you type.'),
          button('AutoCorrect Options...', () => app.autoCorrectDialog()),
        ),
      ),
    ),
  }
}

export function accessibilitySection(app: App): OptionSection {
  const { options } = app
  const [element, box] = chk(
    'Keep accessibility checker running while I work (shows in the status bar)',
    options.a11yStatus !== false,
  )
  return {
    name: 'Accessibility',
    body: stack(group('Checking', element)),
    store() {
      options.a11yStatus = box.checked
    },
  }
}

export function addinsSection(app: App, leave: () => void): OptionSection {
  const list = (caption: string, on: boolean): HTMLElement => {
    const names = ADDINS.filter(([id]) => app.addinOn(id) === on).map(([, name]) => el('div', null, name))
    return group(caption, names.length > 0 ? stack(...names) : remark('None'))
  }
  const go = (): void => {
    leave()
    void app.addinsDialog()
  }
  return {
    name: 'Add-ins',
    body: stack(
      list('Active Application Add-ins', true),
      list('Inactive Application Add-ins', false),
      button('Go...', go),
    ),
  }
}

export function sensitivitySection(app: App): OptionSection {
  const { element, save } = app.sensitivityOptionsSection()
  return { name: 'Sensitivity', body: stack(element), store: save }
}
