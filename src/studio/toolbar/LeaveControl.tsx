import { CircleStop, LogOut, PhoneOff, UserRoundCog, UserRoundX } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { askToEnd, isWebinarRunning } from '../session/ending/askToEnd'
import { removeEveryoneExceptHost } from '../session/ending/removeEveryone'
import { leaveOnPurpose } from '../session/leaving/leaveStudio'
import type { Studio } from '../state/Studio'
import { useStudio, useStudioRole } from '../state/useStudio'

async function askToRemoveEveryone(studio: Studio): Promise<void> {
  const isSure = await confirmDialog({
    title: text('Remove everyone else?'),
    description: text('Everyone but you is removed. The room stays open.'),
    confirmLabel: text('Remove everyone'),
    tone: 'danger',
    icon: 'warning',
  })
  if (isSure) await removeEveryoneExceptHost(studio)
}

function WaysOut() {
  const t = useTranslation()
  const studio = useStudio()
  const { isHost } = useStudioRole()
  const hasWebinar = useLive(studio.room, isWebinarRunning)
  return (
    <DropdownMenuContent side="top" sideOffset={8} className="min-w-60 **:[[role=menuitem]]:gap-2.5">
      <DropdownMenuItem onSelect={() => void leaveOnPurpose(studio)}>
        <LogOut aria-hidden />
        {t('Leave Meeting')}
      </DropdownMenuItem>
      {isHost && (
        <DropdownMenuItem onSelect={() => studio.panels.openDialog('hostTransfer')}>
          <UserRoundCog aria-hidden />
          {t('Leave and Assign Host')}
        </DropdownMenuItem>
      )}
      <DropdownMenuSeparator />
      {isHost && (
        <DropdownMenuItem variant="destructive" onSelect={() => void askToRemoveEveryone(studio)}>
          <UserRoundX aria-hidden />
          {t('Remove Everyone Else')}
        </DropdownMenuItem>
      )}
      {hasWebinar && (
        <DropdownMenuItem variant="destructive" onSelect={() => askToEnd(studio, 'webinar')}>
          <CircleStop aria-hidden />
          {t('End Webinar')}
        </DropdownMenuItem>
      )}
      <DropdownMenuItem variant="destructive" onSelect={() => askToEnd(studio, 'all')}>
        <PhoneOff aria-hidden />
        {t('End Meeting for All')}
      </DropdownMenuItem>
    </DropdownMenuContent>
  )
}

/** The way out. Those who run the room choose between leaving it and ending it. */
export function LeaveControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const look = { icon: PhoneOff, caption: t('Leave'), tone: 'danger' } as const
  if (!canManage) return <StudioControl {...look} onClick={() => void leaveOnPurpose(studio)} />
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <StudioControl {...look} />
      </DropdownMenuTrigger>
      <WaysOut />
    </DropdownMenu>
  )
}
