// Puts the host's object into every page: one member for each request, message and subscription.
import type { HostOnlyRequests, PreparedWindow, Requests } from '../bridge.ts'
import type { Link } from '../toolkit/index.ts'
import { type ContentMembers, contentMembers } from './page-contents.ts'

/** Runs in the page, put there as text: it uses nothing of this module. */
function install(link: Link, contents: ContentMembers): void {
  const requests: Record<Exclude<keyof (Requests & HostOnlyRequests), keyof ContentMembers>, true> = {
    newWindow: true,
    setTitle: true,
    toggleFullScreen: true,
    info: true,
    exists: true,
    stat: true,
    saveDialog: true,
    openImage: true,
    pickAnyFile: true,
    endDialog: true,
    getSettings: true,
    setSettings: true,
    recoverList: true,
    winList: true,
    winFocus: true,
    winHide: true,
    winArrange: true,
    winSideBySide: true,
    winSideBySideOff: true,
    winSyncScroll: true,
    winResetPos: true,
    winPairState: true,
    clipWrite: true,
    clipRead: true,
    clipWriteImage: true,
    openExternal: true,
    showItem: true,
    screenSources: true,
    openEmbedded: true,
    openLinked: true,
    printPdf: true,
    print: true,
    printers: true,
    updateCheck: true,
    updateState: true,
    updateNow: true,
    updateInstall: true,
    words: true,
    thesaurus: true,
    dictateStart: true,
    dictateStop: true,
    aiModels: true,
    aiAsk: true,
    dataPick: true,
    dataRead: true,
    dataFetch: true,
    dataSqlite: true,
    dataSqliteTables: true,
  }
  const request =
    (name: string) =>
    (...args: unknown[]) =>
      link.ask(name, args)
  const oneWay =
    (name: string) =>
    (...args: unknown[]) =>
      void link.ask(name, args).catch(() => {})
  const subscription = (name: string) => (listener: (payload: unknown) => void) => link.listen(name, listener)

  const bridge = {
    ...Object.fromEntries(Object.keys(requests).map(name => [name, request(name)])),
    ...contents,
    fsSync: (...args: unknown[]) => link.askAndWait('fsSync', args),
    closeOk: oneWay('closeOk'),
    sendScroll: oneWay('sendScroll'),
    onCloseRequest: (listener: (atOnce: boolean) => void) =>
      link.listen('closeRequest', atOnce => listener(atOnce === true)),
    onUpdateStatus: subscription('updateStatus'),
    onWinPair: subscription('winPair'),
    onWinScroll: subscription('winScroll'),
    onDictate: subscription('dictate'),
    onUpdatePrepare(listener: () => PreparedWindow | null | Promise<PreparedWindow | null>) {
      link.listen('updatePrepare', async question => {
        let answer: PreparedWindow | null
        try {
          answer = await listener()
        } catch {
          // Whatever went wrong, the window's work is not safe.
          answer = { path: null, recover: null, name: document.title, notKept: true }
        }
        oneWay('updatePrepared')(question, answer)
      })
    },
  }
  Object.defineProperty(globalThis, 'quintabel', { value: Object.freeze(bridge) })
}

/** The script, as the function that gets a page's link to the host. */
export const installBridge = `(link => (${install})(link, ${contentMembers}(link)))`
