import { firstField, listOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { statusOf } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { text } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { formatNumericDay } from '@/lib/time/formats'
import { type EventAttendee, readAttendee } from '../attendees/attendee'
import { loadRegistrations } from '../attendees/loadEventRegistrations'
import { type CampaignFields, type FollowUpCampaign, recipientsOf } from './campaign'

interface WebinarQuestion {
  status?: string
  question: string
  answer_text?: string
  answered_at?: string | null
}

const ALREADY_SENT = text('This campaign has already been sent.')
const DELETED = text('This campaign no longer exists.')
const NO_RECIPIENTS = text(
  'No recipients match the selected audience. Add registrants or choose a different segment.',
)

const LINK_IS_CLOSED = text(
  'The recording link in this campaign opens for nobody else now. Switch on the link of the recording, or edit the campaign.',
)

/**
 * Refuses a link to one of the workspace's own recordings that was switched off, or has run out, since
 * it was put into the campaign. Mails can't be taken back.
 */
async function needOpenRecording({ include_recording, recording_url }: CampaignFields): Promise<void> {
  const recordings = toPublicAppUrl('/recording/')
  if (!include_recording || !recording_url.startsWith(recordings)) return
  const [token = ''] = recording_url.slice(recordings.length).split(/[?#]/)
  await requestJson(`/recording/share/${token}`, { token: null }).catch((error: unknown) => {
    // The host may have opened it only for people who sign in.
    if (statusOf(error) === 401) return
    throw statusOf(error) === 404 ? new Error(LINK_IS_CLOSED) : error
  })
}

/** In one pass, so that braces in somebody's name stay as they are. */
const fillPlaceholders = (template: string, { ownName, company }: EventAttendee) =>
  template.replace(/\{\{(name|company)\}\}/g, (_, field) => (field === 'name' ? ownName || 'there' : company))

function describeAnswer({ question, answer_text, answered_at }: WebinarQuestion, index: number): string {
  const when = answered_at ? `   (Answered: ${formatNumericDay(answered_at)})\n` : ''
  return `\n${index + 1}. Q: ${question}\n   A: ${answer_text || 'Answered during the webinar'}\n${when}`
}

/** Mail programs open "shop.example.com" only with its scheme. */
const withScheme = (typed: string) => (parseUrl(typed) ? typed : `https://${typed.trim()}`)

/** One person's email as plain text. */
export function composeFollowUp(
  campaign: CampaignFields,
  recipient: EventAttendee,
  questions: readonly WebinarQuestion[],
): string {
  const answered = questions.filter(({ status }) => status === 'answered')
  return [
    fillPlaceholders(campaign.email_body, recipient),
    campaign.include_recording &&
      campaign.recording_url &&
      `Watch Recording: ${withScheme(campaign.recording_url)}`,
    answered.length > 0 && `--- Your Questions & Answers ---\n${answered.map(describeAnswer).join('')}`,
    campaign.cta_text && campaign.cta_url && `${campaign.cta_text}: ${withScheme(campaign.cta_url)}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

const campaignsThatReached = ({ record }: EventAttendee) =>
  listOf(firstField(record, 'follow_up_campaign_ids', 'followUpCampaignIds'))

/** Whether an earlier send of this campaign has mailed somebody. */
export const wasReached = (attendee: EventAttendee, campaignId: string): boolean =>
  campaignsThatReached(attendee).includes(campaignId)

async function mailAndMark(campaign: FollowUpCampaign, recipient: EventAttendee) {
  const { WebinarQuestion, WebinarRegistration } = apiClient.entities
  const questions =
    campaign.include_qa_answers && recipient.hasAsked
      ? await WebinarQuestion.filter<WebinarQuestion>({
          folder_id: campaign.folder_id,
          asker_email: recipient.email,
        })
      : []
  await integrationsApi.Core.SendEmail({
    to: recipient.email,
    subject: fillPlaceholders(campaign.email_subject, recipient),
    body: composeFollowUp(campaign, recipient, questions),
    // The key is the same in every tab and at every try. So a mail is never sent twice, even if the
    // registration could not be marked.
    requestKey: `follow-up:${campaign.id}:${recipient.id}`,
  })
  const now = new Date().toISOString()
  await WebinarRegistration.update(recipient.id, {
    follow_up_sent: true,
    follow_up_sent_at: now,
    follow_up_email_sent_at: now,
    follow_up_campaign_ids: [...campaignsThatReached(recipient), campaign.id],
  }).catch((error: unknown) => {
    // Somebody may be taken off the list during a long send. The others still get their mails.
    if (statusOf(error) !== 404) throw error
  })
}

/**
 * Mails a campaign to its segment, one person after the other, and returns how many it has reached.
 * Campaign and registrations are read afresh, so a send that stopped half way goes on with those
 * who are left.
 */
export async function sendFollowUpCampaign(
  { id }: Pick<FollowUpCampaign, 'id'>,
  onProgress?: (done: number, total: number) => void,
): Promise<number> {
  const campaigns = apiClient.entities.FollowUpCampaign
  const [campaign] = await campaigns.filter<FollowUpCampaign>({ id })
  if (!campaign) throw new Error(DELETED)
  if (campaign.status === 'sent') throw new Error(ALREADY_SENT)
  await needOpenRecording(campaign)

  const attendees = (await loadRegistrations({ folder_id: campaign.folder_id })).map(readAttendee)
  const left = recipientsOf(campaign.target_audience, attendees).filter((one) => !wasReached(one, id))
  const reached = attendees.filter((one) => wasReached(one, id)).length
  const count = reached + left.length
  if (count === 0) throw new Error(NO_RECIPIENTS)

  for (const [index, recipient] of left.entries()) {
    onProgress?.(reached + index, count)
    await mailAndMark(campaign, recipient)
  }
  await campaigns.update(id, {
    status: 'sent',
    sent_count: count,
    sentCount: count,
    sent_at: new Date().toISOString(),
  })
  return count
}
