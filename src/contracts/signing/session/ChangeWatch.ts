import { recordOf } from '@protocol/fields'
import { wait } from '@/lib/async/wait'
import { contractErrorCode } from '../../core/client/errors'
import type { ContractSigningSession, LoadedCopy } from './ContractSigningSession'
import type { SigningSession } from './SigningSession'
import { loadedCopyOf, isAtRest } from './signingState'
import { isFinalReady } from './viewRules'

const QUICK_POLL_MS = 3000
const SLOW_POLL_MS = [30_000, 40_000] as const
/** Spread out, so that the people of one room do not all ask at once. */
const AFTER_NEWS_MS = { live: [100, 250], link: [400, 800] } as const
const QUEUED_MAIL_PATIENCE_MS = 600_000
const LONGEST_FINAL_GAP_MS = 30_000

const between = ([least, most]: readonly [number, number]) => least + Math.random() * (most - least)

const showsFinal = ({ final, bytes }: LoadedCopy) => final && bytes !== null
const isMailQueued = ({ view }: LoadedCopy) => isFinalReady(view) && view.finalCopyEmail?.status === 'queued'

/** How often a copy is asked about; null when nothing about it will change any more. */
function paceOf(copy: LoadedCopy | null, isLive: boolean): 'quick' | 'slow' | null {
  if (!copy) return null
  const { status, artifact } = copy.view
  if (status === 'expired' || status === 'deleted' || artifact?.status === 'failed') return null
  if (status !== 'completed') return 'slow'
  if (!showsFinal(copy) || !isFinalReady(copy.view)) return 'quick'
  return !isLive && isMailQueued(copy) ? 'slow' : null
}

/**
 * Keeps a signing session's copy current, by a timer and by the room's news. Failures that may pass
 * are silent.
 */
export class ChangeWatch {
  readonly session: SigningSession
  readonly #copyId: string
  #isAsking = false
  #mailQueuedSince: number | null = null
  #finalReloads = { count: 0, notBefore: 0 }

  constructor(session: SigningSession, copyId: string) {
    this.session = session
    this.#copyId = copyId
  }

  start(session: ContractSigningSession, life: AbortSignal): void {
    this.#pollByTimer(session, life)
    this.#pollOnNews(session, life)
  }

  /** The wait for a queued mail begins anew. */
  renewPatience(): void {
    this.#mailQueuedSince = null
  }

  get #isLive() {
    return Boolean(this.session.liveSigner)
  }

  #pollByTimer(session: ContractSigningSession, life: AbortSignal): void {
    let pace: ReturnType<typeof paceOf> = null
    let timer: ReturnType<typeof setInterval> | undefined
    const tick = () => {
      const hasGivenUp =
        this.#mailQueuedSince !== null && Date.now() - this.#mailQueuedSince >= QUEUED_MAIL_PATIENCE_MS
      if (!document.hidden && !hasGivenUp) void this.#ask(session)
    }
    const unsubscribe = this.session.state.subscribe(() => {
      const copy = loadedCopyOf(this.session.state.get())
      if (copy && !this.#isLive && isMailQueued(copy)) this.#mailQueuedSince ??= Date.now()
      const next = paceOf(copy, this.#isLive)
      if (next === pace) return
      pace = next
      clearInterval(timer)
      if (pace) timer = setInterval(tick, pace === 'quick' ? QUICK_POLL_MS : between(SLOW_POLL_MS))
    })
    // Whoever comes back to the page may press "Sign" at once.
    document.addEventListener('visibilitychange', tick, { signal: life })
    life.addEventListener('abort', () => {
      unsubscribe()
      clearInterval(timer)
    })
  }

  #pollOnNews(session: ContractSigningSession, life: AbortSignal): void {
    let isScheduled = false
    const schedule = async (event: Event) => {
      const { copyId } = recordOf(recordOf(event).detail)
      if (isScheduled || (copyId && copyId !== this.#copyId)) return
      isScheduled = true
      const isWanted = await wait(between(this.#isLive ? AFTER_NEWS_MS.live : AFTER_NEWS_MS.link), life)
      isScheduled = false
      if (isWanted) await this.#ask(session)
    }
    window.addEventListener('halvo:contracts-changed', (event) => void schedule(event), { signal: life })
  }

  get #isDialogOpen() {
    return this.session.state.get().dialogKey !== null
  }

  async #ask(session: ContractSigningSession): Promise<void> {
    const state = this.session.state.get()
    const copy = loadedCopyOf(state)
    if (this.#isAsking || !copy || !isAtRest(state) || !paceOf(copy, this.#isLive)) return
    this.#isAsking = true
    const asking = this.#isLive ? this.#askInMeeting(copy) : this.#askByLink(copy, session)
    // When the mailed code has expired, the page can no longer update itself.
    await asking.catch(
      (error) => contractErrorCode(error) === 'code_verification_required' && this.session.tellStale(),
    )
    this.#isAsking = false
  }

  async #askByLink(copy: LoadedCopy, session: ContractSigningSession): Promise<unknown> {
    if (this.#isDialogOpen) return undefined
    if (!showsFinal(copy)) {
      const hasChanged = await session.hasChanged()
      // Loading closes the dialog, which the signer may have opened before the answer came.
      return hasChanged && !this.#isDialogOpen ? this.session.load() : undefined
    }
    const news = await this.session.sync()
    if (!news) return undefined
    const isSamePdf =
      'view' in news && isFinalReady(news.view) && news.view.artifact?.sha256 === copy.view.artifact?.sha256
    return isSamePdf ? this.session.showView(news) : this.session.load()
  }

  async #askInMeeting(copy: LoadedCopy): Promise<unknown> {
    if (isFinalReady(copy.view)) return this.#reloadForFinal()
    const news = await this.session.sync()
    if (!news) return undefined
    if ('reload' in news) return this.session.loadChangedCopy()
    return isFinalReady(news.view) && !this.#isDialogOpen ? this.session.load() : this.session.showView(news)
  }

  /** The signed PDF is said to be ready, but could not be read: try again, ever more rarely. */
  async #reloadForFinal(): Promise<void> {
    const { count, notBefore } = this.#finalReloads
    if (this.#isDialogOpen || Date.now() < notBefore) return
    const gapMs = Math.min(LONGEST_FINAL_GAP_MS, QUICK_POLL_MS * 2 ** count)
    this.#finalReloads = { count: count + 1, notBefore: Date.now() + gapMs }
    await this.session.load()
  }
}
