/*
 * Takes an email address, sends it and thanks the person, with a way back to correct it.
 * `LeadForm` holds the text being typed, while the stored address comes from `runtime.leadDone`
 * and decides between form and thanks. Each key press is reported through `onLeadType` and renews
 * a hold that keeps the card on the page. When the hold runs out or the address is stored, an
 * empty report withdraws what was typed.
 */
import { Check, LoaderCircle } from 'lucide-react'
import { use, useEffect, useEffectEvent, useId, useRef, useState, type SyntheticEvent } from 'react'
import { useAction } from '@/components/actions/useAction'
import { AutofillContext } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { useHeldElement } from '../../layer/useHeldElement'
import type { LiveCardProps } from './LiveCardProps'
import {
  CardFrame,
  CardIcon,
  CardKicker,
  CardSubLine,
  RisingTitle,
  InertButton,
  Sheen,
} from './parts/cardParts'
import { leadEmailProblem, SAMPLE_ADDRESS } from './parts/cardTexts'

/** How long the card outlasts its element on stage after a key press, and after the thanks appear. It has no button that closes it. */
const TYPING_MS = 60_000
const THANKS_MS = 6_000

/** Returns what keeps the card on this page for a while, even if the host takes its element off the stage. */
function useHold(id: string, onOver: () => void) {
  // An object and not a bare number: each call sets a new one, so the effect runs again and
  // restarts the timer even for an equal duration.
  const [hold, setHold] = useState<{ ms: number } | null>(null)
  useHeldElement(id, hold !== null)
  // As an effect event, `end` calls the latest `onOver` without being a dependency, so a render
  // does not restart the timer.
  const end = useEffectEvent(() => {
    setHold(null)
    onOver()
  })
  useEffect(() => {
    if (!hold) return undefined
    const timer = setTimeout(end, hold.ms)
    // A newer hold or an unmount cancels the timer without calling `onOver`. An address that was
    // still being typed at an unmount is therefore not withdrawn.
    return () => clearTimeout(timer)
  }, [hold])
  return (ms: number) => setHold({ ms })
}

interface LeadFormProps {
  buttonText: string
  /** The address that the person sent before and now corrects; empty at first. */
  earlier: string
  onType: (typed: string) => void
  send: (address: string) => Promise<void>
}

function LeadForm({ buttonText, earlier, onType, send }: LeadFormProps) {
  const t = useTranslation()
  const id = useId()
  const [address, setAddress] = useState(earlier)
  const [problem, setProblem] = useState('')
  const { run, isBusy: isSending, error, clearError } = useAction(send, { showsErrorInPlace: true })
  // A problem with the address itself takes precedence over a failed sending.
  const shownProblem = problem || (error && text("That didn't go through. Try again."))

  const type = (typed: string) => {
    onType(typed)
    setAddress(typed)
    // Typing checks the address again only while a problem is shown, so nobody is corrected before
    // their first attempt to send.
    if (problem) setProblem(leadEmailProblem(typed, false))
    clearError()
  }
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    const found = leadEmailProblem(address, true)
    setProblem(found)
    // The text is sent without surrounding spaces, while the field keeps it as typed.
    if (!found) void run(address.trim())
  }

  // `noValidate` turns off the browser's own check, which would otherwise stop the submit event
  // and keep the card's message from appearing.
  return (
    <form className="hve-lead-form" data-in noValidate onSubmit={submit}>
      <label className="hve-sr" htmlFor={id}>
        {t('Email address')}
      </label>
      <input
        id={id}
        className="hve-lead-input"
        type="email"
        inputMode="email"
        autoComplete={use(AutofillContext) ? 'email' : 'off'}
        placeholder={SAMPLE_ADDRESS}
        value={address}
        readOnly={isSending}
        aria-invalid={Boolean(shownProblem)}
        aria-describedby={`${id}-problem`}
        onChange={({ target }) => type(target.value)}
      />
      <button type="submit" className="hve-btn" aria-disabled={isSending}>
        {isSending ? <CardIcon icon={LoaderCircle} className="hve-spin" /> : <Sheen />}
        {isSending ? t('Sending') : buttonText}
      </button>
      <p id={`${id}-problem`} className="hve-problem" role="alert" hidden={!shownProblem}>
        {shownProblem && t(shownProblem)}
      </p>
    </form>
  )
}

function LeadThanks({
  message,
  address,
  takesFocus,
  onCorrect,
}: {
  message: string
  address: string
  takesFocus: boolean
  onCorrect: () => void
}) {
  const t = useTranslation()
  const line = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    // The form had the focus and is gone. Take the focus, unless the person has moved on meanwhile.
    if (takesFocus && document.activeElement === document.body) line.current?.focus({ preventScroll: true })
  }, [takesFocus])
  return (
    <div className="hve-lead-done" data-in>
      <span className="hve-lead-check">
        <CardIcon icon={Check} />
      </span>
      <div>
        <p ref={line} className="hve-lead-thanks" tabIndex={-1}>
          {message}
        </p>
        <p className="hve-sub">
          {t('Signed up with {email}', { email: address })}{' '}
          <button type="button" className="hve-lead-edit" onClick={onCorrect}>
            {t('Use another address')}
          </button>
        </p>
      </div>
    </div>
  )
}

/** A form for an email address. Hosts see its picture. */
export function LiveElementLeadCard({
  model,
  canAnswer,
  level,
  runtime,
  actions,
}: LiveCardProps<'lead_capture'>) {
  const { kicker, headline, tagline, buttonText, successMessage } = model.content
  // Stays false for an address remembered from before a reload, so those thanks do not take the
  // focus.
  const [wasSentHere, setSentHere] = useState(false)
  const [isCorrecting, setCorrecting] = useState(false)
  const note = (address: string) => actions.onLeadType?.(model, address)
  const hold = useHold(model.id, () => note(''))
  // While correcting, the stored address is only hidden. It fills the form again and stays in the
  // runtime until another one is stored.
  const done = isCorrecting ? null : runtime.leadDone
  const send = async (address: string) => {
    setSentHere(true)
    // If this rejects, nothing below runs: the form stays with its text, the reported address
    // remains and the hold from typing goes on.
    await actions.onLeadSubmit?.(model, address)
    note('')
    // Replaces the hold from typing, so up to 60 s left become 6 s from now.
    hold(THANKS_MS)
    setCorrecting(false)
  }
  const form = canAnswer ? (
    <LeadForm
      buttonText={buttonText}
      earlier={runtime.leadDone ?? ''}
      onType={(typed) => {
        // Each change starts the full minute again, so a pause of 50 s between two letters does
        // not lose the card.
        hold(TYPING_MS)
        note(typed)
      }}
      send={send}
    />
  ) : (
    <div className="hve-lead-form" data-in>
      <span className="hve-lead-input">{SAMPLE_ADDRESS}</span>
      <InertButton>{buttonText}</InertButton>
    </div>
  )
  return (
    <CardFrame model={model} level={level}>
      <div className="hve-body">
        <CardKicker text={kicker} />
        <RisingTitle text={headline} />
        {!done && <CardSubLine text={tagline} />}
        {done ? (
          <LeadThanks
            message={successMessage}
            address={done}
            takesFocus={wasSentHere}
            onCorrect={() => setCorrecting(true)}
          />
        ) : (
          form
        )}
      </div>
    </CardFrame>
  )
}
