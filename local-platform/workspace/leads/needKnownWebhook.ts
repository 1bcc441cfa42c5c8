import { type AnyRecord, recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readLeadCapture } from '@/elements/records/lead-form/leadCapture'
import { text } from '@/lib/language/text'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { Denied } from '../../live/socket/denied'
import type { Seat } from '../../live/socket/seat'
import { needPatientsTrust } from '../../services/connections/integrators'
import type { Platform } from '../../platform'
import { ELEMENTS } from '../elements/libraryRecords'
import type { EntityWrite } from '../entities/entityWrites'

const webhookOf = (form: AnyRecord | undefined | null): string =>
  form?.type === 'lead_capture' ? readLeadCapture(recordOf(form.data)).submitBehavior.webhookUrl.trim() : ''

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

/** In a clinic, a form's webhook is an integration like any other: it gets what patients answer. */
export function needWebhookToStore({ platform, caller, stored }: EntityWrite, content: AnyRecord): void {
  const { type } = stored ?? content
  // As it will be on stage, whatever name or place its settings are written under.
  const webhookIn = (form: AnyRecord | null) =>
    webhookOf(normalizeStageElement({ ...form, type } as StageElement))
  const webhook = webhookIn(content)
  if (!webhook || webhook === webhookIn(stored)) return
  if (!isKnownWebhook(platform, caller.accountId, webhook)) needPatientsTrust(platform, caller)
}

/**
 * What people leave in a form belongs to the room's owner. A guest who helps to run the room shows no form that hands it
 * on to an address of their own.
 */
export function needKnownWebhook(
  { live, room, place }: Seat,
  shown: StageElement | undefined,
  element: StageElement,
): void {
  const webhook = webhookOf(element)
  if (webhook === '' || place.standing || webhook === webhookOf(shown)) return
  if (isKnownWebhook(live.platform, room.ownerId, webhook)) return
  throw new Denied(
    'not_allowed',
    text('A guest cannot show a form that sends answers to a webhook. Remove its webhook first.'),
  )
}
