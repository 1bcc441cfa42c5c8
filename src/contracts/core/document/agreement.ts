import { parseUrl } from '@/lib/links/parseUrl'

/** "[label](address)". Splitting by it gives plain text, label and address in turns. */
export const AGREEMENT_LINK = /\[([^\]\r\n]{1,200})\]\((https?:\/\/[^\s)]{1,500})\)/i

/**
 * What signers have agreed to, for the signed PDF. They read the label of a link alone, so its address is written as
 * addresses are: blanks that are no white space would make a term of it.
 */
export const writeAgreement = (agreement: string): string =>
  agreement
    .split(AGREEMENT_LINK)
    .map((piece, position) => (position % 3 === 2 ? ` (${parseUrl(piece)?.href ?? ''})` : piece))
    .join('')
