// Save As, Share, Export, Account and Feedback. Nothing here is sent by the program itself.
import type { App } from '../../app.ts'
import { el } from '../../widgets/index.ts'
import { mailTo, PROGRAM } from '../legal/program.ts'
import type { Backstage } from './index.ts'
import { action, card } from './page-elements.ts'

const cards = (...children: (HTMLElement | false | null)[]): HTMLElement => el('div', { class: 'cards' }, children)

type Format = readonly [icon: string, title: string, text: string, extension: string]

/** A card for each format that the workbook can be saved in. */
const formats = (save: (extension: string) => void, ...offered: Format[]): HTMLElement =>
  cards(
    ...offered.map(([icon, title, text, extension]) =>
      card(
        icon,
        title,
        text,
        action(`Save as ${extension}`, () => save(extension)),
      ),
    ),
  )

export const savePage = ({ app }: Backstage): HTMLElement =>
  formats(
    extension => void app.saveAs(extension),
    ['logo', 'Quintabel Workbook', 'Keeps everything that Quintabel can do. Recommended for your own work.', '.quinta'],
    ['newDoc', 'Excel Workbook', 'For people who use other spreadsheet programs.', '.xlsx'],
    ['macros', 'Excel Macro-Enabled Workbook', 'The same with the macros of the workbook.', '.xlsm'],
    ['csv', 'CSV', 'The values of the active sheet as plain text with commas.', '.csv'],
  )

export const exportPage = ({ app }: Backstage): HTMLElement =>
  formats(
    extension => void app.exportAs(extension),
    ['print', 'PDF Document', 'The pages of the active sheet, as they would be printed.', '.pdf'],
    ['web', 'Web Page', 'The active sheet as a page for any browser.', '.html'],
    ['csv', 'CSV (Comma delimited)', 'The values of the active sheet, for other programs.', '.csv'],
    ['textToCols', 'Text (Tab delimited)', 'The values of the active sheet, with tabs between them.', '.txt'],
  )

/** Saves first when the file on the disk would not be what the window shows. */
async function withSavedFile(app: App, use: (path: string) => unknown): Promise<void> {
  if ((app.dirty || app.filePath === null) && !(await app.save())) return
  if (app.filePath !== null) await use(app.filePath)
}

export function sharePage({ app }: Backstage): HTMLElement {
  const email = (): Promise<void> =>
    withSavedFile(app, async path => {
      await app.api.showItem(path)
      await app.dialogs.openAddress(mailTo('', app.fileName))
    })
  return cards(
    card(
      'contact',
      'Email',
      'Opens a new message, and the folder with the workbook beside it: drag the file into the message.',
      action('Write an Email', email),
    ),
    card(
      'folder',
      'Show in Folder',
      'Shows the file where it is saved, so that you can copy it to a shared folder or a USB stick.',
      action('Show in Folder', () => withSavedFile(app, path => app.api.showItem(path))),
    ),
  )
}

export function accountPage({ app }: Backstage): HTMLElement {
  const name = el('input', {
    type: 'text',
    value: app.options.userName,
    placeholder: 'Your name',
    'aria-label': 'Your name',
    onChange() {
      app.options.userName = name.value.trim()
      void app.saveSettings()
    },
  })
  const version = el('span', null, '')
  void app.api.info().then(
    info => {
      version.textContent = info.platform === 'web' ? 'Running in a browser.' : `Version ${info.version} is installed.`
      if (!name.value) name.placeholder = info.user || 'Your name'
    },
    () => {},
  )
  return cards(
    card('account', 'Your Name', 'Appears in your notes and in the files you save.', name),
    card(
      'refresh',
      'Updates',
      version,
      action('Check for Updates', () => void app.checkForUpdates()),
    ),
    card(
      'info',
      'About Quintabel',
      'Version, terms of use and privacy.',
      action('About', () => void app.dialogs.about()),
      action('Terms of Use', () => void app.dialogs.legal('terms')),
      action('Privacy Policy', () => void app.dialogs.legal('privacy')),
    ),
  )
}

export function feedbackPage({ app }: Backstage): HTMLElement {
  const write = (subject: string, text: string) => () =>
    void app.dialogs.openAddress(mailTo(PROGRAM.support, `${PROGRAM.name}: ${subject}`, text))
  return cards(
    card(
      'feedback',
      'I Like Something',
      'Tell us what works well for you, so that it stays that way.',
      action('Write to Us', write('I like something', 'What I like: ')),
    ),
    card(
      'errorCheck',
      "Something Doesn't Work",
      'Say what you did, what you expected and what happened instead.',
      action('Write to Us', write("something doesn't work", 'What I did:\n\nWhat I expected:\n\nWhat happened:\n')),
    ),
    card(
      'tellMe',
      'I Have an Idea',
      'Tell us what you would like to do with Quintabel and cannot yet.',
      action('Write to Us', write('an idea', 'I would like to: ')),
    ),
  )
}
