// The syntax tree of a module. Nodes are told apart by `type`; names are in lower case unless a comment says otherwise.
import type { MacroValue } from '../macro-values.ts'

export interface ModuleAst {
  readonly name: string
  readonly procs: ProcedureNode[]
  /** Declarations outside procedures, in their order. */
  readonly decls: DeclarationNode[]
  readonly options: { explicit: boolean; base: number; compareText: boolean }
  readonly enums: EnumNode[]
  /** Names of user-defined types: variables can be declared of them, and fail when they are used. */
  readonly types: string[]
  /** Types of names that are declared without one, or not at all, by their first letter. */
  readonly letterTypes: ReadonlyMap<string, string>
  /** Classes whose members this one has under their names: IShape_Area. */
  readonly interfaces: string[]
  /** Functions of other programs' libraries: they can be declared, and fail when they are called. */
  readonly foreign: { readonly name: string; readonly low: string }[]
}

export interface ProcedureNode {
  readonly kind: 'sub' | 'function' | 'property'
  readonly prop: 'get' | 'let' | 'set' | undefined
  /** As written. */
  readonly name: string
  readonly low: string
  readonly params: readonly ParameterNode[]
  readonly body: readonly StatementNode[]
  /** Declared type of the result. */
  readonly retType: string | undefined
  /** Whether the result is an array. */
  readonly retArr: boolean
  readonly priv: boolean
  /** Static in front: all of its variables keep their values. */
  readonly keeps: boolean
  readonly line: number
}

export interface ParameterNode {
  readonly name: string
  readonly low: string
  readonly byVal: boolean
  readonly optional: boolean
  readonly def: ExpressionNode | undefined
  readonly paramArray: boolean
  readonly type: string | undefined
  readonly isArr: boolean
}

/** Lower and upper bound of a dimension; the lower one may be left out. */
export type BoundPair = readonly [lo: ExpressionNode | undefined, hi: ExpressionNode]

export interface DeclaredVariable {
  readonly name: string
  readonly low: string
  readonly bounds: readonly BoundPair[] | undefined
  /** An array without bounds yet. */
  readonly dynamic: boolean
  readonly type: string | undefined
  readonly isNew: boolean
  /** The value of a constant. */
  readonly e: ExpressionNode | undefined
}

export interface EnumNode {
  readonly name: string
  readonly items: readonly { readonly name: string; readonly e: ExpressionNode | undefined }[]
}

export interface DeclarationNode {
  readonly type: 'dim' | 'const'
  readonly vars: readonly DeclaredVariable[]
  readonly scope: 'private' | 'public' | undefined
  /** Static: the variables keep their values from call to call. */
  readonly keeps: boolean
  /** WithEvents: procedures named after the variables run at events of the objects in them. */
  readonly watches: boolean
  readonly line: number
}

export type CompareOp = '=' | '<>' | '<' | '>' | '<=' | '>='
export type BinaryOp =
  CompareOp | '&' | '+' | '-' | '*' | '/' | '\\' | '^' | 'mod' | 'like' | 'is' | 'and' | 'or' | 'xor' | 'eqv' | 'imp'

export type CaseTest =
  { readonly op: CompareOp; readonly e: ExpressionNode } | { readonly lo: ExpressionNode; readonly hi: ExpressionNode }

/** One item of Print: a value, or what stands between two values. */
export type PrintItem =
  | { readonly e: ExpressionNode }
  | { readonly sep: ';' | ',' }
  /** Spc(n) and Tab(n). */
  | { readonly space: 'spc' | 'tab'; readonly e: ExpressionNode | undefined }

export interface LoopTest {
  readonly until: boolean
  readonly cond: ExpressionNode
}

type Block = readonly StatementNode[]
export type FileMode = 'input' | 'output' | 'append' | 'binary' | 'random'

