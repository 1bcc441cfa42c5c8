/*
 * Registers the HTTP routes with which a contract manager sends contracts by email, from a saved
 * draft or directly in one request. Both ways prepare the template, check the send, add signature
 * pages, ask again whether the caller may still send, and then make the copies. A draft keeps its
 * attempt and outcomes in its own record, while a direct send is remembered under its request key,
 * so a repeated request gets the first answer. The other routes give the form its sender address,
 * past recipients and attachments.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isMailboxAddress } from '@protocol/contracts/formats'
import * as read from '@protocol/contracts/readers'
import {
  ADDED_PAGE_ROLE_PREFIX,
  CONTRACT_ATTACHMENT_MAX_BYTES,
  type PastRecipients,
  type SendSettings,
} from '@protocol/contracts/sending'
import { listOf, recordOf, textOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { upTo } from '../../ground/http/bodyLimits'
import { normalizeEmail } from '../../ground/http/fields'
import { digestOf } from '../../ground/oneTimeSecrets'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { mayLookInto } from '../../workspace/rooms/pastMeetings'
import { prepareTemplate } from '../library/documents'
import { needTemplate } from '../library/templates'
import { readSent, type RefusalCode, refusal, refuseUnless } from '../refusals'
import {
  bytesOf,
  findAnswer,
  headerOf,
  keyedByManager,
  LARGE_JSON,
  needContractManager,
  once,
  paramOf,
} from '../requests'
import { keepAttachment } from './attachments'
import { EMAIL_DRAFTS, hasSenderLeft, needDraft, saveDraft, showDraft, showResult } from './emailDrafts'
import { SETUP } from './readSetup'
import { carryOutSend, checkEmailSend, withSignaturePages } from './sendByEmail'

/**
 * Counts sessions before those without a reachable person are dropped, so an answer may hold
 * fewer.
 */
const PAST_SESSIONS = 20

function draftRoutes(api: FastifyInstance, platform: Platform) {
  const drafts = platform.records.of(EMAIL_DRAFTS)
  /** The drafts whose send is running. */
  const running = new Set<string>()
  // Whether a send is running is known in memory alone. After a restart no draft counts as
  // running, though its stored attempt is still there.
  const show = (caller: Caller, id: string) =>
    showDraft(platform, needDraft(platform, caller.accountId, id), running.has(id))

  // Takes a function instead of a caller because the right to send is checked twice: at the start,
  // and again after the wait for the pages.
  async function sendDraft(needSender: () => Caller, id: string, draftRevision: unknown) {
    const caller = needSender()
    const draft = needDraft(platform, caller.accountId, id)
    // The revision is compared first, so an outdated page is refused even if the draft has been
    // sent. With the right revision a sent draft returns quietly, and a repeat after a lost answer
    // mails nobody again.
    refuseUnless(draft.revision === draftRevision, 'template_revision_changed')
    if (draft.isSent) return
    refuseUnless(!running.has(id), 'email_send_in_progress')
    // Without an earlier attempt, whoever manages the account's contracts may send. After one that
    // did not finish the draft, its user has to go on, unless that user has left.
    const isSendersOwn = !draft.attempt || draft.attempt.userId === caller.user.id
    refuseUnless(isSendersOwn || hasSenderLeft(platform, draft), 'email_draft_sender_changed')
    // Throws before the attempt is written, so a refused setup leaves the draft as it was.
    const checked = checkEmailSend(platform, caller, id, draft.setup)
    const attempt = { draftRevision: draft.revision, at: platform.clock.isoNow(), userId: caller.user.id }
    drafts.update(id, { attempt, outcomes: null })
    // There is no `await` between the look into `running` above and this line, so two requests
    // cannot both get past that check.
    running.add(id)
    try {
      const send = await withSignaturePages(platform, checked)
      needSender()
      // Copies and outcomes are stored in one transaction, so the draft cannot disagree with the
      // copies that exist. If one of two signers fails, `isSent` stays false and the draft can be
      // corrected and sent again.
      platform.records.transaction(() => {
        const outcomes = carryOutSend(platform, send)
        drafts.update(id, { outcomes, isSent: Object.values(outcomes).every(({ ok }) => ok) })
      })
    } catch (error) {
      // Copies are made all together or not at all, so this attempt has changed nothing.
      drafts.update(id, { attempt: draft.attempt, outcomes: draft.outcomes })
      throw error
    } finally {
      running.delete(id)
    }
  }

  api.get('/email-drafts/:id', (request) =>
    show(needContractManager(platform, request), paramOf(request, 'id')),
  )

  api.post('/email-drafts', LARGE_JSON, (request) => {
    const caller = needContractManager(platform, request)
    const keyed = keyedByManager(request, caller, recordOf(request.body).requestKey)
    // Just the id is remembered under the request key. The draft itself is read anew, so a
    // repeated save shows its present state.
    return show(
      caller,
      once(platform, keyed, () => saveDraft(platform, caller.accountId, request.body).id),
    )
  })

  api.post('/email-drafts/:id/send', async (request) => {
    const id = paramOf(request, 'id')
    const { accountId } = needContractManager(platform, request)
    // Preparing is awaited, and the draft may change meanwhile. Therefore `sendDraft` looks up
    // caller and draft again instead of taking those read here.
    await prepareTemplate(platform, accountId, needDraft(platform, accountId, id).setup.templateId)
    await sendDraft(() => needContractManager(platform, request), id, recordOf(request.body).draftRevision)
    return show(needContractManager(platform, request), id)
  })
}

