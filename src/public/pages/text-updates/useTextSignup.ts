/*
 * Holds the state of the text sign-up form and decides what a tap on the button does. The consent
 * wording comes from a query, and `submit` sends nothing until that wording is there and the phone
 * number passes its check. The outcome of sending then becomes a form error, a notice or the done
 * state. Old messages are cleared before each new attempt and on typing.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useForm } from '@/components/forms/useForm'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { formatPhoneNumber } from '@/lib/forms/fieldChecks'
import {
  isValidSignupPhone,
  loadConsentWording,
  NUMBER_IS_OFF,
  PAGE_IS_OFF,
  PHONE_EXAMPLE,
  sendSignup,
} from './signupRequests'

const READ_AGAIN = 'Give it a quick read, then tap the button again.'

/** The sign-up for reminder texts: the wording, the number, and what became of sending it. */
export function useTextSignup() {
  const form = useForm()
  const [phone, setPhone] = useState('')
  const [isDone, setIsDone] = useState(false)
  const [notice, setNotice] = useState('')
  const wording = useQuery({
    ...ASKED_ONCE,
    queryKey: ['text-updates-consent'],
    queryFn: loadConsentWording,
  })
  // `isFetching` also covers a reload, so nobody can agree to a wording that is just being
  // replaced. A null from the loader ends up as 'failed'.
  const consent = wording.isFetching ? 'loading' : (wording.data ?? 'failed')

  // Reads the result of the refetch itself, because `wording` in this closure still belongs to the
  // earlier render.
  const reloadConsent = async () => Boolean((await wording.refetch()).data)
  // A successful reload only asks the visitor to read and tap again; it never sends by itself, as
  // the new wording has not been agreed to yet.
  const reloadAndSay = async (news: string, error: string) =>
    (await reloadConsent()) ? setNotice(`${news} ${READ_AGAIN}`) : form.report({ message: error })
  const reportPhone = (words: string) =>
    form.report({ field: 'phone', message: `${words} For example, ${PHONE_EXAMPLE}.` })

  async function save(request: Parameters<typeof sendSignup>[0]) {
    const result = await sendSignup(request)
    if (result.is === 'wrong-number') reportPhone(NUMBER_IS_OFF)
    if (result.is === 'failed') form.report(result)
    if (result.is === 'old-wording') await reloadAndSay('We just refreshed the wording above.', PAGE_IS_OFF)
    // Stays false for every other result, which keeps the form and its message on screen.
    setIsDone(result.is === 'saved')
  }

  // The wording is checked before the number, since without its version there is nothing to send.
  // The text comes from the caller, as it was shown.
  function submit(shown: { website: string; consentText: string }) {
    form.clear()
    setNotice('')
    if (consent === 'failed')
      void reloadAndSay(
        'The sign-up wording is back above.',
        'We still couldn’t load the sign-up wording. Check your connection and tap the button again.',
      )
    else if (consent === 'loading')
      setNotice('One moment, the sign-up wording is still loading. Tap again in a second.')
    else if (!isValidSignupPhone(phone))
      reportPhone(phone.trim() ? NUMBER_IS_OFF : 'Pop your mobile number in first.')
    else void form.run(() => save({ ...shown, phone, consentVersion: consent.version }))
  }

  /** Also leads back from the success panel to the form. */
  const type = (typed: string) => {
    setPhone(formatPhoneNumber(typed))
    form.clear()
    setNotice('')
    setIsDone(false)
  }

  return { form, phone, isDone, notice, consent, type, submit, reloadConsent }
}
