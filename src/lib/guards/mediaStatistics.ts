import { parseUrl } from '../links/parseUrl'
import { isUnderDomain } from '../settings/hostLists'

const MEDIA_NETWORK_DOMAINS = ['agora.io', 'sd-rtn.com']

function isStatisticsHost(host: string): boolean {
  const isOfNetwork = MEDIA_NETWORK_DOMAINS.some((domain) => isUnderDomain(host, domain))
  return isOfNetwork && /(?:^|\.)(?:statscollector|data-reporting)[.-]/.test(host)
}

/** Whether the media client sends its statistics there, directly or through its proxy, which names the host in `h`. */
export function isMediaStatsRequestUrl(address: string): boolean {
  const url = parseUrl(address, typeof window === 'undefined' ? undefined : window.location.href)
  if (!url) return false
  const isProxied = url.pathname === '/rs/' && isStatisticsHost(url.searchParams.get('h') ?? '')
  return isProxied || isStatisticsHost(url.hostname)
}

type SilencedRequest = XMLHttpRequest & { __halvoSilenced?: boolean }

/** Lets a request end as if the server had taken it, without an answer. */
function answerEmpty(request: XMLHttpRequest): void {
  const answer = { readyState: 4, status: 204, responseText: '', response: '' }
  for (const [name, value] of Object.entries(answer)) {
    Object.defineProperty(request, name, { value, configurable: true })
  }
  // A dispatched event also calls the handler property of its name.
  for (const name of ['readystatechange', 'load', 'loadend']) request.dispatchEvent(new Event(name))
}

function silencePageRequests(): void {
  const { open, send } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function openMarked(this: SilencedRequest, ...args: unknown[]) {
    this.__halvoSilenced = isMediaStatsRequestUrl(String(args[1]))
    Reflect.apply(open, this, args)
  }
  XMLHttpRequest.prototype.send = function sendUnlessSilenced(this: SilencedRequest, body) {
    if (!this.__halvoSilenced) return send.call(this, body)
    setTimeout(() => {
      try {
        answerEmpty(this)
      } catch {
        // The media client does without its statistics either way.
      }
    }, 0)
  }
}

function silenceFetch(): void {
  const fetchBefore = window.fetch
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    if (isMediaStatsRequestUrl(address)) return Promise.resolve(new Response(null, { status: 204 }))
    return fetchBefore.call(window, input, init)
  }
}

/** Keeps the media client's statistics on this machine; the client believes that they were taken. */
export function silenceMediaStatistics(): void {
  const page = window as Window & { __halvoAgoraStatsSilenced?: boolean }
  if (page.__halvoAgoraStatsSilenced) return
  page.__halvoAgoraStatsSilenced = true
  silencePageRequests()
  silenceFetch()
}
