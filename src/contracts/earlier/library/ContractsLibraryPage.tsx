/*
 * Puts the current contract library above a folded section for the earlier kind of contract. The
 * earlier records are read here and handed to the library as well, so they appear in its list and
 * not only in the section below. A failed read leaves the library usable and adds a notice with a
 * retry.
 */
import { ChevronRight } from 'lucide-react'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { useTranslation } from '@/lib/language/translate'
import { ContractsPanel } from '../../panel/ContractsPanel'
import { UploadedContractsPanel } from './UploadedContractsPanel'
import { useContractRecords } from './useUploadedContracts'

/** The console's page of contracts: the library, and under it the earlier kind. */
export default function ContractsLibraryPage() {
  const t = useTranslation()
  const { data: earlier, isError, refetch } = useContractRecords()
  // The notice needs both an error and no data: if a later read fails while older records are
  // still held, those go on being shown. `earlier` is undefined until the first read succeeds.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-8">
      {isError && !earlier && (
        <ReadFailure
          message={t('Earlier contracts could not be loaded, and are missing from the library.')}
          onRetry={refetch}
        />
      )}
      <ContractsPanel inline legacyContracts={earlier} />
      <details className="group/earlier rounded-xl border">
        <summary className="focus-ring flex min-h-12 cursor-pointer list-none items-center gap-2 rounded-xl px-4 text-sm font-semibold">
          <ChevronRight
            aria-hidden
            className="size-4 shrink-0 text-muted-foreground transition-transform group-open/earlier:rotate-90"
          />
          {t('Earlier contracts and signing evidence')}
        </summary>
        <div className="flex flex-col gap-6 px-4 pb-4">
          <p className="text-sm text-muted-foreground">
            {t('Manage earlier agreements here. Use the contract library above for new agreements.')}
          </p>
          <UploadedContractsPanel />
        </div>
      </details>
    </div>
  )
}
