import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { cleanPersonName } from '../../ground/personName'
import type { User } from './users'

/**
 * Finds the product's first word at the start of a word. It ignores names of people such as "Halvor" and "Kari
 * Halvorsen".
 */
const PRODUCT = new RegExp(String.raw`(?<!\p{L})${PRODUCT_NAME.split(' ', 1)[0]}(?!r(?:s|(?!\p{L})))`, 'iu')

/** Digits, and letters of other scripts, that a mailbox shows like ours. */
const ALIKE = new Map(
  Object.entries({ a: 'аα', o: '0оο', v: 'νѵ', l: '1ӏ', h: 'ηнһ' }).flatMap(([ours, others]) =>
    Array.from(others, (letter) => [letter, ours] as const),
  ),
)

/** A name as it is read: without accents, invisible signs, and letters from elsewhere. */
const asRead = (name: string): string =>
  Array.from(
    name
      .normalize('NFKD')
      .replaceAll(/[\p{M}\p{Cf}]/gu, '')
      // Within a word, a capital I looks like an l.
      .replaceAll(/(?<=\p{Ll})I/gu, 'l')
      .toLowerCase(),
    (letter) => ALIKE.get(letter) ?? letter,
  ).join('')

/** Whether a name has the platform's in it, for everybody who reads it. */
export const namesPlatform = (name: string): boolean => PRODUCT.test(asRead(name))

/**
 * The sender's name for a mail that a host has written: the first of `names`, else the host's.
 * These mails come from the platform's server, so only staff may use the platform's name.
 */
export function senderName(host: User | null, ...names: readonly (string | null | undefined)[]): string {
  const mayBeShown = (name: string) => !!host?.adminRole || !namesPlatform(name)
  const all = [...names, cleanPersonName(host?.name), host?.email].map((name) => name?.trim())
  return all.find((name) => name && mayBeShown(name)) ?? 'A host'
}
