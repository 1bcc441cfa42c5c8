import { useEffect } from 'react'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { BreakoutHost } from '../BreakoutHost'
import type { BreakoutCandidate } from '../draft/distribution'
import { ManagePhase } from './ManagePhase'
import { MutedNotice } from './MutedNotice'
import { SetupPhase } from './SetupPhase'

interface BreakoutRoomsManagerProps {
  isOpen: boolean
  onClose: () => void
  host: BreakoutHost
  /** Those who can be sent to rooms. */
  participants: readonly BreakoutCandidate[]
  /** A webinar or live stream: people also watch it from a page, and can't be sent to rooms. */
  hasAudience?: boolean
}

/** The host's dialog: it prepares breakout rooms, and manages them while they are open. */
export function BreakoutRoomsManager({
  isOpen,
  onClose,
  host,
  participants,
  hasAudience,
}: BreakoutRoomsManagerProps) {
  const t = useTranslation()
  const active = useLive(host.breakouts.active)
  useEffect(() => {
    if (isOpen) host.breakouts.room.get().requestBreakoutRoomLimit()
  }, [host, isOpen])
  return (
    <TitledDialog
      isOpen={isOpen}
      title={t('Breakout rooms')}
      description={
        active
          ? t(
              "The rooms are open. Ending them brings everyone back to the main room. A room's whiteboard is gone then: export it first to keep it.",
            )
          : t('Split people into small groups, each with its own sound and picture.')
      }
      onClose={onClose}
      className="flex max-w-4xl flex-col gap-4"
    >
      <MutedNotice room={host.breakouts.room} />
      {active ? (
        <ManagePhase host={host} active={active} />
      ) : (
        <SetupPhase host={host} participants={participants} hasAudience={hasAudience} />
      )}
    </TitledDialog>
  )
}
