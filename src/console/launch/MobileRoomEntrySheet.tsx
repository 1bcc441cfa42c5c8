/*
 * Lets a phone user enter a room through a sheet that opens from the bottom. The user's access
 * decides what it offers: everyone gets the form for a typed name or link and the list of
 * enterable rooms, while the start and browse buttons need canStart. A tapped row links straight
 * to the Studio. The quick meeting instead goes through useLaunchSession with decidePhoneMeeting
 * as its rule, which may open a room, create one, or leave the sheet open so that the user can
 * choose from the list.
 */
import { ChevronRight, DoorOpen, X, Zap } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogClose, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { getRoomName, isFolderBackedRoom, isRoomLive, type Room } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { invitingHostOf } from '@/dashboard/sessions/sessionRecord'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { useAgenda } from '../data/sessions'
import { closeOverlay, focusOpener, useOverlayDialog } from '../frame/frameState'
import { Eyebrow, LiveDot } from '../frame/marks'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { decidePhoneMeeting, isEnterableRoom } from './decideLaunch'
import { JoinRoomForm } from './JoinRoomForm'
import { useLaunchSession } from './useLaunchSession'

const MAX_ROOMS = 12

/**
 * The room's id, type and name all go into the Studio link, with host set to true, so a row always
 * enters as host. A room without an inviting host shows the hint to tap instead.
 */
function RoomRow({ room }: { room: Room }) {
  const t = useRoomTranslation()
  const host = invitingHostOf(room)
  const eventName = getRoomName(room, t('Untitled Room'))
  const path = buildStudioUrl({
    roomId: getUnifiedRoomId(room),
    type: roomTypeOfRecord(room),
    eventName,
    host: true,
  })
  return (
    <Link
      to={path}
      className="focus-ring flex items-center gap-3 rounded-xl border bg-foreground/3 p-3 active:bg-accent"
    >
      <DoorOpen aria-hidden className="size-9 shrink-0 rounded-lg bg-primary/15 p-2 text-primary" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{eventName}</span>
        <span className="block truncate text-xs text-muted-foreground">
          {host ? t('Hosted by {name}', { name: host }) : t('Tap to enter')}
        </span>
      </span>
      {isRoomLive(room) && <LiveDot />}
      <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
    </Link>
  )
}

/**
 * Known rooms take precedence over the loading text, so a list that is already there stays visible
 * while the agenda is still loading. The empty state appears only once loading is over and nothing
 * enterable was found. canStart changes just its wording, so that it does not point to buttons
 * that are not shown.
 */
function RoomList({ canStart }: { canStart: boolean }) {
  const t = useRoomTranslation()
  const { rooms, isLoading } = useAgenda()
  // Folder-backed rooms come first, and the stable sort keeps the agenda's order within both
  // groups. Sorting has to precede the cut: with 14 enterable rooms of which the last two are
  // folder-backed, those two lead and ten others follow. The other way round, both would be lost.
  const listed = rooms
    .filter(isEnterableRoom)
    .toSorted((one, other) => Number(isFolderBackedRoom(other)) - Number(isFolderBackedRoom(one)))
    .slice(0, MAX_ROOMS)
  if (listed.length > 0) return listed.map((room) => <RoomRow key={getUnifiedRoomId(room)} room={room} />)
  if (isLoading)
    return (
      <p role="status" className="py-8 text-center text-muted-foreground">
        {t('Loading rooms…')}
      </p>
    )
  const message = canStart
    ? t(
        'Enter someone else’s room by name above, start a quick meeting, or browse the rooms tab to create one.',
      )
    : t('Enter someone else’s room by name above.')
  return (
    <EmptyState
      icon={DoorOpen}
      className="py-6"
      title={canStart ? t('No rooms yet') : t('No rooms of your own')}
      message={message}
    />
  )
}

/**
 * Rendered only when canStart holds. That matters because decidePhoneMeeting, unlike decideLaunch,
 * does not check canLaunch itself.
 */
function StartButtons() {
  const t = useRoomTranslation()
  const { isLoading } = useAgenda()
  const { setConsoleTab } = useConsoleAddress()
  // The mode is dropped for the decision, but useLaunchSession still uses it for the launching
  // message and to choose the kind of quick room.
  const launch = useLaunchSession((_mode, facts) => decidePhoneMeeting(facts))
  const browse = () => {
    closeOverlay()
    setConsoleTab('rooms')
  }
  return (
    <div className="flex flex-wrap gap-2 border-t p-4 *:grow">
      <Button variant="outline" onClick={browse}>
        {t('Browse all rooms')}
      </Button>
      <Button disabled={isLoading} onClick={() => launch('meeting')}>
        <Zap aria-hidden />
        {isLoading ? t('Loading rooms…') : t('Start a quick meeting')}
      </Button>
    </div>
  )
}

/** The phone's way into a room: by name, from the list, or as a quick meeting. */
export function MobileRoomEntrySheet() {
  const t = useRoomTranslation()
  const { canLaunch, clinicTeamMember, clinicRole } = useConsoleAccess()
  // Of the clinic team only clinicians may start or browse here. Other users need nothing more
  // than canLaunch.
  const canStart = canLaunch && (!clinicTeamMember || clinicRole === 'clinician')
  return (
    <Dialog {...useOverlayDialog('rooms')}>
      <SideSheetContent
        side="bottom"
        closeButton={false}
        onCloseAutoFocus={focusOpener}
        className="gap-0 p-0 pb-[env(safe-area-inset-bottom)]"
      >
        <div className="flex items-center justify-between p-4 pb-3">
          <div>
            <Eyebrow className="text-primary">{t('Jump into a room')}</Eyebrow>
            <DialogTitle>{t('Your Rooms')}</DialogTitle>
          </div>
          <DialogClose asChild>
            <Button
              variant="outline"
              size="icon"
              aria-label={t('Close room selection')}
              className="size-11 rounded-full border-border"
            >
              <X aria-hidden />
            </Button>
          </DialogClose>
        </div>
        <DialogDescription className="sr-only">
          {canStart
            ? t('Enter a room by name, pick one of your rooms, start a quick meeting, or browse all rooms.')
            : t('Enter a room by name, or pick one of the rooms you have access to.')}
        </DialogDescription>
        <div className="flex min-h-0 flex-col gap-2 overflow-y-auto px-4 pt-1 pb-4 [&>form]:mb-2">
          <JoinRoomForm help={t('Type the host’s room name. A room link works too.')} />
          <RoomList canStart={canStart} />
        </div>
        {canStart && <StartButtons />}
      </SideSheetContent>
    </Dialog>
  )
}
