// The contract between a window's page and the host process: every request a page can make, its
// arguments and its answer. The host installs an object of these members into each page before any
// page code runs; a page without a host makes a substitute, in which the members of `HostOnly` are missing.
//
// What crosses is plain data, except for the contents of files. Other bytes travel as base64 text, pictures as data
// URLs, paths as the system's full paths, times in milliseconds since 1970. Failures come back as data: a record with
// an `error` the user can read, or a short code word; a cancelled dialog answers null. Requests without such an answer
// reject when the system refuses them.

/** A failure as data: one sentence for the user, or a code word where the member names it. */
export interface Failure {
  error: string
}

/** The answer to a request that only tells that it worked. */
export interface Done {
  ok: true
}

// ---- Windows

/** What the About box and the start of a page want to know about program and computer. */
export interface ProgramInfo {
  /** Version of the program. */
  version: string
  /** Version of what shows the windows; "web" without a host. */
  runtimeVersion: string
  /** The operating system as Node names it ("win32", "darwin", "linux"); "web" without a host. */
  platform: string
  /** Login name of the signed-in user. */
  user: string
  /** Full path of the user's Documents folder; empty without a host. */
  docs: string
}

/** One of the program's windows, as the Switch Windows menu lists it. */
export interface WindowEntry {
  id: number
  title: string
  visible: boolean
  /** True for the window that asked. */
  self: boolean
}

export type ArrangeMode = 'tiled' | 'horizontal' | 'vertical' | 'cascade'

/** The pairing of a window that is viewed side by side with another. */
export interface PairState {
  /** Id of the other window. */
  partner: number
  /** Title of the other window. */
  title: string
  /** Whether scrolling one window scrolls the other. */
  sync: boolean
}

/** How far a window scrolled since it last painted, in rows and columns. */
export interface ScrollStep {
  dTop: number
  dLeft: number
}

// ---- Files

/** A line of the file-type list of a dialog. Extensions have no dot; "*" stands for every file. */
export interface FileFilter {
  name: string
  extensions: string[]
}

export interface OpenOptions {
  title?: string
  filters?: FileFilter[]
}

export interface SaveOptions extends OpenOptions {
  /** Folder and suggested name the dialog starts with; its extension decides the file type shown as chosen. */
  defaultPath?: string
}

/** How a text is written in bytes, where that is not plain UTF-8. */
export type TextEncoding = 'utf-8-bom' | 'utf-16le' | 'windows-1252'

/** A file read for opening. The extension decides the kind; what is inside is the page's matter. */
export type OpenedFile = {
  path: string
  /** When the file was last changed before it was read. */
  mtime?: number
} & (
  | { kind: 'xlsx' | 'xls'; base64: string; bytes?: Uint8Array<ArrayBuffer> }
  | { kind: 'csv' | 'txt'; text: string; encoding?: TextEncoding }
  /** The bytes come along where they can't be unpacked. */
  | { kind: 'quinta'; text: string; bytes?: Uint8Array<ArrayBuffer> }
)

/** A file that could not be read. */
export interface UnreadFile extends Failure {
  path: string
}

export interface FileTimes {
  size: number
  mtime: number
  ctime: number
}

/** A file to write as a whole: bytes, also as `base64`, or `text` as UTF-8. */
export interface FileToWrite {
  path: string
  text?: string
  /** The text in pieces, for one that is too long to make at once; what they fail with makes the request fail. */
  pieces?: AsyncIterable<string>
  base64?: string
  bytes?: Uint8Array
  /** Compresses the bytes with gzip. */
  gzip?: boolean
  /** Puts the UTF-8 byte-order mark before `text`. */
  bom?: boolean
  /** When the file was changed last as far as the page knows. A file that was changed since is left as it is. */
  seen?: number | undefined
}

/** Why a file was not written; with `changed` because another program changed it since it was seen. */
export interface WriteFailure extends Failure {
  changed?: boolean
}

/** A file that is now completely on the disk; size and time are missing without a host, which writes nothing. */
export interface WrittenFile extends Done {
  size?: number
  mtime?: number
}

export interface PickedImage {
  path: string
  /** File name without its folder. */
  name: string
  dataUrl: string
}

export interface PickedFile {
  path: string
  name: string
  base64: string
  size: number
}

