import { recordOf, textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { WENDRO_HIDDEN_TYPES } from '@/lib/elements/wendroCatalog'
import { text } from '@/lib/language/text'
import { assetKindText } from '../../records/common/elementFromFile'
import { assetFileUrl } from '../builders/accountFile'
import { buildWendroElementDirect, buildWendroModelData } from '../builders/buildWendroElement'
import { deriveWendroElementName } from '../builders/elementName'
import { finishWithBrandKit } from '../builders/finishWithBrandKit'
import {
  findWendroCategory,
  isWendroContentType,
  resolveWendroType,
  WENDRO_TYPES,
} from '../catalog/wendroTypes'
import { findFirstLink, mediaKindFromUrl } from '../reading/requestLinks'
import { wendroInputError, type WendroElementDraft, type WendroRequest } from '../wendroRequest'
import { askWendroModel } from './askWendroModel'

const KINDS_OF_FILES = [
  ['video', /video/],
  ['audio', /audio/],
  ['image', /image/],
  ['presentation', /document|pdf|presentation/],
] as const

/** The kind that shows a file of the account. Refuses a file that none of the candidates can show. */
function wendroTypeForFile(file: AnyRecord, candidates: readonly ElementKind[]): ElementKind {
  const kind = KINDS_OF_FILES.find(([, mediaType]) => mediaType.test(assetKindText(file)))?.[0]
  if (kind && candidates.includes(kind)) return kind
  throw wendroInputError(text('Choose a matching category or element type for this file.'))
}

function candidatesOf({ type, intent }: WendroRequest): readonly ElementKind[] {
  const explicit = resolveWendroType(type)
  const asked = explicit ? [explicit] : (findWendroCategory(intent)?.types ?? WENDRO_TYPES)
  const offered = asked.filter((kind) => !WENDRO_HIDDEN_TYPES.includes(kind))
  if (offered.length === 0) throw wendroInputError(text('This element type is not available.'))
  return offered
}

const BARE_LINK = /^(?:https?:\/\/|www\.|[a-z\d-]+(?:\.[a-z\d-]+)+\/)\S*$/i

function kindOfBareLink(link: string): ElementKind {
  const kind = mediaKindFromUrl(link)
  if (kind) return kind
  throw wendroInputError(text('Choose Image, Video, Audio, Sound effect, or Presentation for this link.'))
}

/** The label at the start of a script, which must not be read aloud. */
const SCRIPT_LABEL = /^\s*(?:(?:tele)?prompter|script|gui[oó]n|roteiro)\s*:\s*/i

async function draftElement(request: WendroRequest): Promise<WendroElementDraft> {
  const { prompt = '', intent, type, sourceAsset, context } = request
  const words = prompt.trim()
  const fileLink = assetFileUrl(sourceAsset)
  if (!words && !fileLink) throw wendroInputError(text('Add a prompt, URL, or account file first'))
  const candidates = candidatesOf(request)
  // A script keeps its own spacing.
  const script = prompt.replace(SCRIPT_LABEL, '')
  const build = (kind: ElementKind, sourceLink?: string) =>
    buildWendroElementDirect(kind, kind === 'prompter' && words ? script : words, {
      sourceAsset,
      context,
      sourceLink,
    })

  const settled = resolveWendroType(type) || (sourceAsset && wendroTypeForFile(sourceAsset, candidates))
  if (settled && (fileLink || !isWendroContentType(settled))) return build(settled)
  const bareLink = !settled && intent === 'show' && BARE_LINK.test(words) && findFirstLink(words)
  if (bareLink) return build(kindOfBareLink(bareLink), bareLink)

  const { kind, sourceLink, answer } = await askWendroModel(request, candidates)
  if (!isWendroContentType(kind)) return build(kind, sourceLink)
  const name = trimmedTextOf(answer.name) || deriveWendroElementName(words, kind)
  const data = buildWendroModelData(kind, recordOf(answer.data), name, {
    request: words,
    sourceAsset,
    context,
  })
  return { type: kind, name, data, reasoning: textOf(answer.reasoning) }
}

/**
 * Turns a host's request into one element. Asks the model at most once, and only if the kind or the
 * content is open. Rejects with a `wendroInputError`, or with the original abort error.
 */
export async function generateWendroElement(request: WendroRequest): Promise<WendroElementDraft> {
  return finishWithBrandKit(await draftElement(request), request.context?.brandKit)
}
