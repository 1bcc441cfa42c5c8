/*
 * Provides the dialogs that change a room's default brand kit or preset and that delete a room.
 * Each gives its own body and confirm button to a shared frame and runs its request through
 * useAction, which supplies the busy flag that locks the frame and closes the dialog when done.
 * Deleting may take two requests in a fixed order, and a refusal because of planned sessions is
 * reworded to name them.
 */
import { useState, type ReactNode } from 'react'
import { firstText, listOf, recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { statusOf } from '@/lib/api/ApiError'
import { text, translate } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { RecordSelect } from '../editor/RecordSelect'
import { getRoomName, isFolderBackedRoom, isRoomLive, type Room } from '../room'
import { roomRecordId, type RoomOperations } from '../roomsScreen'

interface DialogProps {
  room: Room
  operations: RoomOperations
  onClose: () => void
}

interface QuestionProps {
  title: string
  description: string
  isBusy: boolean
  confirm: ReactNode
  onClose: () => void
  children: ReactNode
}

/**
 * While isBusy holds, neither Cancel nor the dialog's own closing has an effect, so a running
 * request can't lose the dialog that reports its outcome. The expression in onClose calls the
 * callback only when isBusy is false.
 */
function Question({ title, description, isBusy, confirm, onClose, children }: QuestionProps) {
  const t = useRoomTranslation()
  return (
    <TitledDialog
      title={title}
      description={description}
      onClose={() => isBusy || onClose()}
      className="max-w-md"
    >
      {children}
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        {confirm}
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * The keys are the modes of RoomDefaultDialog. Each field is both the room property that gives the
 * current choice and the key of the update that is sent. The texts are only marked here and are
 * translated with t at render.
 */
const DEFAULTS = {
  brandkit: {
    field: 'default_brand_kit_id',
    title: text('Change Brand Kit'),
    description: text('Apply a different default brand kit to this room.'),
    placeholder: text('Select brand kit'),
  },
  template: {
    field: 'default_template_id',
    title: text('Change Preset'),
    description: text('Apply a different default preset to this room.'),
    placeholder: text('Select preset'),
  },
}

/** Changes a room's default brand kit or preset. */
export function RoomDefaultDialog({
  room,
  mode,
  records,
  operations,
  onClose,
}: DialogProps & { mode: keyof typeof DEFAULTS; records: readonly Room[] }) {
  const t = useRoomTranslation()
  const { field, title, description, placeholder } = DEFAULTS[mode]
  // Read from the room once, when the dialog mounts. A later change of the room doesn't reset what
  // the user has picked.
  const [choice, setChoice] = useState(firstText(room, field))
  // An empty choice is sent as null, which is how a default is cleared: in brandkit mode the
  // update is then { default_brand_kit_id: null }.
  const { run, isBusy } = useAction(
    async () => operations.onUpdateRoom?.(roomRecordId(room), { [field]: choice || null }),
    { failed: t('Failed to save room.'), onDone: onClose },
  )
  // Stays disabled until the choice differs from the room's present value, so an update that
  // changes nothing isn't sent.
  const apply = (
    <Button disabled={isBusy || choice === firstText(room, field)} onClick={() => void run()}>
      {isBusy ? t('Saving...') : t('Apply')}
    </Button>
  )
  return (
    <Question title={t(title)} description={t(description)} isBusy={isBusy} confirm={apply} onClose={onClose}>
      <RecordSelect
        aria-label={t(placeholder)}
        placeholder={t(placeholder)}
        records={records}
        value={choice}
        onChange={setChoice}
      />
    </Question>
  )
}

/** A room can't be deleted while sessions are planned in it. The refusal names them. */
function describeRefusal(failure: unknown): unknown {
  const { code, payload } = recordOf(failure)
  // Any other failure is handed back untouched, so its own message and status survive.
  if (code !== 'ROOM_IS_BOOKED') return failure
  // Two sessions titled Intro and Demo are listed as “Intro”, “Demo” in the message.
  const names = listOf(recordOf(payload).sessions).map((title) => `“${textOf(title)}”`)
  return new Error(
    translate('This room is booked for {names}. Move or cancel what is planned there first.', {
      names: names.join(', '),
    }),
  )
}

/** Deletes a room from each list that holds it. A record that is gone doesn't stop a second try. */
export async function deleteRoomEverywhere(room: Room, { onDeleteRoom, onDeleteStudioRoom }: RoomOperations) {
  // A 404 counts as success, because the record is already gone. Anything else is thrown again,
  // which also keeps the next delete from starting.
  const passGone = (failure: unknown) => {
    if (statusOf(failure) !== 404) throw describeRefusal(failure)
  }
  const isFolder = isFolderBackedRoom(room)
  // The studio record goes first. If that fails, the room's own record is still there for another
  // try; if only the second delete fails, the next try gets a 404 here and moves on. A
  // folder-backed room stops after this step.
  if (isFolder || listOf(room.roomSources).includes('eventFolder'))
    await onDeleteStudioRoom?.(firstText(room.roomSourceIds, 'eventFolder') || roomRecordId(room)).catch(
      passGone,
    )
  if (!isFolder) await onDeleteRoom?.(roomRecordId(room)).catch(passGone)
}

/** Asks before a room is deleted, and stays open when that fails. */
export function DeleteRoomDialog({ room, operations, onClose }: DialogProps) {
  const t = useRoomTranslation()
  const { run, isBusy, error } = useAction(() => deleteRoomEverywhere(room, operations), {
    failed: t('Failed to delete room. Please try again.'),
    showsErrorInPlace: true,
    onDone: onClose,
  })
  const confirm = (
    <Button variant="destructive" disabled={isBusy} onClick={() => void run()}>
      {isBusy ? t('Deleting...') : t('Delete Room')}
    </Button>
  )
  // When no session is running, the first entry is false and the filter drops it, so just the
  // question remains.
  return (
    <Question
      title={t('Delete room')}
      description={[
        isRoomLive(room) && t('A session is running in this room. Deleting the room ends it for everybody.'),
        t('Delete “{name}”? This cannot be undone.', { name: getRoomName(room, t('Untitled Room')) }),
      ]
        .filter(Boolean)
        .join(' ')}
      isBusy={isBusy}
      confirm={confirm}
      onClose={onClose}
    >
      {error && <Alert>{error}</Alert>}
    </Question>
  )
}
