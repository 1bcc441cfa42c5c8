/*
 * Shows the breakout session as a tool card: a switch, the list of rooms with their head counts,
 * and buttons. It reads the session live from the room and changes nothing itself; the switch and
 * all buttons open the same dialog.
 */
import { ChevronRight, DoorOpen, Users } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useStudio } from '../../state/useStudio'
import { ToolCard } from './ToolCard'

/** The breakout rooms at a glance. Everything in it leads to their manager, which decides. */
export function BreakoutsCard() {
  const t = useTranslation()
  const { room, panels, entry } = useStudio()
  const session = useLive(room, ({ breakoutSession }) => breakoutSession)
  // The uid is made a string because includes compares strictly: the number 7 would not be found
  // in a list that holds '7'.
  const ownUid = String(entry.get().mediaUid)
  // Only an active session turns the switch on. An idle one still lists its rooms, with the switch
  // off and the button offering setup; with no session or another status, the card shows just its
  // head.
  const isActive = session?.status === 'active'
  // Since the switch also calls this, pressing it does not move it. It changes when the room
  // reports another session status.
  const openManager = () => panels.openDialog('breakouts')
  return (
    <ToolCard
      icon={DoorOpen}
      title={t('Breakout Rooms')}
      line={t('Split into groups')}
      help={t('Split attendees into smaller separate rooms for group discussions, then bring everyone back')}
      isOn={isActive}
      onSwitch={openManager}
    >
      {(isActive || session?.status === 'idle') && (
        <>
          {session.rooms.length === 0 && (
            <p className="text-xs text-muted-foreground">{t('No rooms created yet')}</p>
          )}
          <ol className="flex flex-col gap-1 empty:hidden">
            {session.rooms.map(({ roomId, roomName, participants, visitingHostUids }, index) => {
              // The highlight and the badge go by the visiting hosts alone, not by the
              // participants. The number at the end of the row counts participants only, so a
              // visit by itself does not raise it.
              const isOwn = visitingHostUids.includes(ownUid)
              return (
                <li
                  key={roomId}
                  className={cn(
                    'flex items-center gap-2 rounded-lg pl-2.5 text-sm',
                    isOwn && 'bg-primary/15',
                  )}
                >
                  <span className="w-4 text-xs text-muted-foreground tabular-nums">{index + 1}</span>
                  <span className="truncate">{roomName}</span>
                  {isOwn && <Badge>{t('You')}</Badge>}
                  <span className="ml-auto flex items-center gap-1 text-xs text-muted-foreground tabular-nums">
                    <Users aria-hidden className="size-3.5" />
                    {participants.length}
                  </span>
                  <Button
                    variant="ghost"
                    size="icon"
                    aria-label={t('Manage {name}', { name: roomName })}
                    onClick={openManager}
                  >
                    <ChevronRight aria-hidden />
                  </Button>
                </li>
              )
            })}
          </ol>
          <Button variant="outline" size="sm" onClick={openManager}>
            {isActive ? t('Manage Rooms') : t('Setup Rooms')}
          </Button>
        </>
      )}
    </ToolCard>
  )
}
