import { firstText, recordOf } from '@protocol/fields'
import type { Translate } from '@/lib/language/translate'

/** The first name in a full name or in the local part of an address: "dr. ada.king" is "Ada". */
function firstNameOf(name: string): string {
  const [word = ''] = name
    .trim()
    .replace(/^dr\.?\s+/i, '')
    .replaceAll(/[._-]+/g, ' ')
    .trim()
    .split(/\s+/)
  return word
    .replaceAll(/^[,.;:!?'"()[\]{}]+|[,.;:!?'"()[\]{}]+$/g, '')
    .replace(/^./u, (first) => first.toUpperCase())
}

/** What to call the user; empty when nothing names them. */
export function greetingName(user: object | null, account?: object | null): string {
  const [person, workspace] = [recordOf(user), recordOf(account)]
  const name =
    firstText(
      person,
      'firstName',
      'first_name',
      'givenName',
      'given_name',
      'name',
      'full_name',
      'displayName',
      'username',
    ) ||
    firstText(workspace, 'owner_name') ||
    firstText(person, 'email') ||
    firstText(workspace, 'owner_email')
  return firstNameOf(name.replace(/@.*/, ''))
}

export interface HeadlineToken {
  tone: 'plain' | 'name' | 'live'
  characters: string[]
  /** How many characters stand before it. */
  start: number
}

function toneOf(piece: string): HeadlineToken['tone'] {
  if (piece.startsWith('{name}')) return 'name'
  return piece.startsWith('{live}') ? 'live' : 'plain'
}

/** The greeting in pieces that are never broken over two lines. */
export function headlineTokens(t: Translate, name: string): HeadlineToken[] {
  const sentence = name
    ? t('Hey {name}, your studio is ready to {live}.')
    : t('Hey there, your studio is ready to {live}.')
  let start = 0
  return sentence
    .split(/(\{(?:name|live)\}[,.!?;:]*)|(?<=\s)/)
    .filter(Boolean)
    .map((piece) => {
      const tone = toneOf(piece)
      const characters = Array.from(
        piece.replace(/\{(?:name|live)\}/, () => (tone === 'name' ? name : t('go live'))),
      )
      start += characters.length
      return { tone, characters, start: start - characters.length }
    })
}
