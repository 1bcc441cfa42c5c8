import { type AnyRecord, textOf } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'

/** The origin of this page and of the frames around it; "unknown" where the browser does not list them. */
export function frameChainOrigins(): string[] {
  const ancestors = location.ancestorOrigins as DOMStringList | undefined
  if (ancestors) return [location.origin, ...ancestors]
  return window.parent === window ? [location.origin] : [location.origin, 'unknown']
}

const schemeAllows = (scheme: string, { protocol }: URL) =>
  scheme === protocol || (scheme === 'http:' && protocol === 'https:')

const HOST_SOURCE = /^(?:([a-z][a-z\d+.-]*:)\/\/)?(\*|(?:\*\.)?[^/:@*]+)(?::(\d+|\*))?(?:\/.*)?$/

/** Whether one source of a page's "frame-ancestors" allows an ancestor. */
function cspSourceMatches(written: string, ancestor: URL, page: URL): boolean {
  const source = written.toLowerCase()
  if (source === "'self'") return ancestor.origin === page.origin
  if (source === '*') return schemeAllows('http:', ancestor)
  if (/^[a-z][a-z\d+.-]*:$/.test(source)) return schemeAllows(source, ancestor)
  const [, scheme = page.protocol, host, port = ''] = HOST_SOURCE.exec(source) ?? []
  if (!host || !schemeAllows(scheme, ancestor)) return false
  const isHost = host.startsWith('*') ? ancestor.hostname.endsWith(host.slice(1)) : host === ancestor.hostname
  // The parser leaves out a scheme's usual port, as it did for the ancestor.
  return isHost && (port === '*' || parseUrl(`${scheme}//host:${port}`)?.port === ancestor.port)
}

/** The sources of the first "frame-ancestors" of each policy. */
function frameAncestorLists(csp: string): string[][] {
  return csp.split(',').flatMap((policy) => {
    const directives = policy.split(';').map((directive) => directive.trim().split(/\s+/))
    const found = directives.find(([name]) => name?.toLowerCase() === 'frame-ancestors')
    return found ? [found.slice(1)] : []
  })
}

/** What a page's headers say about being framed by this chain of origins. */
export function framingPolicy(
  answer: AnyRecord,
  origins: readonly string[],
): 'allowed' | 'blocked' | 'unverifiable' {
  const page = parseUrl(textOf(answer.finalUrl))
  const ancestors = origins.flatMap((origin) => parseUrl(origin) ?? [])
  const judge = (lists: string[][]) => {
    if (!page || ancestors.length < origins.length) return 'unverifiable'
    const isAllowed = (ancestor: URL) =>
      lists.every((sources) => sources.some((source) => cspSourceMatches(source, ancestor, page)))
    return ancestors.length > 0 && ancestors.every(isAllowed) ? 'allowed' : 'blocked'
  }
  const lists = frameAncestorLists(textOf(answer.csp))
  if (lists.length > 0) return judge(lists)
  const options = new Set(
    textOf(answer.xFrameOptions)
      .toLowerCase()
      .split(',')
      .map((value) => value.trim()),
  )
  const isContradictory = options.size > 1 && (options.has('sameorigin') || options.has('allowall'))
  if (options.has('deny') || isContradictory) return 'blocked'
  return options.has('sameorigin') ? judge([["'self'"]]) : 'allowed'
}

/** Whether the live stage must show the page through the proxy. */
export const framingNeedsProxy = (answer: AnyRecord, origins: readonly string[]): boolean =>
  framingPolicy(answer, origins) !== 'allowed'
