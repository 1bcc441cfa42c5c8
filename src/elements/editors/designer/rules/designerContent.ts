import { idText, listOf, recordOf, textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import {
  normalizeWebAddress,
  parseNumberField,
  WEB_ADDRESS_HINT,
  type FieldError,
} from '@/lib/forms/fieldChecks'
import { text } from '@/lib/language/text'
import type { LiveElementType } from '../../../records/designed/liveElementCatalog'
import {
  designerFieldsOf,
  type DesignerFieldSpec,
  type ListFieldSpec,
  type NumberFieldSpec,
} from './designerFields'

const REQUIRED = { msg: text('Required.') }

/** Reads a value by a dotted path; a level of digits indexes a list. */
export const getAtPath = (record: unknown, path: string): unknown =>
  path.split('.').reduce((level, key) => (level as AnyRecord | null | undefined)?.[key], record)

function replaced(level: unknown, [key, ...rest]: string[], value: unknown): unknown {
  if (key === undefined) return value
  const inner = replaced(getAtPath(level, key), rest, value)
  return /^\d+$/.test(key)
    ? Object.assign([...listOf(level)], { [key]: inner })
    : { ...recordOf(level), [key]: inner }
}

/** A copy of a record with another value at a dotted path. */
export const setAtPath = (record: AnyRecord, path: string, value: unknown): AnyRecord =>
  recordOf(replaced(record, path.split('.'), value))

const readNumber = ({ min, max, integer, nullable }: NumberFieldSpec, typed: unknown) =>
  parseNumberField(idText(typed), { min, max, integer, allowEmpty: nullable })

const filledTexts = ({ item }: ListFieldSpec, items: unknown) =>
  listOf(items)
    .map((one) => trimmedTextOf(recordOf(one)[item]))
    .filter(Boolean)

function fieldError(field: DesignerFieldSpec, value: unknown): FieldError | null {
  if (field.kind === 'list') {
    const isEnough = filledTexts(field, value).length >= field.min
    return isEnough ? null : { msg: text('Add at least {count}.'), vars: { count: field.min } }
  }
  if (field.kind === 'number') {
    const number = readNumber(field, value)
    return number.ok ? null : number.error
  }
  if (!idText(value)) return field.required ? REQUIRED : null
  return field.kind === 'url' && !normalizeWebAddress(textOf(value)).ok ? { msg: WEB_ADDRESS_HINT } : null
}

/** What is wrong with the fields that are shown, by their keys. */
export function validateDesignerContent(
  type: LiveElementType,
  content: AnyRecord,
): Record<string, FieldError> {
  const shown = designerFieldsOf(type).filter(({ showIf }) => showIf?.(content) ?? true)
  return Object.fromEntries(
    shown.flatMap((field) => {
      const error = fieldError(field, getAtPath(content, field.key))
      return error ? [[field.key, error]] : []
    }),
  )
}

function preparedValue(field: DesignerFieldSpec, typed: unknown): unknown {
  if (field.kind === 'list') return filledTexts(field, typed).map((filled) => ({ [field.item]: filled }))
  if (field.kind === 'number') {
    const number = readNumber(field, typed)
    return number.ok ? number.value : typed
  }
  const address = field.kind === 'url' && normalizeWebAddress(textOf(typed))
  return address && address.ok ? address.url : typed
}

/** A stored product has each key in two spellings; the one that the designer does not write would keep the old value. */
function withoutSnakeTwins(product: AnyRecord): AnyRecord {
  const twins = Object.keys(product).flatMap((key) => (toSnakeCase(key) === key ? [] : toSnakeCase(key)))
  return Object.fromEntries(Object.entries(product).filter(([key]) => !twins.includes(key)))
}

/** Typed content in the form that the content schemas take: numbers as numbers, whole links, no blank items. */
export function prepareDesignerContent(type: LiveElementType, content: AnyRecord): AnyRecord {
  const prepared = designerFieldsOf(type).reduce(
    (record, field) => setAtPath(record, field.key, preparedValue(field, getAtPath(record, field.key))),
    content,
  )
  if (type !== 'product_showcase') return prepared
  return { ...prepared, products: [withoutSnakeTwins(recordOf(listOf(prepared.products)[0]))] }
}
