// What the page uses when no host is there: settings stay in the browser's storage, the clipboard and web
// data are the page's own, and everything that needs the computer's files answers that nothing happened.
import type { Bridge, DataFetchFailure, DataFetchReply, Failure, SettingsRecord } from '../../../../bridge.ts'

const SETTINGS_KEY = 'quintabel-settings'

const NO_FILES: Failure = { error: 'Files can only be read in the Quintabel app.' }
const NO_SAVING: Failure = { error: 'Files can only be saved in the Quintabel app.' }
const NO_DATABASES: Failure = { error: 'Databases can only be read in the Quintabel app.' }

/** A host that has no files, printers or other windows. */
export function createSubstitute(): Bridge {
  let copied = ''
  let copiedOwn = ''
  const nothing = async () => null
  const yes = async (): Promise<true> => true
  const unsupported = async () => ({ status: 'unsupported' }) as const

  return {
    async newWindow() {
      window.open(location.href)
      return true
    },
    async setTitle(title) {
      document.title = title
      return true
    },
    async toggleFullScreen() {
      if (document.fullscreenElement) await document.exitFullscreen()
      else await document.documentElement.requestFullscreen()
      return true
    },
    info: async () => ({ version: '1.0.0', runtimeVersion: 'web', platform: 'web', user: 'User', docs: '' }),
    onCloseRequest() {},
    closeOk() {},

    openDialog: nothing,
    readFile: nothing,
    exists: async () => false,
    stat: nothing,
    saveDialog: nothing,
    writeFile: async () => NO_SAVING,

    async getSettings() {
      const settings: SettingsRecord = JSON.parse(localStorage.getItem(SETTINGS_KEY) ?? '{}')
      return settings
    },
    async setSettings(settings) {
      try {
        localStorage.setItem(SETTINGS_KEY, JSON.stringify(settings))
      } catch {
        // A browser without room for settings still calculates.
      }
      return true
    },
    recoverSave: yes,
    recoverList: async () => [],
    recoverLoad: nothing,
    recoverDelete: yes,

    async clipWrite({ text = '', own = '' }) {
      copied = text
      copiedOwn = own
      try {
        await navigator.clipboard.writeText(text)
      } catch {
        // Only secure pages have a clipboard, and users may refuse it: copying still works within the page.
      }
      return true
    },
    async clipRead() {
      let text = copied
      try {
        text = await navigator.clipboard.readText()
      } catch {
        // See above.
      }
      return { text, own: text === copied ? copiedOwn : '' }
    },
    async openExternal(target) {
      if (/^(https?|mailto):/i.test(target)) window.open(target, '_blank', 'noopener')
      return true
    },
    showItem: yes,

    printPdf: async () => ({ ok: false }),
    print: async () => ({ ok: false }),
    printers: async () => [],

    updateCheck: unsupported,
    updateState: unsupported,
    updateNow: unsupported,
    async updateInstall() {},
    onUpdateStatus() {},
    onUpdatePrepare() {},

    async words() {
      const response = await fetch('data/words.txt').catch(() => null)
      return response?.ok ? response.text() : null
    },
    dictateStart: async () => ({ error: 'unsupported' }),
    dictateStop: yes,
    onDictate() {},
    aiModels: async () => ({ error: 'offline' }),
    aiAsk: async () => ({ error: 'offline' }),

    dataPick: nothing,
    dataRead: async () => NO_FILES,
    dataFetch: fetchData,
    dataSqlite: async () => NO_DATABASES,
    dataSqliteTables: async () => NO_DATABASES,
  }
}

async function fetchData(address: string): Promise<DataFetchReply | DataFetchFailure> {
  try {
    const response = await fetch(address)
    if (!response.ok) return { error: `The web site answered "${response.status}".` }
    const contentType = response.headers.get('Content-Type') ?? ''
    return { base64: toBase64(new Uint8Array(await response.arrayBuffer())), contentType, url: response.url }
  } catch {
    return { error: "Quintabel couldn't reach that address." }
  }
}

function toBase64(bytes: Uint8Array): string {
  const CHUNK = 32_768
  let binary = ''
  for (let i = 0; i < bytes.length; i += CHUNK) binary += String.fromCharCode(...bytes.subarray(i, i + CHUNK))
  return btoa(binary)
}
