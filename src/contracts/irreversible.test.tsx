import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { DeleteCopyDialog, DeleteDraftDialog } from './copies/deleteDialogs'
import { ResendInvitationDialog } from './copies/invitationDialogs'
import { ContractAmendmentsDialog } from './copies/proposals/ContractAmendmentsDialog'
import { ContractLinkRenewDialog } from './copies/renewal/ContractLinkRenewDialog'
import { SendSignedCopyDialog } from './copies/SendSignedCopyDialog'
import type { CopyDialogProps } from './copies/sentCopy'
import { useContractChanges } from './earlier/library/useUploadedContracts'
import { ContractEditor } from './editor/state/ContractEditor'
import { sampleCopy } from './library/testing/sampleCopy'
import { ContractBatchSendPanel } from './sending/ContractBatchSendPanel'

const ID = 'a'.repeat(24)
/**
 * The choice of how to send, found by its full label, so it has to match the words on the screen.
 */
const SHARED = 'One shared copy Everyone signs the same document, each in a role of their own.'
/**
 * Just enough of a template for the send panel to open: one page, one signer, no fields.
 */
const TEMPLATE = {
  templateId: 't1',
  templateRevision: 1,
  name: 'Lease',
  document: { pages: [{}] },
  recipients: [{ id: 'client', name: 'Client', kind: 'signer', order: 1 }],
  fields: [],
  settings: {},
}

/** What a dialog about a sent copy gets. It notes each change with what it is about. */
function about(note: (line: string) => void): CopyDialogProps {
  // Any method that a dialog asks for exists here and notes its own name, so a call to the wrong
  // one shows up in the comparison.
  const changes = new Proxy(
    {},
    {
      get: (_, name: string) => async (copy: { id: string } | string, detail: unknown) => {
        // Some changes take the whole copy and others only its id; both give the same line.
        const id = typeof copy === 'string' ? copy : copy.id
        note([name, id, ...(Array.isArray(detail) ? detail : [])].join(' '))
        // Holds the counts for changes that report how many messages were queued or skipped.
        return { queued: 1, skipped: 0 }
      },
    },
  )
  // The delete dialog asks the platform first whether the copy may go; here it always may.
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
    // The line names the template `t1` and not the copy `c1` that `about` also passes in.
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
  'renew the link of a signer': {
    shows: (note) => (
      <ContractLinkRenewDialog
        title="Lease"
        copies={[sampleCopy('c1')]}
        api={{ renewCopyLink: async (id: string) => note(`renew ${id}`) } as never}
        timeZone="UTC"
        onClose={() => {}}
      />
    ),
    steps: [],
    no: 'Cancel',
    yes: 'Send new link',
    sends: ['renew c1'],
  },
  'give up new amendments': {
    // `api` and `onClose` come after the spread to replace those of `about`. Nothing is sent in
    // this case: closing is what loses the text, so closing is what gets noted.
    shows: (note) => (
      <ContractAmendmentsDialog
        {...about(note)}
        api={{ getHostProposals: async () => ({ amendments: '', proposals: [], nextCursor: null }) } as never}
        onClose={() => note('close')}
      />
    ),
    steps: [['Amendment wording', 'No pets'], 'Cancel'],
    no: 'Keep editing',
    yes: 'Discard changes',
    sends: ['close'],
  },
  'give up a contract before it is sent': {
    // Picking a way to send gives the panel something to lose; only then is closing it worth a
    // question.
    shows: (note) => (
      <ContractBatchSendPanel
        adapters={
          {
            getTemplate: async () => TEMPLATE,
            listTemplates: async () => ({ items: [], nextCursor: null }),
            listFolders: async () => [],
          } as never
        }
        host={{ identityKey: 'user:u1', name: 'Hana', email: 'hana@x.org' }}
        accountId="u1"
        templateId="t1"
        onSent={() => {}}
        onClose={() => note('close')}
      />
    ),
    steps: [SHARED, 'Close'],
    no: 'Keep editing',
    yes: 'Discard changes',
    sends: ['close'],
  },
  'replace a PDF on which fields are placed': {
    // There is no dialog to render: the editor itself asks, so the call is run inside `asking`.
    shows: (note) =>
      asking(() => {
        const pages = [{ width: 600, height: 800 }]
        const document = { storageKey: 'stored', sha256: 'a'.repeat(64), pages }
        const editor = new ContractEditor({ initialTemplate: { document } })
        // Puts a text field on the first page, since the question is about a PDF that already has
        // fields.
        editor.place('text', 0)
        // Replaced before `choosePdf` runs, so agreeing writes a line and uploads nothing.
        editor.upload = async (file) => note(`upload ${file?.name}`)
        return editor.choosePdf(new File([], 'new.pdf'))
      }),
    no: 'Keep it',
    yes: 'Replace PDF',
    sends: ['upload new.pdf'],
  },
  'delete an uploaded contract': {
    // `note` is not used here. The hook makes its own request, and the expected line is that
    // request with its method and path.
    shows: () =>
      asking(({ askToDelete }) => askToDelete({ id: ID, name: 'Lease' } as never), useContractChanges),
    no: 'Keep it',
    yes: 'Delete',
    sends: [`DELETE /entities/contract/${ID}`],
  },
})
