/*
 * Leads a signer through the email code that stands before the contract: first a step that
 * requests the code, then one that takes it. Which step is shown follows from `codeSentTo` in the
 * gate's live state, so sending, expiry and a spent code switch the screen without any step state
 * here. The steps call `requestCode`, `type` and `verify` on the gate, and the page's
 * `SigningState` supplies the busy flag, the notice and the intro. The countdowns only drive words
 * and buttons; the gate checks the times again itself.
 */
import { Mail } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { SignerIntro } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Spinner } from '@/components/ui/Spinner'
import { fillSentence } from '@/lib/language/fillSentence'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { preloadDocument } from '../page/lazyCopyScreen'
import { NoticeLine } from '../page/NoticeLine'
import { CardText, MessageCard, Named } from '../page/SigningShell'
import type { SigningState } from '../session/signingState'
import { focusFirst } from '../session/useSigningSession'
import { canVerify, describeSentCode, type EmailCodeGate, isRejected } from './EmailCodeGate'

/**
 * Chooses a whole sentence for the names that are known, so no placeholder is left without a
 * value. Without a sender's name it stays general, even if the contract's name is known.
 */
function introSentence(intro: SignerIntro | null): string {
  if (!intro?.senderName) return text('You have a contract to review and sign.')
  const { senderName, senderCompany, contractName } = intro
  // A sender "Acme" at company "Acme" is named once, not as "Acme at Acme".
  if (senderCompany && senderCompany !== senderName)
    return contractName
      ? text('{name} at {company} sent you {contract} to review and sign.')
      : text('{name} at {company} sent you a contract to review and sign.')
  return contractName
    ? text('{name} sent you {contract} to review and sign.')
    : text('{name} sent you a contract to review and sign.')
}

/** Counts down to a time; a new `key` begins with a new time. */
function useSecondsUntil(timeMs: number): number {
  // Stands still once the count has ended. A later `timeMs` in the same mounted component would
  // first be measured from that old reading, which is why a new time needs a new `key`.
  const [now, setNow] = useState(Date.now)
  // Rounded up, so 1.2 seconds left show as 2 and zero appears only when the time has come. A time
  // of 0, meaning none, gives 0 at once.
  const seconds = Math.max(0, Math.ceil((timeMs - now) / 1000))
  const isCounting = seconds > 0
  // Depends on whether it counts, not on the seconds, so one interval serves the whole countdown
  // and is cleared at zero.
  useEffect(() => {
    if (!isCounting) return undefined
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isCounting])
  return seconds
}

interface StepProps {
  gate: EmailCodeGate
  state: SigningState
}

function SendStep({ gate, state: { intro, isBusy } }: StepProps) {
  const t = useTranslation()
  // The wait can still be running in this first step: the gate keeps `resendAt` when it drops an
  // expired, locked or used code.
  const seconds = useSecondsUntil(useLive(gate.state).resendAt)
  const label = seconds > 0 ? t('Email me a code ({seconds}s)', { seconds }) : t('Email me a code')
  // Names may be undefined here; `introSentence` has then chosen a sentence that does not mention
  // them.
  const names = {
    name: intro?.senderName,
    company: intro?.senderCompany,
    contract: <Named>{intro?.contractName}</Named>,
  }
  return (
    <>
      <CardText>{fillSentence(t(introSentence(intro)), names)}</CardText>
      <p className="text-pretty wrap-anywhere text-muted-foreground">
        {intro?.maskedEmail
          ? fillSentence(t("To keep it private, we'll email a 6-digit code to {email}."), {
              email: <Named>{intro.maskedEmail}</Named>,
            })
          : t("To keep it private, we'll email a 6-digit code to the address the sender used for you.")}
      </p>
      <Button
        data-focus="send"
        size="lg"
        className="w-full tabular-nums"
        disabled={isBusy || seconds > 0}
        onClick={() => void gate.requestCode()}
      >
        {isBusy && <Spinner />}
        {isBusy ? t('Sending code…') : label}
      </Button>
    </>
  )
}

