/*
 * Connects the studio's speech captions to those who use them, for as long as the service's signal
 * lasts. Drafts and finished sentences come in through the engine's inputs; drafts go out again to
 * subscribers, sentences to storage. For each pair of media channel and session, a new health
 * record follows the room's reports, and its result is written into the captions state.
 */
import { offerOxaHeardDraft } from '@/assistant/live/heard/oxaHeardListeners'
import { createStillWanted } from '@/lib/async/stillWanted'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watchAll } from '../../state/watch'
import { captionDraftsOf, captionsOf } from '../captionsOf'
import { followSpeechTranslation } from '../translation/followSpeechTranslation'
import { CaptionHealth } from './CaptionHealth'
import { requestedChannelOf } from './requestedChannel'
import { storeSentence } from './storeSentence'
import { restoreCaptionsChoice } from './switchCaptions'

/** Keeps the captions' health up to date for one channel in one session. */
function followHealth(studio: Studio, health: CaptionHealth, signal: AbortSignal) {
  const { room } = studio
  const captions = captionsOf(studio)
  const subscriptions = createStillWanted(signal)
  const readLink = () => ({
    isOn: captions.get().isOn,
    isReady: room.get().isRoomJoinConfirmed,
    socket: room.get().socket,
  })
  // `subscribe` returns the function that unsubscribes, which serves directly as the abort
  // listener.
  signal.addEventListener('abort', captionDraftsOf(studio).subscribe(health.noteCaption))
  watchAll(
    [captions, room],
    readLink,
    ({ isOn, isReady, socket }) => {
      const wanted = subscriptions.begin()
      if (isReady && socket) health.follow(socket, isOn, wanted)
    },
    signal,
  )
  // Being off outranks everything, and an unconfirmed join outranks the reported status: "live"
  // becomes "recovering" without a join and "off" with captions off. `isTranscribing` depends on
  // the agent alone, so it can be true while the health is "off".
  const readReport = () => {
    const { isOn, isReady } = readLink()
    const { status, agentId } = health.get()
    const healthNow = isReady ? status : 'recovering'
    return { health: isOn ? healthNow : 'off', isTranscribing: Boolean(agentId) }
  }
  // `captions` is both watched and written here. `readReport` takes only `isOn` from it, never the
  // two fields it returns, so its own patch can't change the next result.
  watchAll([captions, room, health], readReport, captions.patch, signal)
}

/** The one place where the agent's words arrive: they go on to the captions, the assistant and the transcript. */
function followCaptions(studio: Studio, signal: AbortSignal): void {
  const { room, mediaAccess, engineInputs } = studio
  const drafts = captionDraftsOf(studio)
  engineInputs.patch({
    onCaptionDraft: drafts.emit,
    // Returns the promise, so the caller can see the rejection of a sentence that is worth another
    // try.
    onTranscript: (caption) => storeSentence(studio, caption),
  })
  signal.addEventListener('abort', drafts.subscribe(offerOxaHeardDraft))

  const sessions = createStillWanted(signal)
  watchAll(
    [room, mediaAccess],
    () => ({ channel: requestedChannelOf(mediaAccess.get()), sessionId: room.get().liveSessionId }),
    ({ channel, sessionId }) => {
      const wanted = sessions.begin()
      if (!channel || !sessionId) return
      restoreCaptionsChoice(studio)
      followHealth(studio, new CaptionHealth(channel, sessionId), wanted)
    },
    signal,
  )
}

export default service((studio, signal) => {
  followCaptions(studio, signal)
  followSpeechTranslation(studio, signal)
})
