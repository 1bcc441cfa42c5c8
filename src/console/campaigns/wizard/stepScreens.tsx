/*
 * Draws four screens of a campaign wizard: choosing a preset, describing the event, setting up
 * registration and reviewing the whole. The screens hold no state: they read the form from their
 * props and hand changes to the caller, who must pass the new values back before anything on
 * screen moves. The form stores only the id of the linked session, so the screens that show or
 * judge that session look it up in `sessions` on each render. Three notices about the session are
 * shared by the event and review screens, so both give the same advice for the same form.
 */
import { Check } from 'lucide-react'
import { type AnyRecord, firstText, recordOf } from '@protocol/fields'
import { DateTimeField } from '@/components/pickers/DateTimeField'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { type Choice, OptionalChoiceField, NoteField } from '@/dashboard/schedule/fields/inputs'
import { nextSeriesStart } from '@/dashboard/sessions/series/seriesRule'
import { OptionCardGroup } from '@/elements/editors/shared/controls'
import { useTranslation } from '@/lib/language/translate'
import { toLocalTimeText } from '@/lib/time/clockTexts'
import { formatDay, formatLongDayTime } from '@/lib/time/formats'
import { isSetFlag } from '@/public/model/join/isOpenAccessWebinar'
import { seatsOf } from '../record/campaign'
import {
  CAMPAIGN_FORMATS,
  CAMPAIGN_TYPE_PRESETS,
  CAMPAIGN_TYPES,
  type CampaignTypePreset,
  layoutNameOf,
  PUBLISH_STATES,
  wordsOf,
} from '../record/catalog'
import { FactList } from './CampaignSetupSummary'
import { isSessionOver, type StepProps } from './steps'

/**
 * The form knows a session only by its id. Title, times, status and replay have to come from this
 * list, and an id that is not in it leaves the notices silent.
 */
type WithSessions = StepProps & { sessions: readonly AnyRecord[] }

interface StartingPointStepProps {
  /**
   * Compared by identity, so this must be the very object from CAMPAIGN_TYPE_PRESETS. An equal
   * copy would leave every card unpressed.
   */
  chosen: CampaignTypePreset | null
  onChoose: (preset: CampaignTypePreset) => void
}

/**
 * A click only reports the preset. The card changes its look when the caller returns that preset
 * as `chosen`, because both the check mark and the `aria-pressed:` styles follow from the
 * comparison; dropping the attribute would lose the highlight along with the state that a screen
 * reader announces.
 */
export function StartingPointStep({ chosen, onChoose }: StartingPointStepProps) {
  const t = useTranslation()
  return (
    <div className="grid gap-3 sm:grid-cols-2">
      {CAMPAIGN_TYPE_PRESETS.map((preset) => (
        <button
          key={preset.id}
          type="button"
          aria-pressed={preset === chosen}
          onClick={() => onChoose(preset)}
          className="focus-ring flex flex-col gap-1.5 rounded-xl border bg-field p-4 text-left transition-colors hover:bg-accent/60 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15 sm:first:col-span-2"
        >
          <span className="flex flex-wrap items-center gap-2">
            <span className="font-semibold">{t(preset.name)}</span>
            {preset === chosen && <Check aria-hidden className="size-4 text-highlight" />}
            <Badge variant="outline" className="ml-auto">
              {t(preset.badge)}
            </Badge>
            {preset.isRecommended && <Badge variant="success">{t('Recommended')}</Badge>}
          </span>
          <span className="text-sm text-muted-foreground">{t(preset.description)}</span>
          <span className="mt-auto grid pt-2 text-xs text-muted-foreground">
            <span>
              {t('Format:')}{' '}
              <span className="text-foreground">{t(wordsOf(CAMPAIGN_FORMATS, preset.values.format))}</span>
            </span>
            <span>
              {t('Layout:')}{' '}
              <span className="text-foreground">{t(layoutNameOf(preset.values.layout_type))}</span>
            </span>
          </span>
        </button>
      ))}
    </div>
  )
}

/** For a series, the start of its next meeting. */
const startOf = (session: AnyRecord) => nextSeriesStart(session) ?? session.scheduled_start

/**
 * Empty parts are dropped before joining, so a session titled "Demo" whose day comes out as empty
 * text reads "Demo", with no separator left hanging.
 */
const describeSession = (session: AnyRecord) =>
  [firstText(session, 'title', 'name'), formatDay(startOf(session))].filter(Boolean).join(' · ')

/**
 * Lets the host pick the linked session, and moves the page's start time along with it.
 */
