/*
 * Sorts the merged rooms into the viewer's own and the others, and shows one of the two groups
 * depending on `view`. Both groups are worked out whichever view is open, because the card view
 * also tells how many shared rooms there are. Data, retries and room operations come in as props;
 * the page's own state is just the shared room being edited, which the table sets and the closing
 * editor clears. In read-only mode the operations are withheld from the list, the table and the
 * editor alike.
 */
import { useMemo, useState } from 'react'
import { getMemberRoomIds } from '@protocol/teamRoles'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { Button } from '@/components/ui/Button'
import { text } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { ListTrouble } from './ListTrouble'
import { RoomsList } from './my-rooms/RoomsList'
import { formatCount, getRoomSlug, type Room } from './room'
import { latestRoom, type ListState, type RoomOperations } from './roomsScreen'
import { sortRooms, type RoomViewer } from './shared-rooms/roomSharing'
import { SharedRoomEditor } from './shared-rooms/SharedRoomEditor'
import { SharedRoomsTable } from './shared-rooms/SharedRoomsTable'
import { isListedRoom, mergeRoomSources } from './unifiedRooms'

/**
 * One shared array for absent props. A default of `[]` would be a new array at each render, and as
 * `studioRooms` is a dependency of the memo below, the sorting would then run every time.
 */
const NONE: readonly Room[] = []

export interface RoomsPageProps {
  view: 'my-rooms' | 'other-rooms'
  viewer: RoomViewer
  rooms?: readonly Room[]
  studioRooms?: readonly Room[]
  templates?: readonly Room[]
  brandKits?: readonly Room[]
  state?: ListState
  onRetryRooms?: () => void
  /** Present when the studio rooms could not be loaded. */
  onRetryStudioRooms?: () => void
  onShowOtherRooms?: () => void
  clinicTeamMember?: boolean
  operations?: RoomOperations
}

/** The rooms of a workspace: the viewer's own as cards, or those shared with them as a table. */
export function RoomsPage(props: RoomsPageProps) {
  const {
    view,
    viewer,
    rooms,
    studioRooms = NONE,
    templates = NONE,
    brandKits = NONE,
    state = 'loaded',
    onRetryRooms,
    onRetryStudioRooms,
  } = props
  const t = useRoomTranslation()
  const isReadOnly = useIsReadOnly()
  // Falls back to an empty object, so that the children can read an operation without a check and
  // get undefined, in read-only mode as well as without the prop.
  const operations = (!isReadOnly && props.operations) || {}
  const [edited, setEdited] = useState<Room | null>(null)
  const { mine, others, runsEvents } = useMemo(() => {
    // Tags copies, so the caller's rooms stay untouched. The tag follows the spread and so
    // replaces a `roomSource` that a room already has.
    const folders = studioRooms.map((room) => ({ ...room, roomSource: 'eventFolder' }))
    return {
      ...sortRooms(mergeRoomSources(rooms, folders.filter(isListedRoom)), viewer, isReadOnly),
      // People invited to a webinar's room look for it here, but this page doesn't list such rooms.
      runsEvents:
        getMemberRoomIds(viewer.member).length > 0 && folders.some((folder) => !isListedRoom(folder)),
    }
  }, [rooms, studioRooms, viewer, isReadOnly])
  // The editor stands outside the choice of views and takes its slugs from both groups, so an
  // address held by one of the viewer's own rooms counts as taken too.
  return (
    <div className="flex flex-col gap-6">
      {onRetryStudioRooms && (
        <ListTrouble
          message={t("Couldn't load every room source. The list may be incomplete.")}
          onRetry={onRetryStudioRooms}
        />
      )}
      {view === 'other-rooms' ? (
        <SharedRoomsTable
          rooms={others}
          viewer={viewer}
          state={state}
          onRetry={onRetryRooms}
          isClinic={props.clinicTeamMember === true}
          onUpdateRoom={operations.onUpdateRoom}
          onEditRoom={setEdited}
        />
      ) : (
        <RoomsList
          rooms={mine}
          templates={templates}
          brandKits={brandKits}
          state={state}
          onRetry={onRetryRooms}
          operations={operations}
        />
      )}
      {view === 'my-rooms' && state !== 'loading' && others.length > 0 && (
        <p className="flex flex-col items-center gap-3 text-center text-sm text-muted-foreground">
          {formatCount(
            t,
            others.length,
            text('You also have access to 1 shared room in Other Rooms.'),
            text('You also have access to {count} shared rooms in Other Rooms.'),
          )}
          {props.onShowOtherRooms && (
            <Button variant="outline" className="text-foreground" onClick={props.onShowOtherRooms}>
              {t('Show shared rooms')}
            </Button>
          )}
        </p>
      )}
      {runsEvents && (
        <p className="text-center text-sm text-muted-foreground">
          {t('Webinars and live streams that you help to run open from the home page.')}
        </p>
      )}
      {edited && (
        <SharedRoomEditor
          room={latestRoom(others, edited)}
          existingSlugs={[...mine, ...others].map(getRoomSlug)}
          operations={operations}
          onClose={() => setEdited(null)}
        />
      )}
    </div>
  )
}
