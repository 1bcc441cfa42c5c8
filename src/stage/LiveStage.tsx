/*
 * Gathers what the stage draws and plays from the media session and the room, and renders picture
 * and sound side by side. Selectors pick the needed fields; useStageInputs then turns the
 * session's tiles into the final list by marking them, filtering them for the audience and adding
 * a tile for an announced screen share. Props that are given replace those results before they
 * reach MainStage. RoomSound reads the session by itself and does not depend on the tiles worked
 * out for the picture.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { useLive } from '@/lib/live/useLive'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { useRealtimeSession } from '@/realtime/engine/useRealtimeSession'
import { chosenSpeaker, sinkIdOf } from '@/realtime/local-media/devices/memory/speaker'
import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import { removeAutoplayButton } from '@/realtime/playback/autoplayButton'
import { installAudioResumeOnFocus, installGestureAudioUnlock } from '@/realtime/playback/stageAudio'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { backstageOf } from '@/realtime/room/records/breakouts'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import { sceneOfStage } from '@/realtime/room/records/session/activeScene'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { AuxAudioNotice } from './audio/AuxAudioNotice'
import { isMeetingSoundOff } from './audio/meetingSound'
import { RemoteAudioPlayers } from './audio/RemoteAudioPlayers'
import type { RoomSounds } from './audio/remoteSounds'
import { MainStage, type MainStageProps } from './main/MainStage'
import { withAnnouncedScreenShare } from './main/resolveStage'
import { isShareTile } from './rules/tiles/TileFacts'
import { mergeTileMarks } from './rules/tiles/tileMarks'
import { tilesForAudience } from './rules/tiles/tilesForAudience'
import { StageErrorBoundary } from './tile/StageErrorBoundary'

/** What the page decides. Other props replace what the session and the room say. */
export interface LiveStageProps
  extends Partial<MainStageProps>, Pick<RoomSounds, 'duckedSpeakerIds' | 'originalSpeechVolume'> {
  layout: string
  localIsHost?: boolean
  /** Who has signed the contract on stage. */
  signedParticipantIds?: readonly string[]
  speakerMuted?: boolean
}

const selectMedia = (session: RealtimeSession) => ({
  tiles: session.participants,
  localUid: session.localUser?.uid ?? null,
  isCameraStarting: session.cameraStarting,
  isCameraReconnecting: session.cameraRestoring,
  ownScreen: session.isScreenSharing ? getSdkMediaStreamTrack(session.screenTrack) : null,
  activeSpeakerId: session.activeSpeakerId,
  speakerLevels: session.speakerLevels,
  subscriptionBudget: session.subscriptionBudget,
  onVisibleVideoUidsChange: session.setDesiredVideoUids,
})

/** Whether the shared screen can't arrive. Attendees' pages lack the people who are backstage. */
function isSharerBackstage(room: MeetingStateValue): boolean {
  const { isSharing, presenterId } = room.screenShareState
  // Without a named presenter nobody can be looked up, so the share is not treated as away.
  if (!isSharing || !presenterId) return false
  const people = Object.values(room.snapshot?.participants ?? {})
  // Either sign is enough. A missing snapshot also counts as away, because the presenter is then
  // not among the people.
  return (
    backstageOf(room).includes(presenterId) ||
    !people.some(({ participantId }) => participantId === presenterId)
  )
}

/**
 * Fields that useStageInputs does not name when it takes this apart are passed on to
 * mergeTileMarks, so a field added here ends up there unless it is named.
 */
const selectRoom = (room: MeetingStateValue) => ({
  participantId: room.participantId,
  sharedRaisedHands: room.raisedHands,
  brbParticipants: room.brbParticipants,
  spotlightedParticipants: room.spotlightedParticipants,
  hostAgoraUid: room.snapshot?.hostAgoraUid,
  hostParticipantId: room.currentHostId,
  cohostIds: room.cohostIds,
  roleAssignments: room.roleAssignments,
  share: room.screenShareState,
  isSharerAway: isSharerBackstage(room),
  branding: room.liveBrandKit,
  sceneCanvasItems: sceneOfStage(room).activeSceneCanvasItems,
  sceneBackgroundUrl: sceneOfStage(room).activeSceneBackgroundUrl,
  sceneId: sceneOfStage(room).activeSceneId,
  sceneTransition: room.sceneTransition,
  rename: room.emitParticipantRename,
})

/** The room's people by time of arrival. Only scenes need this. */
function selectArrivals({ snapshot, activeSceneCanvasItems }: MeetingStateValue): readonly string[] {
  // Without scene items the order is not needed, so the sorting is skipped.
  if (!activeSceneCanvasItems.length) return []
  // Someone without a joinedAt counts as 0 and comes first. The sort makes a new array and leaves
  // the snapshot's order alone.
  return Object.values(snapshot?.participants ?? {})
    .toSorted((one, other) => (one.joinedAt ?? 0) - (other.joinedAt ?? 0))
    .map(({ agoraUid }) => agoraUid)
}

