/*
 * Lays out the fields of one session draft and decides which of them apply to its type, room and
 * audience. It keeps no state: values come in as props, changes of the draft go out through set as
 * the changed fields alone, and faults are looked up in form by field name. Destinations and the
 * watch page take a path of their own through the streaming object. Checking and saving are left
 * to the owner.
 */
import { MonitorPlay, Radio, SlidersHorizontal } from 'lucide-react'
import { Link } from 'react-router'
import { idText } from '@protocol/fields'
import type { FormState } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { isRecordingAllowed, type Room } from '@/dashboard/rooms/room'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { useTranslation } from '@/lib/language/translate'
import { RoomField } from '../fields/inputs'
import * as Fields from '../fields/meetingFields'
import { RecurrencePicker } from '../fields/RecurrencePicker'
import { Chip, CollapsibleSection, SettingToggleRow } from '../fields/sections'
import { quickStarts } from '../form/meetingForm'
import type { FieldsProps } from '../form/useFormDraft'
import { DestinationFields, WatchPageFields } from '../streaming/StreamingFields'
import type { useStreamingFields } from '../streaming/useStreamingFields'

export interface MeetingEditFormProps extends FieldsProps<Fields.MeetingDraft> {
  /**
   * Gives the fault to show beside a field, asked for by name, as with "room" and "endDate".
   */
  form: FormState
  /**
   * Created by the owner, because saving needs the same object to store the destinations.
   */
  streaming: ReturnType<typeof useStreamingFields>
  /**
   * If empty, a new meeting begins with a note that a room is needed first. Other types and stored
   * meetings don't show it.
   */
  rooms: readonly Room[]
  /** The title of what else is planned in the room at that time. */
  clash?: string | undefined
  /**
   * Brings the quick starts and, for a live stream, the choice of a room of its own. Exceptions of
   * a series are offered only when this is false.
   */
  isNew: boolean
  /** The session has ended or was cancelled, and no other date can reopen it. */
  isClosed: boolean
}

/**
 * The suggestions are worked out for the draft's time zone, so another zone can bring other
 * starts. A chip is lit when its start is identical to the draft's, no matter how that was
 * entered, and a press changes the start alone.
 */
function QuickStarts({ values, set }: FieldsProps<Fields.MeetingDraft>) {
  const t = useTranslation()
  return (
    <div className="flex flex-wrap gap-1.5">
      {quickStarts(values.timezone).map(({ label, start }) => (
        <Chip
          key={label}
          isChosen={start === values.scheduled_start}
          onClick={() => set({ scheduled_start: start })}
        >
          {t(label)}
        </Chip>
      ))}
    </div>
  )
}

/** Shown before anything is filled in, because its link to the rooms leaves the form. */
function NeedsRoomFirst() {
  const t = useTranslation()
  return (
    <Alert
      severity="info"
      role="note"
      action={
        <Button asChild size="sm" variant="outline">
          <Link to="/Dashboard?tab=rooms">{t('Go to Rooms')}</Link>
        </Button>
      }
    >
      {t('A meeting takes place in one of your rooms, and you have none yet. Create one first.')}
    </Alert>
  )
}

/** The fields of a meeting or a live stream. */
export function MeetingEditForm({
  values,
  set,
  form,
  streaming,
  rooms,
  clash,
  isNew,
  isClosed,
}: MeetingEditFormProps) {
  const t = useTranslation()
  // Spread into the field groups that read and change the draft directly.
  const fields = { values, set, form }
  // Steers most of the form: recurrence belongs to meetings, the room and the invitees to all but
  // webinars, the two streaming sections to live streams.
  const type = values.session_type
  // The privacy setting counts for live streams alone, so a value left in the streaming settings
  // has no effect on another type. A private stream hides the registration switch and tells the
  // invitee fields that people must register, whatever the draft's require_registration says.
  const isPrivate = type === 'live_stream' && streaming.values.privacy === 'private'
  // Patients are invited to a visit; they don't register.
  const room = findSessionRoom({ room_id: values.room_id }, rooms)
  // False as long as no room is found. For a visit the switch is hidden and mustRegister is false,
  // even if require_registration is still true from a room chosen earlier.
  const isVisit = type === 'meeting' && room?.kind === 'visit'
  // Built once for two places: on its own for a live stream, and within the registration row for
  // other types. A private stream thus keeps its limit although it has no such row, and the
  // opposite type tests keep the field from appearing twice.
  const seats = (
    <Fields.CapacityField
      value={values.capacity_limit}
      onChange={(capacity_limit) => set({ capacity_limit })}
    />
  )
  // One that was deleted since is not listed either.
  const chosen = streaming.saved.filter(({ id }) =>
    streaming.values.selected_destination_ids.includes(idText(id)),
  )
  // With two destinations selected, one of them deleted since, and one newly entered, the badge
  // shows 1 + 1 = 2.
  const destinationCount = chosen.length + streaming.values.entered.length
  // A clash reaches the room field as help and not as an error, so it informs without marking a
  // fault. Recording is offered while no room is found, and is withheld only by a room that
  // doesn't allow it.
  return (
    <div className="flex flex-col gap-5">
      {isNew && type === 'meeting' && rooms.length === 0 && <NeedsRoomFirst />}
      <Fields.TitleFields {...fields} />
      {isNew && <QuickStarts {...fields} />}
      <Fields.StartFields {...fields} />
      {type === 'meeting' && (
        <RecurrencePicker
          value={values}
          onChange={set}
          allowExceptions={!isNew && !isClosed}
          error={form.errorOf('endDate')}
        />
      )}
      {type !== 'webinar' && (
        <>
          <RoomField
            rooms={rooms}
            withoutRoom={type === 'live_stream' && isNew ? t('A new room of its own') : undefined}
            error={form.errorOf('room')}
            value={values.room_id}
            onChange={(room_id) => set({ room_id })}
            {...(clash && {
              help: t(
                '“{title}” is planned in this room at the same time. A room holds one meeting at a time, so choose another room or time.',
                { title: clash },
              ),
            })}
          />
          <Fields.InviteeFields
            {...fields}
            mustRegister={isPrivate || (!isVisit && values.require_registration)}
            isClosed={isClosed}
          />
        </>
      )}
      <div className="flex flex-col gap-3">
        {type === 'live_stream' && (
          <>
            <CollapsibleSection title={t('Destinations')} icon={Radio} badge={destinationCount} defaultOpen>
              <DestinationFields {...streaming} />
            </CollapsibleSection>
            <CollapsibleSection title={t('Watch page')} icon={MonitorPlay}>
              <WatchPageFields {...streaming} />
            </CollapsibleSection>
          </>
        )}
        <CollapsibleSection title={t('Recording and attendees')} icon={SlidersHorizontal}>
          <Fields.AttendeeViewFields
            {...fields}
            hasAudience={type !== 'meeting'}
            isRecordable={!room || isRecordingAllowed(room)}
          />
          {type === 'webinar' && <Fields.QuestionsAndPollsFields {...fields} />}
          {/* The limit also counts who watches without a registration. */}
          {type === 'live_stream' && seats}
          {!isPrivate && !isVisit && (
            <SettingToggleRow
              label={t('Require registration')}
              hint={t('People register first and get a personal link.')}
              checked={values.require_registration}
              onChange={(require_registration) => set({ require_registration })}
            >
              {type !== 'live_stream' && seats}
            </SettingToggleRow>
          )}
        </CollapsibleSection>
      </div>
    </div>
  )
}