/** What a statement says, without its line. */
export type StatementBody =
  | { readonly type: 'label'; readonly name: string }
  | Omit<DeclarationNode, 'line'>
  | {
      readonly type: 'redim'
      readonly preserve: boolean
      readonly items: readonly {
        readonly target: ExpressionNode
        readonly bounds: readonly BoundPair[]
        readonly type: string | undefined
      }[]
    }
  | { readonly type: 'let' | 'set'; readonly target: ExpressionNode; readonly value: ExpressionNode }
  | { readonly type: 'call'; readonly expr: ExpressionNode; readonly args: readonly ExpressionNode[] | undefined }
  | {
      readonly type: 'if'
      readonly arms: readonly { readonly cond: ExpressionNode; readonly body: Block; readonly line: number }[]
      readonly els: Block | undefined
    }
  | {
      readonly type: 'for'
      readonly v: ExpressionNode
      readonly from: ExpressionNode
      readonly to: ExpressionNode
      readonly step: ExpressionNode | undefined
      readonly body: Block
    }
  | { readonly type: 'foreach'; readonly v: ExpressionNode; readonly coll: ExpressionNode; readonly body: Block }
  | {
      readonly type: 'do'
      readonly pre: LoopTest | undefined
      readonly post: LoopTest | undefined
      readonly body: Block
    }
  | { readonly type: 'while'; readonly cond: ExpressionNode; readonly body: Block }
  | {
      readonly type: 'select'
      readonly subject: ExpressionNode
      readonly cases: readonly { readonly tests: readonly CaseTest[]; readonly body: Block; readonly line: number }[]
      readonly els: Block | undefined
    }
  | { readonly type: 'with'; readonly obj: ExpressionNode; readonly body: Block }
  | { readonly type: 'exit'; readonly what: 'sub' | 'function' | 'property' | 'for' | 'do' }
  | { readonly type: 'onerror'; readonly mode: 'next' | 'zero' | 'forget' | 'goto'; readonly label: string | undefined }
  | { readonly type: 'resume'; readonly mode: 'next' | 'retry' | 'label'; readonly label: string | undefined }
  | { readonly type: 'goto'; readonly label: string }
  | { readonly type: 'erase'; readonly names: readonly ExpressionNode[] }
  | { readonly type: 'stop' | 'end' | 'nop' }
  /** Debug.Assert: the value is worked out and not used. */
  | { readonly type: 'evaluate'; readonly e: ExpressionNode }
  | { readonly type: 'print'; readonly items: readonly PrintItem[] }
  | { readonly type: 'loadform'; readonly unload: boolean; readonly e: ExpressionNode }
  /** A statement that is read and refused when it runs; `what` as written. */
  | { readonly type: 'unsupported'; readonly what: string }
  | { readonly type: 'raiseevent'; readonly name: string }
  | {
      readonly type: 'fopen'
      readonly path: ExpressionNode
      readonly mode: FileMode
      readonly n: ExpressionNode
      readonly len: ExpressionNode | undefined
    }
  | { readonly type: 'fclose'; readonly nums: readonly ExpressionNode[] }
  | { readonly type: 'fprint'; readonly n: ExpressionNode; readonly items: readonly PrintItem[] }
  | { readonly type: 'fwrite'; readonly n: ExpressionNode; readonly items: readonly ExpressionNode[] }
  | { readonly type: 'flineinput'; readonly n: ExpressionNode; readonly target: ExpressionNode }
  | { readonly type: 'finput'; readonly n: ExpressionNode; readonly targets: readonly ExpressionNode[] }
  | {
      readonly type: 'fget'
      readonly n: ExpressionNode
      readonly rec: ExpressionNode | undefined
      readonly target: ExpressionNode
    }
  | {
      readonly type: 'fput'
      readonly n: ExpressionNode
      readonly rec: ExpressionNode | undefined
      readonly value: ExpressionNode
    }
  | { readonly type: 'fseek'; readonly n: ExpressionNode; readonly pos: ExpressionNode }
  | { readonly type: 'fname'; readonly from: ExpressionNode; readonly to: ExpressionNode }

export type StatementNode = StatementBody & { readonly line: number }
/** The statement of one type. */
export type Statement<T extends StatementBody['type']> = Extract<StatementNode, { readonly type: T }>

export type ExpressionNode =
  | { readonly type: 'lit'; readonly v: MacroValue }
  | { readonly type: 'date'; readonly v: number }
  | { readonly type: 'paren'; readonly e: ExpressionNode }
  /** `name` is as written. */
  | { readonly type: 'name'; readonly name: string; readonly low: string; readonly line: number }
  /** `raw` is the member as written. */
  | { readonly type: 'member'; readonly obj: ExpressionNode; readonly name: string; readonly raw: string }
  /** obj!key, the key as written. */
  | { readonly type: 'bang'; readonly obj: ExpressionNode; readonly key: string }
  /** The object of the With around. */
  | { readonly type: 'with' }
  /** `spaced` at the start of a statement, where a blank stands before the bracket. */
  | {
      readonly type: 'call'
      readonly fn: ExpressionNode
      readonly args: readonly ExpressionNode[]
      readonly spaced: boolean
    }
  | { readonly type: 'bin'; readonly op: BinaryOp; readonly a: ExpressionNode; readonly b: ExpressionNode }
  | { readonly type: 'not' | 'neg'; readonly e: ExpressionNode }
  | { readonly type: 'nothing' | 'me' }
  | { readonly type: 'new'; readonly cls: string }
  | { readonly type: 'typeof'; readonly e: ExpressionNode; readonly cls: string }
  | { readonly type: 'bracket'; readonly text: string }
  | { readonly type: 'missing' }
  /** Something that is read and fails when it is used. */
  | { readonly type: 'refused'; readonly message: string }
  | { readonly type: 'named'; readonly name: string; readonly e: ExpressionNode }

/** The expression of one type. */
export type Expression<T extends ExpressionNode['type']> = Extract<ExpressionNode, { readonly type: T }>
