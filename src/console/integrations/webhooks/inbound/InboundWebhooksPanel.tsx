/*
 * Lets a user create inbound webhooks for upcoming webinars, lists the saved ones and shows
 * reference samples for the request and its answers. One query supplies both the webhooks and the
 * webinars that can be picked, and its refetch is handed to the cards so that their changes show
 * up here. Full secrets arrive only in the answers to create and rotate, are kept in this
 * component's state by webhook id, and are passed down to the matching card. The webinar chosen in
 * the form also fills the reference samples at the bottom.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { InboundRegistrationWebhook, IntakeWebinar } from '@protocol/webhooks'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { inboundWebhooksApi } from '@/lib/api/resources/inboundWebhooksApi'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { failingAs } from '../../pieces/failingAs'
import { Code, CodeBlock, fillIn } from '../../pieces/literals'
import { INBOUND_REFERENCE_TABS, inboundReferenceText, type ReferenceTab, webinarTitle } from './inboundTexts'
import { InboundWebhookCard, WebinarSelect } from './InboundWebhookCard'

const HEADING = 'text-xs font-semibold tracking-wider text-muted-foreground'
/**
 * Object.keys is typed as string[], hence the cast. The tabs appear in the order in which the keys
 * are written: request, response, pending.
 */
const REFERENCE_TABS = Object.keys(INBOUND_REFERENCE_TABS) as ReferenceTab[]

/**
 * Shows one sample per tab, filled with the webinar chosen above. Without one,
 * inboundReferenceText falls back to its built-in sample webinar, so the section is useful even
 * before anything has loaded.
 */
function Reference({ webinar }: { webinar: IntakeWebinar | undefined }) {
  const t = useTranslation()
  return (
    <section className="flex flex-col gap-2">
      <h3 className={HEADING}>{t('REFERENCE')}</h3>
      <Tabs defaultValue="request">
        <TabsList>
          {REFERENCE_TABS.map((tab) => (
            <TabsTrigger key={tab} value={tab}>
              {t(INBOUND_REFERENCE_TABS[tab].label)}
            </TabsTrigger>
          ))}
        </TabsList>
        {REFERENCE_TABS.map((tab) => (
          <TabsContent key={tab} value={tab}>
            <p className="my-2 text-xs text-muted-foreground">{t(INBOUND_REFERENCE_TABS[tab].note)}</p>
            <CodeBlock label={t(INBOUND_REFERENCE_TABS[tab].label)}>
              {inboundReferenceText(t, tab, webinar)}
            </CodeBlock>
          </TabsContent>
        ))}
      </Tabs>
      <p className="text-xs/5 text-muted-foreground">
        {fillIn(
          t(
            'Send the secret in the {header} header. Same email + same webinar returns the existing join link, no duplicate. Field names match the existing outbound registrant payload.',
          ),
          { header: <Code>X-Halvo-Secret</Code> },
        )}
      </p>
    </section>
  )
}

/**
 * A staleTime of 0 marks the list as stale at once, so mounting the panel again reads it again.
 * With retry off, a failed read shows its error and Retry button right away instead of after
 * repeated attempts.
 */
const useInboundWebhooks = () =>
  useQuery({
    queryKey: ['inboundWebhooks'],
    // Both lists are optional in the answer; the panel replaces a missing one with an empty array.
    queryFn: () =>
      inboundWebhooksApi.list<{ webhooks?: InboundRegistrationWebhook[]; webinars?: IntakeWebinar[] }>(),
    staleTime: 0,
    retry: false,
  })

