/*
 * Shows what was lately sent to Quenta as a list, with a badge for the outcome, a line of steps
 * and, where allowed, a button to send again. The caller owns the query; the code here reads its
 * result and asks it to refetch. One retry action is made for the whole list and handed to the
 * rows, so a row can see both that a retry is running and whether it is its own. A retry is
 * reported as a toast, while the refetch brings the new state into the rows.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import type { QuentaDelivery } from '@protocol/connections'
import { type Action, useAction } from '@/components/actions/useAction'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { text, useTranslation } from '@/lib/language/translate'
import { quentaApi } from '../connectionApis'
import { BusyButton } from '../pieces/IntegrationDialog'
import { announceQuentaDeliveryResult, formatIntegrationTime, stepMarkOf } from './quentaRules'

type StateLook = readonly [label: string, variant: BadgeProps['variant']]

/**
 * Stands for 'queued' and is also the fallback in DeliveryRow, so a state without an entry in the
 * map below shows as "Sending".
 */
const SENDING: StateLook = [text('Sending'), 'secondary']

/**
 * The keys are plain strings, so the compiler does not notice a state that has no entry here.
 * Labels are translated in DeliveryRow, because the translation hook can only run while a
 * component renders.
 */
const QUENTA_DELIVERY_STATES = new Map<string, StateLook>([
  ['queued', SENDING],
  ['waiting', [text('Waiting'), 'secondary']],
  ['held', [text('On hold'), 'warning']],
  ['retrying', [text('Retrying'), 'warning']],
  ['delivered', [text('Delivered'), 'success']],
  ['partial', [text('Partly delivered'), 'warning']],
  ['failed', [text('Not delivered'), 'destructive']],
  ['unverified', [text('Answer unverified'), 'outline']],
  ['skipped', [text('Skipped'), 'outline']],
])

/**
 * Three different events share the label "Registration". An event type that is not listed is shown
 * as "Event".
 */
const QUENTA_EVENT_LABELS = new Map<string, string>([
  ['recording.completed', text('Recording')],
  ['lead.submitted', text('Lead')],
  ['contract.signed', text('Contract signed')],
  ['registration.created', text('Registration')],
  ['meeting.registrant.created', text('Registration')],
  ['webinar.registrant.created', text('Registration')],
  ['meeting.scheduled', text('Meeting scheduled')],
  ['webinar.scheduled', text('Webinar scheduled')],
  ['room.started', text('Room started')],
  ['room.ended', text('Room ended')],
])

/**
 * A kind that is not listed is shown under its own raw name.
 */
const QUENTA_STEP_LABELS = new Map<string, string>([
  ['document', text('Document')],
  ['chat', text('AI chat')],
  ['task', text('Task')],
  ['memory', text('Memory')],
  ['reminder', text('Reminder')],
  ['event', text('Automation event')],
])

function DeliveryRow({ delivery, retry }: { delivery: QuentaDelivery; retry: Action<[string]> }) {
  const t = useTranslation()
  const { id, eventType, title, createdAt, state, steps, detail, nextAttemptAt, canRetry } = delivery
  const [label, variant] = QUENTA_DELIVERY_STATES.get(state) ?? SENDING
  // With the state 'unverified', a document step that is ok and a task step that is not give "✓
  // Document  Task": the second has no mark, and trim removes the space left in front of it. The
  // two spaces between steps survive on screen only through whitespace-pre-wrap. No steps give an
  // empty string, which leaves the paragraph out.
  const stepLine = steps
    .map(({ kind, ok }) => `${stepMarkOf(delivery, ok)} ${t(QUENTA_STEP_LABELS.get(kind) ?? kind)}`.trim())
    .join('  ')
  return (
    <li className="flex flex-col items-start gap-1 p-3 text-xs text-muted-foreground">
      <div className="flex w-full items-start justify-between gap-3">
        <div className="min-w-0">
          <p className="truncate text-sm font-medium text-foreground">
            {[t(QUENTA_EVENT_LABELS.get(eventType) ?? text('Event')), title].filter(Boolean).join(' · ')}
          </p>
          <p>{formatIntegrationTime(createdAt)}</p>
        </div>
        <Badge variant={variant}>{t(label)}</Badge>
      </div>
      {stepLine && <p className="whitespace-pre-wrap">{stepLine}</p>}
      {detail && <p>{t(detail)}</p>}
      {state === 'retrying' && nextAttemptAt && (
        <p>{t('Next try {when}', { when: formatIntegrationTime(nextAttemptAt) })}</p>
      )}
      {canRetry && (
        <BusyButton
          variant="outline"
          size="sm"
          isBusy={retry.busyWith?.[0] === id}
          disabled={retry.isBusy}
          onClick={() => void retry.run(id)}
        >
          {t('Send again')}
        </BusyButton>
      )}
    </li>
  )
}

/** What was sent to Quenta lately, and what became of it. */
export function QuentaDeliveries({ query }: { query: UseQueryResult<QuentaDelivery[]> }) {
  const t = useTranslation()
  const { data, isPending, isError, refetch } = query
  // The refetch starts whether the retry succeeded or failed, and nothing waits for it. A failed
  // request skips the announcement and ends in the `failed` message instead.
  const retry = useAction(
    async (id: string) =>
      announceQuentaDeliveryResult(
        await quentaApi.retryDelivery(id).finally(() => void refetch()),
        text('Sent again.'),
      ),
    { failed: t('Could not send that delivery again.') },
  )
  // React Query keeps earlier data when a later read fails, so the failure notice can stand above
  // the old rows. The "nothing sent" text needs an answer that is an empty list, so it does not
  // appear during the first load.
  return (
    <section className="flex flex-col gap-2 text-sm">
      <h3 className="font-semibold">{t('Recent deliveries')}</h3>
      {isPending && <p className="text-muted-foreground">{t('Loading deliveries…')}</p>}
      {isError && <ReadFailure message={t('Could not load recent deliveries.')} onRetry={refetch} />}
      {data?.length === 0 && (
        <p className="text-muted-foreground">
          {t(
            'Nothing has been sent to Quenta yet. New recordings, leads, registrations and scheduled meetings will show here.',
          )}
        </p>
      )}
      <ul className="divide-y rounded-xl border empty:hidden">
        {data?.map((delivery) => (
          <DeliveryRow key={delivery.id} {...{ delivery, retry }} />
        ))}
      </ul>
    </section>
  )
}
