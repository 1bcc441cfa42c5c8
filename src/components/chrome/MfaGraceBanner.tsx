/*
 * Shows a bar with a deadline for phone verification and opens the verification gate on request.
 * `useMfaGrace` says whether the bar is due, for which key and until when, and it is told which
 * key has an open gate. The gate's code is loaded on the first press, and `GateState` follows that
 * from closed through loading to open or failed.
 */
import { ShieldCheck } from 'lucide-react'
import { useCallback, useRef, useState, type ComponentType } from 'react'
import { Button } from '@/components/ui/Button'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { formatLongDayTime } from '@/lib/time/formats'
import { ChromeBar } from './ChromeBar'
import { loadMfaEnrollmentGate, type MfaEnrollmentGateProps } from './mfa-grace/loadMfaEnrollmentGate'
import { OpenMfaGate } from './mfa-grace/OpenMfaGate'
import { useMfaGrace } from './mfa-grace/useMfaGrace'
import { SlideDown } from './SlideDown'

/**
 * An open gate carries the key it was opened for along with its component. It is drawn only while
 * that key is still the current one, so a gate from an earlier key disappears by itself.
 */
type GateState =
  | { at: 'closed' }
  | { at: 'loading' }
  | { at: 'failed' }
  | { at: 'open'; key: string; Gate: ComponentType<MfaEnrollmentGateProps> }

export interface MfaGraceBannerProps {
  hidden?: boolean
}

/** Asks for a verified phone while the account still works without one. */
export function MfaGraceBanner({ hidden = false }: MfaGraceBannerProps) {
  const t = useTranslation()
  const locale = useUiLocale()
  const [gate, setGate] = useState<GateState>({ at: 'closed' })
  const verifyButton = useRef<HTMLButtonElement>(null)
  const { key, untilMs, isDue, postpone } = useMfaGrace({
    isHidden: hidden,
    openKey: gate.at === 'open' ? gate.key : null,
  })

  const openGate = async () => {
    if (!key) return
    // Loading disables both buttons, so a second press can't start another load and the bar can't
    // be postponed meanwhile.
    setGate({ at: 'loading' })
    try {
      // The key is the one from the moment of the press, even if it changed during the load.
      setGate({ at: 'open', key, Gate: await loadMfaEnrollmentGate() })
    } catch (error) {
      logger.warn('[MFA] The phone verification gate did not load', error)
      // This swaps the bar's text for the failure message and enables the buttons again.
      setGate({ at: 'failed' })
    }
  }
  // Keeps one identity across renders, so `OpenMfaGate` doesn't get a new `onGone` each time.
  const focusVerifyButton = useCallback(() => verifyButton.current?.focus(), [])

  const isLoading = gate.at === 'loading'
  return (
    <>
      <SlideDown isOpen={isDue && !hidden}>
        <ChromeBar
          icon={ShieldCheck}
          tone="warning"
          actions={
            <>
              <Button size="sm" variant="ghost" disabled={isLoading} onClick={postpone}>
                {t('Later')}
              </Button>
              <Button
                ref={verifyButton}
                size="sm"
                variant="outline"
                disabled={isLoading}
                onClick={() => void openGate()}
              >
                {isLoading ? t('Opening...') : t('Verify now')}
              </Button>
            </>
          }
        >
          <span role="status">
            {gate.at === 'failed'
              ? t("Couldn't open phone verification. Refresh the page to try again.")
              : t('Verify your phone by {date} to keep your account open.', {
                  date: formatLongDayTime(untilMs, { locale }),
                })}
          </span>
        </ChromeBar>
      </SlideDown>
      {gate.at === 'open' && gate.key === key && (
        <OpenMfaGate Gate={gate.Gate} onClose={() => setGate({ at: 'closed' })} onGone={focusVerifyButton} />
      )}
    </>
  )
}
