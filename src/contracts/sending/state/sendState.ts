import type { ContractObserver, SavedContractTemplate } from '@protocol/contracts/records'
import type { EmailDraft, SendItem, SendPerson, SendSetup } from '@protocol/contracts/sending'
import { fingerprintOf } from '@/lib/api/requestKeys'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { ContractSendApi } from '../../core/api/createContractSendApi'
import { NO_CONTACT } from './sendRules'

/** What the batch send asks of the contracts service. */
export type BatchSendApi = Omit<ContractSendApi, 'availability' | 'sendContract' | 'sendContractGroup'> &
  Pick<ContractManagerApi, 'listFolders'>

export interface SendingHost {
  /** "user:" and the user's id. */
  identityKey: string
  email: string
  name: string
  timeZone?: string
}

export const SEND_STEP = { template: 1, signers: 2, email: 3, review: 4 } as const

export interface BatchSendState {
  setup: SendSetup
  template: SavedContractTemplate | null
  /** The server's last word on this send. */
  draft: EmailDraft | null
  /** The fingerprint of the setup as it was last saved, or as it began. */
  baseline: string
  /** What became of the template since the setup was made for it. */
  block: 'changed' | 'unavailable' | null
  /** The signer whose name and address are being edited. */
  editing: (ContractObserver & { id: string }) | null
  activity: 'restoring' | 'loading' | 'uploading' | 'saving' | 'sending' | null
  /** Wrong inputs are marked once the host has tried to go on. */
  wasValidated: boolean
  /** Sentences for the translator. A fatal one replaces the form. */
  status: string | null
  error: string | null
  fatal: string | null
}

export const newSendState = (host: SendingHost): BatchSendState => ({
  setup: {
    step: SEND_STEP.template,
    templateId: '',
    templateRevision: 0,
    roleId: '',
    people: [],
    newPerson: { id: crypto.randomUUID(), roleId: '', ...NO_CONTACT },
    copyType: 'separate',
    shared: {},
    sequential: false,
    expiry: null,
    fromName: host.name,
    fromEmail: host.email,
    subject: 'Please review and sign {{contract_name}}',
    message: '',
    notifyHost: true,
    teamAssignments: {},
    redirect: false,
    url: '',
    target: 'same',
    files: [],
    observers: [],
    observerDraft: NO_CONTACT,
  },
  template: null,
  draft: null,
  baseline: '',
  block: null,
  editing: null,
  activity: null,
  wasValidated: false,
  status: null,
  error: null,
  fatal: null,
})

export const isChanged = ({ setup, baseline }: BatchSendState): boolean => fingerprintOf(setup) !== baseline

export const hasUnsavedWork = (state: BatchSendState): boolean =>
  state.template !== null && (state.editing !== null || isChanged(state))

/** What a recorded send still allows. Nothing may change while nobody knows what it did. */
export function locksOf({ draft }: BatchSendState) {
  const result = draft?.result
  const isCorrectable = Boolean(result?.failed) && !draft?.uncertain && !draft?.sending
  const isFrozen = Boolean(draft?.attempt) && !isCorrectable
  const isLocked = isFrozen || Boolean(result?.created)
  return { isFrozen, isLocked, isRemovalLocked: isFrozen || (isLocked && result?.sharedCopy === true) }
}

/**
 * What became of a person in the recorded send. Its items are numbered by the saved order of
 * people, which may have changed since.
 */
export function outcomeOf({ draft }: BatchSendState, { id }: SendPerson): SendItem | undefined {
  const position = draft?.setup.people.findIndex((person) => person.id === id)
  return draft?.result?.items.find(({ index }) => index === position)
}
