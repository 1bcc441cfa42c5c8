const LONGEST_NAME_BYTES = 180
/**
 * Control characters, line separators, marks that change the writing direction, and characters that
 * file systems reserve.
 */
const UNSAFE = /[\p{Cc}\u2028\u2029\u202a-\u202e\u2066-\u2069"<>:*?|\\/]/gu
const DEVICE_NAME = /^(con|prn|aux|nul|(com|lpt)[1-9])(\.|$)/i

/** A download name for a contract's PDF that every system takes: "Lease SIGNED.pdf". */
export function contractPdfFileName(title: string | null | undefined, suffix = ''): string {
  const plain = (title ?? '')
    .normalize('NFC')
    .replace(UNSAFE, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\.pdf$/i, '')
    .replace(/^[. ]+/, '')
  // `encodeInto` stops before the first character that does not fit whole.
  const { read } = new TextEncoder().encodeInto(plain, new Uint8Array(LONGEST_NAME_BYTES))
  const name = plain.slice(0, read).replace(/(?<![. ])[. ]+$/, '') || 'Contract'
  return `${[DEVICE_NAME.test(name) && 'Contract', name, suffix].filter(Boolean).join(' ')}.pdf`
}
