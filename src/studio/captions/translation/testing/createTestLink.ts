/*
 * Gives tests of translation clients a room connection without a server. Requests sent through the
 * link are recorded and answered from a table that the test can change, and the test plays the
 * server's part by telling events to the same listeners that the client registered. The link's
 * signal ends with the test at the latest.
 */
import { onTestFinished } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import type { TranslationStateReply } from '@protocol/room/translation'
import { createLiveRecord } from '@/lib/live/Live'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { Listeners } from '@/realtime/media/Listeners'
import type { TranslationInputs } from '../TranslationClient'
import type { TranslationLink } from '../translationLink'

/** A room in which translation is on, and "me" speaks, reads and hears Spanish. */
export const SPANISH_LISTENER = {
  ok: true,
  transport: 'native-agora',
  participantId: 'me',
  availability: { available: true },
  policy: { enabled: true, allowAudio: true, allowCaptions: true },
  settings: {
    language: 'es',
    listening: { targetLang: 'es', captions: true, audio: true },
    speaking: { consented: true, spokenLang: 'es', voice: 'female' },
  },
} satisfies TranslationStateReply

/** For tests: a room connection whose server answers from `answers`; an event without an entry gets no answer. */
export function createTestLink(state: TranslationStateReply = SPANISH_LISTENER) {
  const life = new AbortController()
  const listeners = new Listeners<Record<string, [unknown]>>()
  // Looked up at each request, so a test can add, replace or remove an answer midway.
  const answers: Record<string, TranslationStateReply | undefined> = { 'translation:get-state': state }
  const sent: [event: string, payload: AnyRecord][] = []
  const socket = {
    connected: true,
    on: listeners.on.bind(listeners),
    off: listeners.off.bind(listeners),
    // The answer comes synchronously, before emit returns. Without an entry the callback is never
    // called, which leaves the sender to its own time limit.
    emit(event: string, payload: AnyRecord, answer?: (reply: unknown) => void) {
      sent.push([event, payload])
      if (answers[event]) answer?.(answers[event])
    },
  }
  // The same object is returned to the test and by each call of getLocalAudioState.
  const audio = DEFAULT_SESSION.getRecordingAudioPublicationState()
  onTestFinished(() => life.abort())
  return {
    link: { socket, meetingId: 'demo', signal: life.signal } as unknown as TranslationLink,
    inputs: createLiveRecord<TranslationInputs>({
      rtcClient: null,
      getLocalAudioState: () => audio,
      isMuted: false,
      playbackMuted: false,
      holdAudio: false,
    }),
    audio,
    answers,
    end: () => life.abort(),
    sentOf: (name: string) => sent.filter(([event]) => event === name).map(([, payload]) => payload),
    tell(event: string, notice: object = {}) {
      // Both "connect" and "disconnect" end this way, and only the first sets the flag to true. It
      // changes before the listeners are told, so they already see the new state.
      if (event.endsWith('connect')) socket.connected = event === 'connect'
      // The notice is spread last, so a test can name another meeting and check that it is
      // ignored.
      listeners.tell(event, { meetingId: 'demo', ...notice })
    },
  }
}
