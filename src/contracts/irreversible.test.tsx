import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { DeleteCopyDialog, DeleteDraftDialog } from './copies/deleteDialogs'
import { ResendInvitationDialog } from './copies/invitationDialogs'
import { SendSignedCopyDialog } from './copies/SendSignedCopyDialog'
import type { CopyDialogProps } from './copies/sentCopy'
import { useContractChanges } from './earlier/library/useUploadedContracts'
import { sampleCopy } from './library/testing/sampleCopy'

const ID = 'a'.repeat(24)

/** What a dialog about a sent copy gets. It notes each change with what it is about. */
function about(note: (line: string) => void): CopyDialogProps {
  const changes = new Proxy(
    {},
    {
      get: (_, name: string) => async (copy: { id: string } | string, detail: unknown) => {
        const id = typeof copy === 'string' ? copy : copy.id
        note([name, id, ...(Array.isArray(detail) ? detail : [])].join(' '))
        return { queued: 1, skipped: 0 }
      },
    },
  )
  const api = { readCopyDeleteEligibility: async () => ({ deletable: true }) }
  return { copy: sampleCopy('c1'), api, changes, onClose: () => {} } as never
}

walkQuestions({
  'delete a sent contract': {
    shows: (note) => <DeleteCopyDialog {...about(note)} />,
    steps: [],
    no: 'Cancel',
    yes: 'Delete copy',
    sends: ['deleteCopy c1'],
  },
  'delete a template': {
    shows: (note) => (
      <DeleteDraftDialog
        {...about(note)}
        draft={{ status: 'ready', template: { id: 't1', title: 'Lease', templateRevision: 1 } } as never}
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Delete',
    sends: ['deleteDraft t1'],
  },
  'invite the signers again': {
    shows: (note) => <ResendInvitationDialog {...about(note)} />,
    steps: [],
    no: 'Cancel',
    yes: 'Resend invitation',
    sends: ['resendCopy c1'],
  },
  'send a signed contract': {
    shows: (note) => <SendSignedCopyDialog {...about(note)} />,
    steps: [],
    no: 'Cancel',
    yes: 'Send signed copy',
    sends: ['sendSignedCopy c1 ada@example.com'],
  },
  'delete an uploaded contract': {
    shows: () =>
      asking(({ askToDelete }) => askToDelete({ id: ID, name: 'Lease' } as never), useContractChanges),
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /entities/contract/${ID}`],
  },
})
