/*
 * Renders the two legal links as a wrapping row, each with an icon and a translated label, opening
 * in a new tab.
 */
import { FileText, ShieldCheck } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'
import { cn } from '@/lib/look/classNames'

/** Privacy policy and terms side by side, for footers. */
export function LegalLinks({ className }: { className?: string }) {
  const t = useTranslation()
  // Built on each render because the labels come from the translation hook. The label is also the
  // React key, so the two must differ in every language.
  const links = [
    { href: LEGAL_LINKS.privacyPolicy, label: t('Privacy Policy'), Icon: ShieldCheck },
    { href: LEGAL_LINKS.termsOfService, label: t('Terms of Service'), Icon: FileText },
  ]
  return (
    <div
      className={cn('flex flex-wrap items-center gap-x-5 gap-y-1 text-sm text-muted-foreground', className)}
    >
      {links.map(({ href, label, Icon }) => (
        <a
          key={label}
          href={href}
          target="_blank"
          rel="noopener noreferrer"
          className="focus-ring inline-flex items-center gap-1.5 rounded-sm transition-colors hover:text-foreground pointer-coarse:min-h-11"
        >
          <Icon aria-hidden className="size-4" />
          {label}
        </a>
      ))}
    </div>
  )
}
