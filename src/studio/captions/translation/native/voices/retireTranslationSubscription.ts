import { sharedPlacesOf } from '@/realtime/engine/subscriptions/translationVoices'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'

const ATTEMPTS = 3
const RETRY_STEP_MS = 500

const retiring = new WeakMap<MediaClient, Set<string>>()

/**
 * Whether this voice is still being unsubscribed. Until that is done it must not be subscribed
 * again.
 */
export const isRetiring = (client: MediaClient, uid: string): boolean =>
  retiring.get(client)?.has(uid) === true

/** Unsubscribes, and returns whether that has freed the voice's subscription. */
export async function unsubscribeVoice(client: MediaClient, user: RemoteUser): Promise<boolean> {
  try {
    await client.unsubscribe(user, 'audio')
  } catch {
    // Nothing is left to unsubscribe from a voice that has left the channel.
    const isHeld = client.connectionState !== 'DISCONNECTED' && client.remoteUsers.includes(user)
    if (isHeld) return false
  }
  sharedPlacesOf(client).translationSubscriptions.delete(String(user.uid))
  return true
}

/** Unsubscribes a stopped voice in the background: three attempts, and three more after each change of connection. */
export function retireTranslationSubscription(client: MediaClient, user: RemoteUser): void {
  const uid = String(user.uid)
  const uids = retiring.get(client) ?? new Set()
  if (uids.has(uid)) return
  retiring.set(client, uids.add(uid))
  let attempts = 0
  let isRunning = false
  let retry: ReturnType<typeof setTimeout> | undefined

  function finish() {
    uids.delete(uid)
    client.off('connection-state-change', beginAnew)
    sharedPlacesOf(client).translationSubscriptions.delete(uid)
  }

  async function attempt() {
    clearTimeout(retry)
    if (client.connectionState === 'DISCONNECTED') return finish()
    if (isRunning || client.connectionState !== 'CONNECTED') return
    attempts += 1
    isRunning = true
    const isFree = await unsubscribeVoice(client, user)
    isRunning = false
    if (isFree) finish()
    else if (attempts < ATTEMPTS) retry = setTimeout(() => void attempt(), RETRY_STEP_MS * attempts)
  }

  function beginAnew() {
    attempts = 0
    void attempt()
  }

  client.on('connection-state-change', beginAnew)
  beginAnew()
}
