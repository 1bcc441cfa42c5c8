/*
 * Shows the paused form webhooks with a way to resume each one. The rows come from a query, whose
 * refetch goes to each row as `onRefresh`, so the list itself holds no state of its own.
 */
import { useQuery } from '@tanstack/react-query'
import type { PausedFormWebhook } from '@protocol/webhooks'
import { webhooksApi } from '@/lib/api/resources/webhooksApi'
import { useTranslation } from '@/lib/language/translate'
import { PausedLink } from '../../pieces/PausedLink'

/** The webhooks in a clinic's forms that are paused until somebody there confirms them. */
export function PausedFormWebhooks() {
  const t = useTranslation()
  // Until data arrives, and also when the first read fails, the list counts as empty.
  const { data: webhooks = [], refetch } = useQuery({
    queryKey: ['webhooks', 'paused-forms'],
    queryFn: async () => (await webhooksApi.pausedForms<{ data: PausedFormWebhook[] }>()).data,
    staleTime: 0,
  })
  // An empty list hides the heading too, so a failed first read looks the same as having nothing
  // paused.
  if (webhooks.length === 0) return null
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-semibold">{t('Webhooks of forms')}</h3>
      {webhooks.map(({ id, url }) => (
        <PausedLink key={id} target={url} resume={() => webhooksApi.resumeForm(id)} onRefresh={refetch} />
      ))}
    </section>
  )
}
