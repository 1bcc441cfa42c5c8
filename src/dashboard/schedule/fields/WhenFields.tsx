/*
 * Edits the start day, start time, length and time zone of a session as one value owned by the
 * parent. Each control merges its change into that value and sends the whole back. The length
 * comes either from a list of presets or from a text field for custom minutes, and local state
 * remembers which of the two is in use. The end time shown as help is computed anew from the
 * current value on each render.
 */
import { useState } from 'react'
import type { FormState } from '@/components/forms/useForm'
import { DatePickerButton } from '@/components/pickers/DatePickerButton'
import { TimePicker } from '@/components/pickers/TimePicker'
import { TimezonePicker } from '@/components/pickers/TimezonePicker'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { formatTimeOfDay, formatTimeZoneAbbreviation } from '@/lib/time/formats'
import { zonedLocalToIso } from '@/lib/time/wallClock'
import { leadingWholeNumber } from '@/public/model/webinar/settingReaders'
import { type Choice, OptionalChoiceField } from './inputs'

const PRESET_DURATIONS = [15, 30, 45, 60, 90, 120, 180]

/** "45 min", "1 hour", "1.5 hours". */
export function describeDuration(minutes: number, t: Translate): string {
  // 60 and 90 need their own texts, because the general rule would give "1 hours" and "90 min".
  if (minutes === 60) return t('1 hour')
  if (minutes === 90) return t('1.5 hours')
  // Only full hours are counted in hours: 120 becomes "2 hours", while 45 and 150 stay "45 min"
  // and "150 min".
  return minutes % 60 === 0
    ? t('{count} hours', { count: minutes / 60 })
    : t('{count} min', { count: minutes })
}

export interface When {
  day: string
  time: string
  /** A text while a custom length is typed. */
  minutes: number | string
  /**
   * `day` and `time` are wall-clock values in this zone, so changing the zone keeps them and moves
   * the actual moment.
   */
  zone: string
}

function describeEnd({ day, time, minutes, zone }: When, t: Translate): string | undefined {
  // The length is added to the absolute time, so 14:30 with 45 minutes adds 2,700,000 ms and ends
  // at 15:15. When the day, time and zone give no moment, `Date.parse('')` is NaN and the sum
  // stays NaN.
  const end = Date.parse(zonedLocalToIso(`${day}T${time}`, zone) ?? '') + leadingWholeNumber(minutes) * 60_000
  // The same form as the time picker's, which counts to 12 in every English.
  const endText = formatTimeOfDay(end, { timeZone: zone, english: 'en-US' })
  // The zone abbreviation is taken at the end, not at the start, so a session that runs across a
  // clock change shows the one in force when it ends. An empty time gives no help at all.
  return endText
    ? t('Ends at {time}', { time: `${endText} ${formatTimeZoneAbbreviation(end, zone)}` })
    : undefined
}

export interface WhenFieldsProps {
  value: When
  onChange: (value: When) => void
  /** Its errors for "start" and "duration" are shown here. */
  form: FormState
  presets?: readonly number[]
}

/** Day, time, length and zone of a session. */
export function WhenFields({ value, onChange, form, presets = PRESET_DURATIONS }: WhenFieldsProps) {
  const t = useTranslation()
  // Decided once on mount: 45 or "45" opens with the list, 50 with the custom field. Later only
  // the list changes it, so typing 60 as a custom length does not make the field vanish under the
  // cursor.
  const [isCustom, setIsCustom] = useState(!presets.includes(Number(value.minutes)))
  // Each call starts from the `value` of this render, so two calls in one event would lose the
  // first change; put joint changes into one call.
  const set = (changes: Partial<When>) => onChange({ ...value, ...changes })
  const choices = presets.map((minutes): Choice => [String(minutes), describeDuration(minutes, t)])
  return (
    <div className="grid grid-cols-[3fr_2fr] items-start gap-x-3 gap-y-4 sm:grid-cols-2 sm:gap-x-4">
      <fieldset name="start" tabIndex={-1} className="min-w-0 outline-none">
        <Field label={t('Date')} error={form.errorOf('start')}>
          {({ id }) => (
            <DatePickerButton
              id={id}
              aria-label={t('Date')}
              value={value.day}
              onChange={(day) => set({ day })}
            />
          )}
        </Field>
      </fieldset>
      <Field label={t('Start time')}>
        {({ id }) => (
          <TimePicker
            id={id}
            aria-label={t('Start time')}
            className="min-w-0"
            value={value.time}
            onChange={(time) => set({ time })}
          />
        )}
      </Field>
      <div className="flex flex-col gap-4 max-sm:col-span-2">
        <OptionalChoiceField
          label={t('Duration')}
          help={!isCustom && describeEnd(value, t)}
          value={isCustom ? 'custom' : String(value.minutes)}
          choices={[...choices, ['custom', t('Custom')]]}
          onChange={(chosen) => {
            setIsCustom(chosen === 'custom')
            // A preset is stored as a number. Choosing "custom" leaves the minutes alone, so the
            // text field opens with the previous length.
            if (chosen !== 'custom') set({ minutes: Number(chosen) })
          }}
        />
        {isCustom && (
          <TextField
            autoComplete="off"
            name="duration"
            label={t('Minutes')}
            inputMode="numeric"
            help={describeEnd(value, t)}
            error={form.errorOf('duration')}
            value={String(value.minutes)}
            onChange={(minutes) => set({ minutes })}
          />
        )}
      </div>
      <Field label={t('Timezone')} className="max-sm:col-span-2">
        {({ id }) => <TimezonePicker id={id} value={value.zone} onChange={(zone) => set({ zone })} />}
      </Field>
    </div>
  )
}
