/*
 * Shows the current stage of a change of second factors and collects what that stage needs: a
 * phone number, a code or a password. The panel derives the method from the stage and picks the
 * matching forms, which hand their input to the flow object. The flow talks to the server and
 * replaces the change, and the new stage comes back through the props. The forms keep no more than
 * the typed text themselves, so the flow remains the single source for where the change stands.
 */
import { useState } from 'react'
import { AuthenticatorSetupSteps } from '@/auth/second-factor/authenticator/setup/AuthenticatorSetupSteps'
import { LostCodeHelp } from '@/auth/second-factor/recovery/help/LostCodeHelp'
import { CODE_LENGTH, CodeInput } from '@/auth/second-factor/shared/CodeInput'
import { useNowUntil } from '@/auth/second-factor/shared/useNowUntil'
import { AUTH_SESSION_OPTIONS } from '@/auth/session/authSessionOptions'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import type { MfaMethodsState } from './mfaSettingsApi'
import { titleOfChange } from './mfaTexts'
import { methodOf, type MfaFlow } from './useMfaChange'

/**
 * Counted after everything but digits is stripped: "+1 555 000 0000" has 11 and may be sent, while
 * "555 0000" has 7 and keeps the button disabled.
 */
const FEWEST_PHONE_DIGITS = 10

interface StageProps {
  flow: MfaFlow
  settings: MfaMethodsState
  isBusy: boolean
}

/** Asks for a text: to the phone on file, or to a new one. */
function TextSender({ flow, settings, isBusy }: StageProps) {
  const t = useTranslation()
  const { stage, sent } = flow.change
  const [phone, setPhone] = useState('')
  // Zero stands for no text sent yet, so there is no wait before the first one.
  const resendAtMs = sent?.resendAtMs ?? 0
  // Rounding up keeps the countdown above zero until the whole wait is over: 29,400 ms left shows
  // 30, and 1 ms left still shows 1.
  const seconds = Math.ceil((resendAtMs - useNowUntil(resendAtMs)) / 1000)
  const isNewPhone = stage.at === 'setup_sms'
  // The length check applies just to a new number. While the user is being verified the text goes
  // to the phone on file, and the phone state stays empty.
  const canSend =
    !isBusy && seconds <= 0 && (!isNewPhone || phone.replace(/\D/g, '').length >= FEWEST_PHONE_DIGITS)
  // The digits from the answer to the last send win, since a new phone is not in the settings yet.
  // An answer without digits falls back to the phone on file.
  const last4 = sent?.last4 || settings.methods.sms.phoneLast4
  const again = seconds > 0 ? t('Send again in {seconds}s', { seconds }) : t('Send again')
  return (
    <form
      className="flex flex-wrap items-end gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        if (canSend) void flow.sendText(phone)
      }}
    >
      {isNewPhone && (
        <TextField
          label={t('Mobile number')}
          className="flex-1 basis-48"
          type="tel"
          autoComplete="tel"
          placeholder="+1 555 000 0000"
          value={phone}
          onChange={setPhone}
        />
      )}
      <Button type="submit" variant="outline" className="tabular-nums" disabled={!canSend}>
        {sent ? again : t('Send code')}
      </Button>
      <p role="status" className="basis-full text-sm text-muted-foreground empty:hidden">
        {sent
          ? t('We texted a code to your phone ending in {last4}.', { last4 })
          : !isNewPhone && t('We’ll text a code to your phone ending in {last4}.', { last4 })}
      </p>
    </form>
  )
}

function CodeForm({ flow, isBusy }: StageProps) {
  const t = useTranslation()
  const { stage } = flow.change
  const [code, setCode] = useState('')
  const canSubmit = !isBusy && code.length === CODE_LENGTH
  // The input and the button are built once and placed in either layout below, so the
  // authenticator setup and the plain form share the same code state and submit handler.
  const input = (
    <CodeInput aria-label={t('6-digit code')} placeholder="000000" value={code} onCodeChange={setCode} />
  )
  const button = (
    <Button type="submit" size="lg" disabled={!canSubmit}>
      {isBusy && <Spinner />}
      {t('Verify and continue')}
    </Button>
  )
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault()
        // The flow turns a failed step into a message instead of rejecting, so the field is
        // emptied after a refused code too and the next one can be typed at once.
        if (canSubmit) void flow.submitCode(code).then(() => setCode(''))
      }}
    >
      {stage.at === 'setup_totp' ? (
        <AuthenticatorSetupSteps
          setupKey={stage.setupKey}
          setupUri={stage.setupUri}
          codeInput={input}
          verifyButton={button}
        />
      ) : (
        <div className="flex max-w-md flex-col gap-2 sm:flex-row sm:items-center">
          {input}
          {button}
        </div>
      )}
    </form>
  )
}

