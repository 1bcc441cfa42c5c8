/*
 * Edits the details of an uploaded contract in a dialog and stores its document. A chosen file is
 * checked and uploaded at once, and its address and name then flow into the form state; the record
 * itself is written only on submit, through the action the caller passes in. Text fields,
 * selection and upload all change the same form object, whose identity also tells whether there is
 * unsaved work. Closing by any route goes through that question first, except after a successful
 * save.
 */
import { FileText } from 'lucide-react'
import { useRef, useState } from 'react'
import { type Action, describeFailure, useAction } from '@/components/actions/useAction'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { SelectField } from '@/elements/editors/shared/controls'
import { withoutExtension } from '@/elements/editors/shared/files/mediaFiles'
import { apiClient } from '@/lib/api/apiClient'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'
import {
  type ContractForm,
  contractFormFault,
  DOCUMENT_EXTENSIONS,
  documentFault,
  EMPTY_CONTRACT_FORM,
  lacksSignerEmail,
  UPLOADED_STATUSES,
  type UploadedContract,
} from './uploadedContract'

/**
 * Failures end here as toasts and the callback is not called, so the form keeps the document it
 * had.
 */
function useDocumentUpload(onUploaded: (document: Pick<ContractForm, 'fileUrl' | 'fileName'>) => void) {
  const t = useTranslation()
  return useAction(async (file: File) => {
    // Checked before the upload, so an unsuitable file is never sent.
    const fault = documentFault(file)
    if (fault) return void toast.error(t(fault))
    try {
      const { file_url: fileUrl } = await apiClient.integrations.Core.UploadFile({ file })
      // Thrown inside the `try`, so an answer without an address is logged and reported like a
      // failed request.
      if (!fileUrl) throw new Error(text('Upload did not return a file URL.'))
      onUploaded({ fileUrl, fileName: file.name })
      toast.success(t('Upload complete.'))
    } catch (error) {
      logger.error('Contract upload failed', error)
      toast.error(describeFailure(t, error, t('Upload failed. Try again.')))
    }
  })
}

function DocumentField({
  form,
  upload,
  wasTried,
}: {
  form: ContractForm
  upload: Action<[File]>
  wasTried: boolean
}) {
  const t = useTranslation()
  const picker = useRef<HTMLInputElement>(null)
  // The link for the preview depends on this result and not on the stored address, so an address
  // that `safeLink` turns down shows a file name without a link.
  const address = safeLink(form.fileUrl)
  // The error waits for a first attempt to save, and is held back while a file is on its way.
  const isMissing = wasTried && !form.fileUrl && !upload.isBusy
  const choice = form.fileUrl ? t('Replace') : t('Choose file')
  return (
    <Field
      label={`${t('Document')} *`}
      help={t('PDF, JPG, or PNG, up to 25MB.')}
      error={isMissing && t('A document is required. Attach a PDF, JPG, or PNG before saving.')}
    >
      {({ id, ...notes }) => (
        <div className="flex items-center gap-3 rounded-xl border border-dashed border-input p-3 text-sm">
          <FileText aria-hidden className="size-5 shrink-0 text-highlight" />
          <span className="min-w-0 flex-1 truncate">
            {form.fileName || (form.fileUrl ? t('Document') : t('No file selected'))}
          </span>
          {address && (
            <a
              href={address}
              target="_blank"
              rel="noreferrer"
              className="focus-ring rounded-sm text-xs underline"
            >
              {t('Preview')}
            </a>
          )}
          <Button
            {...notes}
            type="button"
            variant="outline"
            size="sm"
            disabled={upload.isBusy}
            onClick={() => picker.current?.click()}
          >
            {upload.isBusy ? t('Uploading…') : choice}
          </Button>
          <input
            ref={picker}
            id={id}
            hidden
            type="file"
            accept={DOCUMENT_EXTENSIONS.join()}
            onChange={({ target }) => {
              // An empty choice, as after cancelling the file picker, starts nothing.
              if (target.files?.[0]) void upload.run(target.files[0])
              // Browsers fire no change event when the same file is chosen again. Clearing the
              // input allows a retry after a failed upload; the file has already been handed over
              // by then.
              target.value = ''
            }}
          />
        </div>
      )}
    </Field>
  )
}

