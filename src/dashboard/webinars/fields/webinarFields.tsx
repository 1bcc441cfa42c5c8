/*
 * Provides the groups of form fields for a webinar draft: stage, live room, background, seats,
 * replay, button text and emails. Each group reads the draft from values and writes small patches
 * through set, mostly by way of switchFor and textFor, which tie one setting to one control.
 * Errors do not live in the draft; they come from the form by field name. Several settings decide
 * whether other rows show or how their hints read, but hiding a row leaves its setting as it was.
 */
import { BellRing, MailCheck, PlayCircle } from 'lucide-react'
import type { ComponentProps } from 'react'
import type { FormState } from '@/components/forms/useForm'
import { DatePickerButton } from '@/components/pickers/DatePickerButton'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { SMS_REMINDERS_SETTING_ENABLED } from '@/public/model/page/smsReminders'
import { passcodeDigits } from '@/public/model/webinar/settingReaders'
import { DEFAULT_CTA_TEXT } from '@/public/model/webinar/settingsTable'
import { ImageField } from '../../schedule/fields/ImageField'
import { NoteField } from '../../schedule/fields/inputs'
import {
  AttendeeViewFields,
  CapacityField,
  QuestionsAndPollsFields,
} from '../../schedule/fields/meetingFields'
import { AddressListField } from '../../schedule/fields/peopleFields'
import { FeatureCard, SettingToggleRow } from '../../schedule/fields/sections'
import { addAddresses } from '../../schedule/form/addresses'
import type { FieldsProps } from '../../schedule/form/useFormDraft'
import type { WebinarDraft } from './webinarDraft'

/** The groups of settings that the wizard and the settings form both show. */

type Props = FieldsProps<WebinarDraft> & { form: FormState }
/**
 * Maps each setting to its own name if its type fits Value and to never otherwise; the lookup at
 * the end then gathers the names that remain. So NamesOf<boolean> holds chat_enabled but not
 * cta_text, and replayExpirationDate, which may be null, is no NamesOf<string>.
 */
type NamesOf<Value> = {
  [Name in keyof WebinarDraft]: WebinarDraft[Name] extends Value ? Name : never
}[keyof WebinarDraft]

/** Ties a switch to a setting. */
export const switchFor = ({ values, set }: FieldsProps<WebinarDraft>, name: NamesOf<boolean>) => ({
  checked: values[name],
  // TypeScript widens a computed key to any string, so this patch is barely checked here. The type
  // of name is what keeps a boolean out of a text setting.
  onChange: (checked: boolean) => set({ [name]: checked }),
})

/** Ties a text field to a setting. */
export const textFor = ({ values, set }: FieldsProps<WebinarDraft>, name: NamesOf<string>) => ({
  value: values[name],
  // Stores the text exactly as it arrives. Limits such as maxLength belong to the field that this
  // is spread into.
  onChange: (value: string) => set({ [name]: value }),
})

/**
 * Maps each speaker field to its two places in the draft, the saved list and the text still being
 * typed. The keys double as field names for errors, and commitTyped returns the same two words as
 * faulty, so they must stay in step. With as const, list and typed remain literal names that can
 * index the draft.
 */
const SPEAKER_LISTS = {
  coHost: {
    list: 'co_host_emails',
    typed: 'typedCoHost',
    label: text('Co-hosts'),
    help: text('They help you run the webinar.'),
  },
  presenter: {
    list: 'presenter_emails',
    typed: 'typedPresenter',
    label: text('Presenters'),
    help: text('They speak on stage.'),
  },
} as const

/**
 * Receives the field's key and the message when an address cannot be added.
 */
type OnRefused = (name: keyof typeof SPEAKER_LISTS, error: string) => void

/**
 * One address field that serves co-hosts and presenters alike; name picks the settings, the words
 * and the error. The typed address is kept in the draft rather than in local state, so commitTyped
 * can pick up one that was never added.
 */
function SpeakerList({
  name,
  values,
  set,
  form,
  onRefused,
}: Props & { name: keyof typeof SPEAKER_LISTS; onRefused: OnRefused }) {
  const t = useTranslation()
  const { list, typed, label, help } = SPEAKER_LISTS[name]
  function add() {
    const added = addAddresses(values[list], values[typed])
    // Any error leaves both the list and the typed text alone, so the host can correct the address
    // in place. Only a success stores the new list, and the same patch empties the input.
    // commitTyped is less strict: it stops for INVALID_ADDRESS only.
    if (added.error) onRefused(name, added.error)
    else set({ [list]: added.list, [typed]: '' })
  }
  return (
    <AddressListField
      name={name}
      label={t(label)}
      help={t(help)}
      error={form.errorOf(name)}
      list={values[list]}
      onListChange={(changed) => set({ [list]: changed })}
      typed={values[typed]}
      onType={(address) => set({ [typed]: address })}
      onAdd={add}
    />
  )
}

