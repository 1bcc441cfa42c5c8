/*
 * Renders the parts of the event form: headed sections, the choice of kind, the repeat settings
 * and the access settings. None of them keeps state. The values come in from the form's owner, and
 * a click or a keystroke hands back only what changes, through set or onChange. Hints,
 * placeholders and the fields on view are derived from those values at each render, so they can't
 * drift away from them.
 */
import type { ReactNode } from 'react'
import { DatePickerButton } from '@/components/pickers/DatePickerButton'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { WEEKDAY_LABELS } from '@/dashboard/schedule/calendar/monthGrid'
import { OptionalChoiceField } from '@/dashboard/schedule/fields/inputs'
import { CapacityField } from '@/dashboard/schedule/fields/meetingFields'
import { Chip, SettingToggleRow } from '@/dashboard/schedule/fields/sections'
import type { FieldsProps } from '@/dashboard/schedule/form/useFormDraft'
import type { SessionKind } from '@/dashboard/schedule/sessionKinds'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { USUAL_OCCURRENCES } from '@/lib/time/recurrence'
import type { NewEventFormState } from './eventFormState'

type Props = FieldsProps<NewEventFormState>

/**
 * The buttons appear in this order, and each value is what ends up in the form's event_type. The
 * const assertion keeps the values literal, so that they fit SessionKind. The texts are translated
 * only at render, because the translating function comes from a hook.
 */
const EVENT_TYPE_OPTIONS = [
  {
    value: 'meeting',
    emoji: '🎥',
    label: text('Meeting'),
    description: text('Small group, everyone on camera & mic'),
  },
  {
    value: 'webinar',
    emoji: '🎙',
    label: text('Webinar'),
    description: text('Presenter + audience, attendees muted by default'),
  },
  {
    value: 'live_stream',
    emoji: '📡',
    label: text('Live Stream'),
    description: text('Broadcast only. Stream to YouTube, Facebook, or RTMP'),
  },
] as const

/** A subject of the form under its heading. */
export const FormSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-5 p-4 sm:p-6">
    <h2 className="text-base font-semibold">{title}</h2>
    {children}
  </section>
)

/** Chooses what kind of event it is. */
export function EventTypeChooser({
  value,
  onChange,
}: {
  value: SessionKind
  /**
   * Also called when the kind that is already chosen is clicked again.
   */
  onChange: (type: SessionKind) => void
}) {
  const t = useTranslation()
  // The type "button" keeps a click from submitting a form around the chooser. The chosen kind is
  // told by aria-pressed as well as by colour, and the emoji is hidden from screen readers because
  // the label says the same.
  return (
    <div className="grid gap-2 sm:grid-cols-3">
      {EVENT_TYPE_OPTIONS.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={cn(
            'focus-ring flex items-start gap-3 rounded-xl border p-3 text-left transition-colors sm:flex-col sm:gap-2 sm:p-4',
            option.value === value ? 'border-ring bg-primary/10' : 'hover:border-control',
          )}
        >
          <span aria-hidden className="text-2xl">
            {option.emoji}
          </span>
          <span className="text-sm font-semibold">
            {t(option.label)}
            <span className="block text-xs font-normal text-muted-foreground">{t(option.description)}</span>
          </span>
        </button>
      ))}
    </div>
  )
}

/** Whether and how a new event repeats. */
export function RepeatFields({ values, set }: Props) {
  const t = useTranslation()
  const days = values.days_of_week
  // The last two characters of the date are its day: "2027-01-31" gives 31, which is above 28, so
  // some months lack it. An empty date gives 0 and no hint.
  const isLeftOut = values.frequency === 'monthly' && Number(values.date.slice(-2)) > 28
  // A date without a time is parsed as midnight UTC, so its weekday has to be read in UTC too; the
  // local weekday would be a day early west of Greenwich. For "2027-02-10" this gives 3, so the
  // days [2, 4] bring the hint and [3] does not.
  const isOnOtherDay =
    values.frequency === 'weekly' && days.length > 0 && !days.includes(new Date(values.date).getUTCDay())
  // Builds a new array, since the form's list is read-only. A day that is added goes to the end,
  // so the list is in the order of the clicks: 3 added to [2, 4] gives [2, 4, 3]. The day is the
  // index of its label, which must therefore count from Sunday as getUTCDay does.
  const toggle = (day: number) =>
    set({ days_of_week: days.includes(day) ? days.filter((other) => other !== day) : [...days, day] })
  // The chosen weekdays stay in the form when the frequency changes, and are there again on a
  // return to weekly. The number of events keeps only its digits, "12 times" becoming "12", and
  // remains a text until it is saved. Its placeholder shows the usual number only while no last
  // day is set.
  return (
    <SettingToggleRow
      label={t('Repeat this event')}
      checked={values.is_recurring}
      onChange={(is_recurring) => set({ is_recurring })}
    >
      <OptionalChoiceField
        label={t('Repeats')}
        help={
          (isLeftOut && t('Months without this day are left out.')) ||
          (isOnOtherDay && t('The first event is on the date above, though that is another day of the week.'))
        }
        value={values.frequency}
        choices={[
          ['daily', t('Daily')],
          ['weekly', t('Weekly')],
          ['monthly', t('Monthly')],
        ]}
        onChange={(frequency) => set({ frequency })}
      />
      {values.frequency === 'weekly' && (
        <div role="group" aria-label={t('Days of the week')} className="flex flex-wrap gap-1.5">
          {WEEKDAY_LABELS.map((label, day) => (
            <Chip key={label} isChosen={days.includes(day)} onClick={() => toggle(day)}>
              {t(label)}
            </Chip>
          ))}
        </div>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t('Last day of the series')}>
          {({ id }) => (
            <DatePickerButton
              id={id}
              aria-label={t('Last day of the series')}
              placeholder={t('Optional')}
              min={values.date}
              value={values.ends_on}
              onChange={(ends_on) => set({ ends_on })}
            />
          )}
        </Field>
        <TextField
          autoComplete="off"
          label={t('Number of events')}
          placeholder={values.ends_on ? t('Optional') : String(USUAL_OCCURRENCES)}
          inputMode="numeric"
          value={values.max_occurrences}
          onChange={(typed) => set({ max_occurrences: typed.replaceAll(/\D/g, '') })}
        />
      </div>
    </SettingToggleRow>
  )
}

/** Who finds the event, and who gets in. */
export function AccessFields({ values, set }: Props) {
  const t = useTranslation()
  // Everybody with the link comes into an open meeting.
  const hasSeatLimit =
    values.event_type === 'webinar' || (values.event_type === 'meeting' && values.require_registration)
  // Hiding the seats does not clear capacity_total: a number typed for a meeting reappears when
  // registration is switched off and on again.
  return (
    <>
      <SettingToggleRow
        label={t('Require registration')}
        hint={t('People register first and get a personal link.')}
        checked={values.require_registration}
        onChange={(require_registration) => set({ require_registration })}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <OptionalChoiceField
          label={t('Visibility')}
          value={values.visibility}
          choices={[
            ['public', t('Public')],
            ['private', t('Private')],
          ]}
          onChange={(visibility) => set({ visibility })}
        />
        {hasSeatLimit && (
          <CapacityField
            value={values.capacity_total}
            onChange={(capacity_total) => set({ capacity_total })}
          />
        )}
      </div>
    </>
  )
}