// ---- Settings and recovery

/** The settings of all windows as one record. The pages own its fields; the host only keeps it. */
export type SettingsRecord = Record<string, unknown>

/** A recovery copy to keep: one per window, under the id the window made for itself. */
export interface RecoveryToSave {
  id: string
  name: string
  text?: string
  /** The text in pieces, for one that is too long to make at once; what they fail with makes the request fail. */
  pieces?: AsyncIterable<string>
}

export interface RecoveryEntry {
  id: string
  name: string
  saved: number
}

export interface RecoveredWork {
  name: string
  saved: number
  text: string
}

// ---- Macro file steps

/** A failed file step with the run-time error number that the macro language gives it. */
export interface FileStepFailure extends Failure {
  code?: number
}

export interface Missing {
  missing: true
}

/** The file steps a macro can take while its page waits. Relative names count from the window's macro folder. */
export interface FileSteps {
  /** Makes a folder the window's macro folder; null or a missing one stands for the Documents folder. */
  setdir(folder?: string | null): Done
  curdir(): { path: string }
  read(name: string): { text: string } | Missing
  readbin(name: string): { b64: string } | Missing
  write(name: string, text?: string): Done
  writebin(name: string, base64?: string): Done
  append(name: string, text?: string): Done
  stat(name: string): { size: number; mtime: number; dir: boolean } | Missing
  /** Names of the entries that a pattern with * and ? matches; attribute 16 lists folders too. */
  dir(pattern: string, attributes?: number): { names: string[] }
  kill(pattern: string): Done
  mkdir(name: string): Done
  rmdir(name: string): Done
  chdir(name: string): Done
  filecopy(source: string, target: string): Done
  name(source: string, target: string): Done
}

// ---- Clipboard, pictures, other programs

export interface ClipContent {
  text: string
  /** Empty when it only names a picture, as that of browsers does. */
  html: string
  /** PNG data URL, only when the clipboard holds neither text nor HTML. */
  image: string | null
  /** What a window of the program added for others of it. Any page of the web can write the like. */
  own: string
  /** The copy that was asked for is still there: all the rest is missing. */
  isHeld?: true
}

/** Something to put on the clipboard. `own` has no quotes and begins with letters that tell the copy apart. */
export interface ClipCopy {
  text?: string
  html?: string
  own?: string
  /** The beginning of what this completes: without it on the clipboard something else was copied since. */
  completes?: string
}

export interface ScreenPicture {
  dataUrl: string
  width: number
  height: number
}

export interface WindowPicture extends ScreenPicture {
  id: string
  name: string
}

// ---- Printing

export type PaperName = 'Letter' | 'Legal' | 'Tabloid' | 'Executive' | 'A3' | 'A4' | 'A5' | 'B5'

/**
 * A laid-out document to write as a PDF file. A page size named inside the document comes first. Hundreds of pages
 * come as several documents, which become one file.
 */
export interface PdfRequest {
  html: string | readonly string[]
  path: string
  landscape?: boolean
  pageSize?: PaperName
}

export interface PrintRequest {
  html: string | readonly string[]
  landscape?: boolean
  /** The paper of its pages; "Letter" when missing. */
  pageSize?: PaperName
  /** What the printer calls the job. */
  name?: string
  copies?: number
  duplex?: 'simplex' | 'longEdge' | 'shortEdge'
  collate?: boolean
  /** `name` of a printer; empty for the system's default printer. */
  deviceName?: string
}

export interface PrinterEntry {
  name: string
  displayName: string
  /** Takes the documents that name no printer. */
  isDefault?: boolean
}

// ---- Updates

/** Where the program stands with newer versions of itself. */
export interface UpdateState {
  status: 'unsupported' | 'idle' | 'checking' | 'available' | 'none' | 'downloading' | 'ready' | 'error'
  /** The newest version known. */
  version?: string
  /** Download progress, a whole number from 0 to 100. */
  percent?: number
  /** With "error" what failed; with "ready" why a restart that the user asked for did not happen. */
  message?: string
  /** The user chose Update Now: the update installs as soon as it is there. */
  wanted?: boolean
  /** Set in the message to the one window that is to ask the user. */
  prompt?: boolean
}

