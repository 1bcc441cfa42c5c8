import { useEffect } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { BreakoutHost } from '../BreakoutHost'
import type { BreakoutCandidate } from '../draft/distribution'
import { ManagePhase } from './ManagePhase'
import { SetupPhase } from './SetupPhase'

interface BreakoutRoomsManagerProps {
  isOpen: boolean
  onClose: () => void
  host: BreakoutHost
  /** Those who can be sent to rooms. */
  participants: readonly BreakoutCandidate[]
}

/** The host's dialog: it prepares breakout rooms, and manages them while they are open. */
export function BreakoutRoomsManager({ isOpen, onClose, host, participants }: BreakoutRoomsManagerProps) {
  const t = useTranslation()
  const active = useLive(host.breakouts.active)
  useEffect(() => {
    if (isOpen) host.breakouts.room.get().requestBreakoutRoomLimit()
  }, [host, isOpen])
  return (
    <Dialog open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <DialogContent className="flex max-w-4xl flex-col gap-4">
        <DialogHeader>
          <DialogTitle>{t('Breakout rooms')}</DialogTitle>
          <DialogDescription>
            {active
              ? t('The rooms are open. Ending them brings everyone back to the main room.')
              : t('Split people into small groups, each with its own sound and picture.')}
          </DialogDescription>
        </DialogHeader>
        {active ? (
          <ManagePhase host={host} active={active} />
        ) : (
          <SetupPhase host={host} participants={participants} />
        )}
      </DialogContent>
    </Dialog>
  )
}
