// Files that a workbook holds or points to, shown as icons. Only the host opens them, and it asks before anything runs.
import type { PickedFile } from '../../../../bridge.ts'
import { type EmbeddedFile, plainName } from '../../../engine/drawing/rich/index.ts'
import type { App } from '../../app.ts'
import { button, chk, complain, group, inp, remark, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const OPENS = 'shows as an icon. Double-click it to open it with its own program.'
const NOTE = `The file goes into the workbook and ${OPENS}`
const LINK_NOTE = `The file stays where it is and ${OPENS} Whoever gets the workbook needs the file, too.`
const GONE = 'The file is not there any more.'

export const files = {
  /** Asks for a file to put into the workbook or to link to. */
  async insertObjectDialog(this: App): Promise<void> {
    if (this.drawingsLocked()) return
    let picked: PickedFile | null = null
    const path = inp('', { readonly: true, placeholder: 'No file chosen', 'aria-label': 'File' })
    const [linkLine, link] = chk('Link to file (keep only where the file is, instead of a copy)')
    const note = remark(NOTE)
    link.addEventListener('change', () => {
      note.textContent = link.checked ? LINK_NOTE : NOTE
    })
    const browse = async (): Promise<void> => {
      const answer = await this.api.pickAnyFile?.({ title: 'Browse' })
      if (!answer) return
      if ('error' in answer) {
        await this.dialogs.alert(answer.error)
        return
      }
      picked = answer
      path.value = answer.path || answer.name
      path.dispatchEvent(new Event('input'))
    }
    const body = stack(
      group(
        'Create from File',
        el(
          'div',
          { class: 'control' },
          path,
          button('Browse...', () => void browse()),
        ),
        linkLine,
      ),
      note,
    )
    const check = async (): Promise<boolean> => {
      if (!picked) return complain(path, 'Choose a file with Browse first.')
      const { name, size, base64 } = picked
      const data = link.checked ? { name, path: picked.path, link: true, size } : { name, base64, size }
      await this.addRich('embed', data, 96, 96, 'Insert Object')
      return true
    }
    await this.dialogs.form('Object', body, { width: 460, check })
  },

  /** Opens a file with its own program. */
  async openEmbed(this: App, { name, base64, path, link }: EmbeddedFile): Promise<void> {
    const { api, dialogs } = this
    const shown = plainName(name)
    const tell = async (answer: object, missing?: string): Promise<void> => {
      if (!('error' in answer)) return
      const reason = String(answer.error)
      await dialogs.alert(missing && reason === GONE ? missing : `Quintabel couldn't open "${shown}".\n\n${reason}`)
    }
    if (link) {
      const missing = `Quintabel can't find the linked file "${plainName(path ?? '')}".`
      // The host asks before it looks at a path on another computer, so nothing looks before it.
      if (path && api.openLinked) await tell(await api.openLinked(path), missing)
      else await dialogs.alert(missing)
    } else if (api.openEmbedded) {
      await tell(await api.openEmbedded({ name, base64: base64 ?? '', secret: this.filePassword !== null }))
    } else await dialogs.alert('Opening embedded files works in the Quintabel app.')
  },
}
