import { idText } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { MeetingSnapshot } from '@protocol/room/records'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { toIdTexts } from '../../records/fields'
import type { RoomCore } from '../RoomCore'

/** Long, because a speaking host rarely looks up, and nothing is recorded until they do. */
const FAILURE_SHOWN_MS = 60_000
/** Shorter than a visit: the next one may be recorded. */
const PLANNED_END_SHOWN_MS = 20_000

const shownIn = new WeakMap<RoomCore, Set<string>>()

/** Returns true once for each notice of that kind and time. */
export function isFirstNotice(room: RoomCore, kind: 'failure' | 'skipped-captions', at: unknown): boolean {
  const shown = shownIn.get(room) ?? new Set()
  shownIn.set(room, shown)
  const notice = `${kind} ${idText(at)}`
  const isFirst = !shown.has(notice)
  shown.add(notice)
  return isFirst
}

/** Whether this person runs the room, by what the snapshot itself says of roles. */
function runsRoom({ inputs, self }: RoomCore, snapshot: Partial<MeetingSnapshot>): boolean {
  const { hostId, roleAssignments = {} } = snapshot
  const ids = [inputs.participantId, idText(self.agoraUid)]
  const cohostIds = toIdTexts(snapshot.cohostIds)
  return ids.some((id) => id === hostId || cohostIds.includes(id) || isManagerRole(roleAssignments[id]))
}

/** Tells those who run the room what went wrong with its recording, also when they were away at that moment. */
export function showRecordingNotices(room: RoomCore, snapshot: Partial<MeetingSnapshot>): void {
  const { recordingFailure, sttSkipped } = snapshot
  if ((!recordingFailure && !sttSkipped) || !runsRoom(room, snapshot)) return
  if (recordingFailure && isFirstNotice(room, 'failure', recordingFailure.at)) {
    const description = translate(
      recordingFailure.message ||
        text('The recording stopped by itself. Start it again to record what follows.'),
    )
    if (recordingFailure.isPlanned) toast.message(description, { duration: PLANNED_END_SHOWN_MS })
    else toast.error(translate('Recording Failed'), { description, duration: FAILURE_SHOWN_MS })
  }
  if (sttSkipped && isFirstNotice(room, 'skipped-captions', sttSkipped.at)) {
    const description = translate(
      'Live captions could not start due to high platform demand. A full transcript will still be generated after the recording.',
    )
    toast.message(translate('Live transcription temporarily unavailable'), { description })
  }
}
