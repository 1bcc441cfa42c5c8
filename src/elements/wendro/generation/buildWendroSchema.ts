import type { ElementKind } from '@/lib/elements/elementKinds'
import { isWendroContentType } from '../catalog/wendroTypes'

const TEXT = { type: 'string' }
const FILLED_TEXT = { type: 'string', minLength: 1 }
const ANY_DATA = { type: 'object', additionalProperties: true }

const fieldSchema = (types: readonly string[], more: object = {}) => ({
  type: 'object',
  additionalProperties: false,
  properties: {
    name: FILLED_TEXT,
    label: FILLED_TEXT,
    type: { type: 'string', enum: types },
    required: { type: 'boolean' },
    placeholder: TEXT,
    ...more,
  },
  required: ['name', 'label', 'type', 'required', ...Object.keys(more)],
})

const FORM_FIELD = {
  oneOf: [
    fieldSchema(['text', 'email', 'phone', 'textarea', 'checkbox']),
    fieldSchema(['select'], { options: { type: 'array', minItems: 1, items: FILLED_TEXT } }),
  ],
}

const LEAD_CAPTURE_DATA = {
  ...ANY_DATA,
  properties: {
    formConfig: {
      ...ANY_DATA,
      properties: {
        headline: FILLED_TEXT,
        subheadline: TEXT,
        buttonText: FILLED_TEXT,
        fields: { type: 'array', minItems: 1, items: FORM_FIELD },
      },
      required: ['headline', 'buttonText', 'fields'],
    },
  },
  required: ['formConfig'],
}

/** The form of the model's answer. It is strict only for lead forms: builders repair other data. */
export function buildWendroSchema(
  candidates: readonly ElementKind[],
  links: readonly string[],
  isClassificationOnly: boolean,
): object {
  const mayNeedLink = links.length > 0 && !candidates.every(isWendroContentType)
  const required = isClassificationOnly
    ? ['type', 'source_url_index']
    : ['type', 'name', 'data', ...(mayNeedLink ? ['source_url_index'] : [])]
  const schemaFor = (kinds: readonly ElementKind[], data: object = ANY_DATA) => ({
    type: 'object',
    properties: {
      type: { type: 'string', enum: kinds },
      source_url_index: { type: 'integer', enum: [-1, ...links.keys()] },
      ...(!isClassificationOnly && { name: TEXT, data, reasoning: TEXT }),
    },
    required,
  })
  if (isClassificationOnly || !candidates.includes('lead_capture')) return schemaFor(candidates)
  const leadCapture = schemaFor(['lead_capture'], LEAD_CAPTURE_DATA)
  const others = candidates.filter((kind) => kind !== 'lead_capture')
  return others.length > 0
    ? { ...schemaFor(candidates), oneOf: [leadCapture, schemaFor(others)] }
    : leadCapture
}
