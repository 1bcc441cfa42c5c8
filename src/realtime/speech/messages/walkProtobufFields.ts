/** A number of the wire format. Above 2^53 only its low 32 bits are exact. */
interface Varint {
  readonly varint: number
  readonly low32: number
}

/** Where the bytes of a text or an inner message lie. */
export interface ByteRange {
  readonly start: number
  readonly end: number
}

export type FieldVisitor = (
  ...field: [number: number, wireType: 0, value: Varint] | [number: number, wireType: 2, value: ByteRange]
) => void

const LONGEST_VARINT_BYTES = 10
const FIXED_SIZES: Readonly<Record<number, number>> = { 1: 8, 5: 4 }

function readVarint(bytes: Uint8Array, start: number, end: number): (Varint & { next: number }) | null {
  let varint = 0
  let low32 = 0
  for (let index = 0; index < LONGEST_VARINT_BYTES && start + index < end; index += 1) {
    const byte = bytes[start + index] ?? 0
    varint += (byte & 0x7f) * 2 ** (7 * index)
    if (index < 5) low32 = (low32 | ((byte & 0x7f) << (7 * index))) >>> 0
    if (byte < 0x80) return { varint, low32, next: start + index + 1 }
  }
  return null
}

/** Visits the numbers and byte ranges of a message in their order. False when the bytes are no whole message. */
export function walkProtobufFields(
  bytes: Uint8Array,
  start: number,
  end: number,
  visit: FieldVisitor,
): boolean {
  let position = start
  while (position < end) {
    const tag = readVarint(bytes, position, end)
    if (!tag || tag.varint < 8) return false
    const number = Math.floor(tag.varint / 8)
    const wireType = tag.low32 % 8
    if (wireType !== 0 && wireType !== 2) {
      position = tag.next + (FIXED_SIZES[wireType] ?? Number.POSITIVE_INFINITY)
      continue
    }
    const value = readVarint(bytes, tag.next, end)
    if (!value) return false
    position = value.next + (wireType === 2 ? value.varint : 0)
    if (position > end) return false
    if (wireType === 0) visit(number, 0, { varint: value.varint, low32: value.low32 })
    else visit(number, 2, { start: value.next, end: position })
  }
  return position === end
}
