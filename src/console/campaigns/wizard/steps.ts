import { CalendarDays, LayoutTemplate, Rocket, Sparkles, UserPlus } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { nextSeriesStart } from '@/dashboard/sessions/series/seriesRule'
import { text } from '@/lib/language/text'
import type { CampaignForm } from '../record/campaign'

export const CAMPAIGN_SETUP_STEPS = [
  { id: 1, title: text('Starting point'), description: text('Pick a campaign type'), icon: Sparkles },
  { id: 2, title: text('Event'), description: text('Name it and set the date'), icon: CalendarDays },
  {
    id: 3,
    title: text('Page and design'),
    description: text('Layout, brand and content'),
    icon: LayoutTemplate,
  },
  { id: 4, title: text('Registration'), description: text('Form and seats'), icon: UserPlus },
  { id: 5, title: text('Review'), description: text('Publish, or keep a draft'), icon: Rocket },
] as const

/** What a step shows and changes. */
export interface StepProps {
  values: CampaignForm
  set: (changes: Partial<CampaignForm>) => void
  errorOf: (field: keyof CampaignForm) => string
}

/** Whether a session is over, so that nobody can come to it any more. A series goes on after each of its meetings. */
export const isSessionOver = (session: AnyRecord): boolean =>
  session.status === 'cancelled' ||
  ((session.status === 'completed' || session.status === 'ended') && nextSeriesStart(session) === null)

/**
 * Whether a campaign can name a session: the one that it names already, or one of the host's own
 * that people can still register for. An on-demand campaign can also name one that has a replay, or
 * will have it soon.
 */
export function isLinkable(
  session: AnyRecord,
  { linked_meeting_id, format }: Pick<CampaignForm, 'linked_meeting_id' | 'format'>,
): boolean {
  if (session.id === linked_meeting_id) return true
  if (session.hostedOnly) return false
  const hasReplay = session.replay_status === 'ready' || session.replay_status === 'processing'
  return !isSessionOver(session) || (format === 'evergreen' && hasReplay && session.status !== 'cancelled')
}

export interface CampaignFault {
  step: number
  field: keyof CampaignForm
  message: string
}

const isCount = (typed: string) => /^\d{0,7}$/.test(typed.trim())

/** The first thing that is wrong with a form, and the step on which it is mended. */
export function findCampaignFault(form: CampaignForm): CampaignFault | null {
  const wholeNumber = text('Enter a whole number, or leave it empty.')
  if (!form.name.trim()) return { step: 2, field: 'name', message: text('Give your campaign a name.') }
  if (!isCount(form.capacity_total)) return { step: 4, field: 'capacity_total', message: wholeNumber }
  if (!isCount(form.seats_threshold_warning))
    return { step: 4, field: 'seats_threshold_warning', message: wholeNumber }
  if (form.replay_available_until && form.replay_available_until <= form.date_time_start)
    return {
      step: 4,
      field: 'replay_available_until',
      message: text('The replay must end after the event starts.'),
    }
  return null
}
