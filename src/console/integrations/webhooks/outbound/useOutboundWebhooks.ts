/*
 * Reads the outbound webhooks and runs changes to them through one shared action. `run` takes the
 * kind of a change and its work, words a failure by that kind and reads the list again afterwards.
 * Secrets issued on create, reconnect and rotate are kept in local state by webhook id, apart from
 * the list, so a refetch doesn't drop them. Rotating and deleting ask first and reach `run` only
 * after a yes.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { OutboundWebhook, WebhookEventId } from '@protocol/webhooks'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { webhooksApi } from '@/lib/api/resources/webhooksApi'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { failingAs } from '../../pieces/failingAs'

type Issued = { data: OutboundWebhook }

/**
 * The keys are also the kinds that `run` accepts, so a new kind of change needs its sentence here
 * before it compiles.
 */
const FAILURES = {
  create: text('Failed to create webhook: {error}'),
  delete: text('Failed to delete: {error}'),
  test: text('Failed to send test: {error}'),
  update: text('Failed to update: {error}'),
  rotate: text('Failed to rotate secret: {error}'),
}

export interface WebhookTarget {
  url: string
  events: readonly WebhookEventId[]
}

/** The workspace's webhooks and their changes, one at a time. Issued secrets live as long as the caller is mounted. */
export function useOutboundWebhooks() {
  const list = useQuery({
    queryKey: ['webhooks'],
    queryFn: () => webhooksApi.list<{ data: OutboundWebhook[]; notice?: string }>(),
    staleTime: 0,
    retry: false,
  })
  const [secrets, setSecrets] = useState<Record<string, string | undefined>>({})
  // Merges into the latest state, so secrets of other webhooks stay. A second secret for the same
  // id replaces the first, as after a rotation.
  const keepSecret = ({ data: { id, secret } }: Issued) => setSecrets((known) => ({ ...known, [id]: secret }))
  // The idempotency key arrives among the headers but is sent in the body, as `requestKey`. A new
  // webhook starts enabled.
  const create = useSendOnce(
    'webhook',
    (target: WebhookTarget, headers) =>
      webhooksApi.create<Issued>({ ...target, enabled: true, requestKey: headers['Idempotency-Key'] }),
    list.refetch,
  )
  // The first argument of `run` is the kind, which is why `busyWith?.[0]` can tell a save from the
  // other changes.
  const { run, isBusy, busyWith } = useAction(
    async (kind: keyof typeof FAILURES, work: () => Promise<unknown>) => {
      // If this rejects, the refetch below is skipped. The refetch is awaited, so the action stays
      // busy until the list has been read again.
      await failingAs(FAILURES[kind], work)
      await list.refetch()
    },
  )

  return {
    list,
    secrets,
    isBusy,
    isSaving: busyWith?.[0] === 'create',
    /** Nothing is changed on top of a list that could not be read. */
    isLocked: isBusy || list.isError,

    save: (target: WebhookTarget, reconnectedId: string | undefined, onSaved: () => void) =>
      void run('create', async () => {
        // With an id, the existing webhook is reconnected to the new target and `create` isn't
        // touched. Both ways run as kind 'create', so a failed reconnect is worded as a failed
        // creation.
        const saving = reconnectedId ? webhooksApi.reconnect<Issued>(reconnectedId, target) : create(target)
        // The secret is stored before `onSaved` runs, so the caller can already find it there.
        // When saving rejects, neither step happens and the form can stay open.
        keepSecret(await saving)
        onSaved()
      }),

    update: (id: string, changes: Partial<Pick<OutboundWebhook, 'enabled' | 'events'>>) =>
      void run('update', () => webhooksApi.update(id, changes)),

    test: (id: string) =>
      void run('test', async () => {
        // An answer that succeeds may still carry a notice. It is then shown as a warning in place
        // of the success message.
        const { notice } = await webhooksApi.test<{ notice?: string }>(id)
        if (notice) toast.warning(translate(notice))
        else
          toast.success(translate('Test event queued. Check your endpoint for an event of type "test.ping".'))
      }),

    async askToRotate(id: string) {
      const isConfirmed = await confirmDialog({
        title: text('Rotate webhook secret?'),
        description: text(
          'Any system using the current secret will need to be updated. The new secret will be shown once after rotation.',
        ),
        confirmLabel: text('Rotate'),
        tone: 'danger',
        icon: 'shield',
      })
      // The answer brings the same shape as a creation, so `keepSecret` puts the new secret under
      // the webhook's id.
      if (isConfirmed) await run('rotate', async () => keepSecret(await webhooksApi.rotateSecret<Issued>(id)))
    },

    async askToDelete(id: string) {
      const isConfirmed = await confirmDialog({
        title: text('Delete webhook?'),
        description: text(
          'This will stop deliveries to this endpoint. The webhook will be removed permanently.',
        ),
        confirmLabel: text('Delete'),
        tone: 'danger',
        icon: 'trash',
      })
      if (isConfirmed) await run('delete', () => webhooksApi.remove(id))
    },
  }
}

export type OutboundWebhooks = ReturnType<typeof useOutboundWebhooks>
