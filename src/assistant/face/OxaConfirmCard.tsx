/*
 * Draws a go-ahead card: the proposal, and under it the two buttons, a spinner or the outcome.
 * What shows depends on the card's own status, on the send state that copies of the card share by
 * `confirmId`, and on the server clock, which makes an overdue pending card look expired. A click
 * goes through `decideOnCard`, which writes the shared state and so renders the copies again. A
 * card that arrives settled writes its outcome to the same place.
 */
import { Ban, Check, ChevronDown, CircleAlert, CircleX, History, type LucideIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { OxaCard, OxaCardStatus } from '@protocol/oxa/records'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import {
  confirmCardRecheckAt,
  type DecideOnCard,
  decideOnCard,
  setConfirmCardSendState,
  useConfirmCardSendState,
} from './confirmCardSends'
import { translateOxaLine } from './oxaLines'
import { useScrollOverflow } from './useScrollOverflow'

/**
 * The timer fires this much after the deadline, so that the server clock read at that moment is
 * past it. No second timer follows for the same deadline, so a reading that came too early would
 * leave the card open.
 */
const AFTER_DEADLINE_MS = 250

/**
 * Leaving out "pending" makes the table below need an entry for each way a card can end; a new
 * status without one fails to compile.
 */
type Ending = Exclude<OxaCardStatus, 'pending'>

/** With `saysResult` the card's own result goes before the label. */
const OXA_CARD_OUTCOMES: Record<
  Ending,
  { icon: LucideIcon; tone: string; label: string; saysResult?: true }
> = {
  done: { icon: Check, tone: 'text-success', label: text('Done'), saysResult: true },
  failed: { icon: CircleX, tone: 'text-destructive', label: text("That didn't work"), saysResult: true },
  partial: { icon: CircleAlert, tone: 'text-warning', label: text('Partly done'), saysResult: true },
  cancelled: { icon: Ban, tone: 'text-muted-foreground', label: text('Cancelled') },
  expired: { icon: History, tone: 'text-muted-foreground', label: text('Not answered in time') },
  replaced: { icon: Ban, tone: 'text-muted-foreground', label: text('Replaced by a newer request') },
  unanswered: { icon: History, tone: 'text-warning/80', label: text('Not answered'), saysResult: true },
}

/** Whether a time has passed. It renders again shortly after that time. 0 means never. */
function useHasPassed(deadline: number): boolean {
  const [now, setNow] = useState(getServerNow)
  useEffect(() => {
    if (!deadline) return undefined
    const timer = setTimeout(() => setNow(getServerNow()), deadline - getServerNow() + AFTER_DEADLINE_MS)
    return () => clearTimeout(timer)
  }, [deadline])
  // `now` is the time of the first render or of the last timer, not of this render. When a
  // decision moves the deadline from 60 s to 105 s, a `now` of 60.25 s no longer counts as late,
  // and the effect sets a new timer for 105.25 s.
  return deadline > 0 && deadline <= now
}

function Proposal({ card }: { card: OxaCard }) {
  const t = useTranslation()
  const [scroller, isOverflowing] = useScrollOverflow()
  // Moves by 80% of the visible height, so the last fifth stays in view: a box of 200 px scrolls
  // by 160 px.
  const scrollOn = () =>
    scroller.current?.scrollBy({ top: scroller.current.clientHeight * 0.8, behavior: 'smooth' })
  return (
    <div>
      <div
        ref={scroller}
        role="region"
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls, also by keyboard
        tabIndex={0}
        aria-label={t('What Oxa will do')}
        className={cn(
          'focus-ring max-h-[min(16rem,38vh)] space-y-1 overflow-y-auto rounded-sm wrap-anywhere',
          isOverflowing && 'mask-b-from-[calc(100%-1.75rem)]',
        )}
      >
        <p className="font-semibold">
          {translateOxaLine({ text: card.title || text('Confirm'), vars: card.titleVars }, t)}
        </p>
        {card.lines?.map((line, index) => (
          <p key={index} className="text-muted-foreground">
            {translateOxaLine(line, t)}
          </p>
        ))}
        {card.detail && (
          <p className="mt-2 rounded-lg bg-foreground/6 px-2.5 py-2 whitespace-pre-wrap">{card.detail}</p>
        )}
      </div>
      {isOverflowing && (
        <button
          type="button"
          className="focus-ring mx-auto mt-1 flex items-center gap-1 rounded px-2 text-xs text-muted-foreground"
          onClick={scrollOn}
        >
          {t('Scroll for more')}
          <ChevronDown aria-hidden className="size-3.5 motion-safe:animate-bounce" />
        </button>
      )}
    </div>
  )
}

function Outcome({
  status,
  result,
  resultLine,
}: Pick<OxaCard, 'result' | 'resultLine'> & { status: Ending }) {
  const t = useTranslation()
  // A status outside the table draws nothing; without this check, taking the entry apart below
  // would throw.
  if (!Object.hasOwn(OXA_CARD_OUTCOMES, status)) return null
  const { icon: Icon, tone, label, saysResult } = OXA_CARD_OUTCOMES[status]
  // The translatable `resultLine` goes before the plain `result`. If both are empty, or the status
  // doesn't use them, as with "cancelled", the label is shown.
  const told = saysResult ? resultLine || result : ''
  return (
    <p className={cn('flex animate-fade-in gap-1.5 font-medium wrap-anywhere', tone)}>
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0" />
      {translateOxaLine(told || label, t)}
    </p>
  )
}

/** What the assistant wants to do, the two buttons that decide it, and afterwards how it went. */
export function OxaConfirmCard({ card, onDecide }: { card: OxaCard; onDecide: DecideOnCard }) {
  const t = useTranslation()
  const { confirmId, status, result, resultLine } = card
  const sent = useConfirmCardSendState(confirmId)
  // Only "sending" and "accepted" carry a decision. After an error this is null, so the buttons
  // come back beside the message.
  const busyWith = sent && 'decision' in sent ? sent.decision : null
  // Once a decision is on its way, the card's expiry no longer closes it at once: with `expiresAt`
  // at 60 s, the card waits until 105 s for its new status. After an error the plain expiry counts
  // again.
  const deadline = busyWith ? confirmCardRecheckAt(card) : (card.expiresAt ?? 0)
  const isLate = useHasPassed(status === 'pending' ? deadline : 0)

  // Shares the outcome, as another copy of this card may still say "pending".
  useEffect(() => {
    // Replacing the stored state also makes a `decideOnCard` that is still waiting drop its
    // answer, since it looks for the very object it stored.
    if (status !== 'pending')
      setConfirmCardSendState(confirmId, { phase: 'ended', outcome: { status, result, resultLine } })
  }, [confirmId, status, result, resultLine])

  // The shared outcome only fills in for a card that still says "pending"; a settled card goes by
  // its own fields. Lateness is applied after this, so it can't cover a known outcome.
  const known = status === 'pending' && sent?.phase === 'ended' ? sent.outcome : card
  const shown = known.status === 'pending' && isLate ? 'expired' : known.status

  return (
    <div
      data-oxa-card={shown}
      className={cn(
        'flex flex-col gap-2.5 rounded-xl border p-3 text-left text-sm text-foreground transition-colors',
        shown === 'pending' ? 'border-highlight/40 bg-highlight/10' : 'bg-foreground/3',
      )}
    >
      <Proposal card={card} />
      {shown !== 'pending' && <Outcome status={shown} result={known.result} resultLine={known.resultLine} />}
      {shown === 'pending' && busyWith && (
        <p aria-live="polite" className="flex h-8 items-center gap-2 text-muted-foreground">
          <Spinner />
          {busyWith === 'confirm' ? t('Working on it…') : t('Cancelling…')}
        </p>
      )}
      {shown === 'pending' && !busyWith && (
        <div className="flex flex-wrap gap-2">
          <Button size="sm" onClick={() => void decideOnCard(confirmId, 'confirm', onDecide)}>
            <Check aria-hidden />
            {t('Yes, do it')}
          </Button>
          <Button
            size="sm"
            variant="outline"
            onClick={() => void decideOnCard(confirmId, 'cancel', onDecide)}
          >
            {t('Cancel')}
          </Button>
        </div>
      )}
      {sent?.phase === 'error' && (
        <p role="alert" className="text-xs text-destructive">
          {t(sent.message || text("That didn't go through. Try again."))}
        </p>
      )}
    </div>
  )
}
