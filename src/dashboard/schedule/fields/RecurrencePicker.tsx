/*
 * Edits the repeat rule of a session series: how often it repeats, its last day and, where
 * allowed, single dates that are left out. The form values stay with the parent, and each control
 * sends back only the keys it changes. Cancelled dates are calendar days in text form, so they can
 * be compared and sorted as texts. Local state holds just the day that is about to be cancelled
 * and the current day.
 */
import { useState } from 'react'
import { DAY_MS } from '@protocol/durations'
import { DatePickerButton } from '@/components/pickers/DatePickerButton'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { isFutureSeriesDate, type SeriesForm } from '@/dashboard/sessions/series/seriesRule'
import { text, useTranslation } from '@/lib/language/translate'
import { formatDateInZone } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { zonedDayOf, zonedLocalToIso } from '@/lib/time/wallClock'
import { OptionalChoiceField } from './inputs'

/**
 * `never` exists only as a choice in this list. The form expresses it as `recurringEvent: false`,
 * and `choose` translates between the two.
 */
const FREQUENCIES = [
  ['never', text('Does not repeat')],
  ['daily', text('Daily')],
  ['weekly', text('Weekly')],
  ['biweekly', text('Every two weeks')],
  ['monthly', text('Monthly')],
  ['monthly_last_day', text('Monthly on the last day')],
] as const

const SERIES_HELP = text(
  'Start is the first meeting in the series. Invitees get one calendar series with the same join link. Time and repeat changes apply to the whole series.',
)
/**
 * Only frequencies with a condition on the start date have an entry; looking up another one gives
 * undefined, which the help text leaves out.
 */
const ADVICE: Readonly<Record<string, string>> = {
  monthly: text('Choose a date from the 1st to the 28th, or use the last-day option.'),
  monthly_last_day: text('Set the first meeting to the last day of a month.'),
}

export interface RecurrencePickerProps {
  value: SeriesForm
  onChange: (changes: Partial<SeriesForm>) => void
  /** Single dates can be cancelled and restored. */
  allowExceptions?: boolean
  /**
   * Shown at the last day of the series, not at the frequency.
   */
  error?: string
}

/**
 * Days before today are hidden from the list of cancelled dates but stay in `excludedDates`, since
 * restoring a day filters the full list rather than the visible one.
 */
function SeriesExceptions({ value, onChange }: RecurrencePickerProps) {
  const t = useTranslation()
  const [day, setDay] = useState('')
  // Read once on mount, in the zone of the series at that time, so the lower bound does not move
  // between renders.
  const [today] = useState(() => zonedDayOf(serverNow(), value.timezone))
  const { excludedDates, timezone } = value
  // The first meeting cannot be cancelled here, so the picker starts one day after it. The date
  // part is parsed as midnight UTC and read back in UTC, which keeps clock changes out of the sum:
  // a start on 31 January gives 1 February.
  const secondDay = zonedDayOf(Date.parse(value.scheduled_start.slice(0, 10)) + DAY_MS, 'UTC')
  // The picker's bounds also admit days that lie between two meetings, such as a Tuesday in a
  // weekly Monday series, so the chosen day is checked against the rule as well.
  const canCancel = isFutureSeriesDate(value, day)
  const help =
    day && !canCancel
      ? t('Choose an upcoming date in this series. To skip its first meeting, move the start date instead.')
      : t('Save changes to update invitees. Other dates stay scheduled.')
  function cancelDay() {
    // The Set drops a day that is already cancelled, and sorting year-first texts puts them in
    // date order. The spread builds a new array, so the parent's list is not mutated.
    onChange({ excludedDates: [...new Set([...excludedDates, day])].toSorted() })
    setDay('')
  }
  return (
    <>
      <Field label={t('Cancel one occurrence')} help={help}>
        {({ id }) => (
          <div className="grid gap-2 sm:grid-cols-[1fr_auto]">
            <DatePickerButton
              id={id}
              aria-label={t('Cancel one occurrence')}
              value={day}
              min={secondDay > today ? secondDay : today}
              max={value.endDate}
              onChange={setDay}
            />
            <Button type="button" variant="outline" disabled={!canCancel} onClick={cancelDay}>
              {t('Cancel this date')}
            </Button>
          </div>
        )}
      </Field>
      {excludedDates
        .filter((excluded) => excluded >= today)
        .map((excluded) => {
          // Noon keeps the moment well inside the intended day, away from clock changes around
          // midnight. A conversion that yields null is passed on as an empty text.
          const date = formatDateInZone(zonedLocalToIso(`${excluded}T12:00`, timezone) ?? '', timezone)
          return (
            <div
              key={excluded}
              className="flex items-center justify-between gap-3 rounded-lg bg-foreground/5 py-1 pr-1 pl-3 text-sm"
            >
              {`${date} · ${t('Cancelled')}`}
              <Button
                type="button"
                variant="ghost"
                size="sm"
                aria-label={`${t('Restore')} ${date}`}
                onClick={() =>
                  onChange({ excludedDates: excludedDates.filter((other) => other !== excluded) })
                }
              >
                {t('Restore')}
              </Button>
            </div>
          )
        })}
    </>
  )
}

/** Makes a meeting repeat. */
export function RecurrencePicker({ value, onChange, allowExceptions = false, error }: RecurrencePickerProps) {
  const t = useTranslation()
  // `flatMap` drops missing advice, so `weekly` gives the general help alone, while `monthly`
  // gives it followed by a space and the hint about the 1st to the 28th.
  const help = [SERIES_HELP, ADVICE[value.frequency]]
    .flatMap((sentence) => (sentence ? t(sentence) : []))
    .join(' ')
  // Turning repetition off also resets the frequency and clears the cancelled dates, so that old
  // exceptions do not return when it is turned on again. Moving from one frequency to another
  // keeps them, and `endDate` is left alone in both cases.
  const choose = (frequency: string) =>
    onChange(
      frequency === 'never'
        ? { recurringEvent: false, frequency: 'weekly', excludedDates: [] }
        : { recurringEvent: true, frequency },
    )
  return (
    <div className="flex flex-col gap-4">
      <OptionalChoiceField
        label={t('Repeats')}
        value={value.recurringEvent ? value.frequency : 'never'}
        choices={FREQUENCIES.map(([frequency, label]) => [frequency, t(label)])}
        onChange={choose}
      />
      {value.recurringEvent && (
        <fieldset
          name="endDate"
          tabIndex={-1}
          className="flex min-w-0 flex-col gap-4 border-l-2 border-primary/40 pl-4 outline-none motion-safe:animate-fade-in"
        >
          <Field label={t('Last day of the series')} help={help} error={error}>
            {({ id }) => (
              <DatePickerButton
                id={id}
                aria-label={t('Last day of the series')}
                value={value.endDate}
                min={value.scheduled_start.slice(0, 10)}
                onChange={(endDate) => onChange({ endDate })}
              />
            )}
          </Field>
          {allowExceptions && <SeriesExceptions value={value} onChange={onChange} />}
        </fieldset>
      )}
    </div>
  )
}
