/*
 * Shows a warning with two ways to reach support by mail: a link that opens a message prefilled
 * with the ticket's subject and description, and a button that copies the address. The link is
 * built by a separate function that keeps it within a length limit.
 */
import { useCopied } from '@/components/clipboard/useCopied'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useSupportAddress } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { encodeMailtoField } from '@/lib/links/encodeMailtoField'

const LONGEST_SUBJECT = 360
/** Mail programs drop longer addresses. */
const LONGEST_ADDRESS = 1800

interface TicketTexts {
  subject: string
  description: string
}

/** A mail to support that holds as much of a ticket as fits. */
export function supportMailAddress(address: string, { subject, description }: TicketTexts): string {
  // The subject has its own limit, so a very long one cannot use up the room for the description.
  const start = `mailto:${address}?subject=${encodeMailtoField(subject, LONGEST_SUBJECT)}&body=`
  // The body gets what the rest leaves over: after a start of 300 characters, 1,500 remain for the
  // encoded description.
  return start + encodeMailtoField(description, LONGEST_ADDRESS - start.length)
}

/** Offers the same request as a mail while tickets cannot be delivered. */
export function SupportTicketFallbackNotice(texts: TicketTexts) {
  const t = useTranslation()
  const address = useSupportAddress()
  const { outcome, copy } = useCopied()
  return (
    <Alert severity="warning" title={t('Ticket delivery is temporarily unavailable.')}>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <a className="focus-ring underline" href={supportMailAddress(address, texts)}>
          {t('Email {address} for help', { address })}
        </a>
        <Button type="button" variant="outline" size="sm" onClick={() => void copy(address)}>
          {outcome === 'copied' ? t('Email address copied.') : t('Copy email address')}
        </Button>
      </div>
    </Alert>
  )
}
