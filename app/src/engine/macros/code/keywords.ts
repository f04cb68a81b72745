// The words that macro code gives a meaning of its own, each as it is written.

export const VB_KEYWORDS: readonly string[] =
  `Access AddressOf Alias And Any Append As Base Binary Boolean ByRef Byte ByVal Call Case CBool CByte CCur CDate CDbl
  CDec CInt Circle CLng CLngLng CLngPtr Close Compare Const CSng CStr Currency CVar CVErr Date Debug Decimal Declare
  DefBool DefByte DefCur DefDate DefDbl DefDec DefInt DefLng DefObj DefSng DefStr DefVar Dim Do Double Each Else ElseIf
  Empty End Enum Eqv Erase Error Event Exit Explicit False For Friend Function Get Global GoSub GoTo If Imp Implements
  In Input Integer Is Let Lib Like Line Lock Long LongLong LongPtr Loop LSet Me Mod New Next Not Nothing Null Object On
  Open Option Optional Or Output ParamArray Preserve Print Private Property Public Put RaiseEvent Random Read ReDim Rem
  Resume Return RSet Seek Select Set Single Spc Static Step Stop String Sub Tab Then To True Type TypeOf Until Variant
  Wend While With WithEvents Write Xor`.split(/\s+/)

/** A keyword as it is written, by its lower-case form. */
export const KW_LOWER: ReadonlyMap<string, string> = new Map(VB_KEYWORDS.map(word => [word.toLowerCase(), word]))

const LONGEST_NAME = 31

/** Whether a text can be the name of a new macro or module. Letters of every language count. */
export const isIdent = (text: string): boolean =>
  text.length <= LONGEST_NAME && /^\p{L}[\p{L}\p{M}\p{N}_]*$/u.test(text) && !KW_LOWER.has(text.toLowerCase())

const OBJECT_WORDS =
  /^(?:active(?:cell|sheet|window|workbook)|application|cells|columns|range|rows|selection|(?:work)?(?:sheets|books))$/i

/**
 * What speaks against a macro's name: that macros, recorded ones above all, mean something else by it. They would run
 * this macro in its place. Null when nothing does.
 */
export const nameTaken = (name: string): string | null =>
  OBJECT_WORDS.test(name) ? `${name} means something else in macros. Take another name, such as ${name}_1.` : null
