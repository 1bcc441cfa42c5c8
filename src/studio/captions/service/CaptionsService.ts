import { offerOxaHeardDraft } from '@/assistant/live/heard/oxaHeardListeners'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { captionDraftsOf, captionsOf, type CaptionsState } from '../captionsOf'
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
  const readReport = () => {
    const { isOn, isReady } = readLink()
    const { status, agentId } = health.get()
    return { health: !isOn ? 'off' : isReady ? status : 'recovering', isTranscribing: Boolean(agentId) }
  }
  watchAll([captions, room, health], readReport, captions.patch, signal)
}

/** Runs what is loaded only when it is needed, for as long as something holds of the captions. */
function runWhile(
  studio: Studio,
  holds: (state: CaptionsState) => boolean,
  load: () => Promise<(studio: Studio, signal: AbortSignal) => void>,
  signal: AbortSignal,
) {
  const captions = captionsOf(studio)
  const runs = createStillWanted(signal)
  const run = async (wanted: AbortSignal) => {
    try {
      const follow = await load()
      follow(studio, wanted)
    } catch (error) {
      logger.warn('[Captions] could not be loaded:', error)
      if (!wanted.aborted)
        captions.patch({ failure: text('Could not start the caption service. Try again in a moment.') })
    }
  }
  watch(captions, holds, (isWanted) => (isWanted ? void run(runs.begin()) : runs.end()), signal)
}

/** The one place where the agent's words arrive: they go on to the captions, the assistant and the transcript. */
export function followCaptions(studio: Studio, signal: AbortSignal): void {
  const { room, mediaAccess, engineInputs } = studio
  const drafts = captionDraftsOf(studio)
  engineInputs.patch({
    onCaptionDraft: drafts.emit,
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
  runWhile(
    studio,
    ({ isOn }) => isOn,
    async () => (await import('./runCaptions')).runCaptions,
    signal,
  )
  runWhile(
    studio,
    ({ isTranscribing }) => isTranscribing,
    async () => (await import('./speakToAgent')).speakToAgent,
    signal,
  )
}

export default service(followCaptions)
