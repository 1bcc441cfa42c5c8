import { useTranslation } from '@/lib/language/translate'
import { LEGAL_LINKS } from '@/lib/links/legalLinks'

/** The wording that somebody agrees to, as the server gives it. */
export interface SmsConsent {
  version: string
  sentence: string
  links: readonly { id: string; label: string }[]
}

const ADDRESSES = new Map<string, string>(Object.entries(LEGAL_LINKS))

/**
 * What somebody agrees to by pressing a button that signs them up for text messages. A text from
 * the server is shown unchanged.
 */
export function SmsConsentLine({
  buttonText,
  consent,
}: {
  buttonText?: string
  consent?: SmsConsent | null
}) {
  const t = useTranslation()
  const links = consent?.links ?? [
    { id: 'termsOfService', label: t('Terms of Service') },
    { id: 'privacyPolicy', label: t('Privacy Policy') },
  ]
  return (
    <p className="text-xs/5 text-muted-foreground">
      {consent?.sentence ??
        t(
          'By tapping {button}, you agree to get reminder texts from Halvo at the number above. Message frequency varies. Message and data rates may apply. Reply STOP to opt out or HELP for help. Consent is not a condition of purchase.',
          { button: buttonText || t('Submit') },
        )}
      <span className="mt-2 flex flex-wrap gap-2">
        {links
          .filter(({ id }) => ADDRESSES.has(id))
          .flatMap(({ id, label }) => [
            // The line's text is stored as well, and needs blanks between the links there.
            ' ',
            <a
              key={id}
              href={ADDRESSES.get(id)}
              target="_blank"
              rel="noopener noreferrer"
              className="focus-ring inline-flex min-h-11 items-center rounded-full border px-4 text-foreground hover:bg-accent"
            >
              {label}
            </a>,
          ])}
      </span>
    </p>
  )
}
