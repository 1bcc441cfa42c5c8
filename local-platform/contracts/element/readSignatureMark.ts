import { cutText, trimmedTextOf } from '@protocol/fields'
import type { DrawnOrTyped } from '@/elements/records/contract'
import { isUsablePng } from '../signing/isUsablePng'
import { isVisiblePng, isVisibleText } from '../signing/isVisible'

const PNG_ADDRESS = 'data:image/png;base64,'
const LONGEST_DRAWING = 250_000
const LONGEST_TYPED = 200

/** What a signer drew or typed; null when it is neither a picture nor a line of text. */
export function readSignatureMark(
  sent: unknown,
  method: unknown,
): { data: string; method: DrawnOrTyped } | null {
  const data = trimmedTextOf(sent)
  if (method === 'typed')
    return isVisibleText(data) && !data.startsWith('data:')
      ? { data: cutText(data, LONGEST_TYPED), method }
      : null
  if (!data.startsWith(PNG_ADDRESS) || data.length > LONGEST_DRAWING) return null
  const picture = Buffer.from(data.slice(PNG_ADDRESS.length), 'base64')
  return isUsablePng(picture) && isVisiblePng(picture) ? { data, method: 'drawn' } : null
}
