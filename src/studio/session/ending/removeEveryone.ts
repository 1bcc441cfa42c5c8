/*
 * Removes everybody but the host and this person from a meeting that stays open. The people come
 * from two lists, the room's snapshot and the media channel's participants, which are merged into
 * one list of targets. After the checks, one kick per target is sent at the same time, and the
 * outcomes are counted once all have settled. A flag kept for the studio covers that span, so that
 * a second press does nothing.
 */
import { firstField, idText } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { PressOutcome } from '@/realtime/room/delivery/sendPressWithDelivery'
import { webinarViewersOf } from '../../panels/people/webinarViewers'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { isEndingForAll } from './endMeetingForAll'

interface RoomPeople {
  agoraParticipants: readonly object[]
  snapshotParticipants: Readonly<Record<string, object>>
  hostAgoraUid?: string | null
  hostParticipantId?: string | null
  localAgoraUid?: string | number | null
  localParticipantId?: string | null
}

/** Everybody but the host and this person, each once, whether the room or only the media channel knows them. */
export function listRemovableParticipants(people: RoomPeople): { participantId: string; agoraUid: string }[] {
  // An id that is not known may come out empty here; the `id &&` in the last filter keeps an empty
  // id from matching a person who lacks one too.
  const spared = [
    people.hostAgoraUid,
    people.hostParticipantId,
    people.localAgoraUid,
    people.localParticipantId,
  ].map(idText)
  // The snapshot's key is written last, so it replaces any `id` of the record itself and serves as
  // the last resort for the uid below.
  const candidates: Record<string, unknown>[] = [
    ...Object.entries(people.snapshotParticipants).map(([key, person]) => ({ ...person, id: key })),
    ...people.agoraParticipants.map((tile) => ({ ...tile })),
  ]
  const targets = candidates
    .filter(
      ({ isHost, isLocal, isScreenShare, kind }) =>
        !isHost && !isLocal && !isScreenShare && kind !== 'screen-share',
    )
    .map((person) => {
      // The names are tried in this order. Somebody whom only the media channel knows has no
      // participant id, so their uid stands in for both.
      const agoraUid = idText(firstField(person, 'agoraUid', 'rawUid', 'uid', 'id'))
      return { participantId: idText(person.participantId) || agoraUid, agoraUid }
    })
    .filter(
      ({ participantId, agoraUid }) =>
        participantId && ![participantId, agoraUid].some((id) => id && spared.includes(id)),
    )
  // A Map keeps the later value for a repeated key. A person with uid 7 in the snapshot and on a
  // tile gives one target, with the tile's ids, at the place of the snapshot's entry.
  return [...new Map(targets.map((target) => [target.agoraUid || target.participantId, target])).values()]
}

function findTargets({ entry, room, media }: Studio) {
  const { snapshot } = room.get()
  return listRemovableParticipants({
    agoraParticipants: media.get().participants,
    snapshotParticipants: snapshot?.participants ?? {},
    hostAgoraUid: snapshot?.hostAgoraUid,
    hostParticipantId: snapshot?.hostId,
    localAgoraUid: entry.get().mediaUid,
    localParticipantId: entry.get().participantId,
  })
}

const removalOf = studioPart(() => ({ isRunning: false }))

/**
 * Returns nothing, so that callers can show a toast and stop in one `return tell(...)`.
 */
const tell = (title: string, description: string, variant?: 'destructive') =>
  void toast(title, { description, variant })

function tellFailures(failed: number, removed: number): void {
  if (removed > 0) {
    const description = translate("Removed {removed}, but {failed} couldn't be removed. Please try again.", {
      removed,
      failed,
    })
    return tell(translate("Some participants couldn't be removed"), description, 'destructive')
  }
  const description = translate(
    "The meeting server didn't accept the request. Check your connection and try again.",
  )
  tell(translate("Couldn't remove participants"), description, 'destructive')
}

/** Puts everybody else out of the meeting; the room stays open. */
export async function removeEveryoneExceptHost(studio: Studio): Promise<void> {
  const removal = removalOf(studio)
  if (isLeaving(studio) || removal.isRunning) return
  if (!studio.role.get().isHost) {
    const description = translate('Only the current host can remove everyone else from this meeting.')
    return tell(translate('Host controls unavailable'), description, 'destructive')
  }
  const targets = findTargets(studio)
  const count = targets.length
  // People who only watch a webinar are not among the targets, so an empty list need not mean that
  // the host is alone.
  if (count === 0)
    return tell(
      translate('No participants to remove'),
      webinarViewersOf(studio).get().length > 0
        ? translate('Those who only watch stay until you end the session.')
        : translate('Nobody else is in this meeting.'),
    )
  // Both ways of ending concern the same people, so no kicks are sent while an end is running or
  // its question is open.
  if (isEndingForAll(studio) || studio.panels.isDialogOpen('endSession')) {
    const description = translate(
      'Dismiss the pending end-meeting confirmation, then try removing everyone except the host again.',
    )
    return tell(translate('Finish the other prompt first'), description)
  }
  // There is no await between the check of this flag and this line, so a second press cannot slip
  // in between.
  removal.isRunning = true
  tell(
    translate('Removing participants'),
    count === 1
      ? translate('Removing 1 participant from the meeting.')
      : translate('Removing {count} participants from the meeting.', { count }),
  )
  const { emitKickParticipant } = studio.room.get()
  // The `async` wrapper turns even a synchronous throw into a rejection, and `allSettled` waits
  // for every kick, so one failure neither stops the others nor leaves the flag set.
  const outcomes = await Promise.allSettled(
    targets.map(async ({ participantId, agoraUid }) => emitKickParticipant(participantId, agoraUid)),
  )
  removal.isRunning = false
  // Some leave by themselves meanwhile, and others were on a page of somebody who was just removed.
  const isGone = (outcome: PressOutcome) => outcome.ok || outcome.reason === 'not_found'
  // With 5 targets, of which 3 are removed, 1 is 'not_found' and 1 rejects, `failed` is 1 and the
  // toast speaks of 4 removed.
  const failed = outcomes.filter((outcome) => outcome.status === 'rejected' || !isGone(outcome.value)).length
  if (failed > 0) tellFailures(failed, count - failed)
}
