// What the host answers to its windows, as one table from the name of a request to its handler.
//
// To add a service: write `app/host/<service>.ts` with one function that takes the host and gives a
// record of handlers, and name that function in the list of `services.ts`:
//
//   export function thesaurus(host: Host): Handlers {
//     let senses: Map<string, WordSense[]> | null = null // state of a service lives here
//     return {
//       words: () => readText(join(host.folders.resources, 'words.txt')),
//       thesaurus: (window, word) => …,
//     }
//   }
//
// A handler gets the window that asked and the arguments the page gave, and returns the answer or a
// promise of it. Failures that `bridge.ts` names are returned as data; anything thrown makes the page's
// request reject. While a handler waits, other requests go on.
import type {
  DictationEvent,
  HostOnlyRequests,
  HostOnlySync,
  OpenOptions,
  PairState,
  PreparedWindow,
  Requests,
  ScrollStep,
  UnreadFile,
  UpdateState,
  WriteFailure,
  WrittenFile,
} from '../bridge.ts'
import type { Desktop, DesktopWindow, Dialogs } from '../toolkit/index.ts'
import type { FoundFile } from './page-contents.ts'

/** Requests whose contents travel beside them: `page-contents.ts` is their other end. */
interface ContentRequests {
  readFile(path: string): Promise<FoundFile | UnreadFile>
  openDialog(options?: OpenOptions): Promise<FoundFile | UnreadFile | null>
  writeFile(file: { path: string; seen?: number | undefined }, content: Buffer): Promise<WrittenFile | WriteFailure>
  recoverSave(id: string, copy: Buffer): Promise<boolean>
  /** The name of the copy's content, null when there is none. */
  recoverLoad(id: string): Promise<string | null>
}

type AllRequests = Omit<Requests, keyof ContentRequests> & ContentRequests & HostOnlyRequests & HostOnlySync

/** What answers one request: the window that asked comes first, then the page's arguments. */
export type Handler<K extends keyof AllRequests> = (
  window: HostWindow,
  ...args: Parameters<AllRequests[K]>
) => Awaited<ReturnType<AllRequests[K]>> | Promise<Awaited<ReturnType<AllRequests[K]>>>

/** The requests one service answers. */
export type Handlers = { [K in keyof AllRequests]?: Handler<K> } & {
  /** Messages of the page that expect no answer. */
  closeOk?: (window: HostWindow) => void
  sendScroll?: (window: HostWindow, step: ScrollStep) => void
  updatePrepared?: (window: HostWindow, question: string, answer: PreparedWindow | null) => void
}

/** A service: made once when the host starts, before the first window. */
export type Service = (host: Host) => Handlers

/** The messages the host sends to a window's page, with what they carry. */
export interface HostMessages {
  /** Whether there may be no time for the user's answer. */
  closeRequest: boolean
  updateStatus: UpdateState
  /** The id of the question, which comes back with the answer. */
  updatePrepare: string
  winPair: PairState | null
  winScroll: ScrollStep
  dictate: DictationEvent
}

/** One workbook window as the services see it. */
export interface HostWindow {
  /** Number by which pages and host speak of the window; never used again in this run. */
  readonly id: number
  /** The window on the screen: its place, pictures of it, its clipboard. */
  readonly view: DesktopWindow
  /** What stands in the window's title bar. */
  readonly title: string
  /** Path of the workbook the window shows, or null for one that was never saved. */
  readonly doc: string | null
  /** Tells the window's page something. Returns whether the page listens: one still loading does not. */
  send<K extends keyof HostMessages>(message: K, payload: HostMessages[K]): Promise<boolean>
  /** Calls back once when the window is gone, also when its page died. */
  onEnd(listener: () => void): void
}

/** The host as the services see it. */
export interface Host {
  /** The desktop: printers, pictures, documents rendered out of sight. */
  readonly desktop: Desktop
  /** The system's dialogs. */
  readonly dialogs: Dialogs
  /** Open windows, in the order they were opened. */
  readonly windows: readonly HostWindow[]
  readonly folders: {
    /** The program's own folder for this user: settings, recovery copies. */
    readonly data: string
    /** The user's Documents folder. */
    readonly documents: string
    /** What ships with the program: word list, thesaurus, maps. */
    readonly resources: string
  }
  /** Opens a window for a path or start form, or for a new book. */
  openWindow(target?: string | null): Promise<HostWindow>
  /** Ends the program and its windows without asking their pages. */
  quit(): Promise<void>
  /** Calls back once when the program ends, before its last breath: nothing waits for promises then. */
  onQuit(listener: () => void): void
}
