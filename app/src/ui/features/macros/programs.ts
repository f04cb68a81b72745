// The macro projects that a window can run: the workbook's, and the user's own, which every window has. Each is
// compiled once for every state of its modules, and keeps its variables for as long.
import { addModule, mergeModules, moduleForCode, shortcutsOf } from '../../../engine/macros/code/index.ts'
import { VbaProgram } from '../../../engine/macros/language/index.ts'
import type { ExcelOM } from '../../../engine/macros/objects/index.ts'
import { newVbaProject } from '../../../engine/macros/project/index.ts'
import type { MacroModule, MacroProject } from '../../../engine/workbook/macro-project.ts'
import { isRecord } from '../../../engine/workbook/plain-data.ts'
import type { App } from '../../app.ts'
import { extend, wrap } from '../../compose.ts'
import { keysWaitFor } from '../../widgets/early-keys.ts'
import { WORKBOOK } from '../../window/undo/index.ts'
import { hearOfWorkbooks } from '../files/listeners.ts'

/** The user's own macros, as the settings hold them. */
export interface PersonalProject {
  name: 'PERSONAL'
  modules: MacroModule[]
  version: number
}

export type AnyProject = MacroProject | PersonalProject

const UNREADABLE =
  "This workbook's macros could not be read. They stay in the file as they are, so no others can be added to them."
const LOCKED =
  "This workbook's macros are locked for viewing, so no others can be added to them. Use the Personal Macro Workbook."

/** Milliseconds after the last change of the user's macros until they are stored. */
const SAVE_AFTER = 400

/** A project that can run, and the keys of its macros. */
export class MacroProgram extends VbaProgram {
  readonly shortcuts: ReadonlyMap<string, string>

  constructor(modules: readonly MacroModule[], om: ExcelOM) {
    super(modules, om.host)
    this.shortcuts = shortcutsOf(modules)
  }
}

interface Compiled {
  project: AnyProject
  version: number
  program: MacroProgram
}
interface Programs {
  workbook: Compiled | null
  personal: Compiled | null
  /** The workbook's code changed since its formulas were last computed for that. */
  isStale: boolean
  saving: ReturnType<typeof setTimeout> | undefined
}

const programs = new WeakMap<App, Programs>()
function programsOf(app: App): Programs {
  let own = programs.get(app)
  if (!own) programs.set(app, (own = { workbook: null, personal: null, isStale: false, saving: undefined }))
  return own
}

/** Lets go of a program: what its macros wrote into files gets there. */
function drop(app: App, which: 'workbook' | 'personal'): void {
  const own = programsOf(app)
  const program = own[which]?.program
  own[which] = null
  if (!program) return
  const close = (): void => {
    try {
      program.closeFiles()
    } catch (failure) {
      app.dialogs.alertFailure(failure)
    }
  }
  // A macro that stands still goes on with the program that it began in.
  if (app.macroRunning) app.afterMacro(async () => close())
  else close()
}

function compiled(app: App, which: 'workbook' | 'personal', project: AnyProject): MacroProgram {
  const { version = 0 } = project
  const known = programsOf(app)[which]
  if (known?.project === project && known.version === version) return known.program
  drop(app, which)
  const modules: readonly MacroModule[] =
    which === 'workbook' ? project.modules : project.modules.map(module => ({ ...module, kind: 'std' }))
  const program = new MacroProgram(modules, app.vbaOM())
  programsOf(app)[which] = { project, version, program }
  return program
}

const isPersonal = (data: unknown): data is PersonalProject =>
  isRecord(data) && data['name'] === 'PERSONAL' && Array.isArray(data['modules'])

/** Takes over what other windows have stored of the user's own macros since this one last did. */
async function takeStored(app: App): Promise<void> {
  const { personalVba: stored }: { personalVba?: unknown } = await app.api.getSettings()
  const { personalVba: before } = app.storedSettings
  if (!isPersonal(stored) || (isPersonal(before) && before.version === stored.version)) return
  const own = app.personalVba(true)!
  const merged = mergeModules(isPersonal(before) ? before.modules : [], own.modules, stored.modules)
  // A module that is shown stays the same one.
  own.modules = merged.map(module => {
    const known = own.modules.find(({ name }) => name === module.name)
    return known ? Object.assign(known, module) : module
  })
  own.version = Math.max(own.version, stored.version) + 1
  app.storedSettings = { ...app.storedSettings, personalVba: structuredClone(stored) }
  drop(app, 'personal')
}

