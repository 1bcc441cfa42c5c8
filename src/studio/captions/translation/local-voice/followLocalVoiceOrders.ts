import type { LocalVoiceOrder } from '@protocol/room/translation'
import { importSpare } from '@/lib/lazy/loadFailure'
import { createLive, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { watchAll } from '../../../state/watch'
import type { TranslationInputs } from '../TranslationClient'
import { hear, sendTranslationRequest, type TranslationLink } from '../translationLink'

interface Options {
  link: TranslationLink
  engine: MediaEngine
  inputs: Live<TranslationInputs>
  /** The channel into which this person agrees to be translated now; null for none. */
  channel: Live<string | null>
}

/**
 * The local platform can't make sound, so the speaker's page sends the translated voices. Whatever
 * the server orders, the microphone is sent only with consent, and only to the channel where the
 * person is heard anyway.
 */
export function followLocalVoiceOrders({ link, engine, inputs, channel }: Options): void {
  const ordered = createLive<readonly LocalVoiceOrder[]>([])
  const running = new Map<number, AbortController>()

  const start = async (order: LocalVoiceOrder) => {
    const life = new AbortController()
    const tell = (isRunning: boolean) =>
      life.signal.aborted ||
      sendTranslationRequest(link, 'translation:local-voice-state', { uid: order.uid, isRunning })
    running.set(order.uid, life)
    try {
      const { sendLocalVoice } = await importSpare(() => import('./sendLocalVoice'))
      await sendLocalVoice(order, { engine, inputs, signal: life.signal })
      void tell(true)
    } catch (error) {
      if (!life.signal.aborted) logger.warn('[translation] local voice failed', error)
      void tell(false)
      life.abort()
    }
  }
  const follow = (orders: readonly LocalVoiceOrder[]) => {
    for (const [uid, life] of running) {
      if (orders.some((order) => order.uid === uid)) continue
      life.abort()
      running.delete(uid)
    }
    for (const order of orders) if (!running.has(order.uid)) void start(order)
  }
  hear(link, 'translation:local-voices', ({ orders }) => ordered.set(orders))
  watchAll(
    [ordered, channel],
    () => ({ orders: ordered.get(), allowed: channel.get() }),
    ({ orders, allowed }) => follow(orders.filter((order) => order.channel === allowed)),
    link.signal,
  )
  link.signal.addEventListener('abort', () => follow([]))
}
