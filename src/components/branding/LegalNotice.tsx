/*
 * Translates the whole consent sentence first and then puts links where its placeholders stand, so
 * each language can order the words its own way.
 */
import { useTranslation } from '@/lib/language/translate'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'
import { cn } from '@/lib/look/classNames'

/**
 * The capturing group makes `split` keep the placeholders in its result.
 */
const PLACEHOLDERS = /(\{privacy\}|\{terms\})/

/** What people agree to by signing in or up, on one line. */
export function LegalNotice({ className }: { className?: string }) {
  const t = useTranslation()
  const links = new Map([
    ['{privacy}', { href: LEGAL_LINKS.privacyPolicy, label: t('Privacy Policy') }],
    ['{terms}', { href: LEGAL_LINKS.termsOfService, label: t('Terms of Service') }],
  ])
  // The English sentence gives five pieces: text, `{privacy}`, " and ", `{terms}` and the final
  // period.
  const pieces = t("By continuing, you agree to Halvo Studio's {privacy} and {terms}.").split(PLACEHOLDERS)
  return (
    <p className={cn('text-center text-xs text-muted-foreground', className)}>
      {pieces.map((piece) => {
        const link = links.get(piece)
        if (!link) return piece
        return (
          <a
            key={piece}
            href={link.href}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring rounded-sm text-foreground underline underline-offset-2 hover:no-underline"
          >
            {link.label}
          </a>
        )
      })}
    </p>
  )
}