/** Stores the user's own macros if they were changed since. */
async function storePersonal(app: App): Promise<void> {
  const own = programsOf(app)
  if (own.saving === undefined) return
  clearTimeout(own.saving)
  own.saving = undefined
  await takeStored(app).catch(() => {})
  await app.saveSettings()
}

const operations = {
  /** The workbook's macros, ready to run; null when it has no project. */
  vbaProgram(this: App): MacroProgram | null {
    const { vba } = this.wb
    return vba && compiled(this, 'workbook', vba)
  },
  /** The user's own macros, ready to run; null without any. */
  personalProgram(this: App): MacroProgram | null {
    const project = this.personalVba()
    return project && project.modules.length > 0 ? compiled(this, 'personal', project) : null
  },
  /** The project of the user's own macros; with `create` it is made when there is none. */
  personalVba(this: App, create = false): PersonalProject | null {
    const { settings } = this
    if (create) settings.personalVba ??= { name: 'PERSONAL', modules: [], version: 0 }
    return settings.personalVba ?? null
  },

  /** Call it after every edit of the workbook's modules. */
  vbaChanged(this: App): void {
    const { vba } = this.wb
    if (!vba) return
    vba.dirty = true
    vba.version = (vba.version ?? 0) + 1
    drop(this, 'workbook')
    programsOf(this).isStale = true
    this.markDirty()
  },
  /** Call it after every edit of the user's own modules: they are stored soon. */
  personalChanged(this: App): void {
    const project = this.personalVba()
    if (!project) return
    project.version++
    drop(this, 'personal')
    const own = programsOf(this)
    clearTimeout(own.saving)
    own.saving = setTimeout(() => void storePersonal(this), SAVE_AFTER)
  },
  /** Brings the user's own macros up to date with other windows. Call it before they are shown or edited. */
  async refreshPersonal(this: App): Promise<void> {
    await keysWaitFor(takeStored(this)).catch(() => {})
  },
  /** Computes the formulas that call macro functions, if the code changed since the last time. */
  refreshUdfs(this: App): void {
    const own = programsOf(this)
    if (!own.isStale) return
    own.isStale = false
    this.connectUdfs()
  },
  /** Lets go of the workbook's program: another workbook comes. */
  dropProgram(this: App): void {
    drop(this, 'workbook')
  },
  /** Has all macros begin again, without what their variables kept. */
  dropPrograms(this: App): void {
    drop(this, 'workbook')
    drop(this, 'personal')
  },

  /** Whether nothing can be added to a project; the user is told why. Ask before `projectForCode`. */
  refusesCode(this: App, personal: boolean): boolean {
    if (personal) return false
    const { vba } = this.wb
    const why = vba?.raw && vba.modules.length === 0 ? UNREADABLE : vba?.locked ? LOCKED : null
    if (why) void this.dialogs.alert(why)
    return why !== null || this.refusesChange(WORKBOOK)
  },
  /** The project that new code goes into, made when there is none. */
  projectForCode(this: App, personal: boolean): AnyProject {
    return personal ? this.personalVba(true)! : (this.wb.vba ?? newVbaProject(this.wb))
  },
  /**
   * The module that new macros go into. Code of the user's own may run at once, except in a workbook that came with
   * macros that are not allowed yet.
   */
  codeModuleForNew(this: App, personal: boolean): MacroModule {
    const isFirst = !personal && !this.hasMacroCode()
    const module = moduleForCode(this.projectForCode(personal))
    if (isFirst) this.macrosEnabled = true
    return module
  },
  /** A new module, under the same rule. */
  newCodeModule(this: App, personal: boolean, kind: 'std' | 'class' | 'form' = 'std', base?: string): MacroModule {
    const isFirst = !personal && !this.hasMacroCode()
    const module = addModule(this.projectForCode(personal), kind, base)
    if (isFirst) this.macrosEnabled = true
    return module
  },
}
type MacroPrograms = typeof operations
declare module '../../app.ts' {
  interface App extends MacroPrograms {}
}

export function installPrograms(app: typeof App): void {
  extend(app, operations)
  wrap(
    app,
    'readyToLeave',
    'personalMacros',
    previous =>
      async function (request) {
        const isReady = await previous.call(this, request)
        await storePersonal(this)
        return isReady
      },
  )
  hearOfWorkbooks('programs', {
    before(app) {
      app.dropProgram()
      app.forgetPrinted()
    },
  })
}
