/*
 * Holds the state of the second-factor settings: the query for the current methods, the one open
 * change and the message about the last step. Steps run through a shared action that clears the
 * old message, performs the step and turns a failure into a new message. A step either replaces
 * the change with its next stage or finishes it, which updates the cached settings and closes the
 * change. The flow handed to the panel exists only while a change is open.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { ApiError, refusalIn } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { serverNow } from '@/lib/time/serverNow'
import {
  mfaSettingsApi as api,
  type MfaAction,
  type MfaMethods,
  type MfaMethodsState,
  type MfaProof,
  type MfaStage,
} from './mfaSettingsApi'
import { describeMfaSettingsError, noticeOfChange } from './mfaTexts'

const MFA_CODE_RESEND_SECONDS = 30

/** A change that is under way. */
export interface MfaChange {
  challenge: string
  action: MfaAction
  stage: MfaStage
  /** The text of this stage: where it went, and when another may be asked for. */
  sent?: { last4: string; resendAtMs: number }
}

/** The method whose code a stage asks for, or the password. */
export function methodOf(stage: MfaStage): MfaProof {
  if (stage.at === 'verify') return stage.choice
  return stage.at === 'setup_sms' ? 'sms' : 'totp'
}

/** Without an answer that makes sense, nobody knows whether the server has taken a step. */
const mayHaveTakenEffect = (error: unknown): boolean =>
  error instanceof ApiError && (error.status < 300 || error.status >= 500)

/**
 * Keeps the digits and a plus at the very start: " +1 (555) 000-0000" becomes "+15550000000".
 * Trimming comes first, or the leading space would cost the number its plus.
 */
const normalizeMfaPhone = (typed: string) => typed.trim().replace(/(?!^\+)\D/g, '')

function sendCodeOf({ challenge, stage }: MfaChange, code: string) {
  if (stage.at === 'verify') return api.verifyCurrent(challenge, stage.choice, code)
  return stage.at === 'setup_sms' ? api.confirmNewSms(challenge, code) : api.confirmNewTotp(challenge, code)
}

/** A user's second factors, and the one change of them that the server leads through. */
export function useMfaChange(userId: string) {
  const t = useTranslation()
  const cache = useQueryClient()
  const { reloadUser } = useAuth()
  const queryKey = ['mfaSettings', userId]
  // With gcTime at zero the settings leave the cache as soon as nothing uses them, so reopening
  // the page reads them afresh. Without retries a failure shows at once.
  const query = useQuery({
    queryKey,
    queryFn: ({ signal }) => api.getMethods(signal),
    retry: false,
    gcTime: 0,
  })
  const [change, setChange] = useState<MfaChange | null>(null)
  const [message, setMessage] = useState<{ severity: 'error' | 'success'; text: string } | null>(null)
  const { run, isBusy } = useAction(async (step: () => Promise<void>) => {
    setMessage(null)
    try {
      await step()
    } catch (error) {
      const isExpired = refusalIn(error)?.code === 'MFA_CHALLENGE_EXPIRED'
      // An expired challenge cannot be continued, so the panel closes and the user starts over.
      // After other failures the change stays open for another try.
      if (isExpired) setChange(null)
      if (isExpired || mayHaveTakenEffect(error)) void query.refetch()
      setMessage({
        severity: 'error',
        text: describeMfaSettingsError(t, error, change ? methodOf(change.stage) : undefined),
      })
    }
  })

  function finish(action: MfaAction, { methods, replaced }: { methods: MfaMethods; replaced: boolean }) {
    // The answer already holds the new methods, so they replace the cached ones without another
    // read. Settings that are null or not loaded are left as they are.
    cache.setQueryData<MfaMethodsState | null>(queryKey, (before) => before && { ...before, methods })
    // The banners above the page say whether a second factor is still due.
    void reloadUser()
    setChange(null)
    setMessage({
      severity: 'success',
      text: t(noticeOfChange(action, replaced), { last4: methods.sms.phoneLast4 }),
    })
  }

  const stepsOf = (open: MfaChange) => ({
    choose(choice: MfaProof) {
      setMessage(null)
      if (open.stage.at === 'verify') setChange({ ...open, stage: { ...open.stage, choice } })
    },
    sendText: (phone: string) =>
      run(async () => {
        const last4 = await (open.stage.at === 'verify'
          ? api.sendVerifyCode(open.challenge)
          : api.sendNewSms(open.challenge, normalizeMfaPhone(phone)))
        // Set once the send has succeeded, so a failed send starts no wait. The time is on the
        // server's clock: 30 seconds become 30,000 ms added to serverNow.
        setChange({ ...open, sent: { last4, resendAtMs: serverNow() + MFA_CODE_RESEND_SECONDS * 1000 } })
      }),
    submitCode: (code: string) =>
      run(async () => {
        const next = await sendCodeOf(open, code)
        // The old text belongs to the stage just passed. Dropping it lifts the wait and hides the
        // code form of a new phone until that phone has been texted.
        if ('at' in next) setChange({ ...open, stage: next, sent: undefined })
        else finish(open.action, next)
      }),
    cancel() {
      setChange(null)
      setMessage(null)
      // Sent last and without waiting, so the panel closes even if the server cannot be reached.
      api.cancelChange(open.challenge)
    },
  })

  return {
    query,
    message,
    isBusy,
    // The change is stored after the server has answered with a challenge and a stage, so a failed
    // start opens no panel and just leaves a message.
    start: (action: MfaAction) => run(async () => setChange({ action, ...(await api.startChange(action)) })),
    flow: change && { change, ...stepsOf(change) },
  }
}

export type MfaFlow = NonNullable<ReturnType<typeof useMfaChange>['flow']>
