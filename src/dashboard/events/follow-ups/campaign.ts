import { groupOfStatus } from '@/dashboard/registrants/model/registrant'
import { text, type Translate } from '@/lib/language/translate'
import type { EventAttendee } from '../attendees/attendee'

/** What the host writes of a campaign. */
export interface CampaignFields {
  name: string
  target_audience: string
  /** Only stored and shown: "Send Now" sends at once. */
  send_delay_hours: number | null
  email_subject: string
  email_body: string
  include_recording: boolean
  recording_url: string
  include_qa_answers: boolean
  cta_text: string
  cta_url: string
  sync_to_crm: boolean
  crm_tag: string
}

/** An email for one segment of a webinar's registrants. */
export interface FollowUpCampaign extends CampaignFields {
  id: string
  folder_id: string
  /** Only a "draft" can be sent; then it is "sent". */
  status?: string
  sent_count?: number
  sent_at?: string
}

export const NEW_CAMPAIGN: CampaignFields = {
  name: '',
  target_audience: 'all',
  send_delay_hours: 24,
  email_subject: '',
  email_body: '',
  include_recording: true,
  recording_url: '',
  include_qa_answers: false,
  cta_text: '',
  cta_url: '',
  sync_to_crm: true,
  crm_tag: '',
}

interface Audience {
  label: string
  /** The heading above the segment's count. */
  shortLabel: string
  holds: (attendee: EventAttendee) => boolean
}

/** The segments that a campaign can go to. */
export const AUDIENCES: ReadonlyMap<string, Audience> = new Map<string, Audience>([
  ['all', { label: text('All registrants'), shortLabel: text('Total'), holds: () => true }],
  [
    'attended',
    {
      label: text('Attended{#people}'),
      shortLabel: text('Attended{#people}'),
      holds: (one) => one.hasAttended,
    },
  ],
  ['no_show', { label: text('No-shows'), shortLabel: text('No-Show'), holds: (one) => one.isNoShow }],
  [
    'replay_viewer',
    {
      label: text('Replay viewers'),
      shortLabel: text('Replay'),
      holds: (one) => one.hasWatchedReplay && groupOfStatus(one.status) === 'in',
    },
  ],
  [
    'asked_question',
    { label: text('Asked a question'), shortLabel: text('Asked Q'), holds: (one) => one.hasAsked },
  ],
])

/** A segment in the interface's language; an unknown one shows its key. */
export const audienceLabel = (t: Translate, key: string): string => t(AUDIENCES.get(key)?.label ?? key)

/** The people of a segment. Those who wait, cancelled or were turned away are never among them. */
export const recipientsOf = (audience: string, attendees: readonly EventAttendee[]): EventAttendee[] =>
  attendees.filter(
    (one) => one.email !== '' && groupOfStatus(one.status) === 'in' && AUDIENCES.get(audience)?.holds(one),
  )
