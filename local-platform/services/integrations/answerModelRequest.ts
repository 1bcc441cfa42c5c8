import { isRecord, type AnyRecord } from '@protocol/fields'

export interface ModelRequest {
  prompt: string
  /** The fields that the answer must have; empty when a plain text is wanted. */
  fields: readonly string[]
  schema: AnyRecord
}

/** Answers the questions of one feature. They are told apart by the fields of the answer they want. */
export interface ModelRule {
  fields: readonly string[]
  answer: (request: ModelRequest) => AnyRecord
}

/** No model runs here. Each family that asks one adds the rules that answer it. */
const RULES: readonly ModelRule[] = []

/** An answer in the wanted shape: by a rule where one fits, else the prompt's own words. */
export function answerModelRequest(prompt: string, schema: unknown): { response: string; parsed?: unknown } {
  if (!isRecord(schema)) {
    return { response: `The local platform runs no language model. You asked: ${subjectOf(prompt)}` }
  }
  const fields = Object.keys(isRecord(schema.properties) ? schema.properties : {})
  const rule = RULES.find((one) => one.fields.every((field) => fields.includes(field)))
  const parsed = rule ? rule.answer({ prompt, fields, schema }) : fill(schema, prompt)
  return { response: JSON.stringify(parsed), parsed }
}

/** The smallest value that the schema allows, its texts cut from the prompt. */
function fill(schema: unknown, prompt: string, name = ''): unknown {
  if (!isRecord(schema)) return null
  const [choice] = Array.isArray(schema.enum) ? schema.enum : []
  if (choice !== undefined) return choice
  const type = Array.isArray(schema.type) ? schema.type[0] : schema.type
  switch (type) {
    case 'object': {
      const properties = isRecord(schema.properties) ? schema.properties : {}
      return Object.fromEntries(Object.entries(properties).map(([key, own]) => [key, fill(own, prompt, key)]))
    }
    case 'array':
      return Array.from({ length: Math.max(1, Number(schema.minItems ?? 1)) }, () =>
        fill(schema.items, prompt, name),
      )
    case 'number':
    case 'integer':
      return Number(schema.minimum ?? 0)
    case 'boolean':
      return false
    case 'string':
      return `${name || 'text'}: ${subjectOf(prompt)}`
    default:
      return null
  }
}

const subjectOf = (prompt: string) => prompt.replace(/\s+/g, ' ').trim().slice(0, 80)
