/*
 * Renders the four-step form that sends a contract from a template. A single `BatchSend` holds the
 * state and does the work; the panel, the footer, the current step and the leave question
 * subscribe to its live state and call its methods. The panel opens the form on mount, closes it
 * on unmount and passes a finished send to `onSent`. Closing goes through a check for unsaved
 * work, which can open the leave question.
 */
import { ArrowRight, Send, X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { SendResult } from '@protocol/contracts/sending'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { type Step, StepBar } from '../controls/StepBar'
import { useOpenQuestion } from '../controls/useOpenQuestion'
import { ContractDialog } from '../core/dialog/ContractDialog'
import { BatchSend } from './state/BatchSend'
import { templateBlockText } from './state/sendMessages'
import { type BatchSendApi, hasUnsavedWork, locksOf, SEND_STEP, type SendingHost } from './state/sendState'
import { EmailStep } from './steps/EmailStep'
import { ReviewStep } from './steps/ReviewStep'
import { SignersStep } from './steps/SignersStep'
import { TemplateStep } from './steps/TemplateStep'

/**
 * The order matters: steps count from 1, so step 2 takes its name from index 1.
 */
const STEP_NAMES = [text('Template'), text('Signers'), text('Email'), text('Review')]

export interface ContractBatchSendPanelProps {
  /** Null when a draft is resumed, or the template is still to be chosen. */
  templateId: string | null
  /**
   * Set to resume a stored draft. Leaving it out is the same as null.
   */
  initialDraftId?: string | null
  accountId: string
  /**
   * Read once, like `host`, when the form is created. Passing other objects later has no effect
   * until the panel is mounted with a new `key`.
   */
  adapters: BatchSendApi
  host: SendingHost
  /** Called once the host has saved, or agreed to lose, what was entered. */
  onClose: () => void
  /** Everybody has their copy. */
  onSent: (result: SendResult) => void
}

/**
 * Shows the error, the status and the buttons that move between steps, save or send. Which buttons
 * appear depends on the step: Back from the second step on, and Send in place of Continue at the
 * review.
 */
function Footer({ form }: { form: BatchSend }) {
  const t = useTranslation()
  const state = useLive(form.state)
  const { setup, activity, error, status, template, draft } = state
  // Nothing can be done while an activity runs or before a template is loaded.
  const isOff = activity !== null || !template
  // Back and Save draft are also blocked while the form is frozen or an edit is open. Continue
  // looks at `isOff` alone, so `continue` can be called with an edit still open.
  const isStuck = isOff || locksOf(state).isFrozen || state.editing !== null
  // A draft that already carries an attempt is being sent again, so the button says so.
  const sendLabel = draft?.attempt ? t('Retry send') : t('Send contract')
  return (
    <footer className="sticky bottom-0 z-10 flex flex-wrap items-center justify-end gap-2 rounded-b-xl border-t bg-card px-4 py-3">
      {error && <Alert className="w-full">{t(error)}</Alert>}
      <output className="mr-auto text-muted-foreground @max-xl:w-full @max-xl:empty:hidden">
        {status && t(status)}
      </output>
      {setup.step > SEND_STEP.template && (
        <Button
          type="button"
          variant="ghost"
          className="@max-lg:hidden"
          disabled={isStuck}
          onClick={() => form.change({ step: setup.step - 1 })}
        >
          {t('Back')}
        </Button>
      )}
      <Button type="button" variant="outline" disabled={isStuck} onClick={() => void form.saveBatchDraft()}>
        {activity === 'saving' && <Spinner />}
        {t('Save draft')}
      </Button>
      {setup.step < SEND_STEP.review ? (
        <Button key="continue" type="button" disabled={isOff} onClick={() => form.continue()}>
          {t('Continue')}
          <ArrowRight aria-hidden />
        </Button>
      ) : (
        // The second click of a double click on "Continue" lands here, and must not send.
        <Button
          key="send"
          type="button"
          disabled={isOff || !form.canSend}
          onClick={onFirstClick(() => form.sendBatchDraft())}
        >
          {activity === 'sending' ? <Spinner /> : <Send aria-hidden />}
          {activity === 'sending' ? t('Sending…') : sendLabel}
        </Button>
      )}
    </footer>
  )
}

/**
 * Renders the step that is due inside one fieldset, whose `disabled` switches off all native
 * controls of the step at once while the form is frozen, saving or sending.
 */
function CurrentStep({ form, accountId }: { form: BatchSend; accountId: string }) {
  const t = useTranslation()
  const state = useLive(form.state)
  const {
    setup: { step, templateId },
    block,
    activity,
  } = state
  // Read from the form and not from the live state. The steps after the template need it, so they
  // render nothing until it is there.
  const { facts } = form
  const { isFrozen, isLocked } = locksOf(state)
  const obstacle = templateBlockText(state)
  const top = useRef<HTMLFieldSetElement>(null)
  // Runs on mount and after each change of step. It moves the focus to the new step, so keyboard
  // and screen reader users start at its beginning and not on a button that may be gone.
  useEffect(() => {
    // The fieldset can take focus from code because of its `tabIndex` of -1. Scrolling is held
    // back here, since the next line does it.
    top.current?.focus({ preventScroll: true })
    // The previous sibling is the panel's header. Bringing it into view shows the step from its
    // top, and `nearest` avoids any scrolling when the header is visible already.
    top.current?.previousElementSibling?.scrollIntoView({ block: 'nearest' })
  }, [step])
  // Offered only when the template has changed and the form is not locked. Choosing the same
  // template id again loads its current state.
  const update = block === 'changed' && !isLocked && (
    <Button
      type="button"
      variant="outline"
      size="sm"
      className="mt-2 flex"
      onClick={() => void form.chooseTemplate(templateId)}
    >
      {t('Use the updated template')}
    </Button>
  )
  return (
    <fieldset
      ref={top}
      tabIndex={-1}
      aria-label={t(STEP_NAMES[step - 1] ?? '')}
      disabled={isFrozen || activity === 'saving' || activity === 'sending'}
      className="mx-auto flex w-full max-w-3xl min-w-0 flex-1 flex-col gap-8 px-4 py-6 outline-none"
    >
      {obstacle && (
        <Alert severity="warning">
          {t(obstacle)}
          {update}
        </Alert>
      )}
      {step === SEND_STEP.template && <TemplateStep form={form} />}
      {facts && step === SEND_STEP.signers && <SignersStep form={form} facts={facts} accountId={accountId} />}
      {facts && step === SEND_STEP.email && <EmailStep form={form} />}
      {facts && step === SEND_STEP.review && <ReviewStep form={form} facts={facts} />}
    </fieldset>
  )
}

/**
 * Asks what to do with unsaved work. `answer(true)` lets the panel close and `answer(false)` keeps
 * it open. All three buttons wait while an activity runs, and an open edit also blocks saving,
 * though not discarding.
 */
function LeaveQuestion({ form, answer }: { form: BatchSend; answer: (mayLeave: boolean) => void }) {
  const t = useTranslation()
  const { activity, editing } = useLive(form.state)
  const isBusy = activity !== null
  const stay = () => answer(false)
  // Save draft passes the outcome of the save straight to `answer`, so the panel stays open if the
  // draft was not stored.
  const footer = (
    <>
      <Button variant="ghost" disabled={isBusy} data-autofocus onClick={stay}>
        {t('Keep editing')}
      </Button>
      <Button variant="outline" disabled={isBusy} onClick={() => answer(true)}>
        {t('Discard changes')}
      </Button>
      <Button disabled={isBusy || editing !== null} onClick={() => void form.saveBatchDraft().then(answer)}>
        {t('Save draft')}
      </Button>
    </>
  )
  return (
    <ContractDialog title={t('Leave without sending?')} isLocked={isBusy} footer={footer} onDismiss={stay}>
      {t('Save a draft to go on later from where you are now.')}
    </ContractDialog>
  )
}

/** Sends a template by email in four steps, or resumes such a send. A new `key` starts another. */
export function ContractBatchSendPanel(props: ContractBatchSendPanelProps) {
  const { templateId, initialDraftId = null, onClose } = props
  const t = useTranslation()
  // Created in the initializer, so one instance lives as long as the panel and keeps what was
  // entered across renders.
  const [form] = useState(() => new BatchSend(props.adapters, props.host))
  // Calls the latest `onSent` without being a dependency, so a parent that passes a new function
  // on each render does not cause a new subscription.
  const tellSent = useEffectEvent(props.onSent)
  // Placed before the effect that opens the form, because effects run in order and the listener
  // should be there first. What `subscribe` returns serves as the cleanup.
  useEffect(() => form.recorded.sent.subscribe((result) => tellSent(result)), [form])
  useEffect(() => {
    void form.open(templateId, initialDraftId)
    // Handed to React as a bare function, so `close` must not rely on being called as a method. It
    // also runs when one of the ids changes, before `open` is called with the new ones.
    return form.close
  }, [form, templateId, initialDraftId])
  const state = useLive(form.state)
  const { setup, template, activity, fatal } = state
  const question = useOpenQuestion()
  // Wraps an action such as `onClose` so that `question.ask` can hold it back while there is
  // unsaved work.
  const leave = useUnsavedWork(hasUnsavedWork(state), question.ask)

  // Comes after all hooks, as React requires. A fatal error replaces the whole panel, and its Back
  // button calls `onClose` directly, without the leave question.
  if (fatal)
    return (
      <Alert
        action={
          <Button variant="outline" size="sm" onClick={onClose}>
            {t('Back')}
          </Button>
        }
      >
        {t(fatal)}
      </Alert>
    )
  // The same conditions that block Back in the footer, so the step bar offers no way round them.
  const canGoBack = !activity && !state.editing && !locksOf(state).isFrozen
  const steps = STEP_NAMES.map((name, index): Step => {
    const open = canGoBack ? () => form.change({ step: index + 1 }) : undefined
    // Only steps before the current one are marked done and can be opened. At step 3 these are the
    // indexes 0 and 1, because 1 and 2 are below 3; the rest get a label alone.
    return { label: t(name), ...(index + 1 < setup.step && { state: 'done', open }) }
  })
  return (
    <section
      aria-label={t('Send contract')}
      className="@container flex min-h-136 min-w-0 flex-col rounded-xl border bg-card text-sm text-card-foreground"
    >
      <header className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 border-b px-2 pt-2 @5xl:grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] @5xl:pb-2">
        <div className="pl-2">
          <p className="text-xs text-muted-foreground">{t('Send contract')}</p>
          <h2 className="truncate text-base font-semibold">{template?.name ?? t('Choose a template')}</h2>
        </div>
        <div className="@max-5xl:order-1 @max-5xl:col-span-2">
          <StepBar steps={steps} current={setup.step - 1} />
        </div>
        <Button
          type="button"
          variant="ghost"
          size="icon"
          className="justify-self-end"
          aria-label={t('Close')}
          disabled={activity === 'sending'}
          onClick={() => void leave(onClose)}
        >
          <X aria-hidden />
        </Button>
      </header>
      {activity === 'restoring' ? (
        <output className="flex flex-1 items-center justify-center gap-2 text-muted-foreground">
          <Spinner /> {t('Loading template…')}
        </output>
      ) : (
        <CurrentStep form={form} accountId={props.accountId} />
      )}
      <Footer form={form} />
      {question.isOpen && <LeaveQuestion form={form} answer={question.answer} />}
    </section>
  )
}
