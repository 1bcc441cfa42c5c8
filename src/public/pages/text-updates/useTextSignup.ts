import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { formatPhoneNumber } from '@/lib/forms/fieldChecks'
import {
  isValidSignupPhone,
  loadConsentWording,
  NUMBER_IS_OFF,
  PAGE_IS_OFF,
  sendSignup,
} from './signupRequests'

/** "phone" stands under the field, the others above the button. */
type Message = { kind: 'phone' | 'error' | 'notice'; words: string } | null

const READ_AGAIN = 'Give it a quick read, then tap the button again.'

/** The sign-up for reminder texts: the wording, the number, and what became of sending it. */
export function useTextSignup() {
  const [phone, setPhone] = useState('')
  const [isDone, setIsDone] = useState(false)
  const [message, setMessage] = useState<Message>(null)
  const wording = useQuery({
    ...ASKED_ONCE,
    queryKey: ['text-updates-consent'],
    queryFn: loadConsentWording,
  })
  const consent = wording.isFetching ? 'loading' : (wording.data ?? 'failed')

  const reloadConsent = async () => Boolean((await wording.refetch()).data)
  const reloadAndSay = async (notice: string, error: string) =>
    setMessage(
      (await reloadConsent())
        ? { kind: 'notice', words: `${notice} ${READ_AGAIN}` }
        : { kind: 'error', words: error },
    )

  const sending = useAction(async (request: Parameters<typeof sendSignup>[0]) => {
    const result = await sendSignup(request)
    if (result.is === 'wrong-number') setMessage({ kind: 'phone', words: NUMBER_IS_OFF })
    if (result.is === 'failed') setMessage({ kind: 'error', words: result.message })
    if (result.is === 'old-wording') await reloadAndSay('We just refreshed the wording above.', PAGE_IS_OFF)
    setIsDone(result.is === 'saved')
  })

  const submit = async (shown: { website: string; consentText: string }) => {
    setMessage(null)
    if (consent === 'failed') {
      return reloadAndSay(
        'The sign-up wording is back above.',
        'We still couldn’t load the sign-up wording. Check your connection and tap the button again.',
      )
    }
    if (consent === 'loading') {
      return setMessage({
        kind: 'notice',
        words: 'One moment, the sign-up wording is still loading. Tap again in a second.',
      })
    }
    if (!isValidSignupPhone(phone))
      return setMessage({
        kind: 'phone',
        words: phone.trim() ? NUMBER_IS_OFF : 'Pop your mobile number in first.',
      })
    await sending.run({ ...shown, phone, consentVersion: consent.version })
  }

  /** Also leads back from the success panel to the form. */
  const type = (typed: string) => {
    setPhone(formatPhoneNumber(typed))
    setMessage(null)
    setIsDone(false)
  }

  return {
    phone,
    isSaving: sending.isBusy,
    isDone,
    message,
    consent,
    type,
    submit,
    reloadConsent,
  }
}
