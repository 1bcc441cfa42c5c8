/*
 * Keeps the media token current from two sources: one fetched when the client warns of expiry, and
 * one that the page puts into its inputs. Both go through `handOver` under the recovery lock,
 * which asks the client to take the token and then records it in `engine.token`. If no fetched
 * token is accepted and the expiring one is still in use, a rejoin with a fresh token follows. The
 * subscriptions at the end start all of this.
 */
import { isSameUid } from '@protocol/mediaUids'
import { wait } from '@/lib/async/wait'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { isJoinTimeout } from '@/realtime/local-media/publishing/boundedCalls'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { ClientBinding, Engine } from '../core/Engine'
import { fetchFreshToken } from '../joining/enterChannel'
import { FRESH_TOKEN_TIMEOUT_MS, TOKEN_RENEWAL_DELAYS_MS } from '../timings'
import type { NetworkRejoin } from './NetworkRejoin'

/** Renews the media token before it runs out, and hands the client a token that the page brings by itself. */
export function keepTokenFresh(engine: Engine, rejoin: NetworkRejoin) {
  const { life, inputs, state, recoveryLock } = engine
  /** The page's latest token; `isTaken` once the engine has used it. */
  let offered = { token: inputs.get().token, isTaken: true }

  // `finally` frees the lock after a failure too, and the error still reaches the caller. `work`
  // must return a promise, because a synchronous throw would come before `finally` is attached.
  async function locked<Result>(label: string, work: () => Promise<Result>): Promise<Result> {
    const release = await recoveryLock.acquire(label)
    return work().finally(release)
  }

  // Turns an empty answer into an error, so that it counts as a failed attempt.
  async function needToken(failure: string): Promise<string> {
    const token = await fetchFreshToken(engine)
    if (!token) throw new Error(failure)
    return token
  }

  async function handOver(token: string, isCurrent: () => boolean) {
    // Asked here because the session may have changed while the caller waited for the lock or the
    // fetch.
    if (!isCurrent() || token === engine.token) return
    // A call that hangs would keep the lock, and nobody could rejoin any more.
    const renewing = engine.client?.renewToken(token)
    if (renewing && (await withDeadline(renewing, FRESH_TOKEN_TIMEOUT_MS)) === TIMED_OUT)
      throw new Error('The client did not take the token in time.')
    // Written only after the client took the token, so after a failure `engine.token` still holds
    // the old one.
    if (isCurrent()) engine.token = token
  }

  async function renewTokenOnExpiryWarning({ signal }: ClientBinding) {
    if (!inputs.get().onTokenExpiring) return
    const isSameSession = engine.guard()
    const isCurrent = () => isSameSession() && !life.isTerminal
    // Remembered to tell later whether another path has replaced the token in the meantime.
    const expiring = engine.token
    for (const [index, delayMs] of TOKEN_RENEWAL_DELAYS_MS.entries()) {
      if (delayMs > 0) await wait(delayMs, signal)
      if (!isCurrent()) return
      try {
        await locked('token-renew', async () =>
          handOver(await needToken('token renewal returned no token'), isCurrent),
        )
        return logger.info(`[Agora] Token renewed${index > 0 ? ` (attempt ${index + 1})` : ''}`)
      } catch (error) {
        logger.warn(`[Agora] Token renewal attempt ${index + 1} failed:`, errorMessageOf(error))
      }
    }
    const isNeeded = () => isCurrent() && engine.isConnected() && engine.token === expiring
    // Asked before queueing and again once the lock is held, since its previous holder may have
    // changed the token or the connection.
    if (isNeeded()) await locked('token-renew-rejoin', () => rejoinWithFreshToken(isNeeded))
  }

  /** If the rejoin fails after leaving the channel, the disconnect starts a network rejoin. */
  async function rejoinWithFreshToken(isNeeded: () => boolean) {
    if (!isNeeded()) return
    logger.error('[Agora] Token renewal exhausted  -  attempting full rejoin')
    try {
      if (await rejoin.rejoin('token-renew-rejoin', () => needToken('no token for rejoin'), isNeeded))
        logger.info('[Agora] Rejoined after token renewal failure')
    } catch (error) {
      if (isJoinTimeout(error))
        logger.error('[Agora] Token-renewal rejoin join() timed out; recreating client.')
      else logger.error('[Agora] Token-renewal rejoin failed:', errorMessageOf(error))
    }
  }

  /** A change of role brings a token with other rights; it must not cost a rejoin. */
  function takeOfferedToken() {
    const { token, uid } = inputs.get()
    // Compared with the page's last offer, not with `engine.token`: after a renewal to "second",
    // the page's unchanged "first" must not look new.
    if (token !== offered.token) offered = { token, isTaken: false }
    // During a join the offer stays open; `joinStarting` or a later state change takes it.
    if (offered.isTaken || (life.isJoining && !life.isJoined)) return
    // Set before the hand-over, because state changes call this function again while it waits for
    // the lock.
    offered.isTaken = true
    const canRenew = life.isLive && engine.client?.connectionState !== 'DISCONNECTED'
    if (!canRenew) engine.token = token
    else if (token && (uid === null || isSameUid(uid, engine.localUid()))) {
      const isCurrent = engine.guard()
      locked('token-renew', () => handOver(token, isCurrent)).catch((error: unknown) =>
        logger.warn('[Agora] Failed to hand over a new token:', errorMessageOf(error)),
      )
    }
  }

  inputs.subscribe(takeOfferedToken)
  state.subscribe(takeOfferedToken)
  engine.events.joinStarting.subscribe(() => {
    if (!offered.isTaken) engine.token = offered.token
    offered.isTaken = true
  })
  engine.events.clientBound.subscribe((binding) =>
    binding.on('token-privilege-will-expire', () => void renewTokenOnExpiryWarning(binding)),
  )
}