function SessionField({ values, set, sessions }: WithSessions) {
  const t = useTranslation()
  // An empty string means that nothing is linked. It is also the value of the "Not connected yet"
  // choice, so picking that one clears the link.
  const linked = values.linked_meeting_id
  // Each choice is a pair of the stored value and the label shown.
  const choices = sessions.map((session): Choice => [firstText(session, 'id'), describeSession(session)])
  // Older campaigns name a room, which is not among the sessions.
  const unlisted: Choice[] = linked && !choices.some(([id]) => id === linked) ? [[linked, linked]] : []
  // Both fields go out in one change, so the form does not pass through a state with the new
  // session and the old time. With 10:00 in the form, linking a session at 15:00 sets 15:00.
  const link = (linked_meeting_id: string) => {
    // Finds nothing for the empty choice or for an unlisted room. The start typed so far is then
    // kept, as there is no other time to take.
    const session = sessions.find(({ id }) => id === linked_meeting_id)
    // The fallback also covers a session whose start gives no text: linking it does not wipe a
    // date that the host has entered.
    const start = (session && toLocalTimeText(startOf(session))) || values.date_time_start
    // A session that is over is watched on demand, at any time.
    const isOnDemand = session && isSessionOver(session)
    // The empty string clears the start. isSessionOver also counts a cancelled session as over, so
    // linking one clears it too.
    set({ linked_meeting_id, date_time_start: isOnDemand ? '' : start })
  }
  return (
    <OptionalChoiceField
      label={t('Linked session')}
      help={t('The meeting or webinar that people register for on this page.')}
      value={linked}
      choices={[['', t('Not connected yet')], ...unlisted, ...choices]}
      onChange={link}
    />
  )
}

/**
 * People who register come at the session's time, whatever the page says. The two differ in a
 * copied campaign, which still names the earlier session.
 */
function OtherTimeNotice({ values, sessions }: WithSessions) {
  const t = useTranslation()
  const session = sessions.find(({ id }) => id === values.linked_meeting_id)
  // A session that moves with the page gets no start here, which ends the check below: its time is
  // not a conflict to warn about.
  const start = session?.movesWithPage ? null : session?.scheduled_start
  // The page of a series follows its next meeting by itself.
  if (!start || session?.recurringEvent === true || !values.date_time_start) return null
  // The session's time is turned into local text first, because that is the form in which the
  // field holds it. SessionField fills the field through the same conversion, so a session just
  // linked by its `scheduled_start` compares equal and raises no warning. A session at 15:00 on a
  // page that says 10:00 does.
  if (toLocalTimeText(start) === values.date_time_start) return null
  return (
    <Alert severity="warning">
      {t('People register for the linked session, which has another time: {when}. Link the right one.', {
        when: formatLongDayTime(start),
      })}
    </Alert>
  )
}

/** Meetings and live streams are open unless their host says otherwise: the page collects nobody's address for them. */
function OpenSessionNotice({ values, sessions }: WithSessions) {
  const t = useTranslation()
  const session = sessions.find(({ id }) => id === values.linked_meeting_id)
  // Once a session is over or cancelled there is no start left to wait for, so the notice would
  // mislead.
  if (!session || isSessionOver(session)) return null
  // The flag can sit on the session itself or inside its webinar settings. One of them being set
  // is enough to make registration required and hide the notice.
  if ([session, recordOf(session.webinar_settings)].some((one) => isSetFlag(one.require_registration)))
    return null
  return (
    <Alert severity="info">
      {t(
        'The linked session takes no registrations: visitors wait on this page until it starts, and come in.',
      )}
    </Alert>
  )
}

/**
 * In an on-demand campaign, most people come after the session. Its replay is only for those who
 * were registered, until it gets a public link.
 */
function ClosedReplayNotice({ values, sessions }: WithSessions) {
  const t = useTranslation()
  const session = sessions.find(({ id }) => id === values.linked_meeting_id)
  // All three must hold for the notice: an on-demand campaign, a session found in the list, and no
  // share token on it yet.
  if (values.format !== 'evergreen' || !session || session.replay_share_token) return null
  return (
    <Alert severity="info">
      {t('After the session, new visitors can watch only once you give its recording a public link.')}
    </Alert>
  )
}

/**
 * Typing a name writes `title` in the same change, so editing here keeps the two equal. For the
 * description, suppose it and the subheadline both read "A": typing "B" sends "B" and an empty
 * subheadline, while a subheadline that differs is left out of the change and stays as it was.
 */
export function EventStep(step: WithSessions) {
  const t = useTranslation()
  const { values, set, errorOf } = step
  // Only the label is translated. The value goes into the form and is compared in code, as with
  // 'evergreen', so it has to stay the same in every language.
  const translated = (choices: readonly Choice[]) =>
    choices.map(([value, label]): Choice => [value, t(label)])
  // A subheadline that repeats the description is cleared, so that it follows the new one.
  const describe = (description: string) =>
    set({ description, ...(values.hero_subheadline === values.description && { hero_subheadline: '' }) })
  return (
    <>
      <TextField
        autoComplete="off"
        name="name"
        label={t('Campaign name')}
        maxLength={200}
        error={errorOf('name')}
        value={values.name}
        onChange={(name) => set({ name, title: name })}
      />
      <NoteField label={t('Description')} maxLength={4_000} value={values.description} onChange={describe} />
      <div className="grid gap-4 sm:grid-cols-2">
        <OptionalChoiceField
          label={t('Format')}
          value={values.format}
          choices={translated(CAMPAIGN_FORMATS)}
          onChange={(format) => set({ format })}
        />
        <OptionalChoiceField
          label={t('Type')}
          value={values.type}
          choices={translated(CAMPAIGN_TYPES)}
          onChange={(type) => set({ type })}
        />
      </div>
      <SessionField {...step} />
      <Field label={t('Start{#when}')} help={t('In your local time.')}>
        {({ id }) => (
          <DateTimeField
            id={id}
            value={values.date_time_start}
            onChange={(date_time_start) => set({ date_time_start })}
          />
        )}
      </Field>
      <OtherTimeNotice {...step} />
      <OpenSessionNotice {...step} />
      <ClosedReplayNotice {...step} />
    </>
  )
}

