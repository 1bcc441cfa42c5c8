import { isRecord, numberOf, recordOf, type AnyRecord } from '@protocol/fields'
import { answerAboutMeetingNote, MEETING_MODEL_RULES } from '../../assistant/meetingModelRules'
import { CLIP_MODEL_RULES } from '../../workspace/clips/clipModelRules'
import { PRESET_MODEL_RULES } from '../../workspace/presets/presetModelRules'
import { CO_HOST_MODEL_RULE } from './coHostRule'
import { answerAboutRoomChat } from './roomChatRules'
import { WENDRO_MODEL_RULE } from './wendro/wendroModelRule'

export interface ModelRequest {
  prompt: string
  /** The fields that the answer must have; empty when a plain text is wanted. */
  fields: readonly string[]
  schema: AnyRecord
}

/** Answers the requests of one feature. They are recognized by the fields that they want. */
export interface ModelRule {
  fields: readonly string[]
  /** For a rule whose fields another feature asks for too. */
  fits?: (schema: AnyRecord) => boolean
  answer: (request: ModelRequest) => AnyRecord
}

/** No model runs here. Each family that asks one adds the rules that answer it. */
const RULES: readonly ModelRule[] = [
  ...PRESET_MODEL_RULES,
  ...CLIP_MODEL_RULES,
  WENDRO_MODEL_RULE,
  ...MEETING_MODEL_RULES,
  CO_HOST_MODEL_RULE,
]

/** Rules for prompts that want plain text. Each returns null for prompts that it doesn't know. */
const TEXT_RULES: readonly ((prompt: string) => string | null)[] = [
  answerAboutMeetingNote,
  answerAboutRoomChat,
]

/**
 * An answer in the wanted form. Without a matching rule, it is made from the words of the prompt.
 */
export function answerModelRequest(prompt: string, schema: unknown): { response: string; parsed?: unknown } {
  if (!isRecord(schema)) {
    const answer = TEXT_RULES.map((rule) => rule(prompt)).find(Boolean)
    return {
      response: answer ?? `The local platform runs no language model. You asked: ${subjectOf(prompt)}`,
    }
  }
  const fields = Object.keys(isRecord(schema.properties) ? schema.properties : {})
  const rule = RULES.find(
    (one) => one.fields.every((field) => fields.includes(field)) && (one.fits?.(schema) ?? true),
  )
  const parsed = rule
    ? rule.answer({ prompt, fields, schema })
    : fill(schema, subjectOf(prompt), '', MAX_REPEATED)
  return { response: JSON.stringify(parsed), parsed }
}

/**
 * The limit for repeated texts. With nested lists, a schema of a few bytes could ask for billions
 * of values.
 */
const MAX_REPEATED = 200_000

/**
 * The smallest value that the schema allows, with the subject as its text. `room` limits how many
 * characters lists may repeat.
 */
function fill(schema: unknown, subject: string, name: string, room: number): unknown {
  if (!isRecord(schema)) return null
  const [choice] = Array.isArray(schema.enum) ? schema.enum : []
  if (choice !== undefined) return choice
  const type = Array.isArray(schema.type) ? schema.type[0] : schema.type
  switch (type) {
    case 'object': {
      const properties = Object.entries(recordOf(schema.properties))
      const share = room / properties.length
      return Object.fromEntries(properties.map(([key, own]) => [key, fill(own, subject, key, share)]))
    }
    case 'array': {
      const affordable = room / JSON.stringify(schema.items ?? null).length
      const length = Math.max(1, Math.floor(Math.min(numberOf(schema.minItems, 1), affordable)))
      return Array<unknown>(length).fill(fill(schema.items, subject, name, room / length))
    }
    case 'number':
    case 'integer':
      return numberOf(schema.minimum)
    case 'boolean':
      return false
    case 'string':
      return `${name || 'text'}: ${subject}`
    default:
      return null
  }
}

const subjectOf = (prompt: string) => prompt.replace(/\s+/g, ' ').trim().slice(0, 80)
