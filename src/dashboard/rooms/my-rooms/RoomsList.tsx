/*
 * Lays out the host's rooms as a grid of cards, with a header, loading and error notices, and at
 * most one open dialog. A card's request goes through open into the opened state, OpenedDialog
 * picks the matching dialog from it, and closing sets it back to null. The rooms themselves come
 * in as props and are never changed here; edits go out through operations.
 */
import { DoorOpen, Plus } from 'lucide-react'
import { Suspense, useCallback, useState } from 'react'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { useRowsInReach } from '@/components/tables/useRowsInReach'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { Skeleton } from '@/components/ui/Skeleton'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { ListTrouble } from '../ListTrouble'
import { getRoomKey, getRoomSlug, type Room } from '../room'
import { latestRoom, RoomEditor, roomRecordId, type ListState, type RoomOperations } from '../roomsScreen'
import { RoomCard, type RoomDialog } from './RoomCard'
import { DeleteRoomDialog, RoomDefaultDialog } from './RoomDialogs'

interface RoomsListProps {
  rooms: readonly Room[]
  templates: readonly Room[]
  brandKits: readonly Room[]
  /**
   * While loading, placeholders are drawn. A failed state shows a notice and no cards, stale shows
   * a notice above the cards of the last load, and loaded shows the cards alone.
   */
  state: ListState
  /**
   * Serves the retry buttons and is also called as a quiet reload when the editor or the delete
   * question opens for a room.
   */
  onRetry?: () => void
  operations: RoomOperations
}

/** Without a room, the editor makes a new one. */
type Opened = { dialog: RoomDialog; room: Room | null }

function OpenedDialog({
  dialog,
  room,
  rooms,
  templates,
  brandKits,
  operations,
  onClose,
}: RoomsListProps & Opened & { onClose: () => void }) {
  // The room in opened is the one from the moment of the click, and opening asked for a reload.
  // Looking it up again in rooms lets the question warn about a session that has begun since.
  if (room && dialog === 'delete')
    return <DeleteRoomDialog room={latestRoom(rooms, room)} operations={operations} onClose={onClose} />
  // No reload is requested for these two modes, and the dialog works with the room as it was when
  // clicked.
  if (room && (dialog === 'brandkit' || dialog === 'template'))
    return (
      <RoomDefaultDialog
        room={room}
        mode={dialog}
        records={dialog === 'brandkit' ? brandKits : templates}
        operations={operations}
        onClose={onClose}
      />
    )
  // Everything else ends in the editor. A null room means a new one, whatever the dialog is
  // called. On saving, a stored room is updated under its record id, and without one the payload
  // creates a room. The existing slugs are taken from all rooms, including the one being edited.
  return (
    <Suspense>
      <RoomEditor
        room={room && latestRoom(rooms, room)}
        templates={templates}
        brandKits={brandKits}
        existingSlugs={rooms.map(getRoomSlug)}
        onCheckPermalink={operations.onCheckRoomPermalink}
        onClose={onClose}
        onSave={async (payload, stored) =>
          stored
            ? operations.onUpdateRoom?.(roomRecordId(stored), payload)
            : operations.onCreateRoom?.(payload)
        }
      />
    </Suspense>
  )
}

/** The host's own rooms as cards. */
export function RoomsList(props: RoomsListProps) {
  const { rooms, templates, brandKits, state, onRetry, operations } = props
  const t = useRoomTranslation()
  const isReadOnly = useIsReadOnly()
  const [opened, setOpened] = useState<Opened | null>(null)
  // Keeps its identity as long as onRetry does, which lets the memoized cards skip rendering when
  // a dialog opens or closes. An onRetry that is new on each render would undo that.
  const open = useCallback(
    (dialog: RoomDialog, room: Room | null) => {
      // Set before the reload is requested, so the dialog appears without waiting for the server.
      setOpened({ dialog, room })
      // Somebody else may have changed the room since the list was loaded, or begun a session in it.
      if (room && (dialog === 'editor' || dialog === 'delete')) onRetry?.()
    },
    [onRetry],
  )
  // Only shown is drawn as cards, with endRef on the empty element after the grid. The empty-list
  // test and the dialogs use the full rooms, so slugs of cards that aren't drawn still count.
  const { shown, endRef } = useRowsInReach(rooms)
  const hasList = state === 'loaded' || state === 'stale'
  // In read-only mode the button is offered even without onCreateRoom, but then disabled and
  // titled "Read-only". Outside that mode a missing onCreateRoom removes the button, and the empty
  // state loses its invitation as well.
  const offersCreating = isReadOnly || operations.onCreateRoom !== undefined
  const createButton = (variant: 'default' | 'outline') =>
    offersCreating && (
      <Button
        variant={variant}
        disabled={!operations.onCreateRoom}
        title={isReadOnly ? t('Read-only') : undefined}
        onClick={() => open('editor', null)}
      >
        <Plus aria-hidden />
        {t('Create Room')}
      </Button>
    )
  // The marker at the end has a negative margin equal to the column's gap, so this empty element
  // adds no space below the grid.
  return (
    <div className="flex flex-col gap-6">
      <PageHeader
        icon={DoorOpen}
        title={t('Rooms')}
        subtitle={t('Create, launch, and manage branded live rooms')}
        actions={createButton('default')}
      />
      {state === 'failed' && (
        <ListTrouble
          title={t("Couldn't load rooms")}
          message={t(
            "We couldn't load your rooms right now. This may be a temporary network or server issue — please try again in a moment.",
          )}
          onRetry={onRetry}
        />
      )}
      {state === 'stale' && (
        <ListTrouble
          message={t("Couldn't refresh the latest rooms. Showing your last loaded rooms.")}
          onRetry={onRetry}
        />
      )}
      {hasList && rooms.length === 0 && (
        <EmptyState
          className="rounded-xl border border-dashed"
          icon={DoorOpen}
          title={t('No rooms yet')}
          message={offersCreating && t('Create your first room to start hosting meetings or live events.')}
        >
          {createButton('outline')}
        </EmptyState>
      )}
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(20rem,100%),1fr))] gap-4">
        {state === 'loading' &&
          [1, 2, 3, 4].map((card) => <Skeleton key={card} className="h-88 rounded-xl" />)}
        {hasList &&
          shown.map((room) => (
            <RoomCard
              key={getRoomKey(room)}
              room={room}
              templates={templates}
              brandKits={brandKits}
              onUpdateRoom={operations.onUpdateRoom}
              canDelete={operations.onDeleteRoom !== undefined}
              onOpen={open}
            />
          ))}
      </div>
      {hasList && <div ref={endRef} className="-mt-6" />}
      {opened && <OpenedDialog {...props} {...opened} onClose={() => setOpened(null)} />}
    </div>
  )
}
