import type { OxaCard } from '@protocol/oxa/records'
import { useEffect, useState } from 'react'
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
/** Screen readers miss a live region that is emptied and filled at once. */
const ANNOUNCE_AFTER_MS = 120

/** The card while it waits for a go-ahead: until it has ended, or its time has run out without a word. */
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
  /** When it turns null, the last card leaves with a motion. */
  card: OxaCard | null
  onDecide: DecideOnCard
  className?: string
}

/** The card on which a host lets the assistant act, or not. */
export function OxaGoAheadCard({ card, onDecide, className }: OxaGoAheadCardProps) {
  const t = useTranslation()
  const { shown, isLeaving } = useLingering(card, LEAVE_MS)
  // A newer request takes the place of one that waits: nobody says yes to it by a press on the other.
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
