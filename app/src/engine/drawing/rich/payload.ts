// What a picture was made from, when it can be edited again: an equation, a diagram, a map and the like. It is saved
// with the picture. Records may come from any file, so their fields are checked here and trusted elsewhere. A payload
// is never written to: an edit puts another one in its place.
import { isRecord } from '../../workbook/plain-data.ts'
import type { DrawingObject, PictureObject } from '../records.ts'
import type { Diagram } from './diagrams/index.ts'
import type { EmbeddedFile } from './file-icon.ts'
import type { Signature } from './signature.ts'

export interface Equation {
  src: string
  /** Pixels, 8 to 96. */
  size: number
  /** As #rrggbb. */
  color: string
}

export interface MapChart {
  /** The cells with names and values, as a text with the name of their sheet. */
  ref: string
  title: string
  low?: string | undefined
  high?: string | undefined
}

export interface ModelFile {
  name: string
  /** The whole file, base64. */
  file: string
  /** Radians. */
  yaw: number
  pitch: number
  /** One colour for the whole model; its own ones without. */
  color?: string | undefined
}

/** What the picture shows of cells and theme, in short: it is drawn again when that changes. */
interface Shown {
  shows?: string | undefined
}

export interface RichData {
  equation: Equation
  smartart: Diagram & Shown
  map: MapChart & Shown
  signature: Signature
  embed: EmbeddedFile
  model3d: ModelFile
}
export type RichType = keyof RichData
export type RichPayload = { [T in RichType]: { type: T; data: RichData[T] } }[RichType]

/** Pictures that keep their proportions; all others are laid out again in every size. */
export const KEEPS_SHAPE: ReadonlySet<string> = new Set(['equation', 'model3d'] satisfies RichType[])

type Fields = { readonly [field: string]: unknown }

const text = (value: unknown): string => (typeof value === 'string' ? value : '')
const maybe = (value: unknown): string | undefined => (typeof value === 'string' && value !== '' ? value : undefined)
const color = (value: unknown): string | undefined =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : undefined
const number = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

export const DEFAULT_VIEW = { yaw: 0.6, pitch: 0.35 } as const

/** An equation's size in pixels: a usual one for nothing, else what fits on a page. */
export const equationSize = (size: number): number => Math.min(96, Math.max(8, size || 24))

const READERS: { readonly [T in RichType]: (data: Fields) => RichData[T] } = {
  equation: ({ src, size, color: own }) => ({
    src: text(src),
    size: equationSize(number(size, 0)),
    color: color(own) ?? '#000000',
  }),
  smartart: ({ layout, text: lines, colors, style, shows }) => ({
    layout: text(layout),
    text: text(lines),
    colors: colors === 'colorful' ? colors : 'accent',
    style: style === 'outline' ? style : 'flat',
    shows: maybe(shows),
  }),
  map: ({ ref, title, low, high, shows }) => ({
    ref: text(ref),
    title: text(title),
    low: color(low),
    high: color(high),
    shows: maybe(shows),
  }),
  signature: ({ signer, title, email, instructions, showDate, signed, typed, image, date }) => ({
    signer: text(signer),
    title: text(title),
    email: text(email),
    instructions: text(instructions),
    showDate: showDate !== false,
    signed: signed === true,
    typed: text(typed),
    image: text(image),
    date: text(date),
  }),
  embed: ({ name, base64, path, link, size }) => ({
    name: text(name),
    base64: maybe(base64),
    path: maybe(path),
    link: link === true,
    size: number(size, 0),
  }),
  model3d: ({ name, file, yaw, pitch, color: own }) => ({
    name: text(name),
    file: text(file),
    yaw: number(yaw, DEFAULT_VIEW.yaw),
    pitch: Math.min(1.5, Math.max(-1.5, number(pitch, DEFAULT_VIEW.pitch))),
    color: color(own),
  }),
}

const isType = (type: unknown): type is RichType => typeof type === 'string' && Object.hasOwn(READERS, type)

const read = <T extends RichType>(type: T, data: Fields): { type: T; data: RichData[T] } => ({
  type,
  data: READERS[type](data),
})

/** Payloads that were read, by the records that hold them. */
const known = new WeakMap<object, RichPayload | null>()

/** What a drawing was made from; null for plain pictures and everything else. */
export function payloadOf(o: object): RichPayload | null {
  const { kind, rich }: { kind?: unknown; rich?: unknown } = o
  if (kind !== 'pic' || !isRecord(rich)) return null
  let payload = known.get(rich)
  if (payload === undefined) {
    payload = isType(rich.type) && isRecord(rich.data) ? (read(rich.type, rich.data) as RichPayload) : null
    known.set(rich, payload)
  }
  return payload
}

/** The pictures among some objects that were made from something, also those in groups. */
export function richIn(objects: readonly DrawingObject[]): PictureObject[] {
  return objects.flatMap(o => {
    if (o.kind === 'group') return richIn(o.children)
    return o.kind === 'pic' && payloadOf(o) ? [o] : []
  })
}