/** The settings of a send without a draft. Its people take the template's signer roles in order, unless they name one. */
function readSendRequest(
  platform: Platform,
  { accountId }: Caller,
  body: unknown,
  copyType: SendSettings['copyType'],
) {
  const sent = recordOf(body)
  const { recipients, settings } = needTemplate(platform, accountId, textOf(sent.templateId))
  const roleIds = recipients.filter(({ kind }) => kind === 'signer').map(({ roleId }) => roleId)
  // With two signer roles and three people who name no role, the first two get those roles, and
  // the third gets the prefix followed by 2. The person's own fields are spread last, so a given
  // `roleId` or `id` wins.
  const people = listOf(sent.people).map((person, index) => ({
    roleId: roleIds[index] ?? `${ADDED_PAGE_ROLE_PREFIX}${index}`,
    id: String(index),
    ...recordOf(person),
  }))
  // The body may override these defaults, but not `copyType`, which is spread after it and depends
  // on the route.
  const defaults = { roleId: roleIds[0], sequential: settings.sequential }
  return readSent(
    SETUP,
    { ...defaults, ...sent, people, copyType, expiry: sent.expiresAt },
    'invalid_send_request',
  )
}

async function sendDirectly(platform: Platform, request: FastifyRequest, copyType: SendSettings['copyType']) {
  const { templateId, requestKey } = recordOf(request.body)
  await prepareTemplate(platform, needContractManager(platform, request).accountId, templateId)
  const caller = needContractManager(platform, request)
  const keyed = keyedByManager(request, caller, requestKey)
  // Looked up before the settings are read, so a repeat gets its first answer even if the same
  // settings would be refused by now.
  const earlier = findAnswer<ReturnType<typeof showResult>>(platform, keyed)
  if (earlier) return earlier
  // Derived from user and key, so overlapping requests with the same key work under the same id.
  const sendId = digestOf(`${caller.user.id} ${String(keyed.key)}`).slice(0, 24)
  const settings = readSendRequest(platform, caller, request.body, copyType)
  const send = await withSignaturePages(platform, checkEmailSend(platform, caller, sendId, settings))
  // Adding pages takes a while, in which the sender may have left the workspace.
  needContractManager(platform, request)
  // Two requests with one key may both have found no earlier answer while pages were being added.
  // `once` settles here which of them makes the copies.
  return once(platform, keyed, () => showResult(sendId, settings, carryOutSend(platform, send)))
}

function listPastRecipients(platform: Platform, caller: Caller, roomKey: string): PastRecipients {
  const { records } = platform
  const ownerId = caller.accountId
  const roomId = findRoomRecord(platform, roomKey)?.id ?? ''
  // A room that the caller may not look into gives an empty list instead of an error.
  if (!mayLookInto(platform, caller, roomId)) return { sessions: [] }
  const listing = { orderBy: 'order', descending: true, limit: PAST_SESSIONS } as const
  const sessions = records.of(SAVED_SESSIONS).list({ ownerId, roomId }, listing)
  return {
    sessions: sessions.flatMap(({ sessionId, name, startedAt, participants }) => {
      const reachable = participants.filter(({ email }) => isMailboxAddress(email))
      // An address that occurs twice gives one person: the later entry replaces the earlier one
      // but keeps its place in the list.
      const people = new Map(
        reachable.map((one) => [normalizeEmail(one.email), read.pickFields(one, ['name', 'email'])]),
      )
      return people.size > 0
        ? {
            sessionId,
            title: name,
            startedAt: new Date(startedAt).toISOString(),
            people: [...people.values()],
          }
        : []
    }),
  }
}

function attachmentNameOf(request: FastifyRequest): string {
  try {
    // Malformed escapes, such as a lone percent sign, make the decoding throw, which becomes a
    // refusal of the attachment.
    return decodeURIComponent(headerOf(request, 'x-contract-attachment-name'))
  } catch {
    throw refusal('invalid_attachment')
  }
}

/** Sending by email: drafts, direct sends, and what the form picks from. */
export function sendRoutes(api: FastifyInstance, platform: Platform) {
  draftRoutes(api, platform)

  api.post('/send-group', LARGE_JSON, (request) => sendDirectly(platform, request, 'separate'))

  api.post('/send', LARGE_JSON, (request) =>
    sendDirectly(platform, request, 'shared').then(({ items: [item] }) => {
      // A shared send makes one copy for all signers, so its first item is the whole answer. A
      // failed item turns into an error response with its own code.
      if (!item?.ok) throw refusal((item?.code ?? 'invalid_send_request') as RefusalCode)
      return read.pickFields(item, ['copyId', 'revision', 'status'])
    }),
  )

  // The platform verifies no address but the one that a user signs in with.
  api.get('/senders', (request) => {
    const { email } = needContractManager(platform, request).user
    return { default: email, senders: [email] }
  })

  api.get('/recipients', (request) =>
    listPastRecipients(
      platform,
      needContractManager(platform, request),
      textOf(recordOf(request.query).roomId),
    ),
  )

  api.post('/attachments', upTo(CONTRACT_ATTACHMENT_MAX_BYTES), (request) => {
    const { accountId } = needContractManager(platform, request)
    // Splitting an empty header gives one empty string, which the filter removes, so no selection
    // means no ids.
    const heldIds = headerOf(request, 'x-contract-attachment-selected').split(',').filter(Boolean)
    const upload = { name: attachmentNameOf(request), bytes: bytesOf(request), heldIds }
    return keepAttachment(platform, accountId, upload).then((attachment) => ({ attachment }))
  })
}
