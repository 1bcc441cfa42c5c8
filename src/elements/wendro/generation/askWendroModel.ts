import { recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { text } from '@/lib/language/text'
import { isWendroContentType, resolveWendroType } from '../catalog/wendroTypes'
import { listSourceLinks } from '../reading/requestLinks'
import { wendroInputError, type WendroRequest } from '../wendroRequest'
import { buildWendroPrompt, describeSourceLinks } from './buildWendroPrompt'
import { buildWendroSchema } from './buildWendroSchema'

const NOT_CREATED = text('Wendro could not create that element. Try again or choose a type.')
const SCRIPT_SAMPLE = { start: 4_500, end: 1_500 }
const MAX_TOKENS = { classification: 2_048, content: 4_000 }

function describeFailure(error: unknown): string {
  const { status, code, message } = recordOf(error)
  if (status === 401) return text('Your session expired. Sign in again.')
  if (status === 403) return text('You do not have access to Stream Wendro.')
  if (status === 429) return text('Please wait a few minutes before trying Wendro again.')
  if (status === 503 || code === 'LLM_UNAVAILABLE') return text('AI features are currently unavailable.')
  return /network error|failed to fetch/i.test(textOf(message))
    ? text('Check your connection, then try again. Your prompt is still here.')
    : NOT_CREATED
}

function failForHost(error: unknown): never {
  throw recordOf(error).name === 'AbortError' ? error : wendroInputError(describeFailure(error), error)
}

/** To tell what a long text is, its start and its end are enough. */
function sampleOf(script: string): string {
  const { start, end } = SCRIPT_SAMPLE
  return script.length > start + end
    ? `${script.slice(0, start)}\n[script continues]\n${script.slice(-end)}`
    : script
}

/** The link that the model chose. If it chose none, codes and web pages take the only link. */
function sourceLinkOf(index: unknown, kind: ElementKind, links: readonly string[]): string {
  if (Number.isInteger(index)) return links[Number(index)] ?? ''
  return (kind === 'qr_code' || kind === 'web_overlay') && links.length === 1 ? (links[0] ?? '') : ''
}

/** Lets the model choose one of the candidates, and write its content if the kind needs that. */
export async function askWendroModel(
  { prompt = '', intent = null, type, context = {} }: WendroRequest,
  candidates: readonly ElementKind[],
): Promise<{ kind: ElementKind; sourceLink: string; answer: AnyRecord }> {
  const isClassificationOnly = !candidates.some(isWendroContentType)
  const request = isClassificationOnly ? sampleOf(prompt.trim()) : prompt.trim()
  const links = listSourceLinks(request)
  const question = buildWendroPrompt(request, context, intent, candidates, resolveWendroType(type))
  const answer = await integrationsApi.Core.InvokeLLM<unknown>({
    prompt: `${question}\n${describeSourceLinks(links, isClassificationOnly)}`,
    response_json_schema: buildWendroSchema(candidates, links, isClassificationOnly),
    max_tokens: isClassificationOnly ? MAX_TOKENS.classification : MAX_TOKENS.content,
  }).then(recordOf, failForHost)
  const kind = resolveWendroType(answer.type)
  if (!kind || !candidates.includes(kind)) throw wendroInputError(NOT_CREATED)
  return { kind, sourceLink: sourceLinkOf(answer.source_url_index, kind, links), answer }
}
