/*
 * Words the toasts about going live, failing and going off air. Callers pass a cause or an action,
 * which selects the sentences from a table; these are translated when the toast is shown. The
 * texts name destinations where they can and fall back to a general sentence. Only the off-air
 * message reads the studio's state, to find out whether someone is watching and what the end means
 * for them.
 */
import { describeFailure } from '@/components/actions/useAction'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { webinarViewersOf } from '../../panels/people/webinarViewers'
import { heldEventOf } from '../../session/heldEvent'
import type { Studio } from '../../state/Studio'
import type { LiveStreamDestination, StreamStartRequest } from './streamDestination'

const NAMED_AT_MOST = 3

const NAMED = {
  start: text(
    '{names} did not confirm a live connection. Check the stream key and server URL before retrying.',
  ),
  prelaunch: text(
    '{names} did not confirm a live connection. Check the stream key and server URL in streaming settings.',
  ),
  update: text(
    '{names} did not confirm live after the stream update. Check the stream keys and server URLs before retrying.',
  ),
}

/**
 * Taken from the table, so a new cause has to come with its sentence. describeUnnamed treats a
 * cause that it doesn't test for as 'prelaunch'.
 */
export type AttentionCause = keyof typeof NAMED

/** The sentence for destinations that have no name. */
function describeUnnamed(cause: AttentionCause, started: number, count: number): string {
  if (cause === 'start')
    return translate(
      'One or more destinations did not confirm a live connection. Check the streaming settings before retrying.',
    )
  if (cause === 'update')
    return translate(
      'One or more destinations did not confirm live after the stream update. Check the streaming settings before retrying.',
    )
  // Only the prelaunch sentence uses the numbers. With 2 started and 1 left over it takes the
  // singular text; with 3 left over it takes the plural one.
  return count === 1
    ? translate('Started {started}, but 1 destination needs to be started from the streaming settings.', {
        started,
      })
    : translate(
        'Started {started}, but {count} destinations need to be started from the streaming settings.',
        { started, count },
      )
}

/** Tells the host which destinations didn't go live, although others did. */
export function tellNeedsAttention(
  destinations: readonly StreamStartRequest[],
  cause: AttentionCause,
  startedCount: number,
): void {
  // An entry without a name goes by its platform. Four destinations A to D read "A, B, C": the
  // rest are dropped without a mention, which keeps the toast short. The general sentence is used
  // when no entry has either.
  const names = destinations
    .map(({ name, platform }) => name || platform)
    .filter(Boolean)
    .slice(0, NAMED_AT_MOST)
    .join(', ')
  toast.error(translate('Some destinations need attention'), {
    description: names
      ? translate(NAMED[cause], { names })
      : describeUnnamed(cause, startedCount, destinations.length),
  })
}

export function tellPrelaunchLive(started: readonly LiveStreamDestination[]): void {
  // The first notice found replaces the usual message altogether, count included.
  const notice = started.find((one) => one.notice)?.notice
  if (notice) return void toast(translate(notice))
  const count = started.length
  toast(translate("You're live"), {
    description:
      count === 1
        ? translate('Now broadcasting to 1 preselected destination.')
        : translate('Now broadcasting to {count} preselected destinations.', { count }),
  })
}

const FAILURES = {
  prelaunch: {
    title: text('Streaming setup needs attention'),
    fallback: text('Open the streaming settings and try starting the selected destination again.'),
  },
  stop: {
    title: text('Live Stream Error'),
    fallback: text('Could not stop the live stream. Please try again.'),
  },
  goLive: {
    title: text('Could not go live'),
    fallback: text('Failed to start the broadcast. Try again or configure a custom RTMP destination.'),
  },
}

export function tellStreamFailure(action: keyof typeof FAILURES, error: unknown): void {
  const { title, fallback } = FAILURES[action]
  // The fallback is translated first and handed over for errors that have no description of their
  // own.
  const description = describeFailure(translate, error, translate(fallback))
  toast.error(translate(title), { description, duration: 6_000 })
}

/**
 * Tells the host what the end of a stream means for the viewers in the room. An unplanned one ends only
 * at its outside destinations. The audience of a planned one waits until it goes on.
 */
export function tellOffAir(studio: Studio): void {
  // Without a snapshot there are no participants and no session type, so the viewer list alone
  // decides whether a toast appears.
  const { participants = {}, sessionType } = studio.room.get().snapshot ?? {}
  // Viewers are looked for in two places, and one in either is enough. Participants count only as
  // connected viewers, so hosts and people who have left don't trigger the message.
  const isWatched =
    webinarViewersOf(studio).get().length > 0 ||
    Object.values(participants).some(
      ({ role, connectionState }) => role === 'viewer' && connectionState === 'connected',
    )
  if (!isWatched) return
  // Both are needed: a livestream session with no held event counts as unplanned.
  const isPlanned = sessionType === 'livestream' && heldEventOf(studio).get() !== ''
  toast(translate('You are off air'), {
    description: isPlanned
      ? translate('Viewers wait until you go live again.')
      : translate('Viewers in this room still see and hear you.'),
    duration: 10_000,
  })
}
