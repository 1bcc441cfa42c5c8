/*
 * Turns one server snapshot into a single store update. applySnapshot first drops a snapshot of an
 * earlier session, then lets small readers translate the session, people, scene, stages and chat
 * into partial state. When the options carry `since`, the store as it was at the request, values
 * that changed in the meantime keep what the page holds; without it the snapshot's people replace
 * the held ones. Stages, chat and the nested session record follow their own merge rules, so they
 * bypass the general filter. Session, host controls and recording notices are handed to the room
 * after the store is set.
 */
import { recordOf } from '@protocol/fields'
import { DEFAULT_HOST_CONTROLS, type MeetingSnapshot, type StageElement } from '@protocol/room/records'
import { confirmChatDeliveries } from '../../delivery/chatDelivery'
import { chatHistoryFor, mergeChatHistory } from '../../records/chat/chatMessages'
import { keepLiveSoundEffects, soundEffectKey } from '../../records/elements/liveElements'
import { textOrNull, toIdTexts, toList } from '../../records/fields'
import { readActiveScene } from '../../records/session/activeScene'
import { NO_ANNOTATION, normalizeWhiteboardSession } from '../../records/stage/drawingSurfaces'
import { mergeLaserPointerState, normalizeLaserPointerState } from '../../records/stage/laserPointer'
import { normalizeScreenShareState } from '../../records/stage/screenShare'
import { mergeSharedStageLayout } from '../../records/stage/sharedStageLayout'
import { mergePeople } from '../people/mergePeople'
import type { RoomCore, SnapshotOptions } from '../RoomCore'
import { showRecordingNotices } from '../session/recordingNotices'
import { EMPTY_STAGE, type RoomSnapshot, type RoomStage, type RoomState } from '../state/RoomState'
import { untouched } from '../state/untouched'
import { readRecording } from './readRecording'

/**
 * A field may be absent, so each reader has to decide whether absence means "empty" or "keep what
 * is held".
 */
type Snapshot = Partial<MeetingSnapshot>

/** The session and its people, as far as this snapshot tells them. */
function readSession(snapshot: Snapshot, held: RoomSnapshot, isReplacing: boolean): Partial<RoomSnapshot> {
  const { participants = {}, cohostIds, roleAssignments = {}, hostId, hostAgoraUid, hostName } = snapshot
  // Absent fields are dropped here because the result is later spread over the held session: a
  // snapshot without `sessionName` leaves the held name, while an explicit null overwrites it.
  const known = Object.entries({
    meetingId: snapshot.meetingId,
    sessionId: snapshot.sessionId,
    meetingStartedAt: snapshot.meetingStartedAt,
    sessionName: snapshot.sessionName,
    sessionType: snapshot.sessionType,
    isLaunchedStream: snapshot.isLaunchedStream,
    webinarLaunchedAt: snapshot.webinarLaunchedAt,
    webinarEndedAt: snapshot.webinarEndedAt,
    lastWebinarEndedAt: snapshot.lastWebinarEndedAt,
    talkSince: snapshot.talkSince,
  }).filter(([, value]) => value !== undefined)
  // These members skip the filter above, so a snapshot without `roleAssignments` resets them to an
  // empty record. People are merged into the held ones for a requested snapshot and replaced
  // outright otherwise.
  return {
    ...(Object.fromEntries(known) as Partial<RoomSnapshot>),
    participants: isReplacing ? participants : mergePeople(held.participants, participants),
    cohostIds: toIdTexts(cohostIds),
    roleAssignments,
    hostId: textOrNull(hostId),
    hostAgoraUid: textOrNull(hostAgoraUid),
    hostName: textOrNull(hostName),
  }
}

/**
 * Absence means empty here: without `watching` the count becomes 0, and without
 * `categoryAssignments` nobody has a category.
 */
function readPeople(snapshot: Snapshot) {
  return {
    lockedParticipants: toIdTexts(snapshot.lockedParticipants),
    greenRoomParticipants: toIdTexts(snapshot.greenRoomParticipants),
    shadowBannedParticipants: toIdTexts(snapshot.shadowBannedParticipants),
    bannedParticipants: toIdTexts(snapshot.bannedParticipants),
    watching: snapshot.watching ?? 0,
    categoryAssignments: snapshot.categoryAssignments ?? {},
    spotlightedParticipants: toList<Record<string, unknown>>(snapshot.spotlightedParticipants),
    brbParticipants: toList<Record<string, unknown>>(snapshot.brbParticipants),
  } satisfies Partial<RoomState>
}

