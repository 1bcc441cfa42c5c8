import { text } from '@/lib/language/text'

/** What one has done to reach a milestone of the digital rewards, by its id. */
export const REWARD_MILESTONE_LABELS = new Map([
  ['total_10', text('10 total digital rewards')],
  ['total_25', text('25 total digital rewards')],
  ['total_50', text('50 total digital rewards')],
  ['total_100', text('100 total digital rewards')],
  ['invite_25', text('25 people invited')],
  ['invite_50', text('50 people invited')],
  ['invite_100', text('100 people invited')],
  ['host_25', text('25 events hosted')],
  ['host_50', text('50 events hosted')],
])
