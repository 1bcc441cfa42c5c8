/*
 * Groups the form fields of a session into blocks that different schedule forms can combine. The
 * blocks keep no state: they read `values`, send partial changes through `set` and, where they
 * check input, take their messages from the shared `form` by field name. Two of them also
 * translate between the stored form and what a control needs, namely the start, which is stored as
 * one text, and the invitee being typed, who moves into the list only when added.
 */
import type { FormState } from '@/components/forms/useForm'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { MAX_WEBINAR_CAPACITY } from '@/public/model/webinar/settingReaders'
import { addInvitee, type InviteeDraft, NO_INVITEE } from '../form/addresses'
import { LONGEST_TITLE, longestDescription, type MeetingForm } from '../form/meetingForm'
import type { FieldsProps } from '../form/useFormDraft'
import { NoteField } from './inputs'
import { InviteeField } from './peopleFields'
import { SettingToggleRow } from './sections'
import { WhenFields } from './WhenFields'

/** A meeting's values with the invitee who is still being typed. */
export type MeetingDraft = MeetingForm & { typedInvitee: InviteeDraft }

/**
 * Narrows the draft to the named keys, so that a block's type shows which values it reads and may
 * change.
 */
type Props<Name extends keyof MeetingDraft> = FieldsProps<Pick<MeetingDraft, Name>>
type WithForm = { form: FormState }

/** What a session is called and what it is about. */
export function TitleFields({
  values,
  set,
  form,
  placeholder,
}: Props<'title' | 'description' | 'session_type'> & WithForm & { placeholder?: string }) {
  // `session_type` is not edited here, but it is needed because the longest description allowed
  // depends on it.
  const t = useTranslation()
  return (
    <>
      <TextField
        autoComplete="off"
        name="title"
        label={t('Title')}
        placeholder={placeholder}
        maxLength={LONGEST_TITLE}
        error={form.errorOf('title')}
        value={values.title}
        onChange={(title) => set({ title })}
      />
      <NoteField
        label={t('Description')}
        placeholder={t('What will people get out of it?')}
        maxLength={longestDescription(values.session_type)}
        value={values.description}
        onChange={(description) => set({ description })}
      />
    </>
  )
}

/** When a session takes place, for forms that hold its start as one text. */
export function StartFields({
  values,
  set,
  form,
}: Props<'scheduled_start' | 'duration_minutes' | 'timezone'> & WithForm) {
  // The stored text has the form day, "T", time. An empty text splits into a single empty part, so
  // the day is empty and the time falls back to 09:00. On the way back a missing day stores an
  // empty text, so that no start with a time but no date arises, and a missing time is replaced by
  // the one shown before.
  const [day = '', time = '09:00'] = values.scheduled_start.split('T')
  return (
    <WhenFields
      form={form}
      value={{ day, time, minutes: values.duration_minutes, zone: values.timezone }}
      onChange={(when) =>
        set({
          scheduled_start: when.day && `${when.day}T${when.time || time}`,
          duration_minutes: when.minutes,
          timezone: when.zone,
        })
      }
    />
  )
}

/** Who is invited. */
export function InviteeFields({
  values,
  set,
  form,
  mustRegister,
  isClosed,
}: Props<'invitees' | 'typedInvitee'> & WithForm & { mustRegister: boolean; isClosed: boolean }) {
  const t = useTranslation()
  // Used only while the event still takes place; `isClosed` takes precedence over both sentences.
  const mailed = mustRegister
    ? t('They get a calendar invitation with the link to register.')
    : t('They get a calendar invitation with the link to join.')
  function add() {
    // `addInvitee` does the checking and returns either an error or a list. An error is reported
    // under "invitee", the name this field reads its message from, and what was typed stays for
    // correction.
    const { list, error } = addInvitee(values.invitees, values.typedInvitee)
    // The report leaves both the list and the typed person untouched.
    if (error) form.report({ field: 'invitee', message: error })
    else if (list !== values.invitees) set({ invitees: list, typedInvitee: NO_INVITEE })
  }
  return (
    <InviteeField
      name="invitee"
      label={t('Invite people')}
      help={isClosed ? t('This event no longer takes place, so nobody is invited by email.') : mailed}
      error={form.errorOf('invitee')}
      list={values.invitees}
      onListChange={(invitees) => set({ invitees })}
      typed={values.typedInvitee}
      onType={(typedInvitee) => set({ typedInvitee })}
      onAdd={add}
    />
  )
}

/** How many people may register. */
export function CapacityField({
  value,
  onChange,
}: {
  /**
   * Null stands for no limit and is shown as an empty input, since `String(null)` would show the
   * word "null".
   */
  value: number | string | null
  /**
   * Receives digits only, as text: "1,500" arrives as "1500", "-20" as "20", and letters alone as
   * an empty text. The maximum is named in the help but not applied to what is typed.
   */
  onChange: (typed: string) => void
}) {
  const t = useTranslation()
  return (
    <TextField
      autoComplete="off"
      label={t('Seat limit')}
      help={t('Up to {max} seats. Leave it empty to let everybody register.', { max: MAX_WEBINAR_CAPACITY })}
      placeholder={t('No limit')}
      inputMode="numeric"
      value={String(value ?? '')}
      onChange={(typed) => onChange(typed.replaceAll(/\D/g, ''))}
    />
  )
}

interface AttendeeViewProps extends Props<'auto_record' | 'show_attendee_list' | 'show_attendee_count'> {
  /** Its attendees watch in the Viewer, which shows neither a list of people nor their number. */
  hasAudience: boolean
  /** False for a room whose settings allow no recording. */
  isRecordable?: boolean
}

/** Whether the session is recorded, and what its attendees see of each other. */
export function AttendeeViewFields({ values, set, hasAudience, isRecordable = true }: AttendeeViewProps) {
  // `isRecordable` and `hasAudience` change only the hints. The switches still show and set the
  // stored values, so moving between rooms does not alter `auto_record`.
  const t = useTranslation()
  return (
    <>
      <SettingToggleRow
        label={t('Record automatically')}
        hint={
          isRecordable
            ? t('Recording starts when the session does.')
            : t('This room does not allow recording.')
        }
        checked={values.auto_record}
        onChange={(auto_record) => set({ auto_record })}
      />
      <SettingToggleRow
        label={t('Show the attendee list')}
        hint={
          hasAudience
            ? t('For guests in the Studio. The audience sees neither the list nor the count.')
            : t('Attendees see who else is there.')
        }
        checked={values.show_attendee_list}
        onChange={(show_attendee_list) => set({ show_attendee_list })}
      />
      <SettingToggleRow
        label={t('Show the attendee count')}
        checked={values.show_attendee_count}
        onChange={(show_attendee_count) => set({ show_attendee_count })}
      />
    </>
  )
}

/** The ways in which a webinar's audience takes part. */
export function QuestionsAndPollsFields({ values, set }: Props<'allow_q_and_a' | 'allow_polls'>) {
  // The two switches are independent, and each sends only its own key, so turning one off leaves
  // the other as it is.
  const t = useTranslation()
  return (
    <>
      <SettingToggleRow
        label={t('Q&A')}
        checked={values.allow_q_and_a}
        onChange={(allow_q_and_a) => set({ allow_q_and_a })}
      />
      <SettingToggleRow
        label={t('Polls')}
        checked={values.allow_polls}
        onChange={(allow_polls) => set({ allow_polls })}
      />
    </>
  )
}
