import { useQuery } from '@tanstack/react-query'
import { Suspense, useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '@/components/ui/Button'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { WaitingLine } from '../copies/dialogParts'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { ContractDialog } from '../core/dialog/ContractDialog'
import { describeContractFailure } from '../core/messages/describeContractFailure'
import { createHostSignAttempt } from '../host-signing/hostSignAttempt'
import { isOwnId } from './useContractsAccount'

const HostSignDialog = lazyPage(async () => ({
  default: (await import('../host-signing/HostSignDialog')).HostSignDialog,
}))

function Agreement({
  api,
  copyId,
  onClose,
}: {
  api: ContractManagerApi
  copyId: string
  onClose: () => void
}) {
  const t = useTranslation()
  const [attempt] = useState(createHostSignAttempt)
  const {
    data: answer,
    isLoading,
    error,
    refetch,
  } = useQuery({
    ...ASKED_ONCE,
    // A later answer would take the dialog away, for example once it is signed.
    staleTime: 'static',
    queryKey: ['contract-to-sign', copyId],
    queryFn: ({ signal }) => api.getHostSignEligibility(copyId, { signal }),
  })
  const title = t('Your agreement')
  const opening = (
    <ContractDialog title={title} onDismiss={onClose}>
      <WaitingLine>{t('Opening your agreement…')}</WaitingLine>
    </ContractDialog>
  )
  if (isLoading) return opening
  if (answer?.canSign)
    return (
      <Suspense fallback={opening}>
        <HostSignDialog
          copy={{ id: copyId, revision: answer.revision, title }}
          adapters={api}
          attempt={attempt}
          // A library behind the dialog reads its copies again.
          onConfirmed={() =>
            window.dispatchEvent(new CustomEvent('halvo:contracts-changed', { detail: { copyId } }))
          }
          onClose={onClose}
        />
      </Suspense>
    )
  // Without an answer nobody knows whether it waits for a signature.
  if (error && describeContractFailure(error).kind === 'unconfirmed')
    return (
      <ContractDialog
        key="failed"
        title={title}
        footer={<Button onClick={() => void refetch()}>{t('Try again')}</Button>}
        onDismiss={onClose}
      >
        {t('This contract could not be opened for signing. Try again.')}
      </ContractDialog>
    )
  return (
    <ContractDialog
      key="not-ready"
      title={t('This agreement is not ready for your signature')}
      footer={<Button onClick={onClose}>{t('Close')}</Button>}
      onDismiss={onClose}
    >
      {answer?.reason === 'signer_has_left'
        ? t(describeContractFailure(answer.reason).sentence)
        : t('It may already be signed, waiting for another signer, or need a renewed link.')}
    </ContractDialog>
  )
}

/** Opens the signing of the copy that the address names, as the link in a host's invitation does. */
export function EmailSigningView({ api }: { api: ContractManagerApi }) {
  const [query, setQuery] = useSearchParams()
  const copyId = query.get('contractCopy')
  if (query.get('contractAction') !== 'sign' || !isOwnId(copyId)) return null
  const close = () => {
    const rest = new URLSearchParams(query)
    rest.delete('contractCopy')
    rest.delete('contractAction')
    setQuery(rest, { replace: true })
  }
  return <Agreement key={copyId} api={api} copyId={copyId} onClose={close} />
}
