/*
 * Builds the columns of the registrants table and draws their cells. `registrantColumns` makes the
 * four columns of facts first and returns them alone for read-only use; otherwise the selection
 * goes before them and the actions after them. The cells keep no state of their own: they read the
 * registrant and the shared panel, and ticking a box goes through `actions.select`. The columns
 * therefore have to be built again when the selection or the shown rows change.
 */
import { Mail } from 'lucide-react'
import type { DataTableColumn } from '@/components/tables/DataTable'
import { Checkbox } from '@/components/ui/Checkbox'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { formatMoment } from '@/lib/time/formats'
import { answersOf, type AskedQuestion } from '../model/answers'
import {
  displayNameOf,
  emailKeyOf,
  fullNameOf,
  groupOfStatus,
  noteOf,
  type Registrant,
  registrationStatus,
} from '../model/registrant'
import { RegistrationStatusBadge } from '../RegistrationStatusBadge'
import type { Panel } from './panel'
import { RegistrantActions } from './RegistrantActions'

type Column = DataTableColumn<Registrant>

/**
 * Holds source texts, which `MailDelivery` translates when it shows them. The key type admits
 * `undefined`, so a missing reason can be looked up as well and ends at the general advice to copy
 * the link.
 */
const FAILURE_REASONS: ReadonlyMap<string | undefined, string> = new Map([
  [
    'bounced',
    text('Their mail server refused it. Check the address, or send them their join link directly.'),
  ],
  ['suppressed', text('This address has opted out of email. Send them their join link directly.')],
])

function MailDelivery({ registrant }: { registrant: Registrant }) {
  const t = useTranslation()
  const { confirmation_email_status: delivery, confirmation_email_reason: reason } = registrant
  if (delivery === 'failed') {
    return (
      <p className="mt-1.5 max-w-64 rounded-lg border border-warning/35 bg-warning/10 px-2 py-1.5 text-left text-xs">
        <strong className="block font-medium text-warning">{t("Join link email wasn't delivered")}</strong>
        {t(FAILURE_REASONS.get(reason) ?? text('Copy their join link and send it to them directly.'))}
      </p>
    )
  }
  // Any state but `failed`, `retrying` and `captured`, a missing one included, shows nothing.
  if (delivery !== 'retrying' && delivery !== 'captured') return null
  return (
    <p className="mt-1 text-xs text-warning">
      {t(
        delivery === 'retrying'
          ? 'Join link email delayed. Retrying automatically.'
          : 'Join link email saved for staging tests.',
      )}
    </p>
  )
}

function EmailCell({ registrant, readOnly }: { registrant: Registrant; readOnly: boolean }) {
  const t = useTranslation()
  if (!registrant.email) return <span className="text-muted-foreground italic">{t('No email on file')}</span>
  // Trouble with the join link email is told only about people in the group `in`, and only to
  // somebody who may act on it.
  return (
    <div className="min-w-0">
      <span className="inline-flex items-center gap-1.5 text-muted-foreground wrap-anywhere">
        <Mail aria-hidden className="size-3.5 shrink-0" />
        {registrant.email}
      </span>
      {!readOnly && groupOfStatus(registrationStatus(registrant)) === 'in' && (
        <MailDelivery registrant={registrant} />
      )}
    </div>
  )
}

