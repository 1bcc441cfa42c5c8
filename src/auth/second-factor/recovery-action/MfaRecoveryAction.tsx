/*
 * Draws the page on which somebody confirms or cancels a recovery request. useRecoveryAction
 * supplies the action, the phase, the waiting time and submit, and the screen is drawn from these
 * alone. Without an action, or in a phase listed in ENDING_TEXTS, it shows a card with fixed
 * texts. Otherwise the words depend on the action, and the button stays until the phase is "done".
 * Pressing it calls submit; icon, words and focus then follow the new phase.
 */
import { ArrowRight, CalendarClock, Check, ShieldCheck, ShieldX, TriangleAlert } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { LocaleScope, useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { cn } from '@/lib/look/classNames'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorCard } from '../../frame/DoorCard'
import { DoorPage } from '../../frame/DoorPage'
import { formatRecoveryDate } from '../recovery/formatRecoveryDate'
import type { RecoveryAction } from './recoveryAction'
import { ACTION_TEXTS, ENDING_TEXTS } from './recoveryActionTexts'
import { useRecoveryAction, type RecoveryPhase } from './useRecoveryAction'

/**
 * "ready" and "submitting" share the key "open", so a press keeps the same element. Any other
 * phase has its own key, which makes React build a new tile and play the entrance animation again.
 * "rate" and "retry" get the warning look, like the ending phases.
 */
function IconTile({ phase, action }: { phase: RecoveryPhase; action: RecoveryAction | null }) {
  const isOpen = phase === 'ready' || phase === 'submitting'
  let Icon = TriangleAlert
  if (isOpen) Icon = action === 'cancel' ? ShieldX : ShieldCheck
  if (phase === 'done') Icon = Check
  return (
    <span
      key={isOpen ? 'open' : phase}
      className={cn(
        'grid size-14 place-items-center rounded-2xl border motion-safe:animate-rise',
        isOpen && 'border-primary/40 bg-primary/15 text-primary',
        phase === 'done' && 'border-success/40 bg-success/15 text-success',
        !isOpen && phase !== 'done' && 'border-warning/40 bg-warning/12 text-warning',
      )}
    >
      <Icon aria-hidden className="size-6.5" />
    </span>
  )
}

/** The words of a phase: title, body and a note below the button. */
function wordsOf(phase: RecoveryPhase, action: RecoveryAction, date: string, t: Translate) {
  // Every phase but "done" keeps the same words, so after a failed try the explanation comes from
  // the alert above the button. An empty note means that no note is drawn.
  const texts = ACTION_TEXTS[action]
  if (phase !== 'done') return { title: t(texts.title), body: t(texts.intro), note: t(texts.note) }
  const title = t(texts.doneTitle)
  if (action === 'cancel') {
    const body = t("The request is closed and can't be used. Your account's phone verification is unchanged.")
    return { title, body, note: '' }
  }
  // An empty date picks the sentence without a time, so {date} is never filled with nothing.
  const body = date
    ? t(
        'Your request is waiting. Our team can review it after {date}. Nothing else is needed from you right now.',
        { date },
      )
    : t('Your request is waiting for review. Nothing else is needed from you right now.')
  return { title, body, note: t("If this wasn't you, use the cancel link from your email.") }
}

interface ActionButtonProps {
  action: RecoveryAction
  phase: RecoveryPhase
  onClick: () => void
}

/**
 * The button stays after "rate" and "retry", so the same request can be tried again. The hidden
 * status paragraph is always there and only its text changes, because screen readers announce
 * changes inside an existing live region more dependably than a region that has just appeared.
 */
