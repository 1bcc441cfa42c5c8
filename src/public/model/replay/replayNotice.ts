import { text } from '@/lib/language/text'
import { effectiveReplayStatus, type ReplayStatus } from './replayState'

/** Why there is nothing to watch. Who comes after the last day reads that there was a replay. */
export const noReplayText = ({ is_replay_over: isOver }: { is_replay_over: boolean }): string =>
  isOver ? text('The replay is no longer available.') : text('A replay is not available for this event.')

/** What visitors of an ended webinar read, by how its replay is reached and how far it is. */
export const REPLAY_NOTICE_TEXTS = {
  gated: {
    ready: text('This webinar has ended. Register below to access the replay.'),
    processing: text('This webinar has ended. Register below and check this page for replay updates.'),
    unavailable: text('This webinar has ended.'),
  },
  gatedClosed: {
    ready: text(
      'This webinar has ended. Registered attendees can watch the replay: use the email you registered with.',
    ),
    processing: text(
      'This webinar has ended. The replay is being prepared. Registered attendees can check this page for updates.',
    ),
    unavailable: text('This webinar has ended.'),
  },
  registered: {
    ready: text("You're registered. Watch the replay below."),
    processing: text("You're registered. The replay is being prepared. Check this page for updates."),
    unavailable: text("You're registered. Replay access details will appear here if available."),
  },
  open: {
    ready: text('This webinar has ended. Watch the replay below.'),
    processing: text('This webinar has ended. The replay is being prepared. Check this page for updates.'),
    unavailable: text('This webinar has ended.'),
  },
} as const satisfies Record<string, Record<ReplayStatus, string>>

export function replayNoticeText(
  status: unknown,
  access: unknown,
  shareToken: unknown = '',
  signupOpen: unknown = true,
): string {
  const gated = signupOpen === false ? 'gatedClosed' : 'gated'
  const group = access === 'registration' ? gated : 'open'
  return REPLAY_NOTICE_TEXTS[group][effectiveReplayStatus(status, access, shareToken)]
}

/** The same for somebody who is registered. */
export const registeredReplayNoticeText = (
  status: unknown,
  access: unknown,
  shareToken: unknown = '',
): string => REPLAY_NOTICE_TEXTS.registered[effectiveReplayStatus(status, access, shareToken)]