/** Who is on stage, and what they may do there. */
export function StageFields({ onRefused, ...props }: Props & { onRefused?: OnRefused }) {
  const t = useTranslation()
  // Without a handler from the caller, a refusal goes to the form under the field's key, and
  // SpeakerList reads it back through errorOf.
  const refuse: OnRefused = onRefused ?? ((field, message) => props.form.report({ field, message }))
  return (
    <>
      <SpeakerList {...props} name="coHost" onRefused={refuse} />
      <SpeakerList {...props} name="presenter" onRefused={refuse} />
      <SettingToggleRow
        label={t('Co-hosts can manage the stage')}
        {...switchFor(props, 'co_host_manage_stage')}
      />
      <SettingToggleRow
        label={t('Guests in the Studio can be brought on stage')}
        hint={t(
          'People who watch by an attendee link stay in the audience. Speakers get a link of their own.',
        )}
        {...switchFor(props, 'allow_stage_access')}
      />
      <SettingToggleRow
        label={t('Spotlight the speaker automatically')}
        {...switchFor(props, 'auto_spotlight')}
      />
    </>
  )
}

/** What attendees meet in the live room. */
export function LiveRoomFields(props: Props) {
  const t = useTranslation()
  return (
    <>
      <SettingToggleRow
        label={t('Waiting room')}
        hint={t('Attendees wait there until you let them in.')}
        {...switchFor(props, 'waiting_room_enabled')}
      />
      <SettingToggleRow label={t('Chat')} {...switchFor(props, 'chat_enabled')} />
      <SettingToggleRow label={t('Reactions')} {...switchFor(props, 'reactions_enabled')} />
      <QuestionsAndPollsFields {...props} />
      <AttendeeViewFields {...props} hasAudience />
    </>
  )
}

/** The picture behind the stage. */
export function BackgroundFields(props: Props) {
  // Switching this off changes allow_custom_background only. The picture's address stays in the
  // draft and is there again when the switch goes back on.
  const t = useTranslation()
  return (
    <SettingToggleRow label={t('Custom background')} {...switchFor(props, 'allow_custom_background')}>
      <ImageField
        kind="background"
        label={t('Background image')}
        {...textFor(props, 'custom_background_url')}
      />
    </SettingToggleRow>
  )
}

/** Who gets a seat. The limit also counts who watches an open webinar. */
export function SeatFields(props: Props) {
  const t = useTranslation()
  // The waitlist row needs a limit above zero. Number turns an empty text or null into 0 and
  // unreadable text into NaN, and neither passes the test, while a limit of 50 does.
  const { values, set } = props
  // Approval and waitlist make sense only for people who register, so both rows depend on this.
  // Hiding them does not reset approval_mode or enable_waitlist; earlier choices reappear when
  // registration is required again.
  const registers = values.require_registration
  // The setting is a word and not a boolean, so switchFor cannot tie it. Any value but manual
  // shows as off, and the switch writes either manual or auto.
  const isManual = values.approval_mode === 'manual'
  return (
    <>
      {registers && (
        <SettingToggleRow
          label={t('Approve each registration')}
          hint={t('People get their link only after you approve them.')}
          checked={isManual}
          onChange={(isOn) => set({ approval_mode: isOn ? 'manual' : 'auto' })}
        />
      )}
      <CapacityField value={values.capacity_limit} onChange={(capacity_limit) => set({ capacity_limit })} />
      {registers && Number(values.capacity_limit) > 0 && (
        <SettingToggleRow
          label={t('Waitlist')}
          hint={
            isManual
              ? t('When all seats are taken, people can wait for one.')
              : t(
                  'When all seats are taken, people can wait. Whoever has waited longest gets the next free seat.',
                )
          }
          {...switchFor(props, 'enable_waitlist')}
        />
      )}
    </>
  )
}

/** Who may watch the replay. */
export function ReplayFields(props: Props) {
  const t = useTranslation()
  // Changes the hints only, since the passcode matters at different moments in the two cases. Each
  // keystroke in the passcode input goes through passcodeDigits before it is stored. A code that
  // is still too short is stored as well; lacksPasscode is the check that demands exactly four
  // digits while the switch is on.
  const isForRegistrants = props.values.require_registration_for_replay
  return (
    <>
      <SettingToggleRow
        label={t('Only registrants can watch the replay')}
        hint={
          isForRegistrants
            ? t('The replay opens to others only when you give the recording a public link.')
            : t('Everybody can watch once you give the recording a public link, and nobody before.')
        }
        {...switchFor(props, 'require_registration_for_replay')}
      />
      <SettingToggleRow
        label={t('Ask for a replay passcode')}
        hint={
          isForRegistrants
            ? t('People enter it to register, and again for the replay. Tell it to everybody you invite.')
            : t('People enter it when they have to register. A replay for everybody asks for none.')
        }
        {...switchFor(props, 'require_passcode')}
      >
        <Field label={t('4-digit passcode')} error={props.form.errorOf('passcode')}>
          {(field) => (
            <Input
              {...field}
              name="passcode"
              autoComplete="off"
              inputMode="numeric"
              className="w-32 font-mono tracking-[0.4em]"
              value={props.values.passcode}
              onChange={({ target }) => props.set({ passcode: passcodeDigits(target.value) })}
            />
          )}
        </Field>
      </SettingToggleRow>
    </>
  )
}

