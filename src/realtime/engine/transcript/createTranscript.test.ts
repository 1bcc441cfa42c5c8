import { expect, it } from 'vitest'
import { toCompanionUid } from '@protocol/mediaUids'
import { SPEECH_AGENT_UID } from '@protocol/room/captions'
import { encodeFields, word } from '@/realtime/speech/messages/encodeSttMessage'
import type { ClientBinding, Engine } from '../core/Engine'
import { createTranscript } from './createTranscript'

it('takes captions from the transcription agent, and none from other people’s clients', () => {
  const heard: string[] = []
  const onCaptionDraft = ({ text }: { text: string }) => heard.push(text)
  const inputs = { get: () => ({ participants: {}, onCaptionDraft }) }
  let tell = (_uid: number, _message: Uint8Array) => {}
  createTranscript({ inputs } as unknown as Engine).listen({
    client: {},
    on: (_: string, listener: typeof tell) => (tell = listener),
    every: () => {},
    onUnbind: () => {},
  } as unknown as ClientBinding)
  const senders = { agent: SPEECH_AGENT_UID, share: 999_199_189, companion: toCompanionUid(1_000_000)! }
  // The messages differ only in their word, which names the sender, so the words heard show whose
  // message was let through.
  for (const [name, uid] of Object.entries(senders)) tell(uid, encodeFields([[4, 1_000_000], word(name)]))
  expect(heard).toEqual(['agent'])
})
