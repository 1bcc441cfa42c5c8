import { recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readLeadCapture } from '@/elements/records/lead-form/leadCapture'
import { text } from '@/lib/language/text'
import { Denied } from '../../live/socket/denied'
import type { Seat } from '../../live/socket/seat'
import { ELEMENTS } from '../elements/libraryRecords'

const webhookOf = (form: { type?: string; data?: unknown } | undefined): string =>
  form?.type === 'lead_capture' ? readLeadCapture(recordOf(form.data)).submitBehavior.webhookUrl.trim() : ''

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
  const forms = live.platform.records.of(ELEMENTS).list({ ownerId: room.ownerId, type: 'lead_capture' })
  if (forms.some((form) => webhookOf(form) === webhook)) return
  throw new Denied(
    'not_allowed',
    text('A guest cannot show a form that sends answers to a webhook. Remove its webhook first.'),
  )
}
