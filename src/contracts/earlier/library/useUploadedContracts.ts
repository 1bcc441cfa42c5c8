/*
 * Reads the account's uploaded contracts through one query and changes them through actions for
 * sending, saving and deleting. The requests behind those actions pass through `refreshAfter`,
 * which marks that query as out of date once they settle, whether they succeeded or failed. Saving
 * an existing contract reads the stored record again first and builds the update from it. A save
 * that turns a contract to sent goes on to start the sending action with the record that the save
 * returned.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { apiClient } from '@/lib/api/apiClient'
import { requestJson } from '@/lib/api/requestJson'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { askBeforeClosing } from '@/lib/guards/askBeforeClosing'
import { text, useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import {
  buildContractRecord,
  type ContractForm,
  readUploadedContract,
  type UploadedContract,
} from './uploadedContract'

const QUERY_KEY = ['contracts']

/** The account's uploaded contracts as they are stored, the latest signed first. */
export const useContractRecords = () =>
  useQuery({ queryKey: QUERY_KEY, queryFn: () => apiClient.entities.Contract.list<AnyRecord>('-signedAt') })

/** Has the platform make a signer's link and mail it. */
async function sendLocalSignatureLink(contractId: string, signerName: string, signerEmail: string) {
  const answer = await requestJson('/contract/local-signature/send', {
    method: 'POST',
    body: { contractId, signerName, signerEmail },
    fallbackText: text('Could not send signer link ({status})'),
  })
  // The fields are taken from `data` where the answer has one, and otherwise from the answer
  // itself. Anything but a literal `true` counts as no email sent, so the toast then speaks only
  // of a created link.
  const { signerUrl, emailSent } = recordOf(answer.data ?? answer)
  return { signerUrl: textOf(signerUrl), emailSent: emailSent === true }
}

/** Saving, sending and deleting uploaded contracts. Each tells how it went, and reads the list again. */
export function useContractChanges() {
  const t = useTranslation()
  const queryClient = useQueryClient()
  const [latestLink, setLatestLink] = useState('')
  const { Contract } = apiClient.entities
  const { deletedId, find } = useDeletedRecord()
  // Also after a refusal: it may mean that the contract has been signed meanwhile.
  const refreshAfter = <Answer>(request: Promise<Answer>) =>
    request.finally(() => void queryClient.invalidateQueries({ queryKey: QUERY_KEY }))

  const sending = useAction(
    async ({ id, signerName, signerEmail }: UploadedContract) => {
      const { signerUrl, emailSent } = await askBeforeClosing(() =>
        refreshAfter(sendLocalSignatureLink(id, signerName, signerEmail)),
      )
      // Kept before copying is tried, so the caller can still show the link when the clipboard
      // refuses it.
      setLatestLink(signerUrl)
      if (await copyTextWithFallback(signerUrl))
        toast.success(emailSent ? t('Signer link sent and copied.') : t('Signer link created and copied.'))
      else toast.success(emailSent ? t('Signer link sent.') : t('Signer link created.'))
    },
    { failed: t('Could not create signer link.') },
  )

  /** A colleague may have taken the contract back, or replaced its document or its signer, since it was opened. */
  async function change(form: ContractForm, opened: UploadedContract) {
    const stored = await find(opened.id, Contract.get<AnyRecord>(opened.id))
    const newest = stored ? readUploadedContract(stored) : opened
    // `newest` is also the base for the signers: name and email are written over its first signer,
    // whose other fields stay, and further signers follow unchanged. Passing `opened` there would
    // write back an older signature state.
    const record = buildContractRecord(layEditsOver<ContractForm>(newest, form, opened), newest)
    return Contract.update<AnyRecord>(opened.id, record)
  }

  const saving = useAction(
    async (form: ContractForm, opened?: UploadedContract) => {
      // A contract known to be deleted can't be updated, so its form is saved as a new one.
      const existing = opened?.id === deletedId ? undefined : opened
      const saved = await askBeforeClosing(() =>
        refreshAfter(
          existing ? change(form, existing) : Contract.create<AnyRecord>(buildContractRecord(form)),
        ),
      )
      toast.success(existing ? t('Contract updated.') : t('Contract added.'))
      // The link goes out only on the step to sent: draft to sent mails it, saving a sent contract
      // again does not. The saved record is read because a new contract has its id only there. The
      // save doesn't wait for the sending, which reports its own failure.
      if (form.status === 'sent' && existing?.status !== 'sent') void sending.run(readUploadedContract(saved))
    },
    { failed: t('Could not save contract.') },
  )

  const deleting = useAction((id: string) => refreshAfter(Contract.delete(id)), {
    done: t('Contract deleted.'),
    failed: t('Could not delete contract.'),
  })

  async function askToDelete({ id, name }: UploadedContract) {
    // A contract without a name leaves an empty first entry; the join then begins with a space,
    // which `trim` removes.
    const lines = [
      name && t('"{name}" will be permanently removed.', { name }),
      t('The attached file stays stored with your account.'),
    ]
    const question = {
      title: text('Delete contract?'),
      description: lines.join(' ').trim(),
      confirmLabel: text('Delete'),
    }
    if (await confirmDialog({ ...question, tone: 'danger', icon: 'trash' })) await deleting.run(id)
  }

  return { latestLink, sending, saving, askToDelete }
}