interface ContractFormDialogProps {
  /** Missing for a new one. */
  contract?: UploadedContract
  /**
   * Gets the form and, for an edit, the contract as it was opened. It resolves to true when the
   * record was stored.
   */
  saving: Action<[ContractForm, UploadedContract?]>
  onClose: () => void
}

/** Uploads a contract, or edits one that is not locked. It is open while it is mounted. */
export function ContractFormDialog({ contract, saving, onClose }: ContractFormDialogProps) {
  const t = useTranslation()
  // Held from the first render on, so a list that is loaded again meanwhile neither resets the
  // input nor shifts what it is compared with.
  const [saved] = useState<ContractForm>(contract ?? EMPTY_CONTRACT_FORM)
  const [form, setForm] = useState(saved)
  // Compared by identity: each change makes a new object. Typing a letter and deleting it again
  // therefore still counts as unsaved work.
  const leave = useUnsavedWork(form !== saved)
  const cancel = () => void leave(onClose)
  const [wasTried, setTried] = useState(false)
  // Works on the state held when the upload ends, since the user may have typed meanwhile. A name
  // already entered stays; an empty one is taken from the file, so "lease.pdf" gives "lease".
  const upload = useDocumentUpload((document) =>
    setForm((held) => ({ ...held, ...document, name: held.name || withoutExtension(document.fileName) })),
  )
  // Gives a text field its value and its change handler under one key. The updater form keeps two
  // changes in a row from overwriting each other.
  const bind = (name: keyof ContractForm) => ({
    value: form[name],
    onChange: (value: string) => setForm((held) => ({ ...held, [name]: value })),
  })
  const submit = async () => {
    // Set before the check, so that a missing document is also marked at its field and not just in
    // the toast.
    setTried(true)
    const fault = contractFormFault(form)
    // The dialog closes directly, without asking about unsaved work, and only if saving reports
    // success. Otherwise it stays open with the input intact.
    if (fault) toast.error(t(fault))
    else if (await saving.run(form, contract)) onClose()
  }
  const saveLabel = contract ? t('Save changes') : t('Save contract')
  return (
    <TitledDialog
      title={contract ? t('Edit contract') : t('Upload contract')}
      description={t('Attach a PDF or image (JPG/PNG) and record signer details.')}
      onClose={cancel}
      className="max-w-xl"
    >
      <form
        noValidate
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          void submit()
        }}
      >
        <DocumentField form={form} upload={upload} wasTried={wasTried} />
        <TextField
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first text
          autoFocus
          label={`${t('Contract name')} *`}
          placeholder={t('e.g., Service Agreement, NDA')}
          {...bind('name')}
        />
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField label={t('Type')} placeholder={t('MSA, NDA, SOW…')} {...bind('type')} />
          <SelectField
            label={t('Status')}
            options={[...UPLOADED_STATUSES].map(([value, { label }]) => ({ value, label: t(label) }))}
            {...bind('status')}
          />
          <TextField label={t('Signer name')} {...bind('signerName')} />
          <TextField
            type="email"
            label={form.status === 'sent' ? `${t('Signer email')} *` : t('Signer email')}
            error={
              lacksSignerEmail(form) &&
              t('A valid signer email is required before this contract can be sent for signature.')
            }
            {...bind('signerEmail')}
          />
        </div>
        <TextAreaField rows={2} label={t('Notes')} {...bind('notes')} />
        <DialogFooter>
          <Button type="button" variant="outline" onClick={cancel}>
            {t('Cancel')}
          </Button>
          <Button disabled={saving.isBusy || upload.isBusy || lacksSignerEmail(form)}>
            {saving.isBusy ? t('Saving…') : saveLabel}
          </Button>
        </DialogFooter>
      </form>
    </TitledDialog>
  )
}
