import { useQuery } from '@tanstack/react-query'
import { FileSignature } from 'lucide-react'
import { useEffect } from 'react'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { CONTRACT_TEMPLATES_UPDATED } from '../core/operations/templateOperations'
import { readAllTemplates } from '../library/state/readAllPages'
import { openContracts } from './openContracts'
import { type ContractsAccount, useContractsAccount } from './useContractsAccount'

async function readOfferedTemplates(api: ContractManagerApi, signal: AbortSignal) {
  if (!(await api.availability({ signal }))) return []
  const [folders, templates] = await Promise.all([
    api.listFolders({ signal }).catch(() => []),
    readAllTemplates(api, signal),
  ])
  return templates
    .filter(({ isTemplate }) => isTemplate !== false)
    .map(({ id, title, folderId }) => ({
      id,
      title,
      folderName: folders.find((one) => one.id === folderId)?.name,
    }))
}

function Templates({ scope, manager }: ContractsAccount) {
  const t = useTranslation()
  const { data: templates = [], refetch } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-templates', 'offered', scope],
    queryFn: ({ signal }) => readOfferedTemplates(manager, signal),
  })
  useEffect(() => {
    const life = new AbortController()
    window.addEventListener(CONTRACT_TEMPLATES_UPDATED, () => void refetch(), { signal: life.signal })
    return () => life.abort()
  }, [refetch])
  if (templates.length === 0) return null
  return (
    <section aria-label={t('Contracts')} className="relative mt-4 grid grid-cols-1 gap-1.5">
      <h3 className="px-1 text-xs font-medium text-muted-foreground">{t('Contracts')}</h3>
      {templates.map(({ id, title, folderName }) => (
        <button
          key={id}
          type="button"
          className="focus-ring flex items-center gap-2.5 rounded-lg border bg-card px-2.5 py-2 text-left text-sm transition-colors hover:bg-accent"
          onClick={() => openContracts({ launchTemplateId: id })}
        >
          <FileSignature aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="min-w-0">
            <span className="block truncate font-medium">{title}</span>
            <span className="block truncate text-xs text-muted-foreground">{folderName}</span>
          </span>
        </button>
      ))}
    </section>
  )
}

/** The account's saved templates among a room's elements; a press prepares the launch of one. */
export default function ContractTemplateList() {
  const account = useContractsAccount()
  return account && <Templates {...account} />
}
