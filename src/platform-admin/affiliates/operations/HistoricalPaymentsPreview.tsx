/*
 * Estimates what recorded past payments would add as commission, counted from the beginning and
 * from a few optional dates. The typed dates are cleaned into a sorted list that forms both the
 * query key and the request. The query is disabled, so it runs only when the form is submitted.
 * The answer becomes a table with one row per starting point, in which the whole period comes
 * first.
 */
import { useQuery } from '@tanstack/react-query'
import { type FormEvent, useState } from 'react'
import {
  MAX_COMPARISONS,
  type PaymentsPreview,
  PREVIEW_TIME_ZONE as timeZone,
  type PreviewFigures,
} from '@protocol/partners/affiliateAdmin'
import { describeFailure } from '@/components/actions/useAction'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { formatDay } from '@/lib/time/formats'
import { zonedDayOf } from '@/lib/time/wallClock'
import { formatAdminNumber } from '../../kit/formats'
import { affiliatesApi, PAYMENTS_PREVIEW_KEY } from '../affiliatesApi'

/**
 * The label is both the text of the first column and the key of the row, so it must be unique
 * within the table.
 */
type Scenario = PreviewFigures & { label: string }

/**
 * The time zone is fixed so that every admin sees the same day, wherever their browser is.
 */
const formatEasternDate = (instant: string) => formatDay(instant, { timeZone, locale: 'en-US' })
/**
 * A function and not a constant, so the latest date allowed moves on when the page stays open past
 * midnight.
 */
const easternToday = () => zonedDayOf(Date.now(), timeZone)

/**
 * Builds a numeric column from the name of a figure. The name is checked against PreviewFigures,
 * so a misspelled one doesn't compile. Figures are formatted as plain numbers unless another
 * format is given, as for the commission in cents.
 */
const figure = (
  heading: string,
  name: keyof PreviewFigures,
  format = formatAdminNumber,
): Column<Scenario> => ({
  heading,
  isFigure: true,
  cell: (scenario) => format(scenario[name]),
})

const COLUMNS: Column<Scenario>[] = [
  { heading: text('Payments included'), namesRow: true, cell: ({ label }) => label },
  figure(text('Payments'), 'payments'),
  figure(text('Customers'), 'people'),
  figure(text('Referrers receiving more'), 'referrersAddingCommission'),
  figure(text('Estimated additional commission'), 'additionalCommissionCents', formatCentsAsUsd),
  figure(text('Already recorded as commission'), 'alreadyRecorded'),
  figure(text('Excluded'), 'excluded'),
  figure(text('Needs review'), 'unresolved'),
]

function PreviewResult({ preview }: { preview: PaymentsPreview }) {
  const t = useTranslation()
  // Count here is the number of payments without a date, named for the placeholder in the text
  // below.
  const { earliestPaymentAt: from, latestPaymentAt: to, paymentsWithoutDate: count } = preview.coverage
  // The preview itself carries the figures for the whole period, so it becomes the first row. Noon
  // UTC is 7 or 8 in the morning in Eastern time, whereas midnight UTC would still be the evening
  // before and show the wrong day.
  const scenarios = [
    { ...preview, label: t('From the beginning') },
    // At noon UTC, Eastern time has the same date.
    ...preview.comparisons.map((one) => ({
      ...one,
      label: t('From {date}', { date: formatEasternDate(`${one.date}T12:00Z`) }),
    })),
  ]
  // With no first date there is no range, and its line is left out. With no last date the first
  // one is used for both ends.
  const range =
    from && t('{from} to {to}', { from: formatEasternDate(from), to: formatEasternDate(to ?? from) })
  // The note on undated payments appears only when there is a row to compare with. If the
  // beginning is the only row, those payments are simply part of it.
  return (
    <>
      <p className="text-muted-foreground">
        {t(
          'This estimate uses the Stripe invoices recorded in Studio. Earlier payments may be missing. Payments with missing evidence need review before a decision.',
        )}
      </p>
      {range && <p>{t('Recorded dates (Eastern Time): {range}', { range })}</p>}
      <ScrollingTable
        keepsFirstColumn
        label={t('Past payment preview')}
        columns={COLUMNS}
        rows={scenarios}
        keyOf={({ label }) => label}
      />
      {count > 0 && scenarios.length > 1 && (
        <p className="text-muted-foreground">
          {count === 1
            ? t('1 recorded payment has no date, so it counts only from the beginning.')
            : t('{count} recorded payments have no date, so they count only from the beginning.', { count })}
        </p>
      )}
    </>
  )
}

/** What past payments would add as commission. It only reads, and only when asked. */
export function HistoricalPaymentsPreview() {
  const t = useTranslation()
  // One entry per date field, with an empty string for a blank one. The length never changes, so
  // the index can serve as the key of a field.
  const [typed, setTyped] = useState(() => Array.from({ length: MAX_COMPARISONS }, () => ''))
  // Blank fields and duplicates are dropped: June, April and June again leave two dates, April
  // first. Date inputs give year, month and day in that order, so sorting as text is sorting by
  // time. The order in which the fields were filled thus makes no difference to the key, and no
  // date is requested twice.
  const dates = [...new Set(typed.filter(Boolean))].toSorted()
  // The user's id is in the key so that a preview cached for one account isn't shown to the next.
  // Changing a date changes the key, so a result for other dates disappears at once, and a cached
  // one for the new dates is shown again without a request.
  const query = useQuery({
    queryKey: [PAYMENTS_PREVIEW_KEY, getTokenUserId(), dates.join(',')],
    queryFn: () => affiliatesApi.previewHistoricalReferralPayments(dates),
    enabled: false,
  })
  const offer = dates.length > 0 ? t('Preview and compare') : t('Preview from the beginning')
  function submit(event: FormEvent) {
    event.preventDefault()
    // Works although the query is disabled, as an explicit refetch ignores that setting. It
    // doesn't reject on failure by default; the error shows up in query.isError.
    void query.refetch()
  }
  // The fields are locked during a request so that the key can't change before the answer is
  // shown. Each edit copies the array, since React needs a new one to notice the change. The live
  // region stays mounted while empty, because screen readers announce changes reliably only in a
  // region that already exists.
  return (
    <ReferralsSectionCard title={t('Preview past payments')}>
      <p className="-mt-3 max-w-3xl text-sm text-muted-foreground">
        {t(
          'Review recorded payments from the beginning before any catch-up is considered. Add up to three dates to compare. Each date starts at midnight Eastern Time. Nothing is changed.',
        )}
      </p>
      <form onSubmit={submit} className="flex flex-wrap items-end gap-3">
        {typed.map((date, index) => (
          <TextField
            key={index}
            label={t('Compare from (optional)')}
            className="w-full sm:w-auto sm:min-w-44"
            type="date"
            aria-label={t('Comparison date {number}', { number: index + 1 })}
            max={easternToday()}
            disabled={query.isFetching}
            value={date}
            onChange={(value) => setTyped(typed.with(index, value))}
          />
        ))}
        <Button type="submit" variant="outline" disabled={query.isFetching}>
          {query.isFetching ? t('Reading recorded payments…') : offer}
        </Button>
      </form>
      <div aria-live="polite" className="flex flex-col gap-3 text-sm empty:hidden">
        {query.data && <PreviewResult preview={query.data} />}
      </div>
      {query.isError && <ErrorText role="alert">{describeFailure(t, query.error)}</ErrorText>}
    </ReferralsSectionCard>
  )
}
