import { isPhoneShellHost } from '@/lib/platform/hostKind'
import {
  getAuthToken,
  getTokenUserId,
  isAuthSessionBlocked,
  isRestoreSuppressed,
  setAuthToken,
} from '../tokenStore'

const CHANNEL_NAME = 'halvo.session'
const FIRST_ANSWER_MS = 250
const MORE_ANSWERS_MS = 100

interface SessionRequest {
  readonly type: 'request'
  readonly id: string
}

interface SessionGrant {
  readonly type: 'grant'
  readonly id: string
  readonly token: string
  readonly userId: string
}

type SessionMessage = SessionRequest | SessionGrant

function openChannel(): BroadcastChannel | null {
  return typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(CHANNEL_NAME)
}

/** Lets new tabs take over the session of this one; returns the function that ends it. */
export function answerSiblingTabs(): () => void {
  const channel = openChannel()
  channel?.addEventListener('message', ({ data }: MessageEvent<SessionMessage>) => {
    const token = getAuthToken()
    if (data.type !== 'request' || !token || isAuthSessionBlocked()) return
    const grant: SessionGrant = { type: 'grant', id: data.id, token, userId: getTokenUserId(token) }
    channel.postMessage(grant)
  })
  return () => channel?.close()
}

function collectGrants(channel: BroadcastChannel): Promise<SessionGrant[]> {
  const id = Math.random().toString(36).slice(2)
  const grants: SessionGrant[] = []
  return new Promise((resolve) => {
    const finish = () => resolve(grants)
    let timer = setTimeout(finish, FIRST_ANSWER_MS)
    channel.addEventListener('message', ({ data }: MessageEvent<SessionMessage>) => {
      if (data.type !== 'grant' || data.id !== id) return
      grants.push(data)
      if (grants.length > 1) return
      clearTimeout(timer)
      timer = setTimeout(finish, MORE_ANSWERS_MS)
    })
    const request: SessionRequest = { type: 'request', id }
    channel.postMessage(request)
  })
}

/** Sessions of several people don't tell whose this tab should have. */
function isUsable(grants: readonly SessionGrant[]): boolean {
  const person = grants[0]?.userId ?? ''
  return (
    person !== '' &&
    grants.every(({ token, userId }) => userId === person && getTokenUserId(token) === person)
  )
}

/**
 * Takes over the session of another tab that keeps it to itself ("Remember me" was off), so that a link opened in a
 * new tab does not ask for a new sign-in. True when this tab now has the session.
 */
export async function probeSiblingTabSession(): Promise<boolean> {
  if (isPhoneShellHost() || getAuthToken() || isRestoreSuppressed()) return false
  const channel = openChannel()
  if (!channel) return false
  try {
    const grants = await collectGrants(channel)
    if (!isUsable(grants) || getAuthToken() || isRestoreSuppressed()) return false
    setAuthToken(grants[0]?.token ?? '', { remember: false })
    return true
  } catch {
    return false
  } finally {
    channel.close()
  }
}
