import { type AnyRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readLeadCapture } from '@/elements/records/lead-form/leadCapture'
import { text } from '@/lib/language/text'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { isOfWorkspace } from '../../contracts/element/storedContracts'
import { containing } from '../../ground/storage/conditions'
import { MADE_BY_HAND, recordKind } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import { isMakerUnknown, needPatientsTrust } from '../../services/connections/integrators'
import type { Platform } from '../../platform'
import { ELEMENTS } from '../elements/libraryRecords'
import type { EntityWrite } from '../entities/entityWrites'

/** Who has led a workspace's answers to an address first. Of those that earlier versions stored, nobody knows. */
export const FORM_WEBHOOKS = recordKind<{ url: string; createdBy?: string }>(
  'form-webhook',
  ['url'],
  MADE_BY_HAND,
)

const findMaker = ({ records }: Pick<Platform, 'records'>, ownerId: string | null, url: string) =>
  records.of(FORM_WEBHOOKS).find({ ownerId, url })

/**
 * Whether patients' answers would go to an address for which nobody at the clinic answers. Only forms of the library name
 * one that somebody answers for, wherever else a form on stage has come from.
 */
export const isRestingWebhook = (platform: Platform, ownerId: string | null, url: string): boolean =>
  isMakerUnknown(platform, findMaker(platform, ownerId, url) ?? { ownerId })

const webhookOf = (form: AnyRecord | undefined | null): string =>
  form?.type === 'lead_capture' ? readLeadCapture(recordOf(form.data)).submitBehavior.webhookUrl.trim() : ''

/** Notes the webhooks in forms of earlier versions, as those of an unknown maker. */
export function adoptFormWebhooks(platform: Pick<Platform, 'records'>): void {
  const { records } = platform
  for (const form of records.of(ELEMENTS).list({ data: containing('webhookUrl":"http') })) {
    const [{ ownerId }, url] = [form, webhookOf(form)]
    if (url && !findMaker(platform, ownerId, url)) records.of(FORM_WEBHOOKS).create({ ownerId, url })
  }
}

/** Whether a form of the workspace sends answers there already: a copy of it tells nobody else. */
const isKnownWebhook = (
  { records }: Pick<Platform, 'records'>,
  ownerId: string | null,
  webhook: string,
): boolean =>
  records
    .of(ELEMENTS)
    .list({ ownerId, type: 'lead_capture' })
    .some((form) => webhookOf(form) === webhook)

/**
 * In a clinic, a form's webhook is an integration like any other: it gets what patients answer. Every owner hears of a new
 * one, for an open session is enough to add it, and a colleague may leave later.
 */
export function needWebhookToStore(
  { platform, caller, stored }: Pick<EntityWrite, 'platform' | 'caller' | 'stored'>,
  content: AnyRecord,
): void {
  // As it will be on stage, whatever name or place its settings are written under, and whatever of it is sent now.
  const webhookIn = (form: AnyRecord) => webhookOf(normalizeStageElement(form as StageElement))
  const webhook = webhookIn({ ...stored, ...content })
  if (!webhook || (stored && webhook === webhookIn(stored))) return
  const { accountId: ownerId, user } = caller
  const known = findMaker(platform, ownerId, webhook)
  // One that rests is switched on beside the other integrations: whoever copies or saves a form may not know of it. One that
  // no form has any more was taken out, and whoever brings it back answers for it.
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
 * What people leave in a form belongs to the room's owner. Who only helps to run the room shows no form that hands it on to
 * an address of their own.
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
