/*
 * Shows the wizard's values as a summary before the webinar is saved. summarize turns them into
 * one topic per earlier step, made of label and value rows, and ReviewStep draws each topic with a
 * button that leads back to its step. Texts, lists and numbers come from the settled settings,
 * while switches and choices are read from the wizard's own values. Nothing is changed here.
 */
import { firstText } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { getRoomName } from '@/dashboard/rooms/room'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { formatFullDayTime, formatTimeZoneAbbreviation } from '@/lib/time/formats'
import { settleWebinarSettings } from '@/public/model/webinar/webinarSettings'
import { describeDuration } from '../../schedule/fields/WhenFields'
import { layoutChoiceOf } from '../fields/LandingLayoutChooser'
import type { StepProps } from './steps'
import { remindersToCome, STEP, wizardStartOf } from './wizardRules'

/**
 * An empty value still gets its row and is drawn as "Not set"; only false removes the row.
 */
interface Topic {
  step: number
  title: string
  /** A row that does not apply is false. */
  rows: readonly (false | readonly [label: string, value: string])[]
}

/**
 * Pure apart from the translation: it runs on each render of the step and keeps nothing between
 * renders.
 */
function summarize({ wizard: { values }, context, brandKits }: StepProps, t: Translate): Topic[] {
  const settings = settleWebinarSettings(values, context.webinar)
  const { timezone, require_registration: registers } = values
  const start = wizardStartOf(values, context.webinar)
  // Stays empty without a start, which the "When" row tests again before it adds the zone's
  // abbreviation.
  const when = start && formatFullDayTime(start, { timeZone: timezone })
  const room = findSessionRoom({ room_id: values.room_id }, context.rooms)
  const kit = brandKits.find(({ id }) => id === values.brand_kit_id)
  const onOff = (isOn: boolean) => (isOn ? t('On') : t('Off'))
  // Tells apart two reasons for an empty reminder list: both switches are off, or one is on but
  // its time can no longer come.
  const remindsAtAll = values.reminderEmail24h || values.reminderEmail1h
  const reminders = remindersToCome(values, context.webinar).map((one) => t(one))
  // The waitlist is named only with a seat limit and required registration. A limit of 100 reads
  // "100 · Waitlist", no limit just "No limit"; the filter further down drops the unused part.
  const seats = [
    settings.capacity_limit ?? t('No limit'),
    settings.capacity_limit && registers && values.enable_waitlist && t('Waitlist'),
  ]
  // Nothing for a chosen room that is not in the list.
  const unlistedRoom = values.room_id ? '' : t('A new room of its own')
  // Joining an empty list of speakers gives an empty string, so these rows fall back to "Not set"
  // as well.
  const details: Topic['rows'] = [
    [t('Title'), settings.title],
    [t('When'), start ? `${when} ${formatTimeZoneAbbreviation(start, timezone)}` : ''],
    [t('Duration'), describeDuration(settings.duration_minutes, t)],
    [t('Room'), room ? getRoomName(room) : unlistedRoom],
    [t('Co-hosts'), settings.co_host_emails.join(', ')],
    [t('Presenters'), settings.presenter_emails.join(', ')],
  ]
  // Approval and questions mean something only for registrants; when anyone may join, both rows
  // become false and disappear.
  const registration: Topic['rows'] = [
    [t('Registration'), registers ? t('For registrants only') : t('Open to everyone')],
    registers && [
      t('Approval'),
      values.approval_mode === 'manual' ? t('You approve each person') : t('Automatic'),
    ],
    [t('Seats'), seats.filter(Boolean).join(' · ')],
    registers && [
      t('Questions'),
      settings.registration_fields
        .filter(({ enabled }) => enabled)
        .map(({ label }) => t(label))
        .join(', '),
    ],
    [t('Replay passcode'), onOff(values.require_passcode)],
  ]
  // "Account default" also stands for a chosen brand kit that isn't in the loaded list.
  const landing: Topic['rows'] = [
    [t('Template'), t(layoutChoiceOf(values.layout_type).name)],
    [t('Brand Kit'), kit ? firstText(kit, 'name') : t('Account default')],
    [t('Button text'), settings.cta_text],
  ]
  // With the 24-hour reminder on and a start too close for it, the row reads "None, it starts too
  // soon"; with both switches off it reads "Off".
  const emails: Topic['rows'] = [
    [t('Sender name'), settings.emailFromName],
    [t('Confirmation email'), onOff(values.confirmationEmailEnabled)],
    [t('Reminders'), reminders.join(', ') || (remindsAtAll ? t('None, it starts too soon') : t('Off'))],
    [t('Replay email'), onOff(values.replayEmailEnabled)],
  ]
  return [
    { step: STEP.details, title: t('Details'), rows: details },
    { step: STEP.registration, title: t('Registration'), rows: registration },
    { step: STEP.landing, title: t('Landing page'), rows: landing },
    { step: STEP.emails, title: t('Emails'), rows: emails },
  ]
}

/** Everything at a glance, with the way back to each step. */
export function ReviewStep(props: StepProps) {
  const t = useTranslation()
  // Going back with goTo runs no checks, since the target lies before the current step. Labels
  // serve as keys, so they must differ within a topic.
  return summarize(props, t).map(({ step, title, rows }) => (
    <section key={step} aria-label={title} className="-mb-2 rounded-xl border px-4 pt-2 pb-4 last:mb-0">
      <div className="flex items-center justify-between">
        <h4 className="text-sm font-semibold">{title}</h4>
        <Button
          type="button"
          variant="ghost"
          size="sm"
          className="-mr-2 text-ring"
          onClick={() => props.wizard.goTo(step)}
        >
          {t('Edit')}
        </Button>
      </div>
      <dl className="grid grid-cols-[7rem_1fr] gap-x-4 gap-y-1.5 text-sm sm:grid-cols-[9rem_1fr]">
        {rows
          .filter((row) => row !== false)
          .map(([label, value]) => (
            <div key={label} className="contents">
              <dt className="text-muted-foreground">{label}</dt>
              <dd className={value ? 'wrap-anywhere' : 'text-muted-foreground'}>{value || t('Not set')}</dd>
            </div>
          ))}
      </dl>
    </section>
  ))
}
