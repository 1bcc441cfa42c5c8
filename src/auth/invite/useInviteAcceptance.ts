/*
 * Keeps the state behind the page of a team invite. A look-up runs on mount and again whenever the
 * token or the look-up count changes, and its result stays in one state that accepting may
 * replace. Accepting posts the password and the consent and then takes one of several ways: the
 * invite is over, the account has to sign in elsewhere, a second factor is due, or the sign-in is
 * complete. The challenge hands its outcome back through the callbacks in step, which use the
 * redirect kept from the first answer.
 */
import { useEffect, useRef, useState } from 'react'
import { parseJson, recordOf } from '@protocol/fields'
import { text, useTranslation } from '@/lib/language/translate'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { useDoorForm } from '../form/useDoorForm'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import { SIGN_IN_ELSEWHERE_CODES } from '../second-factor/challenge/MfaLoginError'
import { preloadSecondFactor } from '../second-factor/challenge/SecondFactorStep'
import { formatSignInRateLimit } from '../second-factor/challenge/signInRateLimit'
import { useChallenge } from '../second-factor/challenge/useChallenge'
import {
  patientFetch,
  postToDoor,
  readSecondFactor,
  readSignIn,
  type DoorAnswer,
} from '../session/doorRequest'
import { enterWithSignIn } from '../session/enterWithSignIn'
import type { SignIn } from '../session/keepSignIn'
import { fetchInvite, readRefusedInvite, type InviteLookup } from './fetchInvite'
import { invitePath } from './invitePath'

const NOT_ACCEPTED = text('Could not accept this invite.')
const NOT_REQUESTED = text('Could not request a new invite.')
const ACCOUNT_READY = text('Your account is ready. Sign in to continue.')
const SIGN_IN_AGAIN = text('Sign in again to finish accepting your invitation.')
const STORAGE_BLOCKED = text(
  'Your invite has been accepted and your account is ready, but this browser is blocking the storage needed to stay logged in. Enable cookies, then sign in from the Login page to continue.',
)

/** The invite was used, has expired or is gone since it was looked up, so the form is no use. */
const isInviteOver = ({ response, data }: DoorAnswer): boolean =>
  data.code === 'invite_already_accepted' || response.status === 404 || response.status === 410

/**
 * An empty message is falsy, so it gives way to the fallback just as a missing one or a number
 * does.
 */
const messageOf = ({ message }: Record<string, unknown>, otherwise: string): string =>
  (typeof message === 'string' && message) || otherwise

/** An invite from its look-up to the session that accepting it brings. */
export function useInviteAcceptance(token: string) {
  const t = useTranslation()
  const verification = useHumanVerification('invite')
  const form = useDoorForm()
  const card = useRef<HTMLElement>(null)
  /** Null while it is looked up. */
  const [lookup, setLookup] = useState<InviteLookup | null>(null)
  const [lookupCount, setLookupCount] = useState(1)
  /** What became of asking for a new invite. */
  const [notice, setNotice] = useState('')
  const [redirectTo, setRedirectTo] = useState<unknown>(null)
  const { challenge, open, close } = useChallenge(() => card.current?.focus())

  // Each run has a controller of its own. fetchInvite resolves even when its request fails, so
  // without the check for an abort a look-up that was given up could overwrite the state of the
  // next one with "unreachable".
  useEffect(() => {
    const life = new AbortController()
    void fetchInvite(token, life.signal).then((result) => {
      if (!life.signal.aborted) setLookup(result)
    })
    return () => life.abort()
  }, [token, lookupCount])

  const lookUpAgain = () => {
    setLookup(null)
    // The count is a dependency of the effect, so going from 1 to 2 fetches the same token once
    // more, while the null above marks the look-up as pending.
    setLookupCount(lookupCount + 1)
  }

  const showLookup = (next: InviteLookup) => {
    setLookup(next)
    card.current?.focus()
  }
  const showAccepted = () =>
    showLookup({ invite: lookup?.invite ?? null, status: 'accepted', message: ACCOUNT_READY })

  const finish = (signIn: SignIn, path: unknown): Promise<boolean> =>
    enterWithSignIn(signIn, { form, storageBlocked: STORAGE_BLOCKED, page: 'AcceptInvite', paths: [path] })

  const accept = (hasConsent: boolean) => {
    // Starts before the request, as its answer may call for the second factor.
    preloadSecondFactor()
    void form.run(async () => {
      const body = {
        mode: 'signin',
        password: form.read('password'),
        acceptedTerms: hasConsent,
        ageConfirmed: hasConsent,
      }
      const path = `invite/${encodeURIComponent(token)}/accept`
      const answer = await postToDoor(path, body, verification.fetch)
      const { response, data } = answer
      // Has to come before the general failure check, since a 404 or 410 isn't ok either and would
      // end as an error on a form that can't succeed any more. A 410 shows as expired and a 404 as
      // invalid, unless the code says that the invite was already accepted.
      if (isInviteOver(answer)) {
        showLookup(readRefusedInvite(response.status, data))
        return
      }
      if (!response.ok || data.success === false) {
        // A refusal with one of the listed codes counts as an accepted invite, and the person is
        // told to sign in. Any other is thrown with the first text there is: the rate limit, the
        // message of the answer, or the fallback.
        if (!SIGN_IN_ELSEWHERE_CODES.includes(data.code)) {
          throw new Error(formatSignInRateLimit(data, t) ?? messageOf(data, NOT_ACCEPTED))
        }
        form.empty('password')
        showAccepted()
        return
      }
      const next = readSecondFactor(answer)
      if (!next) {
        await finish(readSignIn(answer), data.redirectTo)
        return
      }
      form.empty('password')
      // The redirect comes with this answer, but onSignedIn gets only the sign-in later, so it is
      // kept before the step opens.
      setRedirectTo(data.redirectTo)
      open(next)
    }, NOT_ACCEPTED)
  }

  const requestNew = () =>
    void form.run(async () => {
      // The notice of an earlier request must not stand beside the error of this one.
      setNotice('')
      const request = { method: 'POST' }
      const address = `${API_BASE_URL}${invitePath(token)}/request-new`
      const response = await verification.fetch(address, request, patientFetch)
      const answer = recordOf(parseJson(await response.text()))
      // A 200 with success set to false is a failure, too.
      if (!response.ok || answer.success === false) throw new Error(messageOf(answer, NOT_REQUESTED))
      setNotice(messageOf(answer, text('The inviter has been notified.')))
    }, NOT_REQUESTED)

  /** The step ended without a session. The person may have joined the team all the same. */
  const endStep = () => {
    // With reopen set, the invite is still open, so the form stays and asks for another sign-in.
    // Without it, the invite counts as accepted.
    close()
    if (lookup?.invite?.reopen) form.report({ message: SIGN_IN_AGAIN })
    else showAccepted()
  }

  return {
    lookup,
    lookUpAgain,
    notice,
    form,
    card,
    verification,
    accept,
    requestNew,
    challenge,
    step: {
      // Runs outside form.run, so it has to report its errors itself. The step is closed on an
      // error and when finish resolves to false; on true it is left as it is.
      onSignedIn: async (signIn: SignIn) => {
        try {
          if (!(await finish(signIn, redirectTo))) close()
        } catch (error) {
          form.report({ message: (error instanceof Error && error.message) || NOT_ACCEPTED })
          close()
        }
      },
      onExpired: endStep,
      onDismiss: endStep,
    },
  }
}

export type InviteAcceptance = ReturnType<typeof useInviteAcceptance>
