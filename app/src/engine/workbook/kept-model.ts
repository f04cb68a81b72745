// The data model that another program has put into a workbook. It goes back into packages as it came for as long as
// the model here says the same.
import { isKeptPart, type KeptPart } from './kept.ts'
import { isRecord } from './plain-data.ts'

/** A sheet that was made for a table of the model: what it holds, and all else that can be said of it. */
export interface MadeSheet {
  name: string
  cells: string
  said: string
}

export interface KeptModel {
  /** The kind of relationship by which the workbook refers to the data. */
  type: string
  data: KeptPart
  /** The connections of the workbook, as text; some belong to the model. */
  connections: { type: string; part: KeptPart } | null
  /** The element of the workbook part that lists the model's tables; "" without one. */
  listed: string
  /** What the workbook's own model said when it was made of this one. */
  said: string
  made: MadeSheet[]
}

const isMade = (data: unknown): data is MadeSheet =>
  isRecord(data) && [data.name, data.cells, data.said].every(text => typeof text === 'string')

/** The usable part of a saved record. */
export function keptModel(data: unknown): KeptModel | undefined {
  if (!isRecord(data) || !isKeptPart(data.data)) return undefined
  const { type, connections, listed, said, made } = data
  if (typeof type !== 'string' || typeof listed !== 'string' || typeof said !== 'string') return undefined
  const own = isRecord(connections) && typeof connections.type === 'string' && isKeptPart(connections.part)
  return {
    type,
    data: data.data,
    connections: own ? { type: String(connections.type), part: connections.part as KeptPart } : null,
    listed,
    said,
    made: Array.isArray(made) ? made.filter(isMade) : [],
  }
}
