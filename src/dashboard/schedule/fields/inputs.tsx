import type { KeyboardEvent, ReactNode } from 'react'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { isWaitingRoomEnabled } from '@/dashboard/rooms/editor/roomForm'
import { getRoomChoiceName, isRecordingAllowed, isRoomProtected, type Room } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { useTranslation } from '@/lib/language/translate'

interface ValueProps {
  label: string
  help?: ReactNode
  error?: string
  name?: string
  value: string
  onChange: (value: string) => void
}

/** Several labeled lines, with a count of their characters once the limit is near. */
export function NoteField({
  label,
  help,
  value,
  onChange,
  maxLength,
  placeholder,
}: ValueProps & { maxLength: number; placeholder?: string }) {
  return (
    <Field label={label} help={value.length > maxLength * 0.8 ? `${value.length} / ${maxLength}` : help}>
      {(field) => (
        <Textarea
          {...field}
          value={value}
          maxLength={maxLength}
          placeholder={placeholder}
          className="max-h-64"
          onChange={({ target }) => onChange(target.value)}
        />
      )}
    </Field>
  )
}

export type Choice = readonly [value: string, label: string]

/** A list to choose from, which says when nothing is set. */
export function OptionalChoiceField(props: ValueProps & { choices: readonly Choice[] }) {
  const t = useTranslation()
  return <ChoiceField placeholder={t('Not set')} {...props} />
}

interface RoomFieldProps extends Omit<ValueProps, 'label' | 'help'> {
  /** Stands before what the room's own settings mean for guests. */
  help?: string
  rooms: readonly Room[]
  /** Names the choice of none. */
  withoutRoom?: string
  /** For a webinar in a room that was not made for it: the room's waiting room stays on there. */
  tellsOfLobby?: boolean
}

/** Chooses one of the host's rooms. */
export function RoomField({ rooms, withoutRoom, tellsOfLobby, help, ...field }: RoomFieldProps) {
  const t = useTranslation()
  const choices = rooms.map((room): Choice => [getUnifiedRoomId(room), getRoomChoiceName(room)])
  const chosen = rooms.find((room) => getUnifiedRoomId(room) === field.value)
  const notes = chosen && [
    isRoomProtected(chosen) &&
      t("Guests need this room's password. Tell it to them yourself: no email contains it."),
    !isRecordingAllowed(chosen) && t('This room does not allow recording.'),
    tellsOfLobby &&
      isWaitingRoomEnabled(chosen) &&
      t('This room has its own waiting room: attendees wait there until you let them in.'),
  ]
  return (
    <OptionalChoiceField
      {...field}
      help={[help, ...(notes ?? [])].filter(Boolean).join(' ')}
      name="room"
      label={t('Room')}
      choices={withoutRoom ? [['', withoutRoom], ...choices] : choices}
    />
  )
}

/** For a field that adds to a list: Enter adds, instead of sending the whole form. */
export const onEnter = (add: () => void) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
  event.preventDefault()
  add()
}
