// A host with real windows, its own folders and dialogs that answer by themselves.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { installBridge } from '../host/bridge-script.ts'
import { WorkbookHost } from '../host/host.ts'
import type { Service } from '../host/requests.ts'
import { services } from '../host/services.ts'
import type { WorkbookWindow } from '../host/window.ts'
import { Desktop, type FileQuestion, findBrowser, MISSING_BROWSER } from '../toolkit/index.ts'

/** A page that remembers what the host says and agrees to nothing. */
const PAGE = `<!doctype html><title>Book</title><script>
  heard = []
  const note = name => payload => { heard.push([name, payload]) }
  quintabel.onCloseRequest(() => heard.push(['close']))
  quintabel.onWinPair(note('pair'))
  quintabel.onWinScroll(note('scroll'))
  quintabel.onUpdateStatus(note('update'))
</script>`

export interface Fixture {
  host: WorkbookHost
  /** Folder for the test's own files; also where dialogs start. */
  folder: string
  data: string
  /** What the dialogs were asked, in order. */
  asked: FileQuestion[]
  /** Answers of the next dialogs; cancelled when there is none. */
  answers: string[]
  links: string[]
  /** Closes everything and deletes the folders. */
  end(): Promise<void>
}

export interface FixtureOptions {
  /** False for windows that can be seen. */
  headless?: boolean
  /** Folder of what ships with the program; an empty one by default. */
  resources?: string
  /** Windows show workbooks, and not the page of this file. */
  hasWorkbooks?: boolean
}

/** Starts a host without windows. */
export function startHost(
  extra: Service[] = [],
  { headless = true, resources, hasWorkbooks = false }: FixtureOptions = {},
): Fixture {
  const browser = findBrowser()
  if (!browser) throw new Error(MISSING_BROWSER)
  const root = mkdtempSync(join(tmpdir(), 'quintabel-host-'))
  const folder = join(root, 'Documents')
  const data = join(root, 'data')
  mkdirSync(folder)
  const asked: FileQuestion[] = []
  const answers: string[] = []
  const links: string[] = []
  const choose = async (question: FileQuestion) => {
    asked.push(question)
    return answers.shift() ?? null
  }
  const ownPage = { type: 'text/html; charset=utf-8', bytes: PAGE }
  const folders = { data, documents: folder, resources: resources ?? join(root, 'resources') }
  const program = hasWorkbooks
    ? import('../host/page-files.ts').then(({ pageFiles }) => pageFiles({ ...folders, local: data }, false))
    : null
  const desktop = new Desktop({ browser, profile: join(root, 'profile'), headless, install: installBridge })
  const host = new WorkbookHost({
    desktop,
    dialogs: { openFile: choose, saveFile: choose, confirm: async () => false },
    folders,
    services: [...services, ...extra],
    file: async path => (program ? (await program)(path) : path === '/' ? ownPage : null),
    openLink: address => links.push(address),
  })
  const end = async () => {
    await host.quit()
    rmSync(root, { recursive: true, force: true, maxRetries: 10 })
  }
  return { host, folder, data, asked, answers, links, end }
}

/** Runs code in a window's page, where \`api\` is its bridge, and gives what it comes to. */
export const inPage = (window: WorkbookWindow, code: string): Promise<unknown> =>
  window.view.evaluate(`(async (api = quintabel) => (${code}))()`)

/** Waits until something is so; fails after two minutes, which a computer that has much else to do may need. */
export async function until(what: string, test: () => unknown): Promise<void> {
  for (const end = Date.now() + 120_000; Date.now() < end; await wait(20)) {
    if (await test()) return
  }
  throw new Error(`Waited in vain until ${what}`)
}
