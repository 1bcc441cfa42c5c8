/*
 * Shows one attribution link with its clicks and conversions, and offers to copy or share it. The
 * address is settled once per render, and the text on screen, the copy button and the share sheet
 * all use that same value. Copying reports its outcome through useCopied, which switches the
 * button's label or brings up an error, while sharing leaves no trace in the card.
 */
import { Check, Copy, Share2 } from 'lucide-react'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { ErrorText } from '@/components/ui/ErrorText'
import { text, useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'

/**
 * The untranslated text also serves as the React key of each step, so no two may be the same.
 */
const STEPS = [
  text('Share this link on social media, email, or messaging apps'),
  text('Anyone who clicks gets automatically attributed to you'),
  text('Your dashboard counts its clicks, and as conversions those who join within a day'),
]

interface SmartLinkProps {
  attributionCode: string
  meetingId: string
  meetingName: string
  /**
   * May be empty, in which case the link is built from the meeting and the code. If it is given,
   * those two play no part in the address.
   */
  explicitUrl: string
  stats: { clicks: number; conversions: number }
}

/** One link that a co-host hands out, with what it brought. */
export function SmartAttributionLinkCard({
  attributionCode,
  meetingId,
  meetingName,
  explicitUrl,
  stats,
}: SmartLinkProps) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  // URLSearchParams escapes both values, so a code such as "x&y" becomes `ref=x%26y` and does not
  // break off into another parameter. A given link and a built one both pass through
  // toPublicAppUrl.
  const url = toPublicAppUrl(
    explicitUrl || `/EventLanding?${new URLSearchParams({ id: meetingId, ref: attributionCode })}`,
  )
  // Closing the share sheet counts as a failure too; there is nothing to say about either.
  const share = () =>
    navigator
      .share({ title: t('Join My Live Session'), text: t('Join me for an exclusive live session!'), url })
      .catch(() => {})
  // `as const` keeps each row a pair of a text and a number. Without it, both would widen to
  // "string or number", and the label would no longer be known as text.
  const figures = [
    [t('Total Clicks'), stats.clicks],
    [t('Conversions'), stats.conversions],
  ] as const
  // The share button appears only where the browser has `navigator.share`. Calling it elsewhere
  // would throw at once, before there is a promise whose failure `catch` could absorb. `void`
  // marks the promises of both buttons as deliberately not awaited.
  return (
    <Card className="flex min-w-0 flex-col gap-4 p-5 text-sm">
      <CardTitle headingTag="h2">{meetingName || t('Your Smart Attribution Link')}</CardTitle>
      <div>
        <p className="mb-1.5 text-xs text-muted-foreground">{t('Your Unique Link')}</p>
        <p className="rounded-lg border bg-background px-3 py-2 font-mono text-xs break-all select-all">
          {url}
        </p>
      </div>
      <div className="flex gap-2">
        <Button className="flex-1" onClick={() => void copy(url)}>
          {outcome === 'copied' ? <Check aria-hidden /> : <Copy aria-hidden />}
          {outcome === 'copied' ? t('Copied!') : t('Copy Link')}
        </Button>
        {'share' in navigator && (
          <Button variant="outline" size="icon" aria-label={t('Share')} onClick={() => void share()}>
            <Share2 />
          </Button>
        )}
      </div>
      {outcome === 'failed' && <ErrorText role="alert">{t('Unable to copy to clipboard')}</ErrorText>}
      <dl className="grid grid-cols-2 gap-3">
        {figures.map(([label, value]) => (
          <div key={label} className="rounded-lg bg-muted p-3">
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="text-xl font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <div className="text-xs text-muted-foreground">
        <p className="mb-1.5 font-semibold tracking-wider">{t('HOW IT WORKS:')}</p>
        <ol className="list-inside list-decimal space-y-1">
          {STEPS.map((step) => (
            <li key={step}>{t(step)}</li>
          ))}
        </ol>
      </div>
      <p className="flex items-center gap-2 text-xs text-success">
        <span aria-hidden className="size-2 rounded-full bg-success motion-safe:animate-breathe" />
        {t('Backend Tracking Active')}
      </p>
    </Card>
  )
}
