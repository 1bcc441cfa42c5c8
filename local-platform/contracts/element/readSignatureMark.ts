import { cutText, trimmedTextOf } from '@protocol/fields'
import type { SignatureMethod } from '@/elements/records/contract'
import { isUsablePng } from '../signing/isUsablePng'

const PNG_ADDRESS = 'data:image/png;base64,'
const LONGEST_DRAWING = 250_000
const LONGEST_TYPED = 200

/** What a signer drew or typed; null when it is neither a picture nor a line of text. */
export function readSignatureMark(
  sent: unknown,
  method: unknown,
): { data: string; method: SignatureMethod } | null {
  const data = trimmedTextOf(sent)
  if (method === 'typed')
    return data && !data.startsWith('data:') ? { data: cutText(data, LONGEST_TYPED), method } : null
  const isPicture =
    data.startsWith(PNG_ADDRESS) &&
    data.length <= LONGEST_DRAWING &&
    isUsablePng(Buffer.from(data.slice(PNG_ADDRESS.length), 'base64'))
  return isPicture ? { data, method: 'drawn' } : null
}
