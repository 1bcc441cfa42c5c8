/*
 * Lists the ways out for those who run the room, from leaving alone to ending it for all. Leaving
 * runs as soon as it is chosen. The other items first store their question in a ref, and the
 * menu's closing then takes it out and asks it. What is listed depends on the person's role and on
 * whether a webinar is running.
 */
import { CircleStop, LogOut, PhoneOff, UserRoundCog, UserRoundX } from 'lucide-react'
import { useRef } from 'react'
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
import type { OpenedByPress } from '../controls/openedByPress'
import { webinarViewersOf } from '../panels/people/webinarViewers'
import { askToEnd, isWebinarRunning } from '../session/ending/askToEnd'
import { removeEveryoneExceptHost } from '../session/ending/removeEveryone'
import { leaveOnPurpose } from '../session/leaving/leaveStudio'
import type { Studio } from '../state/Studio'
import { useStudio, useStudioRole } from '../state/useStudio'

/**
 * The viewers are counted once, when the question is put, so the wording doesn't follow people who
 * come or go while it is open. Without a yes, nothing is removed.
 */
async function askToRemoveEveryone(studio: Studio): Promise<void> {
  const isSure = await confirmDialog({
    title: text('Remove everyone else?'),
    description:
      webinarViewersOf(studio).get().length > 0
        ? text(
            'Everyone but you is removed, except those who only watch: they stay until you end the session.',
          )
        : text('Everyone but you is removed. The room stays open.'),
    confirmLabel: text('Remove everyone'),
    cancelLabel: text('Cancel'),
    tone: 'danger',
    icon: 'warning',
  })
  if (isSure) await removeEveryoneExceptHost(studio)
}

/** How those who run the room leave or end it. */
export default function WaysOutMenu({ trigger, contentRef }: OpenedByPress) {
  const t = useTranslation()
  const studio = useStudio()
  // `LeaveControl` opens this menu by `canManage`, which is not the same as `isHost`. Somebody who
  // manages without being host still gets the items for leaving and ending, but not those for
  // assigning a host or removing everyone.
  const { isHost, isStream } = useStudioRole()
  // This is read live, so the item for ending the webinar comes and goes even while the menu is
  // open.
  const hasWebinar = useLive(studio.room, isWebinarRunning)
  // A ref is enough here, because nothing drawn depends on the waiting question. It stays
  // undefined when the menu is closed without a choice, and then nothing is asked.
  const asked = useRef<() => void>(undefined)
  /**
   * Asks only after the menu has returned the focus to its button. The question then returns it
   * there as well.
   */
  const afterMenu = (ask: () => void) => () => {
    asked.current = ask
  }
  // The menu starts open, because the press that brought it in was already the wish to open it.
  return (
    <DropdownMenu defaultOpen>
      <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent
        ref={contentRef}
        side="top"
        sideOffset={8}
        onCloseAutoFocus={() => {
          const ask = asked.current
          // Cleared before asking, so that closing the menu a second time can't repeat an earlier
          // question.
          asked.current = undefined
          // The timer lets the closing end, with its return of the focus, before a dialog takes
          // the focus.
          if (ask) setTimeout(ask)
        }}
        className="min-w-60 **:[[role=menuitem]]:gap-2.5"
      >
        <DropdownMenuItem onSelect={() => void leaveOnPurpose(studio)}>
          <LogOut aria-hidden />
          {t('Leave Meeting')}
        </DropdownMenuItem>
        {isHost && (
          <DropdownMenuItem onSelect={afterMenu(() => studio.panels.openDialog('hostTransfer'))}>
            <UserRoundCog aria-hidden />
            {t('Leave and Assign Host')}
          </DropdownMenuItem>
        )}
        <DropdownMenuSeparator />
        {isHost && (
          <DropdownMenuItem
            variant="destructive"
            onSelect={afterMenu(() => void askToRemoveEveryone(studio))}
          >
            <UserRoundX aria-hidden />
            {t('Remove Everyone Else')}
          </DropdownMenuItem>
        )}
        {hasWebinar && (
          <DropdownMenuItem variant="destructive" onSelect={afterMenu(() => askToEnd(studio, 'webinar'))}>
            <CircleStop aria-hidden />
            {isStream ? t('End Stream') : t('End Webinar')}
          </DropdownMenuItem>
        )}
        <DropdownMenuItem variant="destructive" onSelect={afterMenu(() => askToEnd(studio, 'all'))}>
          <PhoneOff aria-hidden />
          {t('End Meeting for All')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