/** What the stage needs of the media session and the room. */
function useStageInputs({
  localIsHost,
  isAudienceOnly,
  signedParticipantIds,
  isRecorderMode = false,
}: LiveStageProps): Omit<MainStageProps, 'layout'> {
  // What remains in media goes straight to MainStage, so those names in selectMedia must match its
  // props.
  const { tiles, localUid, isCameraStarting, isCameraReconnecting, ownScreen, ...media } =
    useRealtimeSession(selectMedia)
  const {
    participantId,
    share,
    isSharerAway,
    rename,
    hostAgoraUid,
    hostParticipantId,
    branding,
    sceneCanvasItems,
    sceneBackgroundUrl,
    sceneId,
    sceneTransition,
    cohostIds,
    roleAssignments,
    ...marks
  } = useMeetingState(selectRoom)
  const arrivals = useMeetingState(selectArrivals)
  const mirrorVideo = useLive(studioSettings, (settings) => settings.mirrorVideo)
  // The stream is kept for as long as the track is the same; a new one on each render would look
  // like a new source to whatever plays it.
  const screenStream = useMemo(() => ownScreen && new MediaStream([ownScreen]), [ownScreen])
  // Before the room has given a participant id there is nobody to rename, and the answer is false.
  const onRenameSelfParticipant = useCallback(
    (name: string) => (participantId ? rename({ participantId, agoraUid: localUid }, name) : false),
    [rename, participantId, localUid],
  )

  const isCameraBusy = isCameraStarting || isCameraReconnecting
  // A recorder's own tile is left out of the picture before any marks are set.
  const present = isRecorderMode ? tiles.filter(({ isLocal }) => !isLocal) : tiles
  // Only the own tile gets the camera flags, and only while one of them is true; other tiles keep
  // their identity.
  const own = present.map((tile) =>
    tile.isLocal && isCameraBusy ? { ...tile, isCameraStarting, isCameraReconnecting } : tile,
  )
  const marked = mergeTileMarks(own, {
    ...marks,
    signedParticipantIds,
    localParticipantIds: [participantId],
    meetingParticipantId: participantId,
  })
  const managesRoom = participantId === hostParticipantId || cohostIds.includes(participantId ?? '')
  const roles = {
    hostId: hostParticipantId,
    cohostIds,
    roleAssignments,
    managesRoom,
    isRecorder: isRecorderMode,
  }
  // The audience filter runs on marked tiles and before the announced share is added, so that
  // added tile does not pass through it.
  const shown = isAudienceOnly ? tilesForAudience(marked, roles) : marked
  // The presenter's uid is compared as text, since the local uid need not be a string.
  const isOwnShare = share.presenterAgoraUid === String(localUid)
  // A waiting tile makes sense only if a picture will come from someone else: not for a share of
  // sound alone, not for one's own screen, and not while the sharer is away.
  const awaitsPicture = share.isSharing && !share.audioOnly && !isOwnShare && !isSharerAway
  const participants = awaitsPicture ? withAnnouncedScreenShare(shown, share) : shown
  return {
    ...media,
    // A recording stays with the people until there is a picture of the shared screen.
    participants: isRecorderMode
      ? participants.filter((tile) => !isShareTile(tile) || tile.videoTrack)
      : participants,
    arrivals,
    isScreenSharing: !!screenStream,
    screenStream,
    isSharePaused: share.isPaused,
    sharerName: displayNameOrFallback(share.presenterName),
    branding,
    sceneCanvasItems,
    sceneBackgroundUrl,
    sceneId,
    sceneTransition,
    brandHost: {
      hostAgoraUid,
      hostParticipantId,
      localIsHost: localIsHost ?? (!!participantId && participantId === hostParticipantId),
    },
    settings: { mirrorVideo },
    onRenameSelfParticipant,
  }
}

/** The sound lies outside of the stage's error boundary: the meeting stays audible whatever happens to the picture. */
function RoomSound({ speakerMuted, duckedSpeakerIds, originalSpeechVolume, shareActions }: LiveStageProps) {
  const speakerId = useLive(chosenSpeaker, sinkIdOf)
  const sounds = useRealtimeSession(({ participants, remoteAuxAudio, participantPlaybackVolumes }) => ({
    participants,
    auxAudio: remoteAuxAudio,
    participantPlaybackVolumes,
  }))
  // The flag is shared beyond this component, so it is set back to false on unmount and whenever
  // speakerMuted changes; otherwise it would stay on after the stage is gone.
  useEffect(() => {
    isMeetingSoundOff.set(!!speakerMuted)
    return () => isMeetingSoundOff.set(false)
  }, [speakerMuted])
  // Runs once per mount. The cleanup stops the resuming on focus and takes away the autoplay
  // button, which would otherwise outlive the stage.
  useEffect(() => {
    installGestureAudioUnlock()
    const stopResuming = installAudioResumeOnFocus()
    return () => {
      stopResuming()
      removeAutoplayButton()
    }
  }, [])
  return (
    <>
      <RemoteAudioPlayers
        {...sounds}
        {...{ speakerId, speakerMuted, duckedSpeakerIds, originalSpeechVolume }}
      />
      <AuxAudioNotice {...sounds} actions={shareActions} />
    </>
  )
}

/** The stage of the room that the page is in, with its sound. It fills the positioned box around it. */
export function LiveStage(props: LiveStageProps) {
  // An undefined prop must not replace a value of the session: participants given as undefined
  // would wipe out the tiles and make the map below fail. Null and false do replace it.
  const given = Object.fromEntries(Object.entries(props).filter(([, value]) => value !== undefined))
  // The order matters, since later entries win: first the session and the room, then the given
  // props.
  const inputs = { ...useStageInputs(props), ...given, layout: props.layout }
  // Changes with the layout, the own screen share and the ids or order of the tiles. Two tiles
  // with ids 1 and 7 in a gallery give "gallery,false,1,7".
  const resetKey = [inputs.layout, inputs.isScreenSharing, ...inputs.participants.map(({ id }) => id)].join()
  return (
    <>
      <StageErrorBoundary resetKey={resetKey}>
        <MainStage {...inputs} />
      </StageErrorBoundary>
      <RoomSound {...props} />
    </>
  )
}
