/*
 * Loads the template and PDF of one copy revision, then mounts the field editor on them and turns
 * its save into a call that names the revision and the deadline found at opening. While the query
 * runs it shows a spinner, and without data an alert whose only action closes. The loaded source
 * is the fixed starting point: edits live in the field editor and do not flow back into the query.
 */
import { useQuery } from '@tanstack/react-query'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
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

/** Opens one revision of a sent copy in the editor. */
export function ContractCopyEditorLoader({
  copy,
  adapters,
  onClose,
  onSaved,
  ...passed
}: ContractCopyEditorLoaderProps) {
  const t = useTranslation()
  // Both values are in the query key and in the editor's `key`, so another revision is fetched by
  // itself and gets a new editor with no leftover edits.
  const { id, revision } = copy
  const { data: source, isLoading } = useQuery({
    ...ASKED_ONCE,
    // A later answer would take a colleague's deadline for the one that this editor has opened.
    staleTime: 'static',
    queryKey: ['contract-copy-editor', id, revision],
    async queryFn({ signal }) {
      // The two requests run one after the other under one abort signal. If either fails there is
      // no source at all, so the editor never opens with a template but no PDF.
      const { template } = await adapters.getCopyEditor(id, revision, { signal })
      return { template, pdf: await adapters.readCopyEditPdf(id, revision, { signal }) }
    },
  })

  if (isLoading)
    return (
      <output className="flex size-full min-h-40 items-center justify-center gap-2 text-sm text-muted-foreground">
        <Spinner /> {t('Opening this contract revision...')}
      </output>
    )
  if (!source)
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
  // Read from the loaded template, not from the edited one that `onSaveCopy` receives. It is
  // spread after `options`, so it also wins over a value of the same name there.
  const { expiresAt: openedExpiresAt } = source.template
  return (
    <ContractFieldEditor
      key={`${id}:${revision}`}
      {...passed}
      editingCopy
      renewExpiry={copy.renewExpiry === true}
      initialTemplate={source.template}
      initialPdf={source.pdf}
      onCancel={onClose}
      onSaveCopy={(template, options) =>
        adapters.saveCopyEdit(id, revision, template, { ...options, openedExpiresAt })
      }
      onSaved={(saved) => 'copyId' in saved && onSaved(saved)}
    />
  )
}