/** What a window has open before an update restart, so that the next start opens it again. */
export interface PreparedWindow {
  path: string | null
  /** Id of the recovery copy that holds the window's unsaved work. */
  recover: string | null
  name: string
  /** True when the window has unsaved work that could not be kept: the program then does not restart. */
  notKept?: boolean
}

// ---- Thesaurus, dictation, language model

export interface WordSense {
  pos: string
  gloss: string
  syn: string[]
  ant: string[]
}

export type DictationEvent =
  | { type: 'ready'; culture: string; name: string }
  | { type: 'hyp'; text: string }
  | { type: 'text'; text: string; confidence: number }
  | { type: 'level'; level: number }
  | { type: 'error'; code: 'nospeech' | 'norecognizer' | 'nomic' | 'start' | 'failed'; message?: string }
  | { type: 'end' }

// ---- Get Data

export interface DataReadReply {
  base64: string
  size: number
  mtime: number
}

export interface DataFetchReply {
  base64: string
  contentType: string
  /** The address finally reached. */
  url: string
  status?: number
}

export interface DataFetchFailure extends Failure {
  status?: number
}

export interface SqliteReply {
  columns: string[]
  /** Whole numbers that a cell would round come as text. */
  rows: (string | number | null)[][]
  /** Set when there are more rows than these. */
  cut?: true
}

export interface SqliteTablesReply {
  tables: { name: string; view: boolean }[]
}

/** The requests every page can make; without a host they answer as if nothing had happened. */
export interface Requests {
  /** Opens a window for a path or start form ("template:…", "restore:…"), or for a new book. */
  newWindow(target?: string | null): Promise<true>
  /** Sets the window's title, and tells which file it shows (none for a book that was never saved). */
  setTitle(title: string, doc?: string | null): Promise<true>
  toggleFullScreen(): Promise<true>
  info(): Promise<ProgramInfo>

  /**
   * Lets the user choose a file and reads it; null when cancelled. `chosen` hears of the file before, and says
   * whether to read it: null otherwise.
   */
  openDialog(options?: OpenOptions, chosen?: (path: string) => boolean): Promise<OpenedFile | UnreadFile | null>
  readFile(path: string): Promise<OpenedFile | UnreadFile | null>
  exists(path: string): Promise<boolean>
  /** Null when there is nothing at the path. */
  stat(path: string): Promise<FileTimes | null>
  /** Lets the user choose where to save; null when cancelled. Nothing is written yet. */
  saveDialog(options?: SaveOptions): Promise<string | null>
  /** Writes a file in one step: after a failure the old file is still whole. */
  writeFile(file: FileToWrite): Promise<WrittenFile | WriteFailure>

  getSettings(): Promise<SettingsRecord>
  /** Replaces the whole record, also the fields other windows have set. */
  setSettings(settings: SettingsRecord): Promise<true>
  /** False when the copy could not be written. */
  recoverSave(copy: RecoveryToSave): Promise<boolean>
  /** Newest first. */
  recoverList(): Promise<RecoveryEntry[]>
  recoverLoad(id: string): Promise<RecoveredWork | null>
  recoverDelete(id: string): Promise<true>

  /** False when there was room for the text alone: other windows get the cells as they show. */
  clipWrite(content: ClipCopy): Promise<boolean>
  /** With the beginning of a copy's own text it is only told when that copy is still there. */
  clipRead(beginning?: string): Promise<Partial<ClipContent>>
  /** Opens a web or mail address, or a file, with the program the system has for it. */
  openExternal(target: string): Promise<true>
  /** Shows a file in the system's file manager. */
  showItem(path: string): Promise<true>

  printPdf(request: PdfRequest): Promise<Done | Failure | { ok: false }>
  /** Answers once the print dialog and the job have ended. */
  print(request: PrintRequest): Promise<{ ok: boolean; reason?: string }>
  /** Null where the system's own dialog asks for printer, copies and sides. */
  printers(): Promise<PrinterEntry[] | null>

  updateCheck(): Promise<UpdateState>
  updateState(): Promise<UpdateState>
  /** Installs a newer version as soon as it is downloaded, and restarts. */
  updateNow(): Promise<UpdateState>
  updateInstall(): Promise<void>