function selectColumn(t: Translate, { selection, actions }: Panel, shown: readonly Registrant[]): Column {
  // People without an email can't be selected and mustn't count, or the header could not become
  // fully checked. With 10 rows of which 2 lack an email, 8 chosen rows are the whole page.
  const keys = shown.map(emailKeyOf).filter(Boolean)
  // Counts from the page's keys and not from the size of `selection`, which also holds people on
  // other pages.
  const chosen = keys.filter((key) => selection.has(key)).length
  // Of 8 keys, none chosen leaves the header box empty, 3 make it `indeterminate` and 8 check it.
  // The test for more than zero is needed for a page without keys, where 0 chosen of 0 would read
  // as complete. Clicking a half-checked box passes `true` or `false` on to `select` for the whole
  // page.
  return {
    key: 'select',
    kind: 'select',
    label: t('Select'),
    header: (
      <div className="flex items-center gap-3">
        <Checkbox
          aria-label={t('Select everybody on this page')}
          checked={chosen > 0 && (chosen === keys.length || 'indeterminate')}
          onCheckedChange={(isChecked) => actions.select(shown, isChecked === true)}
        />
        <span aria-hidden className="font-normal text-muted-foreground @min-[44rem]:hidden">
          {t('Select everybody on this page')}
        </span>
      </div>
    ),
    // The box is disabled where the email key is empty, since `select` would skip that person and
    // the click would do nothing.
    render: (one) => (
      <Checkbox
        aria-label={t('Select {name}', { name: one.email || displayNameOf(one) })}
        className="block"
        disabled={!emailKeyOf(one)}
        checked={selection.has(emailKeyOf(one))}
        onCheckedChange={(isChecked) => actions.select([one], isChecked === true)}
      />
    ),
  }
}

/** Shown below the person's name: a column of their own would push the actions out of sight. */
const Answers = ({
  registrant,
  questions,
}: {
  registrant: Registrant
  questions: readonly AskedQuestion[]
}) => (
  <dl className="mt-1.5 grid gap-1.5 text-xs empty:hidden">
    {answersOf(registrant, questions).map(({ id, label, value }) => (
      <div key={id}>
        <dt className="text-muted-foreground">{label}</dt>
        <dd className="max-h-40 overflow-y-auto whitespace-pre-line wrap-anywhere">{value}</dd>
      </div>
    ))}
  </dl>
)

/** The columns of the registrants table; whoever may only look gets no selection, notes or actions. */
export function registrantColumns(t: Translate, panel: Panel, shown: readonly Registrant[]): Column[] {
  const { readOnly, questions } = panel
  // The sortable keys fit `useListView`: `name`, `email` and `status` have an entry in
  // `SORT_TEXTS`, and `registeredAt` is the fallback there. A new sortable column needs an entry
  // too, or it would sort by registration date.
  const facts: Column[] = [
    {
      key: 'name',
      kind: 'primary',
      label: t('Name'),
      sortable: true,
      // Without a name a dash is shown. The dot stands for a note, whose text appears as its
      // tooltip; a read-only viewer gets neither.
      render: (one) => (
        <>
          <span className="font-medium">
            {fullNameOf(one) || '-'}
            {!readOnly && noteOf(one) && (
              <span title={noteOf(one)} className="ml-1.5 text-highlight">
                •
              </span>
            )}
          </span>
          <Answers registrant={one} questions={questions} />
        </>
      ),
    },
    {
      key: 'email',
      label: t('Email'),
      sortable: true,
      render: (one) => <EmailCell registrant={one} readOnly={readOnly} />,
    },
    {
      key: 'status',
      label: t('Status'),
      sortable: true,
      // Whole minutes: 100 seconds read as 2 min, and 20 seconds as 0 min. A duration that is zero
      // or missing shows no text at all.
      render: (one) => (
        <span className="inline-flex items-center gap-2 text-xs whitespace-nowrap text-muted-foreground tabular-nums">
          <RegistrationStatusBadge status={registrationStatus(one)} />
          {one.total_duration_seconds
            ? t('{count} min', { count: Math.round(one.total_duration_seconds / 60) })
            : null}
        </span>
      ),
    },
    {
      key: 'registeredAt',
      label: t('Registered{#when}'),
      sortable: true,
      sortLabels: { asc: t('Oldest first'), desc: t('Newest first') },
      className: 'whitespace-nowrap text-muted-foreground tabular-nums',
      render: (one) => formatMoment(one.registeredAt, { english: 'en-US' }) || '-',
    },
  ]
  // Returns before the selection and action columns are made, so a read-only table can't contain
  // them.
  if (readOnly) return facts
  const render = (one: Registrant) => <RegistrantActions registrant={one} panel={panel} />
  return [
    selectColumn(t, panel, shown),
    ...facts,
    { key: 'actions', kind: 'actions', label: t('Actions'), render },
  ]
}
