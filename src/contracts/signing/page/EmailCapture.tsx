/*
 * Collects an email address in a one-line form and hands it to the session, or lets the
 * participant skip the question; the parent decides when the form goes away.
 */
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { EMAIL_MAX_LENGTH } from '../../core/document/isValidContractEmail'
import type { SigningSession } from '../session/SigningSession'

/** Asks a participant for the address to which their signed copy goes. */
export function EmailCapture({ session, onSkip }: { session: SigningSession; onSkip: () => void }) {
  const t = useTranslation()
  const inputId = useId()
  const [address, setAddress] = useState('')
  // Disables the whole fieldset while the session works, so the address cannot be sent twice or
  // skipped halfway through saving.
  const isBusy = useLive(session.state, (state) => state.isBusy)
  return (
    <form
      className="border-b bg-primary/5 px-4 py-3 @2xl:px-6"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page, losing the
        // session.
        event.preventDefault()
        // Reached after the browser has checked that the address is filled in and looks like an
        // email. The promise is not awaited; progress comes back through isBusy.
        void session.saveEmail(address)
      }}
    >
      <fieldset disabled={isBusy} className="flex min-w-0 flex-wrap items-center gap-2">
        <label htmlFor={inputId} className="mr-2 font-medium">
          {t('Enter your email to receive your copy')}
        </label>
        <Input
          id={inputId}
          required
          type="email"
          autoComplete="email"
          maxLength={EMAIL_MAX_LENGTH}
          className="w-64 max-w-sm grow"
          value={address}
          onChange={(event) => setAddress(event.target.value)}
        />
        <Button type="submit" variant="outline">
          {t('Continue')}
        </Button>
        <Button type="button" variant="ghost" onClick={onSkip}>
          {t('Not now')}
        </Button>
      </fieldset>
    </form>
  )
}
