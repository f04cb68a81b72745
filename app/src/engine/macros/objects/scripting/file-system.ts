// The FileSystemObject, with files and folders. None of them touches the disk: every step goes to the host, which may
// refuse it.
import { nowSerial } from '../../../core/index.ts'
import {
  type FileReply,
  type MacroArgs,
  type MacroResult,
  type MacroValue,
  type Runtime,
  VbaError,
  VCollection,
  VDate,
} from '../../language/index.ts'
import { arg, bool, type Member, type Members, ModelObject, members, str } from '../model-object.ts'
import type { ExcelOM } from '../root.ts'
import { openStream, XTextStream } from './text-stream.ts'

// ---- paths ----

/** A name in a folder. */
export function pathJoin(folder: string, name: string): string {
  if (folder === '' || /[\\/]$/.test(folder)) return folder + name
  return folder + (folder.includes('/') && !folder.includes('\\') ? '/' : '\\') + name
}
const withoutLastSeparator = (path: string): string => path.replace(/[\\/]$/, '')
const nameOf = (path: string): string => path.slice(Math.max(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1)

function baseNameOf(path: string): string {
  const name = nameOf(path)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? name : name.slice(0, dot)
}
function extensionOf(path: string): string {
  const name = nameOf(path)
  const dot = name.lastIndexOf('.')
  return dot < 0 ? '' : name.slice(dot + 1)
}
function parentOf(path: string): string {
  const whole = withoutLastSeparator(path)
  const at = Math.max(whole.lastIndexOf('\\'), whole.lastIndexOf('/'))
  if (at < 0) return whole
  // The folder of C:\a.txt is C:\, that of /a.txt is /.
  return at === 0 || whole[at - 1] === ':' ? whole.slice(0, at + 1) : whole.slice(0, at)
}

// ---- files ----

const FILE = members<XFile>({
  name: { read: ({ path }) => nameOf(path) },
  path: { read: ({ path }) => path },
  size: { read: ({ status }) => status.size ?? 0 },
  datelastmodified: { read: ({ status }) => new VDate(nowSerial(new Date(status.mtime ?? 0))) },
  parentfolder: { read: ({ om, path }) => new XFolder(om, parentOf(path)) },
  delete: { call: ({ path }, _args, rt) => void rt.fs('kill', path) },
  copy: { call: ({ path }, args, rt) => void rt.fs('filecopy', path, intoFolder(str(args[0], rt), path, rt)) },
  openastextstream: { call: ({ om, path }, [mode = 1], rt) => openStream(om, path, [mode, false], 0, rt) },
})

class XFile extends ModelObject {
  readonly path: string
  readonly status: FileReply
  constructor(om: ExcelOM, path: string, status: FileReply) {
    super(om)
    this.path = path
    this.status = status
  }
  override get typeName(): string {
    return 'File'
  }
  override get members(): Members<ModelObject> {
    return FILE
  }
  override defaultGet(): MacroValue {
    return this.path
  }
}

// ---- folders ----

const FOLDERS = 16

/** What a folder holds, found by place or name. */
function contentsOf({ om, path }: XFolder, isFolder: boolean, rt: Runtime): VCollection {
  const found = new VCollection()
  for (const name of rt.fs('dir', pathJoin(path, '*'), isFolder ? FOLDERS : 0).names ?? []) {
    if (name === '.' || name === '..') continue
    const own = pathJoin(path, name)
    const status = rt.fs('stat', own)
    // It may have gone since the folder was listed.
    if (status.missing || Boolean(status.dir) !== isFolder) continue
    found.append(isFolder ? new XFolder(om, own) : new XFile(om, own, status), name)
  }
  return found
}

const FOLDER = members<XFolder>({
  name: { read: ({ path }) => nameOf(withoutLastSeparator(path)) },
  path: { read: ({ path }) => path },
  files: { read: (folder, rt) => contentsOf(folder, false, rt) },
  subfolders: { read: (folder, rt) => contentsOf(folder, true, rt) },
  parentfolder: { read: ({ om, path }) => new XFolder(om, parentOf(path)) },
})

class XFolder extends ModelObject {
  readonly path: string
  constructor(om: ExcelOM, path: string) {
    super(om)
    this.path = path
  }
  override get typeName(): string {
    return 'Folder'
  }
  override get members(): Members<ModelObject> {
    return FOLDER
  }
  override defaultGet(): MacroValue {
    return this.path
  }
}

// ---- the object itself ----

/** A member that works on a path. */
const onPath = (use: (path: string, fso: XFileSystem, rt: Runtime) => MacroResult): Member<XFileSystem> => ({
  call: (fso, args, rt) => use(str(args[0], rt), fso, rt),
})

/** Where a file goes: into a folder, when the target is one, under its own name. */
function intoFolder(target: string, source: string, rt: Runtime): string {
  return /[\\/]$/.test(target) || rt.fs('stat', target).dir ? pathJoin(target, nameOf(source)) : target
}
const carry = (step: 'filecopy' | 'name'): Member<XFileSystem> => ({
  call(_fso, args, rt) {
    const source = str(args[0], rt)
    rt.fs(step, source, intoFolder(str(args[1], rt), source, rt))
  },
})

function createTextFile({ om }: XFileSystem, args: MacroArgs, rt: Runtime): MacroResult {
  const path = str(args[0], rt)
  const overwrite = bool(arg(args, 1, 'overwrite') ?? true, rt)
  if (!overwrite && !rt.fs('stat', path).missing) throw new VbaError(58, 'File already exists')
  return new XTextStream(om, path, 2, true, rt)
}

const MEMBERS = members<XFileSystem>({
  fileexists: onPath((path, _fso, rt) => {
    const { missing, dir } = rt.fs('stat', path)
    return !missing && !dir
  }),
  folderexists: onPath((path, _fso, rt) => Boolean(rt.fs('stat', path).dir)),
  getfilename: onPath(nameOf),
  getbasename: onPath(baseNameOf),
  getextensionname: onPath(extensionOf),
  getparentfoldername: onPath(parentOf),
  buildpath: { call: (_fso, args, rt) => pathJoin(str(args[0], rt), str(args[1], rt)) },
  createfolder: onPath((path, { om }, rt) => {
    rt.fs('mkdir', path)
    return new XFolder(om, path)
  }),
  deletefile: onPath((path, _fso, rt) => void rt.fs('kill', path)),
  deletefolder: onPath((path, _fso, rt) => void rt.fs('rmdir', path)),
  copyfile: carry('filecopy'),
  movefile: carry('name'),
  getfile: onPath((path, { om }, rt) => {
    const status = rt.fs('stat', path)
    if (status.missing || status.dir) throw new VbaError(53, 'File not found')
    return new XFile(om, path, status)
  }),
  getfolder: onPath((path, { om }, rt) => {
    if (!rt.fs('stat', path).dir) throw new VbaError(76, 'Path not found')
    return new XFolder(om, path)
  }),
  opentextfile: { call: ({ om }, args, rt) => openStream(om, str(args[0], rt), args, 1, rt) },
  createtextfile: { call: createTextFile },
})

export class XFileSystem extends ModelObject {
  override get typeName(): string {
    return 'FileSystemObject'
  }
  override get members(): Members<ModelObject> {
    return MEMBERS
  }
}
