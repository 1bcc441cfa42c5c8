/*
 * Shows a bar while the signed-in user's address still awaits proof, and handles both steps of
 * that proof. One request has a code mailed, which brings up the code field; a second request
 * sends back what was typed. Success reloads the user, and the bar closes once `awaitsProof` is
 * gone from that record. The same `awaitsProof` value picks the sentence that tells why the proof
 * matters.
 */
import { useQueryClient } from '@tanstack/react-query'
import { MailCheck } from 'lucide-react'
import { useState } from 'react'
import { textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { apiRequest } from '@/lib/api/apiRequest'
import { text, useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { ChromeBar } from './ChromeBar'
import { SlideDown } from './SlideDown'

/**
 * The keys are the values that `awaitsProof` can take. The sentences are only marked here; the
 * component translates them when it renders, and fills in {email} then.
 */
const REASONS = {
  invitation: text('You are invited as {email}. Confirm that this is your address, and you can take part.'),
  contract: text(
    'Contracts go out in the name of {email}. Confirm that this is your address before you send one.',
  ),
  guests: text(
    'New accounts can invite only so many people a day. Confirm that {email} is your address, and you can invite more.',
  ),
  'follow-up': text(
    'Nobody can reply to your follow-up emails yet. Confirm that {email} is your address, and replies come there.',
  ),
  'second-factor': text(
    'Confirm that {email} is your address. Until then, a new password by email ends your sign-in codes.',
  ),
  'share-link': text(
    'Your share link was sent to {email}. Confirm that this is your address, and you are rewarded for the guests who come by it.',
  ),
}

/** The field appears after a press that asked for the code, so it may take the focus. */
const focusField = (field: HTMLInputElement | null) => field?.focus()

export interface ConfirmAddressBannerProps {
  hidden?: boolean
}

/** Tells new users what they get once their address is proved, and takes the mailed code. */
export function ConfirmAddressBanner({ hidden = false }: ConfirmAddressBannerProps) {
  const t = useTranslation()
  const { user, reloadUser } = useAuth()
  const cache = useQueryClient()
  // Kept apart from the user's own flag because it also steers the focus: a code asked for here
  // moves the focus to the field, while one mailed before this banner appeared shows the field and
  // leaves the focus alone.
  const [isSentNow, setIsSentNow] = useState(false)
  // Either source is enough. The local flag shows the field at once, without reloading the user;
  // the user's flag brings it back after a page reload.
  const isSent = isSentNow || user?.hasAddressCode === true
  const send = useAction(() => apiRequest('POST', '/auth/address-code'), { onDone: () => setIsSentNow(true) })
  const confirm = useAction((code: string) => apiRequest('POST', '/auth/confirm-address', { code }), {
    done: t('Your email address is confirmed.'),
    // Runs only once the code is accepted. Neither refresh is awaited, so the bar stays until the
    // reloaded user arrives.
    onDone: () => {
      void reloadUser()
      // The user now has what waited for the proof, such as the rooms of a co-host.
      void cache.invalidateQueries()
    },
  })
  const email = user?.email ?? ''
  return (
    <SlideDown isOpen={Boolean(user?.awaitsProof) && !hidden}>
      <ChromeBar
        icon={MailCheck}
        tone="info"
        actions={
          <>
            {isSent && (
              <form
                className="flex items-center gap-2"
                onSubmit={(event) => {
                  // Without this the browser would submit the form itself and load the page anew.
                  event.preventDefault()
                  // The field is uncontrolled, so its value is read from the form at the moment of
                  // submitting.
                  void confirm.run(textOf(new FormData(event.currentTarget).get('code')))
                }}
              >
                <Input
                  ref={isSentNow ? focusField : undefined}
                  required
                  name="code"
                  aria-label={t('6-Digit Code')}
                  inputMode="numeric"
                  autoComplete="one-time-code"
                  placeholder="123456"
                  className="w-28 font-mono tracking-widest"
                />
                <Button type="submit" size="sm" disabled={confirm.isBusy}>
                  {t('Confirm')}
                </Button>
              </form>
            )}
            <Button
              size="sm"
              variant={isSent ? 'ghost' : 'outline'}
              disabled={send.isBusy}
              onClick={() => void send.run()}
            >
              {isSent ? t('Send again') : t('Email me a code')}
            </Button>
          </>
        }
      >
        <span role="status">
          {isSent
            ? t('Enter the code that we sent to {email}.', { email })
            : t(REASONS[user?.awaitsProof ?? 'invitation'], { email })}
        </span>
      </ChromeBar>
    </SlideDown>
  )
}
