/*
 * Offers a row of buttons that act on the whole room: muting, cameras, announcements, breakout
 * rooms and roles. The work itself is done by the callbacks of the parent; this code decides which
 * buttons appear and which ones ask first. Muting everyone and turning off the cameras go through
 * `afterAsking`, while turning the cameras on and the remaining buttons call their callback
 * directly. `MuteAttendeesToggle` gets no props, so it doesn't depend on these callbacks.
 */
import { ChevronDown, LayoutGrid, Megaphone, MicOff, ShieldCheck, Video, VideoOff } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverClose, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { IconActionButton } from './IconActionButton'
import { MuteAttendeesToggle } from './MuteAttendeesToggle'

/**
 * Asked before `onMuteAll`. The description tells the host who is affected, including people who
 * join later, so keep it in step with what that callback does.
 */
const MUTE_ALL: ConfirmDialogConfig = {
  title: text('Mute everyone, including speakers?'),
  description: text(
    'This mutes hosts, co-hosts, presenters, and attendees, including anyone who joins later. People can unmute if their microphone permissions allow it.',
  ),
  confirmLabel: text('Mute All'),
  cancelLabel: text('Cancel'),
  tone: 'danger',
  icon: 'mic',
}

/**
 * Asked before `onDisableAllCameras`. It says that the host's own camera stays on, which the
 * callback has to keep true; nothing here leaves anybody out.
 */
const CAMERAS_OFF: ConfirmDialogConfig = {
  title: text('Disable all cameras?'),
  description: text("This turns off everyone's camera but yours, including co-hosts'."),
  confirmLabel: text('Disable All'),
  cancelLabel: text('Cancel'),
  tone: 'danger',
  icon: 'warning',
}

/**
 * A missing callback shows in two ways. Without `onBroadcastMessage` the button stays, disabled,
 * and its label says who may broadcast. Without `onOpenBreakoutRooms` or `onManageRoles` the
 * button isn't drawn at all.
 */
interface HostQuickActionsProps {
  onMuteAll: () => void
  onDisableAllCameras: () => void
  onEnableAllCameras: () => void
  /** Absent for those who may not broadcast. */
  onBroadcastMessage?: () => void
  onOpenBreakoutRooms?: () => void
  onManageRoles?: () => void
}

/**
 * Returns a click handler and asks nothing until it is pressed. `act` runs only after a yes; any
 * other answer ends without a trace. The handler itself returns nothing, so the button doesn't
 * wait for the dialog.
 */
const afterAsking = (question: ConfirmDialogConfig, act: () => void) => () =>
  void confirmDialog(question).then((isConfirmed) => isConfirmed && act())

/** What a host does to the whole room at once. */
export function HostQuickActions(props: HostQuickActionsProps) {
  const t = useTranslation()
  const { onBroadcastMessage, onManageRoles } = props
  // The children share the width evenly as they grow, so the row stays filled when the optional
  // buttons are absent. Inside the popover, `PopoverClose` wraps just the "Mute everyone" button:
  // that press closes the popover as the question opens, while the toggle above it has no such
  // wrapper.
  return (
    <div className="flex gap-1.5 *:grow">
      <Popover>
        <PopoverTrigger asChild>
          <IconActionButton label={t('Mute participants')} className="w-12 gap-0.5">
            <MicOff aria-hidden />
            <ChevronDown aria-hidden className="size-3 text-muted-foreground" />
          </IconActionButton>
        </PopoverTrigger>
        <PopoverContent align="start" aria-label={t('Mute participants')} className="w-80 p-1">
          <MuteAttendeesToggle />
          <hr className="-mx-1 my-1" />
          <PopoverClose asChild>
            <Button
              variant="ghost"
              wrap
              className="w-full justify-start px-2.5 text-left text-destructive"
              onClick={afterAsking(MUTE_ALL, props.onMuteAll)}
            >
              <MicOff aria-hidden />
              {t('Mute everyone, including speakers…')}
            </Button>
          </PopoverClose>
        </PopoverContent>
      </Popover>
      <IconActionButton
        label={t('Turn off all cameras')}
        onClick={afterAsking(CAMERAS_OFF, props.onDisableAllCameras)}
      >
        <VideoOff aria-hidden />
      </IconActionButton>
      <IconActionButton label={t('Turn on all cameras')} onClick={props.onEnableAllCameras}>
        <Video aria-hidden />
      </IconActionButton>
      <IconActionButton
        label={
          onBroadcastMessage ? t('Broadcast message') : t('Only Owners/Admins can broadcast announcements')
        }
        disabled={!onBroadcastMessage}
        onClick={onBroadcastMessage}
      >
        <Megaphone aria-hidden />
      </IconActionButton>
      {props.onOpenBreakoutRooms && (
        <IconActionButton label={t('Breakout rooms')} onClick={props.onOpenBreakoutRooms}>
          <LayoutGrid aria-hidden />
        </IconActionButton>
      )}
      {onManageRoles && (
        <IconActionButton label={t('Manage roles')} onClick={onManageRoles}>
          <ShieldCheck aria-hidden />
        </IconActionButton>
      )}
    </div>
  )
}
