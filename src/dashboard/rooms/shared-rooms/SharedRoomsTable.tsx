/*
 * Shows the rooms shared with the viewer as a table, with a switch, a start button and an edit
 * button as far as the viewer's rights go. SharedRoomsTable picks what to show from the list state
 * and passes viewer and callbacks as one context through columnsOf to the cells. The rights come
 * from roomSharing, the readings of a room from the room module. Changes leave through
 * onUpdateRoom and onEditRoom; the table keeps no copy of the rooms.
 */
import { Link2, Play, Settings2, Users } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { RowActions, TableRowAction } from '@/components/tables/TableRowAction'
import { useRowsInReach } from '@/components/tables/useRowsInReach'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { Switch } from '@/components/ui/Switch'
import { text, type Translate } from '@/lib/language/translate'
import { roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { toast } from '@/lib/toasts/toast'
import { ListTrouble } from '../ListTrouble'
import { getRoomFigures } from '../my-rooms/describeRoom'
import * as read from '../room'
import { useRoomSwitch, type ListState, type RoomOperations } from '../roomsScreen'
import {
  canEditSharedRoom,
  canToggleRoom,
  getRoomAccessLabel,
  hasSmartLink,
  type RoomViewer,
} from './roomSharing'

const FOR_DOCTORS = text('Only the clinic’s owner and its doctors see patients here.')
const ASK_FOR_HELP = text('This room is turned off. Ask the person who shared it for help.')

/**
 * What the cells need besides the room itself. Without onUpdateRoom both the switch and the edit
 * button disappear, whatever role the viewer has.
 */
interface RowContext {
  viewer: RoomViewer
  onUpdateRoom: RoomOperations['onUpdateRoom']
  onEditRoom: (room: read.Room) => void
}

type CellProps = RowContext & { room: read.Room }

function StatusCell({ room, viewer, onUpdateRoom }: CellProps) {
  const t = useRoomTranslation()
  // Called even when no switch is drawn: hooks must run on every render, and the label below needs
  // the checked value. The label is read from a copy of the room with that value, so text and
  // switch change together while the new state is being saved.
  const activeSwitch = useRoomSwitch(room, onUpdateRoom)
  return (
    <span className="flex items-center gap-2">
      {onUpdateRoom && canToggleRoom(room, viewer) && <Switch {...activeSwitch} />}
      {t(read.getRoomStatusLabel({ ...room, is_active: activeSwitch.checked }))}
    </span>
  )
}

function ActionsCell({ room, viewer, onUpdateRoom, onEditRoom }: CellProps) {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  const isReadOnly = useIsReadOnly()
  // Taken from the stored room, not from the switch, whose pending state lives in StatusCell. The
  // start button therefore follows only once the rooms passed in have changed.
  const isOff = !read.isRoomActive(room)
  const canToggle = onUpdateRoom && canToggleRoom(room, viewer)
  // Off, with no way for this viewer to turn it on. Somebody who can toggle the room keeps an
  // enabled start button, and clicking it points to the switch; somebody who cannot gets a
  // disabled button and ASK_FOR_HELP beneath it.
  const isStuck = isOff && !canToggle
  // Takes precedence in the note: a room that is both closed to the viewer and turned off shows
  // FOR_DOCTORS only.
  const isClosed = read.isClosedToViewer(room)
  const joinLabel = room.kind === 'visit' ? t('Join visit') : t('Join')
  const start = () =>
    isOff
      ? toast.error(t('This room is turned off. Turn it on with the switch beside its status.'))
      : navigate(read.buildRoomLaunchPath({ room, roomType: roomTypeOfRecord(room) }))
  return (
    <>
      <RowActions>
        <TableRowAction
          icon={Play}
          tone="primary"
          alwaysShowLabel
          label={read.isRoomLive(room) ? joinLabel : t('Start')}
          disabled={isReadOnly || isStuck || isClosed}
          onClick={start}
        />
        {onUpdateRoom && canEditSharedRoom(room, viewer) && (
          <TableRowAction icon={Settings2} label={t('Edit Room')} onClick={() => onEditRoom(room)} />
        )}
      </RowActions>
      {(isClosed || isStuck) && (
        <p className="mt-1 text-xs whitespace-normal text-muted-foreground">
          {t(isClosed ? FOR_DOCTORS : ASK_FOR_HELP)}
        </p>
      )}
    </>
  )
}

/**
 * Builds the columns as a plain function, so it must not call hooks; it is handed the translator
 * instead. The status and actions columns return components because those cells do use hooks, and
 * each row needs its own switch state.
 */
function columnsOf(t: Translate, context: RowContext): DataTableColumn<read.Room>[] {
  const name = (room: read.Room) => (
    <>
      <p className="font-medium wrap-anywhere">{read.getRoomName(room, t('Untitled Room'))}</p>
      <p className="font-mono text-xs font-normal text-muted-foreground">/{read.getRoomSlug(room)}</p>
    </>
  )
  const people = (room: read.Room) => {
    // The lobby line appears only when somebody is waiting; with 0 waiting the cell holds the head
    // count alone.
    const { waiting } = getRoomFigures(room)
    return (
      <div>
        {t('{value} in room', { value: read.getRoomAttendeeCount(room) })}
        {waiting > 0 && (
          <p className="text-xs text-warning">{t('{value} waiting in the lobby', { value: waiting })}</p>
        )}
      </div>
    )
  }
  return [
    { key: 'name', label: t('Room Name'), kind: 'primary', render: name },
    { key: 'type', label: t('Type'), render: (room) => t(read.formatRoomTypeLabel(room)) },
    { key: 'owner', label: t('Owner'), render: read.getRoomOwnerLabel },
    {
      key: 'access',
      label: t('Access'),
      // getRoomAccessLabel returns a text that is still to be translated, so it passes through t
      // here.
      render: (room) => <Badge variant="secondary">{t(getRoomAccessLabel(room, context.viewer))}</Badge>,
    },
    { key: 'status', label: t('Status'), render: (room) => <StatusCell room={room} {...context} /> },
    { key: 'people', label: t('Participants'), render: people },
    {
      key: 'actions',
      label: t('Actions'),
      kind: 'actions',
      render: (room) => <ActionsCell room={room} {...context} />,
    },
  ]
}

/**
 * Everything in RowContext goes on to the cells unchanged; the fields added here concern the table
 * as a whole.
 */
interface SharedRoomsTableProps extends RowContext {
  rooms: readonly read.Room[]
  state: ListState
  onRetry?: () => void
  isClinic: boolean
}

/** The rooms that others have shared with the viewer. */
export function SharedRoomsTable({ rooms, state, onRetry, isClinic, ...context }: SharedRoomsTableProps) {
  const t = useRoomTranslation()
  // The table draws only the rows in shown, while emptiness and smart links are judged by all the
  // rooms. The empty div that carries endRef has to stay below the table, since it marks the end
  // of the rows drawn so far.
  const { shown, endRef } = useRowsInReach(rooms)
  const title = isClinic ? t('Clinic Rooms') : t('Other Rooms')
  const subtitle = isClinic
    ? t('Patient visit rooms assigned through your clinic workspace')
    : t('Rooms shared with you as Admin or Co-host, and rooms you were invited to host or present in')
  // A stale list still counts as a list, so its rows stay visible under the warning. While loading
  // or after a failure it is false, which keeps "No shared rooms yet" from being claimed before
  // any answer has come.
  const hasList = state === 'loaded' || state === 'stale'
  // The hook has to stay on the left of the &&. On the right it would be skipped in some renders,
  // which breaks React's order of hooks. One room with a smart link is enough to show the button.
  const hasSmartLinks = !useIsReadOnly() && rooms.some((room) => hasSmartLink(room, context.viewer))
  const smartLinks = hasSmartLinks && (
    <Button asChild variant="outline">
      <Link to="/CoHostDashboard">
        <Link2 aria-hidden />
        {t('My Smart Links')}
      </Link>
    </Button>
  )
  return (
    <div className="flex flex-col gap-6">
      <PageHeader icon={Users} title={title} subtitle={subtitle} actions={smartLinks} />
      {state === 'loading' && (
        <EmptyState
          title={t('Loading shared rooms…')}
          message={t('Fetching rooms you can access through team and host permissions.')}
        />
      )}
      {state === 'failed' && (
        <ListTrouble
          title={t("Couldn't load shared rooms")}
          message={t("We couldn't load your shared rooms right now. Please try again in a moment.")}
          onRetry={onRetry}
        />
      )}
      {state === 'stale' && (
        <ListTrouble
          message={t("Couldn't refresh the latest shared rooms. Showing your last loaded rooms.")}
          onRetry={onRetry}
        />
      )}
      {hasList && rooms.length === 0 && (
        <EmptyState
          className="rounded-xl border border-dashed"
          icon={Users}
          title={t('No shared rooms yet')}
          message={t('Rooms shared with your account will appear here.')}
        />
      )}
      {hasList && rooms.length > 0 && (
        <DataTable label={title} columns={columnsOf(t, context)} rows={shown} rowKey={read.getRoomKey} />
      )}
      {hasList && <div ref={endRef} />}
    </div>
  )
}
