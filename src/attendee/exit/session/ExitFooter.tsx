/*
 * Draws the footer of the exit page from the branding that was looked up. An unknown owner gets no
 * footer, a custom brand gets its own logo and name, and otherwise the product's name and links
 * show.
 */
import { useTranslation } from '@/lib/language/translate'
import { HELP_CENTER_BASE_URL } from '@/lib/links/helpLinks'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'
import { cn } from '@/lib/look/classNames'
import type { ExitBranding } from './useExitBranding'

const FOOTER = 'flex min-h-11 flex-wrap items-center justify-center gap-x-5 text-sm text-muted-foreground'

/** The product's name and links, or the owner's brand in their place. */
export function ExitFooter({ branding }: { branding: ExitBranding }) {
  const t = useTranslation()
  if (branding.at === 'unknown') return null
  if (branding.at === 'owner') {
    // A brand may have only one of the two, so each is checked by itself. The logo has an empty
    // alt text and is therefore skipped by screen readers.
    const { hasCustomLogo, hasCustomName, logoUrl, name } = branding.brand
    return (
      <footer className={cn(FOOTER, 'gap-x-2.5')}>
        {hasCustomLogo && <img src={logoUrl} alt="" className="h-7 max-w-40 object-contain" />}
        {hasCustomName && <span className="font-semibold text-foreground wrap-anywhere">{name}</span>}
      </footer>
    )
  }
  const links = [
    [t('Privacy Policy'), LEGAL_LINKS.privacyPolicy],
    [t('Terms'), LEGAL_LINKS.termsOfService],
    [t('Support'), HELP_CENTER_BASE_URL],
  ]
  // While the brand is loading, the product's footer is laid out but invisible. It keeps its space
  // without showing a name that an owner's brand may replace.
  return (
    <footer className={cn(FOOTER, branding.at === 'loading' && 'invisible')}>
      <span className="font-semibold text-foreground">Halvo</span>
      {links.map(([label, href]) => (
        <a
          key={label}
          href={href}
          target="_blank"
          rel="noopener noreferrer"
          className="focus-ring rounded-sm py-3 hover:text-foreground"
        >
          {label}
        </a>
      ))}
    </footer>
  )
}
