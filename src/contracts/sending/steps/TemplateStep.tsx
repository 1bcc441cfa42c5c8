/*
 * Lets the user pick a template and decide between separate copies and one shared copy.
 * `TemplateCards` loads templates a page at a time through `readTemplates`, merges in the template
 * already chosen and hands a pick to `form.chooseTemplate`. The copy type goes through
 * `form.change` instead. Both choices sit in one fieldset, so a locked send disables them
 * together, along with the buttons for loading.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useId } from 'react'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { RadioCard } from '../../controls/labeledFields'
import type { BatchSend } from '../state/BatchSend'
import { type BatchSendApi, locksOf } from '../state/sendState'
import { Section } from './stepParts'

/**
 * Lists one page, then fetches each remaining entry in full, because the cards need page counts
 * and roles. The cursor is passed on untouched, so a page whose entries are all filtered out still
 * leads to the next.
 */
async function readTemplates(api: BatchSendApi, cursor: string | undefined, signal: AbortSignal) {
  const { items, nextCursor } = await api.listTemplates({ cursor, signal })
  // Only an explicit false rules an entry out; one without `isTemplate` stays. Entries with an
  // email draft are dropped.
  const rows = items.filter(({ isTemplate, emailDraft }) => isTemplate !== false && !emailDraft)
  // The requests run side by side and the results keep the order of `rows`. One failed template
  // rejects the whole page, which then shows as a failed read.
  return {
    templates: await Promise.all(rows.map(({ id }) => api.getTemplate({ templateId: id, signal }))),
    next: nextCursor,
  }
}

function TemplateCards({ form }: { form: BatchSend }) {
  const t = useTranslation()
  const name = useId()
  const { api } = form
  const { template: chosen, block } = useLive(form.state)
  const list = useInfiniteQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-templates', 'whole'],
    queryFn: ({ pageParam, signal }) => readTemplates(api, pageParam, signal),
    initialPageParam: undefined as string | undefined,
    // A null or undefined cursor tells the query that there are no more pages, which makes
    // `hasNextPage` false.
    getNextPageParam: ({ next }) => next,
  })
  // The folders only add a name to the cards. While they load, or if they fail, the cards appear
  // without it.
  const { data: folders } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-folders'],
    queryFn: ({ signal }) => api.listFolders({ signal }),
  })
  const listed = list.data?.pages.flatMap(({ templates }) => templates) ?? []
  const isListed = listed.some(({ templateId }) => templateId === chosen?.templateId)
  // The chosen template may lie on a page not loaded yet. It is put first so that the selection
  // stays visible, unless the form reports it as unavailable.
  const all = chosen && !isListed && block !== 'unavailable' ? [chosen, ...listed] : listed
  // Missing parts are filtered out before joining. A template without a folder, with 3 pages and
  // the roles Tenant and Landlord, reads "3 pages · Tenant, Landlord".
  const factsOf = ({ folderId, document: { pages }, recipients }: SavedContractTemplate) => [
    folders?.find(({ id }) => id === folderId)?.name,
    pages.length === 1 ? t('1 page') : t('{count} pages', { count: pages.length }),
    recipients.map((role) => role.name).join(', '),
  ]
  // The map keeps one card per template id, since a list that shifts between reads can repeat an
  // entry and React keys must be unique. The empty message waits until no page is left, because
  // filtering can empty an early one. Retrying with `fetchNextPage` reads the first page if none
  // has loaded, and otherwise the one that failed, keeping the cards already shown.
  return (
    <>
      <div className="grid max-h-80 gap-3 overflow-y-auto @xl:grid-cols-2">
        {Array.from(new Map(all.map((one) => [one.templateId, one])), ([id, template]) => (
          <RadioCard
            key={id}
            name={name}
            title={template.name}
            checked={id === chosen?.templateId}
            onChange={() => void form.chooseTemplate(id)}
          >
            {factsOf(template).filter(Boolean).join(' · ')}
          </RadioCard>
        ))}
        {list.isFetching && <Skeleton className="h-17 rounded-xl" />}
      </div>
      {list.isSuccess && all.length === 0 && !list.hasNextPage && (
        <p className="text-muted-foreground">
          {t('No templates yet. Create a contract and save it as a template first.')}
        </p>
      )}
      {list.isError && !list.isFetching && (
        <ReadFailure
          message={t('Could not load templates. Try again.')}
          onRetry={() => void list.fetchNextPage()}
        />
      )}
      {list.isSuccess && list.hasNextPage && !list.isFetching && (
        <Button type="button" variant="ghost" onClick={() => void list.fetchNextPage()}>
          {t('Load more')}
        </Button>
      )}
    </>
  )
}

/** The first step: what is sent, and whether its signers share one copy. */
export function TemplateStep({ form }: { form: BatchSend }) {
  const t = useTranslation()
  // Radio buttons with the same name exclude each other. `TemplateCards` makes a separate id, so
  // picking a template does not clear the copy type.
  const name = useId()
  const state = useLive(form.state)
  const choice = (copyType: 'separate' | 'shared') => ({
    name,
    checked: state.setup.copyType === copyType,
    onChange: () => form.change({ copyType }),
  })
  return (
    <fieldset disabled={locksOf(state).isLocked} className="grid min-w-0 gap-8">
      <Section title={t('What do you want to send?')}>
        <TemplateCards form={form} />
      </Section>
      <Section title={t('How do they sign?')}>
        <div className="grid gap-3 @xl:grid-cols-2">
          <RadioCard {...choice('separate')} title={t('Separate copies')}>
            {t('Everyone gets a copy of their own and never sees the others.')}
          </RadioCard>
          <RadioCard {...choice('shared')} title={t('One shared copy')}>
            {t('Everyone signs the same document, each in a role of their own.')}
          </RadioCard>
        </div>
      </Section>
    </fieldset>
  )
}