/**
 * `held` supplies the values to compare versions with, and these count only while both sides name
 * the same session.
 */
function readSessionState(snapshot: Snapshot, held: RoomState, sessionType: unknown) {
  const { brandKit = null, reactionTotals, featuredComment = null, featuredCommentUpdatedAt = 0 } = snapshot
  // Versions start again in each session, so values from another session are never newer.
  const isSameSession = snapshot.sessionId === held.snapshot.sessionId
  // Within a session an equal or later time wins: with 200 held, 150 is ignored and 200 is
  // applied. A comment without a time counts as 0, so it cannot displace one held with a positive
  // time. In another session it is applied whatever its time.
  const isCommentNewer = !isSameSession || featuredCommentUpdatedAt >= held.featuredCommentUpdatedAt
  // The conditional spreads leave a key out to keep the held value. A missing brand kit is thus
  // ignored within a session but clears the old kit when the session differs, and missing reaction
  // totals keep the current count.
  return {
    ...readActiveScene(snapshot, sessionType),
    activeSceneSince: snapshot.activeSceneSince,
    stageLayout: mergeSharedStageLayout(isSameSession ? held.stageLayout : null, snapshot.stageLayout),
    recording: readRecording(snapshot.recording, 'snapshot recording'),
    meetingStartedAt: snapshot.meetingStartedAt ?? null,
    isLiveStreaming: !!snapshot.isLiveStreaming,
    oxaOn: snapshot.oxa === true,
    breakoutSession: snapshot.breakoutSession ?? null,
    breakoutAssignments: snapshot.breakoutAssignments ?? {},
    ...(brandKit || !isSameSession ? { liveBrandKit: brandKit } : {}),
    ...(reactionTotals ? { serverReactionCount: reactionTotals.total } : {}),
    ...(isCommentNewer ? { featuredComment, featuredCommentUpdatedAt } : {}),
  } satisfies Partial<RoomState>
}

/** What the main stage shows beside its elements. */
function readSurface(snapshot: Snapshot, held: RoomStage): Partial<RoomStage> {
  // The laser pointer is merged with the held one, while the other surfaces are taken from the
  // snapshot alone. A missing annotation or contract therefore means that none is shown.
  const { contractShare, annotation } = snapshot
  return {
    screenShare: normalizeScreenShareState(snapshot.screenShare),
    laserPointer: mergeLaserPointerState(
      held.laserPointer,
      normalizeLaserPointerState(snapshot.laserPointer),
    ),
    whiteboardSession: normalizeWhiteboardSession(snapshot.whiteboardSession),
    annotation: annotation ?? NO_ANNOTATION,
    contractShare: contractShare ?? null,
  }
}

/** The first snapshot must not silence a sound effect that has just started. */
function readElements(snapshot: Snapshot, shown: readonly StageElement[]): readonly StageElement[] {
  // `shown` is filled for a first snapshot and empty for later ones, so later snapshots have no
  // running sound effects to carry over.
  const liveKeys = new Set(shown.map(soundEffectKey).filter((key) => key !== null))
  return keepLiveSoundEffects(toList<StageElement>(snapshot.activeElements), shown, liveKeys)
}

/**
 * Builds the whole stages record: the main stage lives under the empty scope and is merged member
 * by member, other stages are accepted or refused as a whole.
 */