/** The addresses at which other systems register people for a webinar. */
export function InboundWebhooksPanel() {
  const t = useTranslation()
  // The outer default covers the time before any data exists, the inner ones an answer that lacks
  // a list. The code below can therefore use both arrays without checks.
  const {
    data: { webhooks = [], webinars = [] } = {},
    error,
    isPending,
    isSuccess,
    refetch,
  } = useInboundWebhooks()
  const [chosenId, setChosenId] = useState('')
  // Derived on each render instead of stored, so it can't point at a webinar that has left the
  // list. With webinars a and b and b chosen, the result is b; if a later read returns only a, it
  // becomes a. Before any choice it is the first webinar, and with an empty list it is undefined.
  const chosen = webinars.find(({ id }) => id === chosenId) ?? webinars[0]
  // Lives only as long as this panel is mounted. After that, a card has just the masked form from
  // the list.
  const [secrets, setSecrets] = useState<Record<string, string | undefined>>({})
  // Adds to the latest state, so secrets of other webhooks stay, and a rotated secret replaces the
  // earlier one under the same id.
  const keepSecret = ({ id, secret }: InboundRegistrationWebhook) =>
    setSecrets((known) => ({ ...known, [id]: secret }))
  // Passes the idempotency key on as requestKey, so that a repeated send of the same wish can be
  // recognised as one request.
  const send = useSendOnce(
    'inbound-webhook',
    (wish: { webinar_id?: string }, headers) =>
      inboundWebhooksApi.create<InboundRegistrationWebhook>({
        ...wish,
        requestKey: headers['Idempotency-Key'],
      }),
    refetch,
  )
  // Creates the webhook, keeps its secret, and only then reads the list again. The new card
  // therefore has its full secret from its first appearance.
  const create = useAction(async () => {
    await failingAs(text('Failed to create inbound webhook: {error}'), async () => {
      // The optional id is for the type: the Create button is disabled while there is no chosen
      // webinar.
      const webhook = await send({ webinar_id: chosen?.id })
      keepSecret(webhook)
      toast.success(
        t('Webhook created for {title}. Copy the secret now.', { title: webinarTitle(t, webhook.webinar) }),
      )
    })
    // Stands outside failingAs, so the "Failed to create" text covers the creation alone and not
    // the re-read. It isn't reached when creating has thrown.
    await refetch()
  })
  // The advice to schedule a webinar waits for a successful read. While loading or after a failure
  // the list is empty too, but that says nothing about whether webinars exist.
  const help =
    isSuccess && !chosen
      ? t('Schedule a webinar first. Only upcoming webinars can take signups.')
      : t(
          'Upcoming webinars, soonest first. Each request registers the person and replies with their join link.',
        )
  // Tells apart three reasons for an empty select: still loading, read successfully with nothing
  // upcoming, or failed to read, which gets the neutral text.
  const placeholder = isPending
    ? t('Loading webinars...')
    : t(isSuccess ? 'No upcoming webinars' : 'Pick a webinar')
  // The saved count shows "…" until a read succeeds, so an unknown number isn't presented as 0.
  // The status paragraph is hidden by CSS when neither of its texts applies. Cards are keyed by
  // webhook id, which keeps each card's test result with its own webhook when the list changes.
  return (
    <div className="flex flex-col gap-6">
      <section className="flex flex-col gap-3">
        <h3 className="flex flex-wrap items-center gap-2 font-semibold">
          {t('New inbound webhook')}
          <Badge variant="outline">{t('Create registrant')}</Badge>
        </h3>
        <Field label={t('Webinar')} help={help}>
          {(field) => (
            <div className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-2">
              <WebinarSelect
                {...field}
                webinars={webinars}
                value={chosen?.id ?? ''}
                placeholder={placeholder}
                onChange={setChosenId}
              />
              <Button disabled={!chosen || create.isBusy} onClick={() => void create.run()}>
                {create.isBusy ? t('Creating...') : t('Create')}
              </Button>
            </div>
          )}
        </Field>
      </section>
      <section className="flex flex-col gap-2">
        <h3 className={HEADING}>{t('SAVED ({count})', { count: isSuccess ? webhooks.length : '…' })}</h3>
        {error && (
          <ReadFailure
            message={t('Could not load inbound webhooks: {error}', { error: describeFailure(t, error) })}
            onRetry={refetch}
            retryLabel={t('Retry')}
          />
        )}
        <p className="text-sm text-muted-foreground empty:hidden">
          {isPending && t('Loading...')}
          {isSuccess && webhooks.length === 0 && t('None yet. Pick a webinar above and click Create.')}
        </p>
        <ul className="flex flex-col gap-2">
          {webhooks.map((webhook) => (
            <InboundWebhookCard
              key={webhook.id}
              {...{ webhook, webinars }}
              secret={secrets[webhook.id]}
              onIssued={keepSecret}
              onChanged={refetch}
            />
          ))}
        </ul>
      </section>
      <Reference webinar={chosen} />
    </div>
  )
}