function PasswordForm({ flow, isBusy }: StageProps) {
  const t = useTranslation()
  const [password, setPassword] = useState('')
  return (
    <form
      className="flex max-w-md flex-wrap items-end gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        // Clearing after the attempt keeps the password out of the component state whether it was
        // accepted or not.
        if (!isBusy && password) void flow.submitCode(password).then(() => setPassword(''))
      }}
    >
      <TextField
        label={t('Your password')}
        className="flex-1 basis-48"
        type="password"
        autoComplete="current-password"
        value={password}
        onChange={setPassword}
      />
      <Button type="submit" disabled={isBusy || !password}>
        {isBusy && <Spinner />}
        {t('Continue')}
      </Button>
    </form>
  )
}

function ProofChoice({ flow, isBusy }: StageProps) {
  const t = useTranslation()
  const { stage } = flow.change
  // Only the verify stage carries a list of methods and a choice. The check also narrows the type
  // for the lines below.
  if (stage.at !== 'verify') return null
  // Takes the first method that is not in use: with totp and sms on offer and totp chosen this is
  // sms. With a single method it is undefined and no switch button appears.
  const other = stage.methods.find((method) => method !== stage.choice)
  return (
    <div className="flex flex-wrap items-center justify-between gap-2 text-sm">
      <p>
        {stage.choice === 'totp'
          ? t('First, enter the code from your authenticator app.')
          : t('First, confirm that it’s you.')}
      </p>
      {other && (
        <Button variant="outline" size="sm" disabled={isBusy} onClick={() => flow.choose(other)}>
          {other === 'sms' ? t('Use a text message') : t('Use the app')}
        </Button>
      )}
    </div>
  )
}

/**
 * Used as a ref, so React calls it with the element on mount and with null on unmount. The panel
 * is keyed by its stage, which mounts it anew for another stage and so scrolls and moves focus
 * again. As a module constant it keeps its identity, and ordinary renders do not trigger it.
 */
const bringIntoView = (panel: HTMLElement | null) => {
  panel?.scrollIntoView({ block: 'start' })
  // Focus would scroll by itself and could undo the position set just before.
  panel?.focus({ preventScroll: true })
}

/** The stage of a change that the server has named. */
export default function MfaChangePanel(props: StageProps) {
  const t = useTranslation()
  const { flow, settings, isBusy } = props
  const { action, stage, sent } = flow.change
  // Decides which forms appear. An app code can be entered right away, while the code form for a
  // text waits until one has been sent. That form is keyed by method and resend time, so another
  // text or method starts it with an empty field.
  const method = methodOf(stage)
  // Setting a method takes a proof and then the new method, as in set_sms. Removing one ends with
  // the proof, so remove_sms shows no step count.
  const hasTwoSteps = action.startsWith('set')
  return (
    <div
      key={stage.at}
      ref={bringIntoView}
      tabIndex={-1}
      className="flex scroll-mt-4 flex-col gap-4 rounded-lg border bg-muted/30 p-4 outline-none"
    >
      <div className="flex items-baseline justify-between gap-3">
        <h4 className="font-semibold">{t(titleOfChange(action, settings.methods))}</h4>
        {hasTwoSteps && (
          <span className="shrink-0 text-xs text-muted-foreground">
            {t('Step {step} of 2', { step: stage.at === 'verify' ? 1 : 2 })}
          </span>
        )}
      </div>
      <ProofChoice {...props} />
      {method === 'sms' && <TextSender {...props} />}
      {method === 'password' && <PasswordForm {...props} />}
      {(method === 'totp' || sent) && <CodeForm key={`${method} ${sent?.resendAtMs}`} {...props} />}
      <div className="flex flex-wrap items-center justify-between gap-2">
        <Button variant="outline" disabled={isBusy} onClick={flow.cancel}>
          {t('Cancel')}
        </Button>
        {stage.at === 'verify' && method !== 'password' && (
          <LostCodeHelp email={settings.email} authSessionOptions={AUTH_SESSION_OPTIONS} />
        )}
      </div>
    </div>
  )
}
