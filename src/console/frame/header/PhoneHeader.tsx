/*
 * Draws the phone's top bar: the section's title from the address, between buttons that open
 * overlays. A button only writes the overlay's name to the frame state, and the sheet or palette
 * of that name, mounted apart from this header, opens by reading it.
 */
import { DoorOpen, Menu, Search, type LucideIcon } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { CONSOLE_SECTIONS } from '../../navigation/sections'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { NotificationsBell } from '../../notifications/NotificationsBell'
import { openOverlay, type ConsoleOverlay } from '../frameState'
import { AssistantLauncher } from './AssistantLauncher'

/**
 * The icon is hidden from screen readers, so `label` is the button's only name.
 */
const Opener = ({ overlay, label, Icon }: { overlay: ConsoleOverlay; label: string; Icon: LucideIcon }) => (
  <Button
    variant="ghost"
    size="icon"
    aria-label={label}
    aria-haspopup="dialog"
    onClick={() => openOverlay(overlay)}
  >
    <Icon aria-hidden className="size-5" />
  </Button>
)

/** The top of the console on a phone. */
export function PhoneHeader() {
  const t = useRoomTranslation()
  const { title } = CONSOLE_SECTIONS[useConsoleAddress().section]
  // The menu works before access is resolved, since its sheet is mounted by then. The palette is
  // not, and a press would set an overlay that nothing shows.
  const { tabAccessUnresolved } = useConsoleAccess()
  return (
    <header className="box-content flex h-14 shrink-0 items-center border-b bg-background/50 px-2 pt-(--hv-top-inset)">
      <Opener overlay="navigation" label={t('Open admin navigation')} Icon={Menu} />
      <h1 className="line-clamp-2 min-w-0 flex-1 px-1 text-base leading-tight font-semibold tracking-tight">
        {t(title)}
      </h1>
      {!tabAccessUnresolved && (
        <>
          <Opener overlay="rooms" label={t('Open room selection')} Icon={DoorOpen} />
          <AssistantLauncher compact />
          <Opener overlay="palette" label={t('Open command palette')} Icon={Search} />
          <NotificationsBell />
        </>
      )}
    </header>
  )
}
