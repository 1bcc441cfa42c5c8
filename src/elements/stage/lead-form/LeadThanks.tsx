/*
 * Thanks the person and carries out what follows a sent form: a redirect, a closing, and a link to
 * the download or booking. Two independent timers drive it, one opening the redirect and one
 * calling onClose, and they share the same count so that closing comes after opening. If the new
 * window is blocked, closing is called off and a plain link takes the place of the countdown.
 */
import { Check } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { logger } from '@/lib/logging/logger'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { safeLink } from '@/lib/safety/safeLink'
import type { LeadCapturePayload } from '../../records/lead-form/leadCapture'
import type { LeadReward } from '../../records/lead-form/leadReward'
import { sanitizeRedirectUrl } from '../../selling/sanitizeRedirectUrl'

const CLOSE_AFTER_MS = 2_000
const CLOSE_AFTER_REDIRECT_MS = 500

const NEW_TAB = { target: '_blank', rel: 'noopener noreferrer' }

interface LeadThanksProps {
  form: LeadCapturePayload
  reward: LeadReward
  onClose: () => void
}

/** Thanks for a sent form, and does what the host has asked for after it. Its timers end with it. */
export function LeadThanks({ form, reward, onClose }: LeadThanksProps) {
  const t = useTranslation()
  const { type, formConfig, submitBehavior } = form
  const { closeFormOnSubmit } = submitBehavior
  const { downloadUrl, redirectUrl } = reward
  // Goes from coming to opened or blocked once the timer has tried. The countdown shows in the
  // first state, the link to continue in the last.
  const [redirection, setRedirection] = useState<'coming' | 'opened' | 'blocked'>('coming')
  const isRedirectBlocked = redirection === 'blocked'
  const allowed = sanitizeRedirectUrl(redirectUrl)
  const redirect = allowed && parseUrl(allowed, location.href)?.href
  // A delay of zero or less falls back to 2 seconds, so a redirect is never immediate.
  const count = submitBehavior.redirectDelay > 0 ? submitBehavior.redirectDelay : 2
  // The parent passes a new onClose on every render. As an effect event it stays out of the
  // dependencies, so a render doesn't restart the closing timer, yet the latest function is
  // called.
  const close = useEffectEvent(onClose)

  useEffect(() => {
    // Warns only about an address that was given but refused; having none is normal.
    if (redirectUrl && !redirect)
      logger.warn('Lead capture redirect URL is invalid; skipping redirect:', redirectUrl)
    if (!redirect) return undefined
    // In a new window: the live page must stay open.
    const open = () => setRedirection(openLinkInNewWindow(redirect) ? 'opened' : 'blocked')
    const timer = setTimeout(open, count * 1_000)
    return () => clearTimeout(timer)
  }, [redirectUrl, redirect, count])

  // With a count of 1 the window opens at 1,000 ms and closing is due at 1,500 ms. If the window
  // is blocked, the state change reruns this effect in between, and its cleanup cancels the
  // closing so that the link can still be clicked.
  useEffect(() => {
    if (!closeFormOnSubmit || isRedirectBlocked) return undefined
    const timer = setTimeout(close, redirect ? count * 1_000 + CLOSE_AFTER_REDIRECT_MS : CLOSE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [closeFormOnSubmit, isRedirectBlocked, redirect, count])

  // Each link belongs to one form type, so at most one of the two is set and one button is enough.
  const download = type === 'lead_magnet' && safeLink(downloadUrl)
  const booking = type === 'calendar_booking' && safeLink(formConfig.calendarUrl)
  const onward = download || booking
  return (
    <div className="flex flex-col items-center gap-4 py-4 text-center">
      <span className="grid size-16 place-items-center rounded-full bg-(--lead-headline)/15 text-(--lead-headline) motion-safe:animate-rise">
        <Check aria-hidden className="size-8" />
      </span>
      <p role="status" className="text-lg font-semibold text-balance wrap-anywhere">
        {submitBehavior.successMessage || t("Thanks! We'll be in touch soon.")}
      </p>
      {onward && (
        <Button asChild size="lg">
          <a href={onward} {...NEW_TAB}>
            {download ? t('Download Now') : t('Book Your Call')}
          </a>
        </Button>
      )}
      {redirect && isRedirectBlocked && (
        <a href={redirect} {...NEW_TAB} className="focus-ring text-sm underline">
          {t('Continue')}
        </a>
      )}
      {redirect && redirection === 'coming' && (
        <p className="text-sm text-muted-foreground">
          {count === 1
            ? t('Redirecting in {count} second...', { count })
            : t('Redirecting in {count} seconds...', { count })}
        </p>
      )}
    </div>
  )
}
