/*
 * Shows the consent wording of a contract, or the translated default, and turns its marked links
 * into anchors.
 */
import { useTranslation } from '@/lib/language/translate'
import { AGREEMENT_LINK } from '../document/agreement'
import { DEFAULT_CONSENT_TEXT } from '../document/contractDraft'

/** What a signer agrees to, with its links. A contract's own wording is never translated. */
export function ContractConsentText({ text }: { text?: string | null }) {
  const t = useTranslation()
  // Blank text and the untouched default both give null, which leads to the translation below.
  const own = text?.trim() && text !== DEFAULT_CONSENT_TEXT ? text : null
  const pieces = (own ?? t(DEFAULT_CONSENT_TEXT)).split(AGREEMENT_LINK)
  return (
    <span className="min-w-0 wrap-anywhere whitespace-pre-wrap">
      {pieces.map((piece, index) => {
        // The split yields threes: plain text, a link's label, its address. Index 1 becomes the
        // anchor, with index 2 as its `href`, so 2 itself draws nothing.
        if (index % 3 !== 1) return index % 3 === 0 ? piece : null
        return (
          <a
            key={index}
            href={pieces[index + 1]}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring rounded-xs font-medium text-primary underline underline-offset-2"
          >
            {piece}
          </a>
        )
      })}
    </span>
  )
}
