/** Field number and value: a number, a text, or the fields of an inner message. */
export type MessageField = readonly [number, number | string | readonly MessageField[]]

function varint(value: number): number[] {
  return value < 0x80 ? [value] : [(value % 0x80) + 0x80, ...varint(Math.floor(value / 0x80))]
}

/** Writes fields in the protobuf wire format of the transcription agent. */
export function encodeFields(fields: readonly MessageField[]): Uint8Array {
  return Uint8Array.from(
    fields.flatMap(([number, value]) => {
      if (typeof value === 'number') return [...varint(number * 8), ...varint(value)]
      const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : encodeFields(value)
      return [...varint(number * 8 + 2), ...varint(bytes.length), ...bytes]
    }),
  )
}

/** One word of a message. */
export function word(text: string, { at = 0, lastsMs = 0, flag = -1 } = {}): MessageField {
  const flagged: MessageField[] = flag < 0 ? [] : [[4, flag]]
  return [10, [[1, text], [2, at % 2 ** 32], [3, lastsMs], ...flagged]]
}
