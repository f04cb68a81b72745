// Options: what the user chooses for all workbooks, in sections of which each knows how to store itself.
import { extend } from '../../compose.ts'
import { Dialogs, tabs } from '../../widgets/dialogs.ts'
import { arrangeSection } from './arrange.ts'
import { ribbonSection } from './ribbon.ts'
import {
  accessibilitySection,
  addinsSection,
  editingSection,
  formulasSection,
  generalSection,
  proofingSection,
  saveSection,
  sensitivitySection,
} from './sections.ts'

/** A page of the dialog. `check` keeps it open by returning false; `store` runs at OK. */
export interface OptionSection {
  name: string
  body: HTMLElement
  check?: () => boolean
  store?: () => unknown
}

const operations = {
  /** Asks for the program's options, beginning with one of the sections. */
  async options(this: Dialogs, section = 'General'): Promise<void> {
    const { app } = this
    let leave = (): void => {}
    const sections: OptionSection[] = [
      generalSection(app),
      formulasSection(app),
      editingSection(app),
      saveSection(app),
      proofingSection(app),
      accessibilitySection(app),
      ribbonSection(app),
      arrangeSection(app),
      addinsSection(app, () => leave()),
      sensitivitySection(app),
    ].filter(one => one !== null)
    const first = sections.find(({ name }) => name === section)?.name ?? 'General'
    const body = tabs(
      sections.map(({ name, body }) => [name, body] as const),
      first,
    )
    body.classList.add('optionSections')
    const store = async (): Promise<false | undefined> => {
      if (!sections.every(one => one.check?.() ?? true)) return false
      // The last one holds the rules for labels, which can still refuse.
      for (const one of sections.toReversed()) if ((await one.store?.()) === false) return false
      app.applyOptions()
      await app.saveSettings()
      return undefined
    }
    const buttons = [{ label: 'OK', primary: true, run: store }, { label: 'Cancel' }]
    const dialog = this.modal('Options', body, buttons, { width: 860 })
    leave = () => dialog.close(null)
    await dialog.promise
  },
}
type OptionsDialog = typeof operations
declare module '../../widgets/dialogs.ts' {
  interface Dialogs extends OptionsDialog {}
}

export function installOptionsDialog(): void {
  extend(Dialogs, operations)
}
