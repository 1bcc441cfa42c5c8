import { type AnyRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readLeadCapture } from '@/elements/records/lead-form/leadCapture'
import { text } from '@/lib/language/text'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { isOfWorkspace } from '../../contracts/element/storedContracts'
import { containing, mentioning } from '../../ground/storage/conditions'
import { MADE_BY_HAND, recordKind } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { isMakerUnknown, needPatientsTrust } from '../../services/connections/integrators'
import { ELEMENTS } from '../elements/libraryRecords'
import type { EntityWrite } from '../entities/entityWrites'

/**
 * The people who first sent a workspace's answers to an address. Unknown for those of earlier
 * versions.
 */
export const FORM_WEBHOOKS = recordKind<{ url: string; createdBy?: string }>(
  'form-webhook',
  ['url'],
  MADE_BY_HAND,
)

const findMaker = ({ records }: Pick<Platform, 'records'>, ownerId: string | null, url: string) =>
  records.of(FORM_WEBHOOKS).find({ ownerId, url })

/**
 * Whether a webhook is paused because it would get patients' answers, and nobody at the clinic is
 * known to be responsible for it.
 * Only forms in the library can set this person. It also counts for forms on stage that came from
 * elsewhere.
 */
export const isRestingWebhook = (platform: Platform, ownerId: string | null, url: string): boolean =>
  isMakerUnknown(platform, findMaker(platform, ownerId, url) ?? { ownerId })

const webhookOf = (form: AnyRecord | undefined | null): string =>
  form?.type === 'lead_capture' ? readLeadCapture(recordOf(form.data)).submitBehavior.webhookUrl.trim() : ''

/**
 * Stores the webhooks of forms from earlier versions. Nobody is known to be responsible for them.
 */
export function adoptFormWebhooks(platform: Pick<Platform, 'records'>): void {
  const { records } = platform
  for (const form of records.of(ELEMENTS).list({ data: containing('webhookUrl":"http') })) {
    const [{ ownerId }, url] = [form, webhookOf(form)]
    if (url && !findMaker(platform, ownerId, url)) records.of(FORM_WEBHOOKS).create({ ownerId, url })
  }
}

/**
 * Whether another form of the workspace already sends answers there. A copy of it then gives them
 * to nobody new.
 */
const isKnownWebhook = (
  { records }: Pick<Platform, 'records'>,
  ownerId: string | null,
  webhook: string,
): boolean =>
  records
    .of(ELEMENTS)
    .list({ ownerId, type: 'lead_capture', id: mentioning(webhook) })
    .some((form) => webhookOf(form) === webhook)

/**
 * In a clinic, a form's webhook needs the same rights as other integrations, because it gets
 * patients' answers.
 * The owner is told of each new one: somebody else may have used an open session to add it, and a
 * colleague may leave later.
 */
export function needWebhookToStore(
  { platform, caller, stored }: Pick<EntityWrite, 'platform' | 'caller' | 'stored'>,
  content: AnyRecord,
): void {
  // Reads the webhook like the stage does, because the settings may have other names or places, and
  // the request may contain only some of them.
  const webhookIn = (form: AnyRecord) => webhookOf(normalizeStageElement(form as StageElement))
  const webhook = webhookIn({ ...stored, ...content })
  if (!webhook || (stored && webhook === webhookIn(stored))) return
  const { accountId: ownerId, user } = caller
  const known = findMaker(platform, ownerId, webhook)
  // A known webhook needs no check, even if it is paused: a person who copies or saves the form may
  // not know about it. It is resumed with the other integrations.
  // If no form has the webhook any more, it was removed. The person who adds it again becomes
  // responsible for it.
  if (known && isKnownWebhook(platform, ownerId, webhook)) return
  needPatientsTrust(platform, caller)
  const { records } = platform
  if (known) records.of(FORM_WEBHOOKS).update(known.id, { createdBy: user.id })
  else records.of(FORM_WEBHOOKS).create({ ownerId, url: webhook, createdBy: user.id })
  sendSecurityNotice(platform, records.of(USERS).need(ownerId), {
    subject: 'A form sends its answers to a new address',
    lines: [`What people fill in at one of your forms now also goes to ${webhook}.`],
  })
}

/**
 * The answers to a form belong to the room's owner. So co-hosts from outside the workspace can't
 * show a form that sends them to another address.
 */
export function needKnownWebhook(
  caller: RoomCaller,
  shown: StageElement | undefined,
  element: StageElement,
): void {
  const webhook = webhookOf(element)
  if (webhook === '' || isOfWorkspace(caller) || webhook === webhookOf(shown)) return
  if (isKnownWebhook(caller.live.platform, caller.room.ownerId, webhook)) return
  throw new Denied(
    'not_allowed',
    text('A guest cannot show a form that sends answers to a webhook. Remove its webhook first.'),
  )
}
