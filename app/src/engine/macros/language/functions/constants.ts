// The language's named constants, by lower-case name.
import type { MacroValue } from '../macro-values.ts'

/** Names that count on from a first value. */
const counted = (first: number, names: string): [string, number][] =>
  names.split(/\s+/).map((name, i) => [`vb${name}`, first + i])

const numbered = (pairs: Readonly<Record<string, number>>): [string, number][] =>
  Object.entries(pairs).map(([name, n]) => [`vb${name}`, n])

const LETTERS_AND_DIGITS = [...'abcdefghijklmnopqrstuvwxyz0123456789']

export const VBCONST: ReadonlyMap<string, MacroValue> = new Map<string, MacroValue>([
  ['vbcrlf', '\r\n'],
  ['vbnewline', '\r\n'],
  ['vbcr', '\r'],
  ['vblf', '\n'],
  ['vbtab', '\t'],
  ['vbnullstring', ''],
  ['vbnullchar', '\0'],
  ['vbback', '\b'],
  ['vbformfeed', '\f'],
  ['vbverticaltab', '\v'],
  // Boxes: buttons, icons, which button is chosen at first, and the answers.
  ...counted(0, 'okonly okcancel abortretryignore yesnocancel yesno retrycancel'),
  ...numbered({ critical: 16, question: 32, exclamation: 48, information: 64 }),
  ...numbered({ defaultbutton1: 0, defaultbutton2: 256, defaultbutton3: 512, defaultbutton4: 768 }),
  ...numbered({ applicationmodal: 0, systemmodal: 4096, msgboxhelpbutton: 16_384, msgboxsetforeground: 65_536 }),
  ...numbered({ msgboxright: 524_288, msgboxrtlreading: 1_048_576 }),
  ...counted(1, 'ok cancel abort retry ignore yes no'),
  ...numbered({ true: -1, false: 0, usedefault: -2, modeless: 0, modal: 1 }),
  ...counted(-1, 'usecompareoption binarycompare textcompare databasecompare'),
  // Dates.
  ...counted(1, 'sunday monday tuesday wednesday thursday friday saturday'),
  ...numbered({ usesystemdayofweek: 0, usesystem: 0 }),
  ...counted(1, 'firstjan1 firstfourdays firstfullweek'),
  ...counted(0, 'generaldate longdate shortdate longtime shorttime'),
  ...numbered({ black: 0, red: 255, green: 65_280, yellow: 65_535, blue: 16_711_680, magenta: 16_711_935 }),
  ...numbered({ cyan: 16_776_960, white: 16_777_215 }),
  // Kinds of value, for VarType.
  ...counted(
    0,
    'empty null integer long single double currency date string object error boolean variant dataobject decimal',
  ),
  ...numbered({ byte: 17, longlong: 20, userdefinedtype: 36, array: 8192 }),
  ...numbered({ uppercase: 1, lowercase: 2, propercase: 3, wide: 4, narrow: 8, katakana: 16, hiragana: 32 }),
  ...numbered({ unicode: 64, fromunicode: 128 }),
  // Files, for Dir and GetAttr.
  ...numbered({ normal: 0, readonly: 1, hidden: 2, system: 4, volume: 8, directory: 16, archive: 32, alias: 64 }),
  ['vbobjecterror', -2_147_221_504],
  ...numbered({ method: 1, get: 2, let: 4, set: 8 }),
  // Colours of the system, as forms and controls name them.
  ...counted(
    -2_147_483_648,
    `scrollbars desktop activetitlebar inactivetitlebar menubar windowbackground windowframe menutext windowtext
    titlebartext activeborder inactiveborder applicationworkspace highlight highlighttext buttonface buttonshadow
    graytext buttontext inactivecaptiontext 3dhighlight 3ddkshadow 3dlight infotext infobackground`,
  ),
  ...numbered({ '3dface': -2_147_483_633, '3dshadow': -2_147_483_632 }),
  // Windows of programs, for Shell.
  ...numbered({ hide: 0, normalfocus: 1, minimizedfocus: 2, maximizedfocus: 3, normalnofocus: 4, minimizednofocus: 6 }),
  // Keys and mouse buttons, for forms.
  ...counted(1, 'leftbutton rightbutton'),
  ...numbered({ middlebutton: 4, shiftmask: 1, ctrlmask: 2, altmask: 4 }),
  ...numbered({ keyback: 8, keytab: 9, keyclear: 12, keyreturn: 13, keyshift: 16, keycontrol: 17, keymenu: 18 }),
  ...numbered({ keypause: 19, keycapital: 20, keyescape: 27, keyinsert: 45, keydelete: 46, keynumlock: 144 }),
  ...counted(32, 'keyspace keypageup keypagedown keyend keyhome keyleft keyup keyright keydown'),
  ...counted(96, 'keynumpad0 keynumpad1 keynumpad2 keynumpad3 keynumpad4 keynumpad5 keynumpad6 keynumpad7 keynumpad8'),
  ...counted(105, 'keynumpad9 keymultiply keyadd keyseparator keysubtract keydecimal keydivide'),
  ...counted(112, 'keyf1 keyf2 keyf3 keyf4 keyf5 keyf6 keyf7 keyf8 keyf9 keyf10 keyf11 keyf12'),
  ...LETTERS_AND_DIGITS.map((c): [string, number] => [`vbkey${c}`, c.toUpperCase().charCodeAt(0)]),
])