/**
 * Both seat fields hold text as typed; `inputMode` merely suggests a number pad. findCampaignFault
 * does the checking: after trimming it takes up to seven digits or nothing, so "250" and an empty
 * field pass and "12a" does not. Its message reaches the field through `errorOf`.
 */
export function RegistrationStep({ values, set, errorOf }: StepProps) {
  const t = useTranslation()
  // Gives a text field its name, value, error and change handler from one key, so the four cannot
  // point at different fields. The union lists the form fields that are edited as plain text here.
  const bind = (name: 'form_title' | 'cta_text' | 'capacity_total' | 'seats_threshold_warning') => ({
    name,
    value: values[name],
    error: errorOf(name),
    // The computed key makes a change of exactly one field: typing "Join" into the button text
    // sends `{ cta_text: 'Join' }`.
    onChange: (value: string) => set({ [name]: value }),
  })
  // The end of the replay is checked against the start set in the event step. An end equal to the
  // start counts as a fault, while an empty start lets any end pass.
  return (
    <>
      <div className="grid gap-5 sm:grid-cols-2">
        <TextField autoComplete="off" {...bind('form_title')} label={t('Form title')} maxLength={120} />
        <TextField
          autoComplete="off"
          {...bind('cta_text')}
          label={t('Button text')}
          maxLength={60}
          placeholder={t('Register Now')}
        />
        <TextField
          autoComplete="off"
          {...bind('capacity_total')}
          label={t('Seats')}
          inputMode="numeric"
          placeholder={t('Leave empty for unlimited')}
        />
        <TextField
          autoComplete="off"
          {...bind('seats_threshold_warning')}
          label={t('Limited-seats notice')}
          help={t('Shown when this many seats are left.')}
          inputMode="numeric"
        />
      </div>
      <Field label={t('Replay available until')} error={errorOf('replay_available_until')}>
        {({ id }) => (
          <DateTimeField
            id={id}
            value={values.replay_available_until}
            onChange={(replay_available_until) => set({ replay_available_until })}
          />
        )}
      </Field>
    </>
  )
}

/**
 * Sums up the form, lets the host choose the publish state, and lists what would keep people from
 * registering. Choosing a state only changes the form, like any other field.
 */
export function ReviewStep(step: WithSessions) {
  const { values, set, sessions } = step
  const t = useTranslation()
  // Undefined both when nothing is linked and when the id is not in the list. That is why the
  // summary falls back to the bare id, and why the "link a session" warning tests the id and not
  // this result: an unlisted room is still a link.
  const session = sessions.find(({ id }) => id === values.linked_meeting_id)
  // A copied campaign still names the session of the first one.
  const isOver =
    session && session.status !== 'cancelled' && isSessionOver(session) && values.format !== 'evergreen'
  // The draft, cancelled and over warnings exclude each other. isSessionOver is true for a
  // cancelled session as well, so `isOver` has to rule that status out or two warnings would
  // appear. An on-demand campaign is left out because its session may well be over. For the seats,
  // `??` keeps a total of 0 as "0"; only a missing total reads as unlimited.
  return (
    <>
      <FactList
        facts={[
          [t('Campaign name'), values.name],
          [t('Start{#when}'), formatLongDayTime(values.date_time_start) || t('No date set')],
          [
            t('Linked session'),
            session ? describeSession(session) : values.linked_meeting_id || t('Not connected yet'),
          ],
          [t('Layout'), t(layoutNameOf(values.layout_type))],
          [t('Seats'), String(seatsOf(values, session)?.total ?? t('Unlimited capacity'))],
        ]}
      />
      <OptionCardGroup<string>
        label={t('Publish state')}
        columns={3}
        value={values.status}
        options={PUBLISH_STATES.map(({ value, label, description }) => ({
          value,
          label: t(label),
          description: t(description),
        }))}
        onChange={(status) => set({ status })}
      />
      {!values.linked_meeting_id && (
        <Alert severity="warning">
          {t('Nobody can register until you link a session in the Event step.')}
        </Alert>
      )}
      {session?.status === 'draft' && (
        <Alert severity="warning">
          {t('Nobody can register until the linked session is published, too.')}
        </Alert>
      )}
      {session?.status === 'cancelled' && (
        <Alert severity="warning">
          {t('Nobody can register, because the linked session has been cancelled.')}
        </Alert>
      )}
      {isOver && (
        <Alert severity="warning">
          {t('Nobody can register, because the linked session is over. Link the next one in the Event step.')}
        </Alert>
      )}
      <OtherTimeNotice {...step} />
      <OpenSessionNotice {...step} />
      <ClosedReplayNotice {...step} />
    </>
  )
}
