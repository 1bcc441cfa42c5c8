/*
 * Lays out the webinar settings in collapsible sections over one shared draft. Fields read from
 * the draft and write back through its setter, and nothing here saves; that is left to the form
 * around it. The stored session is used beside the draft for things that belong to the saved
 * event, such as its links, its own room and the people already registered. Some parts appear or
 * vanish with the draft's values, before any save.
 */
import { CalendarClock, ClipboardList, Mail, MessagesSquare, PlayCircle, Users } from 'lucide-react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import type { FormState } from '@/components/forms/useForm'
import { DateTimeField } from '@/components/pickers/DateTimeField'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { useWebinarRegistrationCounts } from '@/dashboard/registrants/model/registrationCounts'
import type { Room } from '@/dashboard/rooms/room'
import { getScheduledSessionId, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { webinarStartUrl } from '@/dashboard/sessions/sessionRooms'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { isOpenAccessWebinar } from '@/public/model/join/isOpenAccessWebinar'
import { RoomField } from '../../schedule/fields/inputs'
import { StartFields, TitleFields } from '../../schedule/fields/meetingFields'
import { CollapsibleSection, SettingToggleRow } from '../../schedule/fields/sections'
import type { FieldsProps } from '../../schedule/form/useFormDraft'
import { QuestionBuilder } from '../fields/QuestionBuilder'
import * as Fields from '../fields/webinarFields'
import type { SessionForm } from './sessionForm'

/**
 * Adds to the draft's values and setter what the sections need from outside it.
 */
interface Props extends FieldsProps<SessionForm> {
  form: FormState
  /**
   * The record as stored, without the unsaved edits, which are in the draft's values.
   */
  session: SessionRecord
  rooms: readonly Room[]
}

/**
 * The links are built from the stored session, so choosing another room doesn't change the start
 * link until the session prop is updated. The remark about a lobby is left out when the chosen
 * room is the session's own: with own room "own", choosing "r" allows it and choosing "own"
 * doesn't.
 */
function Basics({ session, rooms, ...fields }: Props) {
  const t = useTranslation()
  // The id is encoded, so characters such as "&" can't break out of the query parameter.
  const pagePath = `/Register?webinar_id=${encodeURIComponent(getScheduledSessionId(session))}`
  return (
    <>
      <TitleFields {...fields} />
      <StartFields {...fields} />
      <div className="grid gap-4 sm:grid-cols-2">
        <RoomField
          rooms={rooms}
          tellsOfLobby={fields.values.room_id !== session.ownRoomId}
          {...Fields.textFor(fields, 'room_id')}
        />
        <TextField
          autoComplete="off"
          label={t('Internal name')}
          placeholder={t('Only your team sees it')}
          maxLength={100}
          {...Fields.textFor(fields, 'internalName')}
        />
        <TextField
          autoComplete="off"
          label={t('Host name')}
          maxLength={100}
          {...Fields.textFor(fields, 'host_name')}
        />
        <TextField
          autoComplete="off"
          label={t('Host email')}
          type="email"
          {...Fields.textFor(fields, 'host_email')}
        />
      </div>
      <div className="flex flex-wrap gap-2">
        <CopyButton size="sm" label={t('Copy page link')} value={toPublicAppUrl(pagePath)} />
        <CopyButton size="sm" label={t('Copy start link')} value={webinarStartUrl(session, rooms)} />
      </div>
    </>
  )
}

/** Whoever registered while the host approved each one goes on waiting. New people get in at once. */
function StillWaiting({ session }: { session: SessionRecord }) {
  const t = useTranslation()
  // Counts as 0 until the number has arrived, so the warning doesn't flash while loading.
  const count = useWebinarRegistrationCounts(getScheduledSessionId(session))?.need_approval ?? 0
  // Renders nothing at 0. One person and several have separate whole sentences, because the verb
  // changes with the noun and translators need each in full.
  return (
    count > 0 && (
      <Alert severity="warning">
        {count === 1
          ? t('{count} person registered earlier and still waits for your approval, under Registrants.', {
              count,
            })
          : t('{count} people registered earlier and still wait for your approval, under Registrants.', {
              count,
            })}
      </Alert>
    )
  )
}

/**
 * The deadline is a string in the draft, and an empty one means that registration has no closing
 * date. The button to clear it is there only while a date is set.
 */
function DeadlineField({ values, set }: FieldsProps<SessionForm>) {
  const t = useTranslation()
  // Shared by the picker and the clear button, so both change the draft in the same way and touch
  // no other value.
  const change = (deadline: string) => set({ deadline })
  return (
    <Field label={t('Registration closes')} help={t('Leave it empty to keep registration open.')}>
      {({ id }) => (
        <div className="flex gap-2">
          <DateTimeField
            id={id}
            aria-label={t('Registration closes')}
            className="min-w-0 flex-1"
            value={values.deadline}
            onChange={change}
          />
          {values.deadline && (
            <Button type="button" variant="ghost" onClick={() => change('')}>
              {t('Clear')}
            </Button>
          )}
        </div>
      )}
    </Field>
  )
}

/** All settings of a webinar, by subject. */
export function WebinarSections(props: Props) {
  const t = useTranslation()
  const { values, set, form } = props
  // Leaves out the session and rooms, so the field groups below work on the draft alone.
  const fields = { values, set, form }
  const { access_type, require_registration, require_passcode } = values
  // Judged from the draft, so the badge follows the switches at once. Registration and the
  // passcode count as well as the access type.
  const isOpenAccess = isOpenAccessWebinar({ access_type, require_registration, require_passcode })
  // Two co-hosts and one presenter give a badge of 3. A sum of 0 becomes undefined below, which
  // leaves the badge out instead of showing a zero.
  const speakers = values.co_host_emails.length + values.presenter_emails.length
  // The seat fields stay visible without registration, since the limit holds for an open webinar
  // too. The deadline, button text and questions need registration. The notice about waiting
  // people is mounted only when approval isn't manual, and that also keeps its counts from being
  // requested where the host still approves everyone.
  return (
    <>
      <CollapsibleSection title={t('Details')} icon={CalendarClock} defaultOpen>
        <Basics {...props} />
      </CollapsibleSection>
      <CollapsibleSection
        title={t('Registration')}
        icon={ClipboardList}
        badge={isOpenAccess ? t('Open to everyone') : undefined}
      >
        <SettingToggleRow
          label={t('Require registration')}
          hint={t('People register first and get a personal link.')}
          {...Fields.switchFor(fields, 'require_registration')}
        />
        <Fields.SeatFields {...fields} />
        {require_registration && (
          <>
            {values.approval_mode !== 'manual' && <StillWaiting session={props.session} />}
            <DeadlineField {...fields} />
            <Fields.ButtonTextField {...fields} />
            <QuestionBuilder {...fields} />
          </>
        )}
      </CollapsibleSection>
      <CollapsibleSection title={t('Co-hosts and presenters')} icon={Users} badge={speakers || undefined}>
        <Fields.StageFields {...fields} />
      </CollapsibleSection>
      <CollapsibleSection title={t('In the live room')} icon={MessagesSquare}>
        <Fields.LiveRoomFields {...fields} />
        <Fields.BackgroundFields {...fields} />
      </CollapsibleSection>
      <CollapsibleSection title={t('Emails')} icon={Mail}>
        <Fields.EmailFields {...fields} />
      </CollapsibleSection>
      <CollapsibleSection title={t('Replay')} icon={PlayCircle}>
        <Fields.ReplayFields {...fields} />
      </CollapsibleSection>
    </>
  )
}
