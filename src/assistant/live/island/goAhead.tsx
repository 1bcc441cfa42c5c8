import { useEffect, useState } from 'react'
import type { OxaCard } from '@protocol/oxa/records'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useLingering } from '@/lib/motion/useLingering'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { confirmCardRecheckAt, type DecideOnCard, useConfirmCardSendState } from '../../face/confirmCardSends'
import { OxaConfirmCard } from '../../face/OxaConfirmCard'
import { translateOxaLine } from '../../face/oxaLines'
import './island.css'

export const LEAVE_MS = 180
/** Screen readers miss text that appears at the same time as its live region changes. */
const ANNOUNCE_AFTER_MS = 120

/** The card while a host can still decide on it; null once it has ended or expired. */
export function useWaitingCard(ask: OxaCard | null): OxaCard | null {
  const card = ask?.status === 'pending' ? ask : null
  useConfirmCardSendState(card?.confirmId)
  const deadline = Math.max(confirmCardRecheckAt(card), card?.expiresAt ?? 0)
  const [passed, setPassed] = useState(0)
  useEffect(() => {
    if (!deadline) return undefined
    const timer = setTimeout(() => setPassed(deadline), deadline - getServerNow())
    return () => clearTimeout(timer)
  }, [deadline])
  return deadline && passed === deadline ? null : card
}

function Announcement({ card: { title, titleVars } }: { card: OxaCard }) {
  const t = useTranslation()
  if (!useHasLasted(true, ANNOUNCE_AFTER_MS)) return null
  return `${t('Oxa needs your go-ahead')}: ${translateOxaLine({ text: title || 'Confirm', vars: titleVars }, t)}`
}

/** Tells screen readers of each new card. */
export const OxaGoAheadAnnouncer = ({ card }: { card: OxaCard | null }) => (
  <p aria-live="polite" aria-atomic className="sr-only">
    {card && <Announcement key={card.confirmId} card={card} />}
  </p>
)

interface OxaGoAheadCardProps {
  /** The last card fades out when this becomes null. */
  card: OxaCard | null
  onDecide: DecideOnCard
  className?: string
}

/** The card with which a host allows or refuses an action of the assistant. */
export function OxaGoAheadCard({ card, onDecide, className }: OxaGoAheadCardProps) {
  const t = useTranslation()
  const { shown, isLeaving } = useLingering(card, LEAVE_MS)
  // A newer card can replace this one just before a press. It ignores presses for a moment, so that
  // nobody confirms it by mistake.
  const hasJustCome = useHasJustMoved(shown?.confirmId ?? '')
  if (!shown) return null
  return (
    <div
      key={shown.confirmId}
      role="dialog"
      aria-label={t('Oxa needs your go-ahead')}
      aria-hidden={isLeaving || undefined}
      inert={isLeaving || hasJustCome}
      className={cn('oxa-drop', className)}
    >
      <OxaConfirmCard card={shown} onDecide={onDecide} />
    </div>
  )
}
