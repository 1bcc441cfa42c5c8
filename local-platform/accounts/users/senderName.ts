import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { cleanPersonName } from '../../ground/personName'
import type { User } from './users'

/** The product's first word, standing alone: "Kari Halvorsen" is a person. */
const PRODUCT = new RegExp(String.raw`(?<!\p{L})${PRODUCT_NAME.split(' ', 1)[0]}(?!\p{L})`, 'iu')

/**
 * Who stands as the sender of a mail whose words are a host's own: the first of these names, else the host's. Nobody but
 * staff passes for the platform, from whose server it comes.
 */
export function senderName(host: User | null, ...names: readonly (string | null | undefined)[]): string {
  const mayBeShown = (name: string) =>
    !!host?.adminRole || !PRODUCT.test(name.normalize('NFKC').replaceAll(/\p{Cf}/gu, ''))
  const all = [...names, cleanPersonName(host?.name), host?.email].map((name) => name?.trim())
  return all.find((name) => name && mayBeShown(name)) ?? 'A host'
}