/** The words on the button that registers. */
export function ButtonTextField(props: Props) {
  // The default words appear as a placeholder only. An input left empty keeps cta_text empty in
  // the draft instead of copying the default into it.
  const t = useTranslation()
  return (
    <TextField
      autoComplete="off"
      label={t('Button text')}
      placeholder={t(DEFAULT_CTA_TEXT)}
      maxLength={40}
      {...textFor(props, 'cta_text')}
    />
  )
}

/**
 * Shared by the confirmation and the reminder cards. Each spreads in textFor with a setting of its
 * own, so the two notes are stored apart.
 */
function ExtraParagraphField(field: Pick<ComponentProps<typeof NoteField>, 'value' | 'onChange'>) {
  const t = useTranslation()
  return (
    <NoteField
      label={t('A note from you')}
      placeholder={t('Added to the email, in your own words.')}
      maxLength={1000}
      {...field}
    />
  )
}

/**
 * No end date is stored as null, but the picker takes a string, so null becomes an empty one on
 * the way in and an empty day becomes null on the way out. The clear button writes null too and
 * shows only while there is a date.
 */
function ReplayEndField({ values, set }: Props) {
  const t = useTranslation()
  return (
    <Field label={t('Last day of the replay')}>
      {({ id }) => (
        <div className="flex gap-2">
          <DatePickerButton
            id={id}
            aria-label={t('Last day of the replay')}
            placeholder={t('No end date')}
            value={values.replayExpirationDate ?? ''}
            onChange={(day) => set({ replayExpirationDate: day || null })}
          />
          {values.replayExpirationDate && (
            <Button type="button" variant="ghost" onClick={() => set({ replayExpirationDate: null })}>
              {t('Clear')}
            </Button>
          )}
        </div>
      )}
    </Field>
  )
}

/** The mails that registrants get. */
export function EmailFields({
  offersCalendarFile = false,
  ...props
}: Props & { offersCalendarFile?: boolean }) {
  // The calendar switch appears only if the caller asks for it with offersCalendarFile; leaving it
  // out does not change includeCalendarFile.
  const t = useTranslation()
  // The reminders card has no setting of its own. It counts as on while either reminder is on, and
  // its switch writes both. With only the one-day reminder on, the card shows on; switching it off
  // clears both, and switching it on again sets both, so the single choice is not remembered.
  // Turning off the last reminder in its own row turns the card off as well.
  const { values, set } = props
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          autoComplete="off"
          label={t('Sender name')}
          maxLength={100}
          {...textFor(props, 'emailFromName')}
        />
        <TextField
          autoComplete="off"
          name="replyTo"
          label={t('Replies go to')}
          type="email"
          error={props.form.errorOf('replyTo')}
          {...textFor(props, 'emailReplyTo')}
        />
      </div>
      <FeatureCard
        icon={MailCheck}
        label={t('Confirmation email')}
        hint={t('Brings each registrant their personal link.')}
        {...switchFor(props, 'confirmationEmailEnabled')}
      >
        {offersCalendarFile && (
          <SettingToggleRow
            label={t('Attach a calendar file')}
            {...switchFor(props, 'includeCalendarFile')}
          />
        )}
        <ExtraParagraphField {...textFor(props, 'confirmationEmailAdditionalCopy')} />
      </FeatureCard>
      <FeatureCard
        icon={BellRing}
        label={t('Reminders')}
        hint={t('So that those who registered also come.')}
        checked={values.reminderEmail24h || values.reminderEmail1h}
        onChange={(isOn) => set({ reminderEmail24h: isOn, reminderEmail1h: isOn })}
      >
        <SettingToggleRow label={t('One day before')} {...switchFor(props, 'reminderEmail24h')} />
        <SettingToggleRow label={t('One hour before')} {...switchFor(props, 'reminderEmail1h')} />
        {SMS_REMINDERS_SETTING_ENABLED && (
          <SettingToggleRow label={t('Offer text reminders')} {...switchFor(props, 'smsReminders')} />
        )}
        <ExtraParagraphField {...textFor(props, 'reminderEmailAdditionalCopy')} />
      </FeatureCard>
      <FeatureCard
        icon={PlayCircle}
        label={t('Replay email')}
        hint={
          values.require_registration_for_replay
            ? t('Record the webinar, and this goes out when the replay is ready.')
            : t('Goes out once you give the recording a public link, up to a week after the event.')
        }
        {...switchFor(props, 'replayEmailEnabled')}
      />
      <ReplayEndField {...props} />
    </>
  )
}
