/*
 * Decides when live translation is offered in the studio and loads its client only when needed. A
 * connection with a socket, a meeting and joined media gets a link; the link's transport gets an
 * offer; and the offer publishes a resting state until a client takes over. Each level works under
 * its own abort signal, so a change at one level ends what was started below it.
 */
import { NO_TRANSLATION_POLICY, NO_TRANSLATION_SETTINGS } from '@protocol/room/translation'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { importSpare } from '@/lib/lazy/loadFailure'
import { logger } from '@/lib/logging/logger'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { followTransport, type TranslationMode } from './followTransport'
import { speechTranslationOf, type SpeechTranslationState } from './SpeechTranslationState'
import type { TranslationClient } from './TranslationClient'
import type { TranslationLink } from './translationLink'

/**
 * The reply when no client could be had, so that callers get a refusal instead of an exception.
 */
const NOT_LOADED = { ok: false, reason: 'not_loaded' }

type LoadClient = () => Promise<TranslationClient | null>

/** The state before a client is loaded. Calling any of its functions loads the client. */
function restingState({ transport, reply }: TranslationMode, load: LoadClient): SpeechTranslationState {
  return {
    transport,
    availability: reply.availability ?? { available: false },
    policy: reply.policy ?? NO_TRANSLATION_POLICY,
    settings: reply.settings ?? NO_TRANSLATION_SETTINGS,
    captions: [],
    speakerStatus: {},
    status: null,
    duckedSpeakerIds: [],
    originalSpeechVolume: 1,
    error: null,
    busy: false,
    isTapping: false,
    // Each function waits for the client and then passes the call on to the function of the same
    // name in the client's own state. A null client ends the chain and gives `NOT_LOADED`.
    setHostPolicy: async (policy) => (await load())?.get().setHostPolicy(policy) ?? NOT_LOADED,
    setMyChoice: async (choice) => (await load())?.get().setMyChoice(choice) ?? NOT_LOADED,
    setListening: async (listening) => (await load())?.get().setListening(listening) ?? NOT_LOADED,
  }
}

/**
 * Offers translation on one connection. Returns a function to call with each answer of the room.
 */
function offerTranslation(studio: Studio, link: TranslationLink) {
  const shown = speechTranslationOf(studio)
  let loading: ReturnType<LoadClient> | null = null
  let client: TranslationClient | null = null

  const start = async (mode: TranslationMode) => {
    try {
      const { startTranslationClient } = await importSpare(() => import('./startTranslationClient'))
      // The import may outlast the offer, and a client started after that would belong to a
      // connection that is gone.
      if (!link.signal.aborted) client = await startTranslationClient(studio, link, mode)
    } catch (error) {
      // Forgetting the failed attempt lets the next call load again; otherwise `load` would return
      // the same null result for the rest of the offer.
      loading = null
      logger.warn('[translation] client could not be loaded', error)
      const failure = { error: text('That change could not be saved. Try again.') }
      if (!link.signal.aborted) shown.update((state) => state && { ...state, ...failure })
    }
    return client
  }
  link.signal.addEventListener('abort', () => shown.set(null))
  return (mode: TranslationMode) => {
    // A running client publishes its own state, so a further answer must not put the resting state
    // back over it.
    if (client) return client.refresh?.()
    // Calls that arrive while the client loads share one promise, so two quick presses start one
    // client.
    const load = () => (loading ??= start(mode))
    shown.set(restingState(mode, load))
    if (mode.reply.policy?.enabled) void load()
  }
}

function followLink(studio: Studio, link: TranslationLink) {
  const mode = followTransport(link)
  const offers = createStillWanted(link.signal)
  const offer = (transport?: TranslationMode['transport']) => {
    // Begun before the check, so that losing the transport also ends the previous offer.
    const signal = offers.begin()
    if (!transport) return
    const take = offerTranslation(studio, { ...link, signal })
    // An offer ignores answers that name the other transport, which belong to the offer that
    // replaces it.
    const takeOwn = (current: TranslationMode | null) => current?.transport === transport && take(current)
    watch(mode, (current) => current, takeOwn, signal)
  }
  // Only the transport is followed here: a new answer with the same one reaches the existing offer
  // and keeps its client.
  watch(mode, (current) => current?.transport, offer, link.signal)
}

/**
 * Keeps `speechTranslationOf` up to date. In a room without translation this costs one request: the
 * client loads only when translation is switched on.
 */
export function followSpeechTranslation(studio: Studio, signal: AbortSignal): void {
  const { room, media } = studio
  const links = createStillWanted(signal)
  watchAll(
    [room, media],
    () => ({ socket: room.get().socket, meetingId: room.get().meetingId, joined: media.get().joined }),
    ({ socket, meetingId, joined }) => {
      // Begun even when nothing can be followed, so that leaving or a changed socket ends the old
      // link.
      const wanted = links.begin()
      if (socket && meetingId && joined) followLink(studio, { socket, meetingId, signal: wanted })
    },
    signal,
  )
}
