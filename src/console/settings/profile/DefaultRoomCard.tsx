/*
 * Lets the user choose a default meeting room from the rooms of their own workspace. The id stored
 * in the device preferences is matched against the loaded rooms, and the match seeds the draft
 * that the select edits. Saving writes the chosen room's id and name, reads the profile again and
 * then settles the draft. Until the rooms have loaded, the select and the button stay disabled.
 */
import { DoorOpen } from 'lucide-react'
import { recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { useDraft } from '@/components/forms/useDraft'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { NativeSelect } from '@/contracts/controls/NativeSelect'
import { getRoomChoiceName, getRoomIdCandidates, getRoomName, isRoomActive } from '@/dashboard/rooms/room'
import { getUnifiedRoomId, isForMeetings } from '@/dashboard/rooms/unifiedRooms'
import { authApi } from '@/lib/api/authApi'
import { isOfOwnWorkspace } from '@/lib/rooms/isOfOwnWorkspace'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { User } from '@/lib/session/user'
import { useRooms } from '../../data/rooms'
import { SaveButton, SettingsCard, useSavedMark } from '../SettingsCard'
import { useReloadProfile } from './useReloadProfile'

/**
 * Stands for "no room" in the select and the draft; a save turns it into an empty id and name.
 */
const NO_DEFAULT_ROOM = '__none__'

/** The room that is picked first when the user starts a meeting. */
export function DefaultRoomCard({ user }: { user: User }) {
  const t = useRoomTranslation()
  const reloadProfile = useReloadProfile()
  const { data = [], isSuccess, isError, refetch } = useRooms()
  const own = data.filter((room) => isOfOwnWorkspace(room, user))
  const [isSaved, showSaved] = useSavedMark()
  // The name is stored beside the id so that the select can show it while there are no loaded
  // rooms to match the id against.
  const { defaultRoomId, defaultRoomName } = recordOf(user.devicePreferences)
  const savedId = textOf(defaultRoomId)
  // The stored id may be any of a room's candidate ids, while the options use the unified one. A
  // stored id that matches no room of this workspace reads as no default.
  const saved = own.find((room) => getRoomIdCandidates(room).includes(savedId))
  // The saved room stays in the list even when it is inactive or not for meetings; otherwise the
  // select would hold a value without an option.
  const rooms = own.filter((room) => room === saved || (isRoomActive(room) && isForMeetings(room)))
  const { values, isChanged, edit, settle } = useDraft({
    roomId: saved ? getUnifiedRoomId(saved) : NO_DEFAULT_ROOM,
  })
  const save = useAction(
    async () => {
      // The placeholder value matches no room, so choosing it leaves this undefined and clears
      // both preferences.
      const room = rooms.find((one) => getUnifiedRoomId(one) === values.roomId)
      await authApi.updateDevicePreferences({
        defaultRoomId: room ? values.roomId : '',
        defaultRoomName: room ? getRoomName(room) : '',
      })
      await reloadProfile()
      settle(values)
    },
    {
      done: t('Default meeting room saved'),
      failed: t('Could not save default room preference'),
      onDone: () => showSaved(true),
    },
  )
  return (
    <SettingsCard
      icon={DoorOpen}
      title={t('Default meeting room')}
      description={t('The room that is chosen first when you start a meeting.')}
    >
      {isError && <ReadFailure message={t('Failed to load rooms.')} onRetry={refetch} />}
      <div className="flex gap-2">
        <NativeSelect
          aria-label={t('Default meeting room')}
          className="min-w-0 flex-1"
          disabled={!isSuccess}
          value={values.roomId}
          onChange={({ target }) => edit({ roomId: target.value })}
        >
          <option value={NO_DEFAULT_ROOM}>
            {isSuccess || !savedId ? t('No default room') : textOf(defaultRoomName)}
          </option>
          {rooms.map((room) => (
            <option key={getUnifiedRoomId(room)} value={getUnifiedRoomId(room)}>
              {getRoomChoiceName(room)}
            </option>
          ))}
        </NativeSelect>
        <SaveButton
          variant="outline"
          isSaving={save.isBusy}
          isSaved={isSaved && !isChanged}
          disabled={!isSuccess || !isChanged}
          onClick={() => void save.run()}
        >
          {t('Save')}
        </SaveButton>
      </div>
    </SettingsCard>
  )
}
