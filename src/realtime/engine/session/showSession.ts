/*
 * Keeps one live session record in step with the engine. Any change of the engine's state, its
 * inputs or the receiving marks runs the same function, which gathers the tile facts, rebuilds
 * tiles and shared sounds, and patches the record. Unchanged tiles keep their old objects, so
 * readers can compare by identity. The set of people seen so far is the one thing remembered
 * between runs besides the record itself.
 */
import { toUidKey } from '@protocol/mediaUids'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import type { Engine } from '../core/Engine'
import { findHiddenUids } from '../receiving/backstage'
import type { Receiving } from '../receiving/Receiving'
import { DEFAULT_SESSION } from './defaultSession'
import { buildParticipantTiles, keepUnchanged, listRemoteAuxAudio, type TileInputs } from './participantTiles'
import type { RealtimeSession, RealtimeActions } from './RealtimeSession'

/** The record that screens read: the engine's facts, what follows from them, and its actions. */
export function showSession(
  engine: Engine,
  { marks, speakers }: Receiving,
  actions: Partial<RealtimeActions>,
): Live<RealtimeSession> {
  const session = createLiveRecord<RealtimeSession>({
    ...DEFAULT_SESSION,
    ...actions,
    speakerVolumes: speakers.volumes,
    speakerLevels: speakers.levels,
  })
  // Made once, so that the record carries the same function from one run to the next.
  const readNativeMicLevel = () => engine.native?.readMicLevel() ?? 'unavailable'
  let seenUids: ReadonlySet<string> = new Set()

  function readTileFacts(): TileInputs {
    const state = engine.state.get()
    const inputs = engine.inputs.get()
    // A person stays known while the room still lists them. If uid 7 drops out of the channel but
    // not out of `presenceByUid`, its tile says reconnecting; once it is gone from both, a return
    // counts as a first connection.
    const stillExpected = [...seenUids].filter((uid) => uid in inputs.presenceByUid)
    seenUids = new Set([...stillExpected, ...state.remoteUsers.map(({ uid }) => toUidKey(uid))])
    // Later spreads win over earlier ones, and the worked-out members must come last so that no
    // raw field replaces them.
    return {
      ...inputs,
      ...state,
      ...marks.get(),
      localUid: toUidKey(state.localUser?.uid ?? engine.localUid()),
      isMuted: state.microphoneMutedByUser || (state.nativeVoiceMode && state.nativeVoiceInterrupted),
      isOffline: state.joined && state.connectionState !== 'CONNECTED',
      hiddenUids: findHiddenUids(inputs),
      seenUids,
    }
  }

  function show() {
    const state = engine.state.get()
    const { channelName } = engine.inputs.get()
    const before = session.get()
    const facts = readTileFacts()
    const participants = keepUnchanged(before.participants, buildParticipantTiles(facts), ({ id }) => id)
    const change = state.participantPlaybackChange
    // Compares lengths, so one person replacing another leaves no trace entry.
    if (participants.length !== before.participants.length)
      logMediaTrace('participant-shaping', { all: [...seenUids], visible: participants.map(({ id }) => id) })
    // The state goes first, so that the members below it override its raw values; a playback
    // change made in another channel is shown as null.
    session.patch({
      ...state,
      channelName,
      participants,
      isMuted: facts.isMuted,
      getNativeMicLevel: state.nativeVoiceMode ? readNativeMicLevel : null,
      remoteAuxAudio: keepUnchanged(before.remoteAuxAudio, listRemoteAuxAudio(facts), ({ uid }) => uid),
      participantPlaybackChange: change?.channelName === channelName ? change : null,
    })
  }

  for (const source of [engine.state, engine.inputs, marks]) source.subscribe(show)
  show()
  return session
}