  /** The spelling word list, one word a line. */
  words(): Promise<string | null>

  dictateStart(options: {
    culture?: string
  }): Promise<Done | { error: 'unsupported' } | { error: 'start'; message: string }>
  dictateStop(): Promise<true>

  /** Models of the language-model server on this computer, smallest first. */
  aiModels(): Promise<{ models: string[] } | Failure>
  aiAsk(question: { model: string; prompt: string }): Promise<{ text: string } | Failure>

  dataPick(options?: OpenOptions): Promise<string | null>
  dataRead(path: string): Promise<DataReadReply | Failure>
  dataFetch(address: string): Promise<DataFetchReply | DataFetchFailure>
  dataSqlite(query: { path: string; sql: string; limit?: number }): Promise<SqliteReply | Failure>
  dataSqliteTables(path: string): Promise<SqliteTablesReply | Failure>
}

/** The requests that only a host can serve: callers test that the member is there. */
export interface HostOnlyRequests {
  openImage(): Promise<PickedImage | Failure | null>
  pickAnyFile(options?: OpenOptions): Promise<PickedFile | Failure | null>
  /** Ends the dialog of the system that the window waits for: it counts as cancelled. */
  endDialog(): Promise<true>

  clipWriteImage(dataUrl: string, own?: string): Promise<boolean>
  /** Pictures of the other open windows (a list), or of the screen this window is on (one picture). */
  screenSources(options?: { kind?: 'windows' | 'screen' }): Promise<WindowPicture[] | ScreenPicture | Failure>
  /** Opens a copy of a file; one that is `secret` is gone with the window. */
  openEmbedded(file: { name?: string; base64: string; secret?: boolean }): Promise<Done | Failure>
  openLinked(path: string): Promise<Done | Failure>

  thesaurus(word: string): Promise<{ senses: WordSense[] } | Failure>

  /** In the order the windows were opened. */
  winList(): Promise<WindowEntry[]>
  /** False when there is no such window any more. */
  winFocus(id: number): Promise<boolean>
  /** Refused with "last" when no other window is visible. */
  winHide(): Promise<Done | { error: 'last' }>
  /** Places the visible windows, or only those of this workbook; returns how many. */
  winArrange(mode?: ArrangeMode, onlyThis?: boolean): Promise<number>
  /** Refused with "none" when there is no such window. */
  winSideBySide(id: number): Promise<Done | { error: 'none' }>
  winSideBySideOff(): Promise<true>
  /** False when the window has no partner. */
  winSyncScroll(on: boolean): Promise<boolean>
  /** False when the window has no partner. */
  winResetPos(): Promise<boolean>
  winPairState(): Promise<PairState | null>
}

/** Members by which the host speaks to the page, and the page's answers that expect none themselves. */
export interface Messages {
  /**
   * Called each time something wants to close the window: it stays until the page says `closeOk`. With
   * `atOnce` the program is being ended and may not live to see the user's answer.
   */
  onCloseRequest(listener: (atOnce: boolean) => void): void
  closeOk(): void
  onUpdateStatus(listener: (state: UpdateState) => void): void
  /** Called before an update restart; the host waits for the answer. Null: nothing worth opening again. */
  onUpdatePrepare(listener: () => PreparedWindow | null | Promise<PreparedWindow | null>): void
  onDictate(listener: (event: DictationEvent) => void): void
}

/** The messages of windows that scroll together; missing without a host. */
export interface HostOnlyMessages {
  sendScroll(step: ScrollStep): void
  onWinScroll(listener: (step: ScrollStep) => void): void
  onWinPair(listener: (state: PairState | null) => void): void
}

/** The one request during which the page waits. */
export interface HostOnlySync {
  fsSync<K extends keyof FileSteps>(
    step: K,
    ...args: Parameters<FileSteps[K]>
  ): ReturnType<FileSteps[K]> | FileStepFailure
}

/** Everything that is missing when the page runs without a host. */
export interface HostOnly extends HostOnlyRequests, HostOnlyMessages, HostOnlySync {}

/** What a page calls `api`. */
export interface Bridge extends Requests, Messages, Partial<HostOnly> {}

/** The object the host installs into its pages, under the global name `quintabel`. */
export interface HostBridge extends Requests, Messages, HostOnly {}