function ActionButton({ action, phase, onClick }: ActionButtonProps) {
  const t = useTranslation()
  const texts = ACTION_TEXTS[action]
  const isSubmitting = phase === 'submitting'
  return (
    <div className="flex w-full flex-col gap-4">
      {phase === 'rate' && (
        <Alert className="text-left">
          {t('Too many tries. Wait a little while, then press the button again.')}
        </Alert>
      )}
      {phase === 'retry' && <Alert className="text-left">{t(texts.retry)}</Alert>}
      <SubmitButton
        type="button"
        variant={action === 'cancel' ? 'destructive' : 'default'}
        isBusy={isSubmitting}
        onClick={onClick}
      >
        {t(isSubmitting ? texts.sending : texts.button)}
      </SubmitButton>
      <p role="status" className="sr-only">
        {isSubmitting && t(texts.sending)}
      </p>
    </div>
  )
}

/**
 * The action may be null here because the card also serves a page that was opened without a usable
 * link.
 */
interface CardProps {
  title: string
  body: string
  phase: RecoveryPhase
  action: RecoveryAction | null
  children?: ReactNode
}

function RecoveryCard({ title, body, phase, action, children }: CardProps) {
  const t = useTranslation()
  const heading = useRef<HTMLHeadingElement>(null)
  // Also decides about the way to sign in: the link shows in "rate" and "retry" too, next to the
  // button for another try.
  const isOpen = phase === 'ready' || phase === 'submitting'
  // Moves the focus to the heading once a request has ended, so the new title is read out. While
  // the page is open the focus is left alone, which keeps it on the button during a request. The
  // phase is a dependency so that a change between two closed phases moves it again.
  useEffect(() => {
    if (!isOpen) heading.current?.focus({ preventScroll: true })
  }, [isOpen, phase])
  return (
    <DoorCard>
      <div className="flex flex-col items-center gap-5 text-center">
        <IconTile phase={phase} action={action} />
        <div className="flex flex-col gap-2.5">
          <h1 ref={heading} tabIndex={-1} className="text-xl font-semibold text-balance outline-none">
            {title}
          </h1>
          <p className="text-pretty text-muted-foreground">{body}</p>
        </div>
        {children}
        {!isOpen && (
          <Button asChild variant="outline" size="lg" className="w-full text-sm">
            {/* This document knows no other page: the way out is a full load. */}
            <a href={createPageUrl('Login')}>
              {t('Go to Sign In')}
              <ArrowRight aria-hidden />
            </a>
          </Button>
        )}
      </div>
    </DoorCard>
  )
}

function RecoveryActionScreen() {
  const t = useTranslation()
  const locale = useUiLocale()
  const { action, phase, waitUntil, submit } = useRecoveryAction()

  // The lookup relies on the hook pairing a missing action with a phase that has an entry in
  // ENDING_TEXTS. A null action in "ready" would find no texts, and taking title and body from
  // them would throw. Past this block the action is known to be set.
  if (!action || phase in ENDING_TEXTS) {
    const { title, body } = ENDING_TEXTS[phase as keyof typeof ENDING_TEXTS]
    return (
      <DoorPage logoSize={56}>
        <RecoveryCard title={t(title)} body={t(body)} phase={phase} action={action} />
      </DoorPage>
    )
  }
  // One value serves twice: inside the sentence of wordsOf and as the badge below it, which is
  // left out when the date is empty.
  const date = formatRecoveryDate(waitUntil, locale)
  const { title, body, note } = wordsOf(phase, action, date, t)
  return (
    <DoorPage logoSize={56}>
      <RecoveryCard title={title} body={body} phase={phase} action={action}>
        {date && (
          <p className="flex items-center gap-2 rounded-full border bg-muted px-3.5 py-1.5 font-medium tabular-nums">
            <CalendarClock aria-hidden className="size-4 text-muted-foreground" />
            {date}
          </p>
        )}
        {phase !== 'done' && <ActionButton action={action} phase={phase} onClick={submit} />}
        {note && <p className="text-xs text-pretty text-muted-foreground">{note}</p>}
      </RecoveryCard>
    </DoorPage>
  )
}

/** Where the links of a recovery email lead. Nothing happens before somebody presses the button. */
export default function MfaRecoveryAction() {
  // The screen is a component of its own so that its language hooks run below LocaleScope.
  return (
    <LocaleScope>
      <RecoveryActionScreen />
    </LocaleScope>
  )
}
