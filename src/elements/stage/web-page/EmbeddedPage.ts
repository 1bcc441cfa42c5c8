import { numberOf, recordOf } from '@protocol/fields'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { realNow, realTimeout } from '@/lib/time/realTime'
import { checkWebEmbed, type EmbedCheckResult, UNCHECKED, USUAL_RETRY_MS } from './check/checkWebEmbed'
import { resolveProxiedFrameSrc, RoomProxyToken } from './check/proxyAccess'

/** A preview follows typing, so it lets an address settle before it asks. */
const PREVIEW_DELAY_MS = 500
const LOAD_TIMEOUT_MS = { direct: 15_000, proxy: 35_000 }

type PageLoad =
  | { at: 'loading' }
  | { at: 'loaded' }
  | { at: 'slow'; isDismissed: boolean }
  | { at: 'failed'; retriesByItself: boolean }

export interface EmbeddedPageState {
  /** Null while the page is checked. */
  check: EmbedCheckResult | null
  /** Null while there is nothing to frame. A new `key` makes a new frame. */
  frame: { key: number; source: string; isProxied: boolean } | null
  load: PageLoad
  /** This load was automatic, so the host gets no notice of its result. */
  isAutomatic: boolean
}

interface PageFacts {
  url: string
  mode: string
  isPreview: boolean
  /** Whether this viewer has a session or a token of the room. Without one, a page is framed unchecked. */
  mayAskServer: () => boolean
}

/** One web page on stage, from its check through loading to failures and retries. */
export class EmbeddedPage {
  readonly roomToken = new RoomProxyToken()
  readonly #state = createLiveRecord<EmbeddedPageState>({
    check: null,
    frame: null,
    load: { at: 'loading' },
    isAutomatic: false,
  })
  readonly state: Live<EmbeddedPageState> = this.#state
  readonly #facts: PageFacts
  #lastCheck = UNCHECKED
  #frames = 0
  #checking = new AbortController()
  #loading = new AbortController()

  constructor(facts: PageFacts) {
    this.#facts = facts
  }

  /** Checks the page and loads it anew: at the start, and for "Try Again". */
  open = (): void => this.#open(false)

  close(): void {
    this.#checking.abort()
    this.#loading.abort()
  }

  /** Loads the page again without a new check, and without a word to the host. */
  reload = (): void => void this.#load(true)

  loaded = (): void => {
    if (this.#state.get().load.at !== 'failed') this.#state.patch({ load: { at: 'loaded' } })
  }

  fail = (): void => this.#state.patch({ load: { at: 'failed', retriesByItself: false } })

  dismissSlowNotice = (): void => this.#state.patch({ load: { at: 'slow', isDismissed: true } })

  /** Takes a message from the proxied frame. */
  hear(message: unknown): void {
    const { type, status, retryAfter } = recordOf(message)
    if (type !== 'halvo-web-proxy-error') return
    if (status === 401 || status === 403) this.roomToken.drop()
    const retriesByItself = status === 429 && !this.#facts.isPreview
    this.#state.patch({ load: { at: 'failed', retriesByItself } })
    // The site itself can send this message, too. One that reloads all the time would stop everybody's own page.
    const waitMs = numberOf(retryAfter) > 0 ? Math.max(1, numberOf(retryAfter)) * 1000 : USUAL_RETRY_MS
    if (retriesByItself) after(waitMs, this.#loading.signal, this.reload)
  }

  #open(isAutomatic: boolean) {
    this.close()
    const { signal } = (this.#checking = new AbortController())
    const { check, load, frame } = this.#state.get()
    // The page stays on screen during the new check, unless it has failed.
    const hadFailed = !!check?.error || load.at === 'failed'
    this.#state.patch({ check: null, frame: hadFailed ? null : frame, load: { at: 'loading' }, isAutomatic })
    if (this.#facts.isPreview) after(PREVIEW_DELAY_MS, signal, () => void this.#check(signal))
    else void this.#check(signal)
  }

  async #check(signal: AbortSignal) {
    const { url, isPreview, mayAskServer } = this.#facts
    const request = { url, isPreview, roomToken: this.roomToken }
    const check =
      isPreview || mayAskServer() ? await checkWebEmbed(request, this.#lastCheck, signal) : UNCHECKED
    if (signal.aborted) return
    const { check: shown, isAutomatic } = this.#state.get()
    this.#lastCheck = check
    this.#state.patch({ check })
    // If the check confirms how the page is shown, its frame stays.
    if (shown?.strategy !== check.strategy) void this.#load(isAutomatic)
    if (check.retryAt === undefined || isPreview) return
    after(check.retryAt - realNow(), signal, () =>
      check.error ? this.#open(true) : void this.#check(signal),
    )
  }

  async #load(isAutomatic: boolean) {
    const { check } = this.#state.get()
    if (!check || check.error) return
    this.#loading.abort()
    const { signal } = (this.#loading = new AbortController())
    const { url, mode } = this.#facts
    const isProxied = check.strategy === 'proxy'
    const source = isProxied ? await resolveProxiedFrameSrc(url, mode, this.roomToken).catch(() => null) : url
    if (signal.aborted) return
    if (!source) return this.fail()
    this.#state.patch({
      frame: { key: ++this.#frames, source, isProxied },
      load: { at: 'loading' },
      isAutomatic,
    })
    after(LOAD_TIMEOUT_MS[check.strategy], signal, () => {
      if (this.#state.get().load.at === 'loading')
        this.#state.patch({ load: { at: 'slow', isDismissed: false } })
    })
  }
}

function after(ms: number, signal: AbortSignal, run: () => void) {
  signal.addEventListener('abort', realTimeout(run, ms))
}
