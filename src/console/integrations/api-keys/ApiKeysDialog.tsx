/*
 * Lists the workspace's API keys and lets people create and revoke them. The list comes from a
 * query, while the secret of a new key comes from the answer to its creation and is held in the
 * dialog's state, joined to its row by id. Creating and revoking both end by fetching the list
 * again, so the rows follow the server and are not edited locally. The guide is loaded when
 * someone asks for it.
 */
import { useQuery } from '@tanstack/react-query'
import { BookOpen, KeyRound } from 'lucide-react'
import { useState } from 'react'
import type { ApiKey } from '@protocol/webhooks'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Spinner } from '@/components/ui/Spinner'
import { apiKeysApi } from '@/lib/api/resources/apiKeysApi'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { formatDay } from '@/lib/time/formats'
import { failingAs } from '../pieces/failingAs'
import { BusyButton, IntegrationDialog } from '../pieces/IntegrationDialog'
import { Code, CopyValueCard, fillIn, publicApiAddress } from '../pieces/literals'

/**
 * The import runs when the guide is first rendered, which keeps its markdown out of the dialog's
 * own chunk.
 */
const ApiGuide = lazyPage(() => import('./ApiGuide'))

/**
 * Does nothing unless the dialog is confirmed. The list is reloaded after a failed revocation too,
 * because the key may be gone although the request reported an error; finally waits for the reload
 * and then passes the original failure on to failingAs.
 */
async function confirmRevokeApiKey({ id, name }: ApiKey, reload: () => Promise<unknown>) {
  const isConfirmed = await confirmDialog({
    title: text('Revoke this API key?'),
    description: text('Existing requests using it will start failing immediately.'),
    subject: name,
    badge: text('API security'),
    confirmLabel: text('Revoke key'),
    cancelLabel: text('Keep active'),
    tone: 'danger',
    icon: 'shield',
  })
  if (isConfirmed)
    await failingAs(text('Failed to revoke: {error}'), () => apiKeysApi.revoke(id).finally(reload))
}

function KeyRow({
  apiKey,
  secret,
  onRevoke,
}: {
  apiKey: ApiKey
  /**
   * Present just for keys created since this dialog was opened; other rows show the prefix alone.
   */
  secret: string | undefined
  onRevoke: () => void
}) {
  const t = useTranslation()
  // A key with isWorking false keeps its row and its Revoke button, with a warning added, so it
  // can still be removed.
  const { name, prefix, createdAt, isWorking } = apiKey
  return (
    <li className="flex flex-col gap-2 p-3">
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <p className="truncate text-sm font-medium">{name}</p>
          <p className="text-xs text-muted-foreground">
            <code>{prefix}…</code> · {formatDay(createdAt)}
          </p>
          {!isWorking && (
            <p className="text-xs text-warning">
              {t('No longer works: whoever made it does not manage these integrations any more.')}
            </p>
          )}
        </div>
        <Button variant="ghost" size="sm" aria-label={t('Revoke {name}', { name })} onClick={onRevoke}>
          {t('Revoke')}
        </Button>
      </div>
      {secret && (
        <>
          <CopyValueCard
            label={t('API key')}
            value={secret}
            copyLabel={t('Copy {label}', { label: t('API key') })}
          />
          <p className="text-xs text-warning">{t('This key is only shown once. Store it now.')}</p>
        </>
      )}
    </li>
  )
}

/** The keys by which the workspace's own programs reach the API. */
export default function ApiKeysDialog({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const [name, setName] = useState('')
  const [isGuideOpen, setIsGuideOpen] = useState(false)
  // Secrets by key id. They live as long as this component: closing the dialog drops them, and the
  // list query is not used to bring them back.
  const [secrets, setSecrets] = useState<Record<string, string | undefined>>({})
  // data stays undefined until a first answer arrives, so "No API keys yet." appears for a loaded
  // empty list and not while loading or after a failed first read.
  const { data, isError, refetch } = useQuery({
    queryKey: ['apiKeys'],
    queryFn: async () => (await apiKeysApi.list<{ data: ApiKey[] }>()).data,
    staleTime: 0,
    retry: false,
  })
  // The idempotency key that useSendOnce supplies as a header travels in the body here, as
  // requestKey.
  const send = useSendOnce(
    'api-key',
    (wish: { name: string }, headers) =>
      apiKeysApi.create<{ data: ApiKey }>({ ...wish, requestKey: headers['Idempotency-Key'] }),
    refetch,
  )
  // The order matters: the secret is stored before the list is fetched, so the new row has its
  // secret as soon as it appears. A failed send skips the lines after it, which leaves the typed
  // name in the field for another try, with the error shown beside it.
  const create = useAction(
    async () => {
      const { id, key } = (await send({ name })).data
      setSecrets((known) => ({ ...known, [id]: key }))
      setName('')
      await refetch()
    },
    { showsErrorInPlace: true },
  )
  // A request to close is ignored while a key is being created, since the secret would arrive
  // after the state that should show it is gone.
  return (
    <IntegrationDialog
      icon={KeyRound}
      title={t('API keys')}
      description={fillIn(
        t(
          'Your own programs send a key as {header} to read webinars, registrants and recordings, and to register people.',
        ),
        {
          header: <Code>Authorization: Bearer</Code>,
        },
      )}
      onClose={() => create.isBusy || onClose()}
    >
      <form
        onSubmit={(event) => {
          // The browser's own submit would reload the page and lose the secrets held in state.
          event.preventDefault()
          void create.run()
        }}
      >
        <Field label={t('Name of the new key')} error={create.error}>
          {(field) => (
            <div className="flex items-center gap-2">
              <Input
                {...field}
                maxLength={80}
                value={name}
                onChange={({ target }) => setName(target.value)}
              />
              <BusyButton type="submit" isBusy={create.isBusy} disabled={!name.trim()}>
                {t('Create key')}
              </BusyButton>
            </div>
          )}
        </Field>
      </form>
      {isError && <ReadFailure message={t('Could not load your API keys.')} onRetry={refetch} />}
      {data?.length === 0 && <p className="text-sm text-muted-foreground">{t('No API keys yet.')}</p>}
      <ul className="divide-y rounded-xl border empty:hidden">
        {data?.map((apiKey) => (
          <KeyRow
            key={apiKey.id}
            apiKey={apiKey}
            secret={secrets[apiKey.id]}
            onRevoke={() => void confirmRevokeApiKey(apiKey, refetch)}
          />
        ))}
      </ul>
      <CopyValueCard
        label={t('API root')}
        value={publicApiAddress('/v1')}
        copyLabel={t('Copy {label}', { label: t('API root') })}
      />
      {isGuideOpen ? (
        <LoadBoundary pending={<Spinner />}>
          <ApiGuide />
        </LoadBoundary>
      ) : (
        <Button variant="outline" className="self-start" onClick={() => setIsGuideOpen(true)}>
          <BookOpen aria-hidden />
          {t('What a key opens, with examples')}
        </Button>
      )}
    </IntegrationDialog>
  )
}
