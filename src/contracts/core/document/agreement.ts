import { parseUrl } from '@/lib/links/parseUrl'

/** "[label](address)". Splitting by it gives plain text, label and address in turns. */
export const AGREEMENT_LINK = /\[([^\]\r\n]{1,200})\]\((https?:\/\/[^\s)]{1,500})\)/i

/**
 * The agreement for the signed PDF, with the address after each link's label. Signers saw only the
 * label. Unencoded, an address with unusual blanks could read like a term that they never saw.
 */
export const writeAgreement = (agreement: string): string =>
  agreement
    .split(AGREEMENT_LINK)
    .map((piece, index) => (index % 3 === 2 ? ` (${parseUrl(piece)?.href ?? ''})` : piece))
    .join('')
