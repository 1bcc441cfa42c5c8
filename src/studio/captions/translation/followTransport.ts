import type { TranslationStateReply } from '@protocol/room/translation'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { createLive, type Live } from '@/lib/live/Live'
import { hear, sendTranslationRequest, type TranslationLink } from './translationLink'

const RETRY_AFTER_MS = [1_000, 2_000, null]
const TRIGGERS = [
  'connect',
  'translation:viewer-ready',
  'translation:policy-changed',
  'meeting-state:started-at',
] as const

/** The transport of a room, with the answer that named it. */
export interface TranslationMode {
  transport: 'native' | 'legacy'
  reply: TranslationStateReply
}

function modeOf(reply: TranslationStateReply): TranslationMode | null {
  if (!reply.ok) return null
  if (reply.transport === 'native-agora') return { transport: 'native', reply }
  return reply.transport === 'legacy-socket' ? { transport: 'legacy', reply } : null
}

/** Asks which transport the room uses, and again whenever that may have changed; null while it has none. */
export function followTransport(link: TranslationLink): Live<TranslationMode | null> {
  const mode = createLive<TranslationMode | null>(null)
  const checks = createStillWanted(link.signal)
  // The native client outlasts a lost connection, to restore the listener's choice.
  const keepOnlyNative = () => mode.update((known) => (known?.transport === 'native' ? known : null))

  const check = async () => {
    const wanted = checks.begin()
    for (const retryMs of RETRY_AFTER_MS) {
      const reply = await sendTranslationRequest(link, 'translation:get-state', {})
      if (wanted.aborted) return
      if (reply.ok || reply.reason === 'unavailable') return mode.set(modeOf(reply))
      if (reply.reason === 'not_connected' || reply.reason === 'not_joined') keepOnlyNative()
      if (reply.reason === 'not_connected' || retryMs === null || !(await wait(retryMs, wanted))) return
    }
  }
  for (const event of TRIGGERS) hear(link, event, () => void check())
  hear(link, 'disconnect', () => {
    checks.end()
    keepOnlyNative()
  })
  void check()
  return mode
}
