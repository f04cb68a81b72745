// The add-ins that come with the program. Switching one off only takes its buttons from the ribbon.
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import { chk, remark, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'

/** Id, name, what it is for, and the button that it adds to the Data tab. */
export const ADDINS = [
  [
    'toolpak',
    'Analysis ToolPak',
    'Data analysis tools for statistics and engineering: ANOVA, regression, histograms, t-tests, sampling and more. Adds Data Analysis to the Data tab.',
    'Data Analysis',
  ],
  [
    'solver',
    'Solver Add-in',
    'Finds the best value for a formula in one cell by changing other cells, within limits you set. Adds Solver to the Data tab.',
    'Solver',
  ],
  [
    'powerpivot',
    'Power Pivot',
    'The Data Model: relate tables, write DAX measures and calculated columns, and build PivotTables across several tables. Adds the Power Pivot tab.',
    null,
  ],
] as const
type Addin = (typeof ADDINS)[number][0]

declare module '../../window/options.ts' {
  interface Settings {
    /** Add-ins that were switched; those that are missing are on. */
    addins?: { readonly [addin: string]: unknown }
  }
}

const COM_ADDINS = `COM add-ins are Windows programs made to plug into Microsoft Excel, and Quintabel can't load them.

Quintabel's own add-ins, the Analysis ToolPak, Solver and Power Pivot, are under Developer → Quintabel Add-ins.`

const operations = {
  /** Whether the ribbon offers an add-in. */
  addinOn(this: App, addin: Addin): boolean {
    return this.settings.addins?.[addin] !== false
  },
  /** Switches the add-ins on and off. */
  async addinsDialog(this: App): Promise<void> {
    const about = el('div', { class: 'muted addinAbout', role: 'status' }, ADDINS[0][2])
    const rows = ADDINS.map(([id, name, text]) => {
      const [label, box] = chk(name, this.addinOn(id))
      for (const event of ['pointerenter', 'focusin']) label.addEventListener(event, () => about.replaceChildren(text))
      return { label, box, id }
    })
    const list = el(
      'div',
      { class: 'stack', role: 'group', 'aria-label': 'Add-ins available' },
      rows.map(({ label }) => label),
    )
    const source =
      "These add-ins come with Quintabel: nothing to download. Quintabel doesn't load add-ins made for Microsoft Excel (.xlam or COM add-ins)."
    const body = stack(el('div', null, 'Add-ins available:'), list, about, remark(source))
    if (!(await this.dialogs.form('Add-ins', body, { width: 440 }))) return
    this.settings.addins = Object.fromEntries(rows.map(({ id, box }) => [id, box.checked]))
    void this.saveSettings()
    this.ribbon.renderTabs()
    this.ribbon.render()
    const names = ADDINS.flatMap(([id, , , button]) => (button && this.addinOn(id) ? [button] : []))
    const verb = names.length > 1 ? 'are' : 'is'
    if (names.length > 0) toast(`${names.join(' and ')} ${verb} on the Data tab, in the Analyze group.`, 4000)
  },
  comAddinsDialog(this: App): void {
    void this.dialogs.alert(COM_ADDINS, 'COM Add-ins')
  },
}
type Addins = typeof operations
declare module '../../app.ts' {
  interface App extends Addins {}
}

export function installAddinSwitches(app: typeof App): void {
  extend(app, operations)
}
