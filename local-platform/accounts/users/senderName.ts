import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { cleanPersonName } from '../../ground/personName'
import type { User } from './users'

/** The product's first word at the beginning of a word: "Kari Halvorsen" is a person. */
const PRODUCT = new RegExp(String.raw`(?<!\p{L})${PRODUCT_NAME.split(' ', 1)[0]}(?!r)`, 'iu')

/** Letters of other scripts that a mailbox shows like ours. */
const ALIKE = new Map(
  Object.entries({ а: 'a', α: 'a', о: 'o', ο: 'o', ν: 'v', ѵ: 'v', ӏ: 'l', η: 'h', н: 'h', һ: 'h' }),
)

/** A name as it is read: without accents, invisible signs, and letters from elsewhere. */
const asRead = (name: string): string =>
  Array.from(
    name
      .normalize('NFKD')
      .replaceAll(/[\p{M}\p{Cf}]/gu, '')
      .toLowerCase(),
    (letter) => ALIKE.get(letter) ?? letter,
  ).join('')

/**
 * Who stands as the sender of a mail whose words are a host's own: the first of these names, else the host's. Nobody but
 * staff passes for the platform, from whose server it comes.
 */
export function senderName(host: User | null, ...names: readonly (string | null | undefined)[]): string {
  const mayBeShown = (name: string) => !!host?.adminRole || !PRODUCT.test(asRead(name))
  const all = [...names, cleanPersonName(host?.name), host?.email].map((name) => name?.trim())
  return all.find((name) => name && mayBeShown(name)) ?? 'A host'
}
