import type { ContractFieldType, ContractPageSize } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import { clamp } from '@/lib/numbers'
import { type ContractField, newContractId } from './contractDraft'

/** A box in fractions of its page, from the page's top left corner. */
export type FieldBox = Pick<ContractField, 'x' | 'y' | 'width' | 'height'>

/** The kinds of field, in the order of the editor's palette, with what a new one starts as. */
export const CONTRACT_FIELD_TYPES: readonly { type: ContractFieldType; label: string; required: boolean }[] =
  [
    { type: 'signature', label: text('Signature'), required: true },
    { type: 'initials', label: text('Initials'), required: true },
    { type: 'date', label: text('Date'), required: true },
    { type: 'email', label: text('Email'), required: false },
    { type: 'text', label: text('Text Field'), required: false },
    { type: 'checkbox', label: text('Checkbox'), required: false },
  ]

/** Whether a value names one of the kinds of field. */
export const isContractFieldType = (value: unknown): value is ContractFieldType =>
  CONTRACT_FIELD_TYPES.some(({ type }) => type === value)

const SMALLEST = { width: 0.025, height: 0.015 }
const FREE_SPOTS = { first: 0.1, step: 0.02, margin: 0.01 }

/** The field with a patch applied, kept inside its page. One that is pushed against an edge keeps its size. */
export function clampFieldGeometry<Field extends FieldBox>(field: Field, patch: Partial<Field>): Field {
  const width = clamp(patch.width ?? field.width, SMALLEST.width, 1)
  const height = clamp(patch.height ?? field.height, SMALLEST.height, 1)
  const x = clamp(patch.x ?? field.x, 0, 1 - width)
  const y = clamp(patch.y ?? field.y, 0, 1 - height)
  return { ...field, ...patch, x, y, width, height }
}

/** Whether a field has a size and lies wholly on one of the pages. */
export function liesOnPage(
  field: Partial<Record<keyof FieldBox | 'page', unknown>>,
  pageCount: number,
): boolean {
  const fits = (start: unknown, length: unknown) =>
    typeof start === 'number' && typeof length === 'number' && start >= 0 && length > 0 && start + length <= 1
  const { page, x, y, width, height } = field
  const isPage = typeof page === 'number' && Number.isInteger(page) && page >= 0 && page < pageCount
  return isPage && fits(x, width) && fits(y, height)
}

/** The size of a new field: a checkbox is a square of 24 points, all others are 36 points high. */
export function defaultFieldSize(type: ContractFieldType, page: ContractPageSize) {
  return type === 'checkbox'
    ? { width: Math.min(0.08, 24 / page.width), height: Math.min(0.15, 24 / page.height) }
    : { width: 0.28, height: Math.min(0.15, 36 / page.height) }
}

/** The first place on a page, in reading order, where a new field touches no other. */
export function findFreeFieldSpot(
  fields: readonly (FieldBox & { page: number })[],
  page: number,
  type: ContractFieldType,
  pageSize: ContractPageSize,
): { x: number; y: number } {
  const { first, step, margin } = FREE_SPOTS
  const { width, height } = defaultFieldSize(type, pageSize)
  const neighbors = fields.filter((field) => field.page === page)
  const isTaken = (x: number, y: number) =>
    neighbors.some(
      (field) =>
        x < field.x + field.width + margin &&
        x + width + margin > field.x &&
        y < field.y + field.height + margin &&
        y + height + margin > field.y,
    )
  for (let y = first; y + height <= 1; y += step)
    for (let x = first; x + width <= 1; x += step) if (!isTaken(x, y)) return { x, y }
  return { x: first, y: first }
}

/** A new field with its top left corner at a point, pulled inside the page where it would stand out. */
export function createContractField(
  type: ContractFieldType,
  roleId: string,
  page: number,
  x: number,
  y: number,
  pageSize: ContractPageSize,
): ContractField {
  const kind = CONTRACT_FIELD_TYPES.find((entry) => entry.type === type)
  if (!kind) throw new Error('Unknown field type.')
  const size = defaultFieldSize(type, pageSize)
  const field = { id: newContractId('field'), ...kind, roleId, page, x, y, ...size, placeholder: '' }
  return clampFieldGeometry(field, {})
}
