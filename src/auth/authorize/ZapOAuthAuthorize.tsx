/*
 * Takes the OAuth query from the page address, has authorizeConnection forward it, and either
 * sends the browser to the returned address or shows what stopped it. The hook owns the displayed
 * state and starts a run from an effect; the component draws that state, and its button starts the
 * same run again. Both ways share one attempts object, whose signal decides whether a run may
 * still touch the page.
 */
import { CircleAlert, CircleCheck, Plug } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocation } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { createStillWanted } from '@/lib/async/stillWanted'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { DoorCard } from '../frame/DoorCard'
import { DoorPage } from '../frame/DoorPage'
import { doorLink } from '../session/signInContext'
import { authorizeConnection, CONNECTING, readOAuthFields, type AuthorizeState } from './authorizeConnection'

/** Runs the authorization on entry and whenever the address asks for something else. */
function useAuthorization() {
  const { search } = useLocation()
  const [state, setState] = useState<AuthorizeState>(CONNECTING)
  // The initializer runs once per mount, so effect runs and button presses share one object across
  // renders.
  const [attempts] = useState(() => createStillWanted())

  const authorize = async () => {
    const signal = attempts.begin()
    const redirect = await authorizeConnection(readOAuthFields(search), (next) => {
      if (!signal.aborted) setState(next)
    })
    // A null redirect means the reason is already on screen. With replace this page leaves the
    // history, so Back does not land here and authorize again.
    if (redirect && !signal.aborted) window.location.replace(redirect)
  }
  // authorize is a new function on each render. As an effect dependency it would send the request
  // again after every state change; the effect event calls the latest one without being a
  // dependency.
  const start = useEffectEvent(() => void authorize())
  useEffect(() => {
    start()
    return () => attempts.end()
  }, [search, attempts])

  return { state, authorize }
}

/** Connects an automation account: it forwards what the service asked for and goes back with the answer. */
export default function ZapOAuthAuthorize() {
  const t = useTranslation()
  const { state, authorize } = useAuthorization()
  const { pathname, search } = useLocation()
  const { status, message } = state
  // Only 'error' is a fault. 'needs-login' keeps the check icon and the status role, although it
  // also shows buttons.
  const isFault = status === 'error'
  const Icon = isFault ? CircleAlert : CircleCheck
  return (
    <DoorPage title={t('Connect Halvo')} line="Zapier OAuth">
      <DoorCard>
        <div className="flex flex-col items-center gap-5">
          <span className="grid size-12 place-items-center rounded-2xl border bg-muted text-foreground">
            {status === 'loading' ? <Spinner className="size-5" /> : <Plug aria-hidden className="size-5" />}
          </span>
          <div
            role={isFault ? 'alert' : 'status'}
            className="flex w-full items-start gap-2.5 rounded-lg border bg-muted px-3.5 py-3 text-sm"
          >
            <Icon
              aria-hidden
              className={cn('mt-0.5 size-4 shrink-0', isFault ? 'text-destructive' : 'text-success')}
            />
            <p className="min-w-0 wrap-anywhere">
              {translateErrorMessage(t, message) || t('Zapier authorization failed.')}
            </p>
          </div>
          {status !== 'loading' && (
            <div className="flex w-full flex-col gap-2">
              {status === 'needs-login' && (
                <Button asChild size="lg">
                  <a href={doorLink('Login', { returnTo: pathname + search })}>{t('Sign In')}</a>
                </Button>
              )}
              <Button size="lg" variant={isFault ? 'default' : 'outline'} onClick={() => void authorize()}>
                {t('Try Again')}
              </Button>
            </div>
          )}
        </div>
      </DoorCard>
    </DoorPage>
  )
}