function readStages(snapshot: Snapshot, held: RoomState, options: SnapshotOptions) {
  const { since, isFirst, keepsStageAndHands } = options
  const main = held.stages[''] ?? EMPTY_STAGE
  // With `keepsStageAndHands` the `elements` key is missing altogether, so the main stage keeps
  // its elements while its surface is still updated.
  const values = {
    ...readSurface(snapshot, main),
    ...(keepsStageAndHands ? {} : { elements: readElements(snapshot, isFirst ? main.elements : []) }),
  }
  // Uses the same fallback as `main`, so a main stage that was missing at the request and is still
  // missing counts as unchanged.
  const mainSince = since && (since.state.stages[''] ?? EMPTY_STAGE)
  const stages: Record<string, RoomStage> = {
    ...held.stages,
    '': { ...main, ...untouched(values, main, mainSince) },
  }
  // Elements of the other stages are kept too, so `roomStages` is not read.
  if (keepsStageAndHands) return stages
  for (const [scope, elements] of Object.entries(recordOf(snapshot.roomStages))) {
    // Compares the stage objects themselves, so any change to that stage since the request keeps
    // its held elements. A stage unknown both then and now is undefined on both sides, which
    // counts as equal, and it is created. The empty scope was handled above.
    const isNews = scope !== '' && (!since || held.stages[scope] === since.state.stages[scope])
    if (isNews) stages[scope] = { ...(held.stages[scope] ?? EMPTY_STAGE), elements: toList(elements) }
  }
  return stages
}

/** The room's chat, unless the room itself has sent it over the socket, which is newer and complete. */
function readChat({ socket, inputs }: RoomCore, snapshot: Snapshot, held: RoomState): Partial<RoomState> {
  // Must come before the early return: deliveries are confirmed even when the held chat stays as
  // it is.
  confirmChatDeliveries(socket, toList(snapshot.chatMessages))
  // An empty result leaves both the history and the pinned messages untouched in the store.
  if (held.chatHistoryReplay || held.chatClearedAt !== undefined) return {}
  const { participantId } = inputs
  const pinned = chatHistoryFor(snapshot.pinnedMessages, participantId)
  return {
    chatHistory: mergeChatHistory(held.chatHistory, chatHistoryFor(snapshot.chatMessages, participantId)),
    pinnedMessages: pinned.filter(({ isPinned, isDeleted }) => isPinned && !isDeleted),
  }
}

/**
 * Applies a snapshot. A requested one may be older than what the socket has said since, so it
 * changes only members that are unchanged since the request. A snapshot of an earlier session
 * changes nothing.
 */
export function applySnapshot(room: RoomCore, snapshot: Snapshot, options: SnapshotOptions = {}): void {
  const { store, inputs } = room
  // Read once, so that all readers below compare with the same state.
  const held = store.getConfirmed()
  // A missing or unreadable start becomes 0, which stands for "unknown" and passes the age check.
  const startedAt = Number(snapshot.meetingStartedAt) || 0
  // With 2000 known from the socket, a snapshot started at 1000 is dropped, while 2000 or 0 goes
  // on. Returning here also skips the host controls and notices below.
  if (startedAt > 0 && startedAt < (held.socketStartedAt ?? 0)) return

  const { since } = options
  const sessionType = snapshot.sessionType ?? inputs.sessionType
  const session = readSession(snapshot, held.snapshot, !since)
  // Leaving `raisedHands` out, instead of setting it to an empty list, is what keeps the hands
  // that are up.
  const members: Partial<RoomState> = {
    ...readPeople(snapshot),
    ...readSessionState(snapshot, held, sessionType),
    ...(options.keepsStageAndHands ? {} : { raisedHands: toList(snapshot.raisedHands) }),
  }
  // Checks by top-level member name. Without `since` there is no request to compare with, so every
  // member passes.
  const isWanted = ([name]: [string, unknown]) => !since || store.isUntouched(name as keyof RoomState, since)
  // `snapshot` and `stages` are compared one level deeper, so one changed member inside them does
  // not block the rest.
  store.set({
    ...(Object.fromEntries(Object.entries(members).filter(isWanted)) as Partial<RoomState>),
    ...readChat(room, snapshot, held),
    snapshot: { ...held.snapshot, ...untouched(session, held.snapshot, since?.state.snapshot) },
    stages: readStages(snapshot, held, options),
  })
  room.noteSession(startedAt, snapshot.sessionId)
  // Missing controls fall back to the defaults, not to the held ones. The session id and start go
  // along to tell which session the controls belong to.
  room.applyHostControls(snapshot.hostControls ?? DEFAULT_HOST_CONTROLS, {
    sessionId: snapshot.sessionId,
    sessionStartedAt: startedAt,
  })
  showRecordingNotices(room, snapshot)
}
