/*
 * Keeps the volumes in the phone's engine equal to those the page wants. `watchAll` calls `sync`
 * when something that `read` returns has changed, and `sync` queues a `send`. `send` works out the
 * wanted volumes, compares them with `held`, its record of what the engine has, and sends the
 * differences. A volume without a matching answer stays marked as unconfirmed and goes out again
 * in the next run.
 */
import { toCompanionUid, toUidKey } from '@protocol/mediaUids'
import { createStillWanted } from '@/lib/async/stillWanted'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { findHiddenUids } from '@/realtime/engine/receiving/backstage'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { NativeVoiceClient } from '@/realtime/local-media/native/bridge/NativeVoiceClient'
import { backstageOf } from '@/realtime/room/records/breakouts'
import { effectivePlaybackVolume, type RoomSounds } from '@/stage/audio/remoteSounds'
import type { Studio } from '../state/Studio'
import { watchAll } from '../state/watch'

/**
 * A uid that is missing from `held` is taken to play at this volume.
 */
const FULL_VOLUME = 100

type Volumes = ReadonlyMap<number, number>

/** The volume for each uid. People in `hidden` are backstage and must be silent. */
function wantedVolumes(sounds: RoomSounds, hidden: Iterable<string> = []): Volumes {
  const { participants, participantPlaybackVolumes: chosen = {}, duckedSpeakerIds = [] } = sounds
  // Later writes win: first the volumes that people chose, then those of participants with
  // ducking, and last the silence for people backstage.
  const volumes = new Map<number, number>()
  const set = (uid: string, volume: number) => {
    // A uid that isn't a number gives `NaN`, and a missing companion gives 0; neither passes `own
    // > 0`.
    for (const own of [Number(uid), toCompanionUid(uid) ?? 0]) if (own > 0) volumes.set(own, volume)
  }
  for (const uid of Object.keys(chosen)) set(uid, effectivePlaybackVolume(uid, chosen))
  for (const { isLocal, isScreenShare, rawUid, participantId, ownerParticipantId } of participants) {
    if (isLocal || isScreenShare) continue
    // The list of ducked speakers may name a person by any of these ids.
    const names = [participantId, ownerParticipantId, rawUid, toUidKey(toCompanionUid(rawUid))]
    const isDucked = duckedSpeakerIds.some((id) => names.includes(id))
    set(rawUid, effectivePlaybackVolume(rawUid, chosen, isDucked ? sounds.originalSpeechVolume : 1))
  }
  // Must stay last, or a chosen volume would make somebody backstage audible.
  for (const uid of hidden) set(uid, 0)
  return volumes
}

function readWantedVolumes({ media, stageInputs, room, role, entry }: Studio): Volumes {
  const { participants, participantPlaybackVolumes } = media.get()
  const { duckedSpeakerIds, originalSpeechVolume } = stageInputs.get()
  const hidden = findHiddenUids({
    participants: room.get().snapshot?.participants ?? {},
    greenRoomParticipants: backstageOf(room.get()),
    runsRoom: role.get().canManage,
    uid: entry.get().mediaUid,
  })
  return wantedVolumes(
    { participants, participantPlaybackVolumes, duckedSpeakerIds, originalSpeechVolume },
    hidden,
  )
}

/** The uids whose sound is now in the channel. */
const audibleUids = ({ remoteUsers }: RealtimeSession) =>
  remoteUsers.flatMap(({ uid, hasAudio }) => (hasAudio ? Number(uid) : []))

/**
 * The phone's engine plays the other people's sound. This sends it the volumes that the page wants,
 * but only changes.
 */
export function syncNativePlaybackVolumes(studio: Studio, signal: AbortSignal): void {
  const { media, stageInputs, room } = studio
  const runs = createStillWanted(signal)
  // Runs go one after the other, because two at once would both read and write `held`.
  let queue = Promise.resolve()
  /** The volumes in the engine that aren't the default. */
  let held = { session: 0, volumes: new Map<number, number | 'unconfirmed'>() }
  let heard: { route?: string; uids: readonly number[] } = { uids: [] }
  // The slider change that was already dealt with, so that a failure is told once for each change.
  let settledChange: RealtimeSession['participantPlaybackChange'] = null

  /**
   * Marks volumes that the engine may have forgotten: after a change of route, or when a person's
   * sound starts again. Otherwise people backstage could suddenly be heard.
   */
  function doubtForgotten({ volumes }: typeof held) {
    const route = media.get().nativeAudioRoute?.kind
    const uids = audibleUids(media.get())
    for (const uid of volumes.keys())
      if (route !== heard.route || (uids.includes(uid) && !heard.uids.includes(uid)))
        volumes.set(uid, 'unconfirmed')
    heard = { route, uids }
  }

  async function send(session: number, run: AbortSignal) {
    // A new call starts with default volumes, so what was sent in the old one no longer counts.
    if (held.session !== session) held = { session, volumes: new Map() }
    doubtForgotten(held)
    const { volumes } = held
    // Read when the run gets its turn, not when it was queued, so that it sends the latest wishes.
    const wanted = readWantedVolumes(studio)
    const change = media.get().participantPlaybackChange
    const changedUids = change ? [Number(change.uid), toCompanionUid(change.uid)] : []
    // Includes uids that are held but no longer wanted: they must return to 100.
    for (const uid of new Set([...wanted.keys(), ...volumes.keys()])) {
      // Stopping halfway loses nothing, since `held` already has each volume that was sent, and
      // the next run continues from there.
      if (run.aborted) return
      const volume = wanted.get(uid) ?? FULL_VOLUME
      // `'unconfirmed'` equals no number, so such a volume is sent again even if the wish is the
      // same.
      if (volume === (volumes.has(uid) ? volumes.get(uid) : FULL_VOLUME)) continue
      const answer = await NativeVoiceClient.setRemoteVolume(uid, volume, session)
      volumes.set(uid, answer?.uid === uid ? volume : 'unconfirmed')
      if (volumes.get(uid) === FULL_VOLUME) volumes.delete(uid)
      // A toast needs a change that is still the newest one and not yet settled. Failures while
      // resending after a change of route stay silent.
      const isUnsettled = change !== settledChange && change === media.get().participantPlaybackChange
      if (answer !== null || !isUnsettled || !changedUids.includes(uid)) continue
      settledChange = change
      toast(translate("Couldn't change volume. Try the slider again."))
    }
    if (!run.aborted) settledChange = change
  }

  // Lists and maps are joined into strings, so equal content gives equal values: one person at 20
  // reads `2000000,20,1002000000,20`. Outside a live call they are just `false`.
  const read = () => {
    const { nativeVoiceState, nativeVoiceSession, participantPlaybackChange, nativeAudioRoute } = media.get()
    const isLive = nativeVoiceState === 'live'
    return {
      route: nativeAudioRoute?.kind,
      audible: isLive && String(audibleUids(media.get())),
      isLive,
      nativeVoiceSession,
      participantPlaybackChange,
      wanted: isLive && String([...readWantedVolumes(studio)]),
    }
  }
  const sync = ({ isLive, nativeVoiceSession }: ReturnType<typeof read>) => {
    const run = runs.begin()
    if (isLive) queue = queue.then(() => send(nativeVoiceSession, run))
  }
  watchAll([media, stageInputs, room], read, sync, signal)
}
