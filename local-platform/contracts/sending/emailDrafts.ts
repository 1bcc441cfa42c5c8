import { isDeepStrictEqual } from 'node:util'
import * as read from '@protocol/contracts/readers'
import type { SavedContractTemplate } from '@protocol/contracts/records'
import type { EmailDraft, SendItem, SendResult, SendSettings, SendSetup } from '@protocol/contracts/sending'
import { findColleague } from '../../accounts/users/colleagues'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needTemplate } from '../library/templates'
import { readSent, refuseUnless } from '../refusals'
import { SETUP } from './readSetup'
import { groupIdOf, type Outcome } from './sendByEmail'

/** A send form that was saved, and what has become of sending it. */
interface Draft {
  revision: number
  folderId: string
  setup: SendSetup
  template: SavedContractTemplate
  /** Recorded before any copy is made. */
  attempt: { draftRevision: number; at: string; userId: string } | null
  /** By person id; null until an attempt has ended. */
  outcomes: Record<string, Outcome> | null
  /** Everybody has their copy, and the library no longer lists the draft. */
  isSent: boolean
}

export const EMAIL_DRAFTS = recordKind<Draft>('contract-email-draft')

const SAVE = read.shape({
  setup: SETUP,
  draftId: read.optional(read.recordId),
  draftRevision: read.optional(read.revisionNumber),
})

export function needDraft({ records }: Platform, ownerId: string, draftId: string): Stored<Draft> {
  const draft = records.of(EMAIL_DRAFTS).get(draftId)
  refuseUnless(draft?.ownerId === ownerId, 'template_not_found')
  return draft
}

/** The outcomes in the order of the people. Somebody who was added since the last attempt has no copy yet. */
export function showResult(
  sendId: string,
  settings: SendSettings,
  outcomes: Record<string, Outcome>,
): SendResult {
  const items = settings.people.map(({ id }, index): SendItem => {
    const outcome =
      (Object.hasOwn(outcomes, id) && outcomes[id]) || ({ ok: false, code: 'not_sent_yet' } as const)
    return outcome.ok ? { index, ...outcome, revision: 1, status: 'sent' } : { index, ...outcome }
  })
  const created = items.filter(({ ok }) => ok).length
  return {
    groupId: groupIdOf(sendId, settings),
    total: items.length,
    created,
    failed: items.length - created,
    items,
    sharedCopy: settings.copyType === 'shared',
  }
}

export const hasSenderLeft = (platform: Platform, { ownerId, attempt }: Stored<Draft>): boolean =>
  attempt !== null && !findColleague(platform, ownerId ?? '', attempt.userId)

export function showDraft(platform: Platform, draft: Stored<Draft>, isSending: boolean): EmailDraft {
  const { id, revision, setup, template, attempt, outcomes } = draft
  return {
    draftId: id,
    draftRevision: revision,
    setup,
    template,
    attempt: attempt && {
      draftRevision: attempt.draftRevision,
      at: attempt.at,
      hasSenderLeft: hasSenderLeft(platform, draft),
    },
    result: outcomes && showResult(id, setup, outcomes),
    sending: isSending,
    uncertain: attempt !== null && outcomes === null && !isSending,
  }
}

/** A recorded send may be corrected only when its failures are known, and never where copies exist. */
function mayBecome({ attempt, outcomes, isSent, setup }: Draft, next: SendSetup): boolean {
  if (!attempt) return true
  if (!outcomes || isSent) return false
  const reached = setup.people.filter(({ id }) => outcomes[id]?.ok)
  const termsOf = (one: SendSetup) => [one.templateId, one.templateRevision, one.copyType, one.roleId]
  return (
    reached.length === 0 ||
    (isDeepStrictEqual(termsOf(setup), termsOf(next)) &&
      reached.every((person) => next.people.some((other) => isDeepStrictEqual(person, other))))
  )
}

/** Stores a send form: as a new draft, or as the next revision of the one that it names. */
export function saveDraft(platform: Platform, ownerId: string, sent: unknown): Stored<Draft> {
  const drafts = platform.records.of(EMAIL_DRAFTS)
  const { setup, draftId, draftRevision } = readSent(SAVE, sent, 'invalid_email_draft')
  const known = draftId ? needDraft(platform, ownerId, draftId) : null
  if (known && isDeepStrictEqual(known.setup, setup)) return known
  if (known) {
    refuseUnless(known.revision === draftRevision, 'template_revision_changed')
    refuseUnless(mayBecome(known, setup), 'email_draft_send_locked')
  }
  const template = needTemplate(platform, ownerId, setup.templateId, setup.templateRevision)
  const content = { setup, template, folderId: template.folderId }
  if (!known)
    return drafts.create({ ...content, ownerId, revision: 1, attempt: null, outcomes: null, isSent: false })
  // Taking out the last failed signer finishes the send.
  const isSent = setup.people.length > 0 && setup.people.every(({ id }) => known.outcomes?.[id]?.ok)
  return drafts.update(known.id, { ...content, revision: known.revision + 1, isSent })
}
