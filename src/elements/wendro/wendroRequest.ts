import { recordOf, type AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'

/** What Wendro knows of the room. */
export interface WendroContext {
  brandKit?: object | null
  streamTopic?: string
  /** The kinds that are on screen already. */
  activeTypes?: readonly string[]
}

/** What a host has settled beside the words: the kind (or an alias of it), a file of the account. */
export interface WendroChoice {
  type?: string | null
  sourceAsset?: AnyRecord | null
}

export interface WendroRequest extends WendroChoice {
  /** A sentence, a whole script or a link. */
  prompt?: string
  /** The key of a category. */
  intent?: string | null
  context?: WendroContext
}

/** An element that is ready to be saved. */
export interface WendroElementDraft {
  type: ElementKind
  name: string
  data: AnyRecord
  /** Only where the model wrote the content. */
  reasoning?: string
}

/** A refusal or failure whose message is an English sentence for the host. */
export function wendroInputError(message: string, cause?: unknown): Error {
  const { status } = recordOf(cause)
  return Object.assign(new Error(message, { cause }), { code: 'WENDRO_INPUT', status })
}

export const isWendroInputError = (error: unknown): error is Error => recordOf(error).code === 'WENDRO_INPUT'
