/*
 * Shows the whiteboard's card and joins two sources: whether the board is open for this person,
 * and whether the room has a live session. The first sets the switch; the second decides whether
 * someone who can't manage the room may open the board. Changes go through the whiteboard object
 * of the studio, and the card follows the live values rather than keeping a copy.
 */
import { Presentation } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isBoardInteractive } from '@/whiteboard/isBoardInteractive'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { whiteboardOf } from '../../production/whiteboard/whiteboardOf'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { ToolCard } from './ToolCard'

/**
 * Two buttons act as a choice between false (static) and true (interactive). The pressed one
 * follows the room's state, and clicking it again does nothing, so no needless change is sent.
 */
function AudienceAccess({ isInteractive }: { isInteractive: boolean }) {
  const t = useTranslation()
  const { setInteractive } = whiteboardOf(useStudio())
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className="mb-2 text-xs font-medium">{t('Audience access')}</legend>
      <div className="grid grid-cols-2 gap-2">
        {[false, true].map((mode) => (
          <Button
            key={String(mode)}
            variant="outline"
            size="sm"
            className="aria-pressed:border-primary aria-pressed:bg-primary/20"
            aria-pressed={mode === isInteractive}
            onClick={() => mode !== isInteractive && setInteractive(mode)}
          >
            {mode ? t('Interactive') : t('Static')}
          </Button>
        ))}
      </div>
      <p className="text-xs text-muted-foreground">
        {isInteractive
          ? t('Everyone in the room can draw on the board')
          : t('Hosts, admins, and presenters can draw; attendees view the board')}
      </p>
    </fieldset>
  )
}

/** Opens and closes the whiteboard; those who run the room also say who may draw. */
export function WhiteboardCard() {
  const t = useTranslation()
  const studio = useStudio()
  const { canManage, canPresent, isGuest } = useStudioRole()
  const whiteboard = whiteboardOf(studio)
  // This can differ from isLive: when the host's board is live but this person has closed it, the
  // switch is off and can still be turned on.
  const isOpenForMe = useLive(whiteboard.openForMe)
  const isLive = useLive(studio.room, ({ whiteboardSession }) => whiteboardSession.isOpen)
  const isInteractive = useLive(studio.room, isBoardInteractive)
  // On a layout other than the desk's, the panel has to close after opening, or it would hide the
  // board.
  const coversStage = useStudioLayoutKind() !== 'desk'
  const open = () => {
    whiteboard.open()
    if (coversStage) studio.panels.closePanel()
  }
  // Someone who can't manage may join a live board but not start one. With canManage false and
  // isLive false, the card gets no onSwitch and its switch is disabled.
  const canOpen = canManage || isLive
  // Only guests read this note; everyone else gets the general line about the board.
  const guestNote = isLive
    ? t('The host already has a shared board live for this room')
    : t('Waiting for the host to start a shared board')
  return (
    <ToolCard
      icon={Presentation}
      title={t('Whiteboard')}
      line={
        canPresent || isInteractive ? t('Collaborative drawing') : t('Join the host shared board (view-only)')
      }
      isOn={isOpenForMe}
      onSwitch={canOpen ? (isOn) => (isOn ? open() : whiteboard.close()) : undefined}
    >
      {(canManage || isOpenForMe) && (
        <>
          {canManage && <AudienceAccess isInteractive={isInteractive} />}
          {isOpenForMe && (
            <div className="flex flex-col gap-2">
              <Button size="sm" disabled={!canOpen} onClick={open}>
                {isLive ? t('Open Shared Whiteboard') : t('Start Whiteboard')}
              </Button>
              <p className="text-xs text-muted-foreground">
                {isGuest ? guestNote : t('Opens a collaborative board for everyone in the room')}
              </p>
            </div>
          )}
        </>
      )}
    </ToolCard>
  )
}
