import { useTranslation } from '@/lib/language/translate'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'

const LINK = 'focus-ring rounded-sm underline underline-offset-2 hover:no-underline'

/** A sentence whose "{terms}" and "{privacy}" become links to those documents, which open beside the form. */
export function ConsentLinks({ sentence }: { sentence: string }) {
  const t = useTranslation()
  const documents = new Map([
    ['{terms}', { href: LEGAL_LINKS.termsOfService, label: t('Terms of Service') }],
    ['{privacy}', { href: LEGAL_LINKS.privacyPolicy, label: t('Privacy Policy') }],
  ])
  return sentence.split(/(\{\w+\})/).map((piece) => {
    const link = documents.get(piece)
    if (!link) return piece
    return (
      <a key={piece} href={link.href} target="_blank" rel="noopener noreferrer" className={LINK}>
        {link.label}
      </a>
    )
  })
}