function VerifyStep({ gate, state: { isBusy } }: StepProps) {
  const t = useTranslation()
  const inputId = useId()
  const code = useLive(gate.state)
  const seconds = useSecondsUntil(code.resendAt)
  const secondsLeft = useSecondsUntil(code.expiresAt)
  // Minutes are rounded but never below 1: 570 seconds give 10, 80 give 1, and 20 still give 1. At
  // zero the expired text is shown in place of this sentence.
  const { sentence, count } = describeSentCode(secondsLeft)
  // The form stays after the code has expired. Verifying six digits then makes the gate drop the
  // code and return to the first step with an alert.
  return (
    <>
      <CardText>
        {secondsLeft > 0
          ? fillSentence(t(sentence), { email: <Named>{code.codeSentTo}</Named>, count })
          : t('That code has expired. Request a new one.')}
      </CardText>
      <form
        className="grid w-full gap-2 text-left"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void gate.verify()
        }}
      >
        <Label htmlFor={inputId}>{t('6-digit code')}</Label>
        {/* No `maxLength`: it would cut a pasted "123 456" before its blank is dropped. */}
        <Input
          id={inputId}
          data-focus="code"
          inputMode="numeric"
          autoComplete="one-time-code"
          aria-invalid={isRejected(code)}
          disabled={isBusy}
          className="h-14 text-center indent-[0.5em] font-mono text-2xl tracking-[0.5em] md:text-2xl"
          value={code.code}
          onChange={(event) => gate.type(event.target.value)}
        />
        <Button type="submit" size="lg" className="mt-2" disabled={isBusy || !canVerify(code)}>
          {isBusy && <Spinner />}
          {isBusy ? t('Verifying…') : t('Verify and open')}
        </Button>
      </form>
      {seconds > 0 ? (
        <p className="text-muted-foreground tabular-nums">
          {t('You can resend the code in {seconds}s.', { seconds })}
        </p>
      ) : (
        <Button variant="ghost" className="-my-2" disabled={isBusy} onClick={() => void gate.requestCode()}>
          {t('Resend code')}
        </Button>
      )}
    </>
  )
}

/** Asks for the code by email, in two steps. */
export function CodeGateScreen({ gate, state, closeButton }: StepProps & { closeButton: ReactNode }) {
  const t = useTranslation()
  const root = useRef<HTMLDivElement>(null)
  const { codeSentTo, resendAt } = useLive(gate.state)
  const { notice, isBusy } = state
  const isSent = codeSentTo !== ''
  const isAlert = Boolean(notice?.isAlert)
  // Waits until the page is no longer busy, since the code input and the buttons are disabled
  // until then and could not take the focus. After an alert the focus goes to the control to try
  // again with, otherwise to the heading of the step.
  useEffect(() => {
    if (isBusy) return
    const afterAlert = isSent ? 'code' : 'send'
    const target = focusFirst(root.current, [isAlert ? afterAlert : 'heading', 'notice'])
    // Selects the refused code, so that typing replaces it.
    if (target instanceof HTMLInputElement) target.select()
  }, [isBusy, isSent, isAlert])

  // What draws the document is loaded ahead. Signers may take a day to ask for their code: after a new release its
  // files are gone, and a reload loses the link.
  useEffect(() => preloadDocument(), [])

  // Keyed by `resendAt` below: a newly sent code remounts the step and restarts its countdowns,
  // while a refused code leaves the time, and so the step, as it was. In the second step plain
  // notices are left out, because the step itself says where the code went.
  const Step = isSent ? VerifyStep : SendStep
  return (
    <div ref={root} className="contents">
      <MessageCard
        icon={Mail}
        title={isSent ? t('Enter your code') : t("Verify it's you")}
        notice={(isAlert || !isSent) && <NoticeLine notice={notice} className="w-full" />}
        after={
          <>
            {closeButton}
            <p className="text-xs text-balance text-muted-foreground">
              {t('This keeps your contract private. Need help? Reply to your invitation email.')}
            </p>
          </>
        }
      >
        <Step key={resendAt} gate={gate} state={state} />
      </MessageCard>
    </div>
  )
}
