import { idText } from '@protocol/fields'
import { setNotificationSoundGate } from '@/lib/platform/notificationSoundGate'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { rememberAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { service } from '../../places/service'
import { peopleLayout } from '../../stage/shownLayout'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { markRecorderReady } from './reportRecorderReady'
import { selectHighQuality } from './selectHighQuality'

const REMEMBERED_SPEAKERS = 12

/**
 * The recorder gets only those cameras in full size that it asks for: the ones on screen, and the
 * next candidates.
 */
function chooseVideos({ media, room, entry, stageInputs }: Studio, signal: AbortSignal) {
  let speakerUids: string[] = []
  const remember = (uid: RealtimeSession['activeSpeakerId']) => {
    if (uid) speakerUids = [...new Set([String(uid), ...speakerUids])].slice(0, REMEMBERED_SPEAKERS)
  }
  watch(media, ({ activeSpeakerId }) => activeSpeakerId, remember, signal)

  const onVisibleVideoUidsChange: RealtimeSession['setDesiredVideoUids'] = (drawn, wishes) => {
    const { activeSceneId, activeLayout, stageLayout, spotlightedParticipants } = room.get()
    const { highUids, cameraCount } = selectHighQuality({
      tiles: media.get().participants,
      layout: peopleLayout({
        recorderLayout: entry.get().recorder?.layout,
        hasScene: activeSceneId !== null,
        activeLayout,
        shared: stageLayout,
        choice: null,
      }),
      pinnedUids: spotlightedParticipants.map(({ agoraUid }) => idText(agoraUid)),
      featuredUid: String(wishes?.highUids?.[0] ?? ''),
      speakerUids,
    })
    media.get().setDesiredVideoUids(drawn, {
      ...wishes,
      highUids: [...new Set([...Array.from(drawn ?? [], String), ...highUids])],
      totalCameraParticipants: cameraCount,
    })
  }
  stageInputs.patch({ onVisibleVideoUidsChange })
}

/** What the page does when the web recorder drives it. */
function serveRecorder(studio: Studio, signal: AbortSignal): void {
  const { entry, media, room } = studio
  const { recorder } = entry.get()
  // The recorder enters without the room's door and so has no grant. Requests that need one, such
  // as the whiteboard's, use its own token.
  rememberAdmissionGrant(entry.get().room.key, recorder?.uid, recorder?.readyToken)
  setNotificationSoundGate(recorder?.mutesNotificationSounds)
  chooseVideos(studio, signal)
  let handshake: Promise<void> | undefined
  watchAll(
    [media, room],
    () => ({ isInside: media.get().joined && room.get().isSnapshotLoaded }),
    ({ isInside }) => void (isInside && (handshake ??= markRecorderReady(studio, 'joined', signal))),
    signal,
  )
}

export default service(serveRecorder)
