// The client of a language-model server on this computer. Prompts hold what stands in workbooks: they go to
// the loopback address and nowhere else, also when the server points elsewhere.
import type { Failure } from '../bridge.ts'
import type { Handlers } from './requests.ts'

const SERVER = 'http://127.0.0.1:11434'

const LIST_LIMIT = 2500
const ANSWER_LIMIT = 120_000
const MAX_PROMPT = 20_000

/** Models that turn texts into numbers and cannot answer. */
const NO_ANSWERS = /embed|bge|minilm/i

type Reply = Record<string, unknown>

const isRecord = (value: unknown): value is Reply => typeof value === 'object' && value !== null

function parsed(text: string): Reply {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

/** Asks the server something; a failure comes back as a sentence or code word. */
async function call(address: string, body: object | null, limit: number): Promise<Reply | Failure> {
  try {
    const response = await fetch(address, {
      ...(body && { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
      redirect: 'manual',
      signal: AbortSignal.timeout(limit),
    })
    const reply = parsed(await response.text())
    if (response.ok) return reply
    const { error } = reply
    return { error: typeof error === 'string' && error ? error : `Ollama answered "${response.status}".` }
  } catch (failure) {
    const late = failure instanceof Error && failure.name === 'TimeoutError'
    return { error: late ? 'timeout' : 'offline' }
  }
}

/** Models of a server that can answer questions, smallest first. */
export async function modelsOf(server: string, limit = LIST_LIMIT): Promise<{ models: string[] } | Failure> {
  const reply = await call(`${server}/api/tags`, null, limit)
  if ('error' in reply) return { error: String(reply.error) }
  const models = (Array.isArray(reply['models']) ? reply['models'] : [])
    .filter(isRecord)
    .map(({ name, size }) => ({ name: String(name), size: Number(size) || 0 }))
    .filter(({ name }) => !NO_ANSWERS.test(name))
  return { models: models.sort((a, b) => a.size - b.size).map(({ name }) => name) }
}

/** One question to a model, which answers in JSON. */
export async function ask(server: string, model: unknown, prompt: unknown): Promise<{ text: string } | Failure> {
  const acceptable = typeof model === 'string' && model && typeof prompt === 'string' && prompt.length <= MAX_PROMPT
  if (!acceptable) return { error: 'bad request' }
  const body = { model, prompt, stream: false, format: 'json', options: { temperature: 0 } }
  const reply = await call(`${server}/api/generate`, body, ANSWER_LIMIT)
  if ('error' in reply) return { error: String(reply.error) }
  return { text: String(reply['response'] ?? '') }
}

/** The language models of this computer. */
export const ai = (): Handlers => ({
  aiModels: () => modelsOf(SERVER),
  aiAsk: (_, question) => ask(SERVER, question?.model, question?.prompt),
})
