/*
 * Sends the microphone through an audio worklet and publishes the result as delayed audio tracks.
 * A single mono worklet node feeds every published copy, and each copy has a delay and a stream
 * destination of its own. The sender's abort signal ends it all: the context, the tracks and the
 * joined client each register their cleanup before the step that could be interrupted. The signal
 * is checked again after the awaits, so that nothing new is published once it has aborted.
 */
import type { LocalVoiceOrder } from '@protocol/room/translation'
import type { Live } from '@/lib/live/Live'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { watchAll } from '../../../state/watch'
import type { TranslationInputs } from '../TranslationClient'
import { watchMicrophone } from '../watchMicrophone'
import workletAddress from './localVoice.worklet?worker&url'

/** About what an interpreter lags behind. */
const LATE_BY_SECONDS = 1
const ECHO_AFTER_SECONDS = 0.25

interface Sender {
  engine: MediaEngine
  inputs: Live<TranslationInputs>
  signal: AbortSignal
}

const ignore = () => {}

/** Calls `end` when the signal aborts, or now if it has. */
function atEnd(signal: AbortSignal, end: () => unknown) {
  if (signal.aborted) end()
  else signal.addEventListener('abort', end)
}

/** Feeds the microphone into a node while it is not muted. */
function feedMicrophone(context: AudioContext, into: AudioNode, { inputs, signal }: Sender) {
  const microphone = watchMicrophone(inputs, signal)
  let source: AudioNode | null = null
  const connect = ({ track }: { track: MediaStreamTrack | null }) => {
    // The old source goes first, so a new microphone replaces it instead of being mixed in. While
    // muted the track is null and the node has no input.
    source?.disconnect()
    source = track && context.createMediaStreamSource(new MediaStream([track]))
    source?.connect(into)
  }
  watchAll(
    [microphone, inputs],
    () => ({ track: inputs.get().isMuted ? null : microphone.get() }),
    connect,
    signal,
  )
}

async function publishLate(
  sound: AudioNode,
  delayTime: number,
  client: MediaClient,
  { engine, signal }: Sender,
) {
  // On an aborted signal atEnd would clean up at once, before the publish below instead of after
  // it.
  signal.throwIfAborted()
  const context = sound.context as AudioContext
  const end = context.createMediaStreamDestination()
  // A DelayNode holds one second at most unless told otherwise, too little for the 1.25 seconds of
  // the fed back copy.
  sound.connect(new DelayNode(context, { delayTime, maxDelayTime: delayTime })).connect(end)
  const track = engine.createCustomAudioTrack({ mediaStreamTrack: end.stream.getAudioTracks()[0]! })
  atEnd(signal, () =>
    client
      .unpublish(track)
      .catch(ignore)
      .finally(() => track.close()),
  )
  await client.publish(track)
}

/** Joins the channel as one translated voice and sends the own microphone there, shifted in pitch and a second late. */
export async function sendLocalVoice(order: LocalVoiceOrder, sender: Sender): Promise<void> {
  const { engine, inputs, signal } = sender
  // A voice without sound would only lower its speaker.
  if (inputs.get().getLocalAudioState().nativeVoice) throw new Error('The page has no microphone of its own.')
  const context = new AudioContext()
  atEnd(signal, () => context.close().catch(ignore))
  await Promise.all([context.resume(), context.audioWorklet.addModule(workletAddress)])
  const voice = new AudioWorkletNode(context, 'halvo-local-voice', {
    channelCount: 1,
    channelCountMode: 'explicit',
    outputChannelCount: [1],
    processorOptions: { voice: order.voice },
  })
  feedMicrophone(context, voice, sender)

  signal.throwIfAborted()
  const client = engine.createClient({ mode: 'rtc', codec: 'vp8' })
  // Registered before joining, so an abort during the join also leaves the channel.
  atEnd(signal, () =>
    client
      .leave()
      .catch(ignore)
      .finally(() => void client.release?.()),
  )
  await client.join(order.appId, order.channel, order.token, order.uid)
  await publishLate(voice, LATE_BY_SECONDS, client, sender)
  const { rtcClient } = inputs.get()
  // The second copy goes to the room's own media client, 1 + 0.25 = 1.25 seconds late, a quarter
  // second behind the first.
  if (order.isFedBack && rtcClient)
    await publishLate(voice, LATE_BY_SECONDS + ECHO_AFTER_SECONDS, rtcClient, sender)
}
