/*
 * Supplies the marks that lie on a tile: one badge for each status, and the badge of the active
 * speaker. A tile's facts are first turned into a list of statuses, and each status is then drawn
 * from one table of emoji, tint and label. The speaking badge listens to the shared voice levels
 * and writes them straight into a style property.
 */
import { useEffect, useRef } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import type { TileFacts } from '../rules/tiles/TileFacts'
import { useStageSurroundings } from './StageSurroundings'

/**
 * The keys of this table are the `TileStatus` type, so a new entry does not compile until
 * `tileStatusesOf` has a rule for it.
 */
const STATUS_BADGES = {
  hand_raised: { emoji: '✋', tint: 'border-yellow-400/70', label: text('Hand Raised') },
  brb: { emoji: '⏳', tint: 'border-orange-400/70', label: text('Away') },
  spotlight: { emoji: '🌟', tint: 'border-amber-400/70', label: text('Spotlight') },
  contract_signed: { emoji: '✍️', tint: 'border-stage-success/70', label: text('Signed') },
}

export type TileStatus = keyof typeof STATUS_BADGES

/** The marks of a tile, in the order in which they are stacked. */
export function tileStatusesOf(tile: TileFacts): TileStatus[] {
  // The order of these keys is the order of the badges. Someone away who has signed gives ['brb',
  // 'contract_signed'].
  const marks: Record<TileStatus, unknown> = {
    hand_raised: tile.hasRaisedHand || tile.isHandRaised,
    brb: tile.isBRB || tile.isAway,
    spotlight: tile.isSpotlighted,
    contract_signed: tile.contractSigned,
  }
  return (Object.keys(marks) as TileStatus[]).filter((status) => marks[status])
}

export function TileStatusBadge({ status, compact = false }: { status: TileStatus; compact?: boolean }) {
  const t = useTranslation()
  const { emoji, tint, label } = STATUS_BADGES[status]
  return (
    <span
      role="img"
      aria-label={t(label)}
      title={t(label)}
      className={cn('hv-tile-badge border bg-stage/85', tint)}
    >
      {emoji}
      {!compact && <span data-needs-room="">{t(label)}</span>}
    </span>
  )
}

/** Marks the active speaker. Its bars follow the voice through a CSS variable, without drawing the tile again. */
export function SpeakingBadge({ tile }: { tile: TileFacts }) {
  const t = useTranslation()
  const { speakerLevels } = useStageSurroundings()
  const barsRef = useRef<HTMLSpanElement>(null)
  // The id is made a string because the levels are looked up by string.
  const uid = String(tile.rawUid ?? tile.id)
  useEffect(
    () =>
      speakerLevels?.subscribe(() => {
        // A voice that is not listed counts as 0. The square root lifts quiet voices: 25 becomes
        // 0.5, and 4 becomes 0.2.
        const level = (speakerLevels.get().get(uid) ?? 0) / 100
        barsRef.current?.style.setProperty('--hv-level', Math.sqrt(level).toFixed(1))
      }),
    [speakerLevels, uid],
  )
  // The visible badge is hidden from screen readers; the second span tells them who is speaking.
  return (
    <>
      <span aria-hidden data-tile-speaking-badge="" className="hv-tile-badge hv-speaking-badge">
        <span ref={barsRef} className="hv-level-bars" />
        <span data-needs-room="">{t('Speaking')}</span>
      </span>
      <span role="status" className="sr-only">
        {displayNameOrFallback(tile.name, t('Participant'))} {t('is speaking')}
      </span>
    </>
  )
}
