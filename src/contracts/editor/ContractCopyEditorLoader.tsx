import type { ContractTemplate } from '@protocol/contracts/records'
import { useEffect, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { ContractFieldEditor } from './ContractFieldEditor'
import type { CopyReceipt, EditorHost, SavedContract } from './state/editorInputs'

interface ContractCopyEditorLoaderProps {
  copy: { id: string; revision: number; renewExpiry?: boolean }
  adapters: Pick<ContractManagerApi, 'getCopyEditor' | 'readCopyEditPdf' | 'saveCopyEdit'>
  host?: EditorHost
  onClose: () => void
  /** The revision that was edited is spent: close the editor. */
  onSaved: (saved: SavedContract<CopyReceipt>) => void
  onDirtyChange?: (isDirty: boolean) => void
}

type Source = { at: 'loading' } | { at: 'failed' } | { at: 'ready'; template: ContractTemplate; pdf: Blob }

function CopyEditor({ copy, adapters, onClose, onSaved, ...passed }: ContractCopyEditorLoaderProps) {
  const t = useTranslation()
  const { id, revision } = copy
  const [source, setSource] = useState<Source>({ at: 'loading' })
  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    const load = async (): Promise<Source> => {
      const { template } = await adapters.getCopyEditor(id, revision, { signal })
      return { at: 'ready', template, pdf: await adapters.readCopyEditPdf(id, revision, { signal }) }
    }
    void load()
      .catch((): Source => ({ at: 'failed' }))
      .then((loaded) => signal.aborted || setSource(loaded))
    return () => life.abort()
  }, [adapters, id, revision])

  if (source.at === 'loading')
    return (
      <output className="flex size-full min-h-40 items-center justify-center gap-2 text-sm text-muted-foreground">
        <Spinner /> {t('Opening this contract revision...')}
      </output>
    )
  if (source.at === 'failed')
    return (
      <Alert
        action={
          <Button variant="outline" size="sm" onClick={onClose}>
            {t('Close')}
          </Button>
        }
      >
        {t(
          'This contract could not be opened for editing. It may have changed or received a signature. Close and refresh the list.',
        )}
      </Alert>
    )
  return (
    <ContractFieldEditor
      {...passed}
      editingCopy
      renewExpiry={copy.renewExpiry === true}
      initialTemplate={source.template}
      initialPdf={source.pdf}
      onCancel={onClose}
      onSaveCopy={(template, options) => adapters.saveCopyEdit(id, revision, template, options)}
      onSaved={(saved) => 'copyId' in saved && onSaved(saved)}
    />
  )
}

/** Opens one revision of a sent copy in the editor. */
export function ContractCopyEditorLoader(props: ContractCopyEditorLoaderProps) {
  return <CopyEditor key={`${props.copy.id}:${props.copy.revision}`} {...props} />
}
