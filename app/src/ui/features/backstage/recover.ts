// The copies that the program keeps of unsaved work.
import type { App } from '../../app.ts'
import { remark, rowList, stack } from '../../widgets/dialogs.ts'
import { el, toast } from '../../widgets/index.ts'
import { endOffer, leftCopies, recoveredName } from '../files/closing.ts'
import { fileMessageOf } from '../files/file-error.ts'
import { timeText } from './page-elements.ts'

const TITLE = 'Recover Unsaved Workbooks'

/** Opens a copy here, or in a window of its own when this one holds work; false keeps the list open. */
async function openCopy(app: App, id: string, name: string): Promise<boolean> {
  const shown = recoveredName(name)
  try {
    if (!app.isPristine()) await app.api.newWindow(`restore:${id}||${shown}`)
    else if (!(await app.restoreCopy(id, null, shown))) {
      await app.dialogs.alert(`The copy of "${name}" is gone.`, TITLE)
      return false
    }
    return true
  } catch (failure) {
    // Without its password the copy stays closed, and the list stays open.
    const isCancelled = failure instanceof Error && 'code' in failure && failure.code === 'cancel'
    if (!isCancelled)
      await app.dialogs.alert(`Quintabel couldn't open the copy of "${name}".\n\n${fileMessageOf(failure)}`, TITLE)
    return false
  }
}

/** Lists the kept copies, newest first, to open or to delete them. */
export async function recoverDialog(app: App): Promise<void> {
  const copies = await leftCopies(app)
  const [newest] = copies
  if (!newest) {
    await app.dialogs.alert('There are no unsaved workbooks to recover.', TITLE)
    return
  }
  let chosen = newest
  const rows = copies.map(
    copy =>
      [
        copy,
        el(
          'span',
          { class: 'copyRow' },
          el('b', null, copy.name),
          el('span', { class: 'muted' }, timeText(copy.saved)),
        ),
      ] as const,
  )
  const list = rowList(rows, newest, copy => {
    chosen = copy
  })
  const body = stack(remark('Quintabel keeps copies of work that was not saved when its window closed.'), list.element)
  const remove = async (): Promise<false | undefined> => {
    const { id, name } = chosen
    if (!(await app.dialogs.confirm(`Delete the copy of "${name}"? It can't be brought back.`, TITLE, 'Delete')))
      return false
    await app.api.recoverDelete(id)
    toast(`The copy of "${name}" was deleted.`)
    return undefined
  }
  const answer = await app.dialogs.modal<string>(
    TITLE,
    body,
    [
      {
        label: 'Open',
        primary: true,
        run: async () => ((await openCopy(app, chosen.id, chosen.name)) ? undefined : false),
      },
      { label: 'Delete', run: remove },
      { label: 'Close' },
    ],
    { width: 460 },
  ).promise
  await endOffer(app)
  if (answer === 'Delete') await recoverDialog(app)
  if (answer === 'Open') app.backstage.close()
}
