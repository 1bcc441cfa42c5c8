/*
 * Checks the content policy that pages are served with, and the search for inline scripts. Each
 * policy case hands a few page facts to `directivesOf`, which builds the real headers and splits
 * the policy into directives, so that a case can look up single directives by name.
 */
import { describe, expect, it } from 'vitest'
import { inlineScriptsOf, pageHeaders } from './contentPolicy'

function directivesOf(facts: Partial<Parameters<typeof pageHeaders>[0]>): Map<string, string[]> {
  const headers = pageHeaders({ inlineScriptHashes: [], pathname: '/', ...facts })
  const policy = headers['Content-Security-Policy'] ?? ''
  // The separators mirror how the policy is joined: "worker-src 'self' blob:" becomes the key
  // `worker-src` with two values.
  return new Map(policy.split('; ').map((rule) => [rule.split(' ')[0] ?? '', rule.split(' ').slice(1)]))
}

describe('the content policy', () => {
  it('lets only the event landing page be embedded by others', () => {
    const ancestors = (pathname: string) => directivesOf({ pathname }).get('frame-ancestors')
    expect(ancestors('/EventLanding')).toEqual(['*'])
    expect(ancestors('/eventlanding/')).toEqual(['*'])
    for (const pathname of ['/', '/EventLanding/x', '/Dashboard', '/WebinarLanding']) {
      expect(ancestors(pathname)).toEqual(["'self'"])
    }
  })

  it('never allows inline or evaluated scripts, whatever else a page needs', () => {
    const policy = directivesOf({ inlineScriptHashes: ['sha256-abc='], hasVendorMedia: true })
    expect(policy.get('script-src')).toContain("'sha256-abc='")
    expect(policy.get('script-src')).not.toContain("'unsafe-inline'")
    expect(policy.get('script-src')).not.toContain("'unsafe-eval'")
    expect(policy.get('worker-src')).toEqual(["'self'", 'blob:'])
  })

  it('opens the desktop shell to an API on this machine, also for its socket, but loads no script from it', () => {
    const policy = directivesOf({ apiOrigin: 'http://127.0.0.1:3000' })
    // The socket's origin comes from swapping the leading `http` for `ws`. The directive also
    // holds general sources, hence the partial match.
    expect(policy.get('connect-src')).toEqual(
      expect.arrayContaining(['http://127.0.0.1:3000', 'ws://127.0.0.1:3000']),
    )
    expect(policy.get('img-src')).toContain('http://127.0.0.1:3000')
    expect(policy.get('script-src')).not.toContain('http://127.0.0.1:3000')
  })
})

it('finds the inline scripts that the browser will run, to the letter', () => {
  const page = `<!doctype html><head>
    <script type="application/json" id="halvo-settings">{"a":1}</script>
    <!-- <script>commented()</script> -->
    <script>
  first()
</script><script type="module" crossorigin src="/assets/index.js"></script>
    <script type="module">second()</script><script></script></head>`
  // The JSON block, the commented script, the one with `src` and the empty one drop out. Line
  // breaks stay, because a hash covers the exact text.
  expect(inlineScriptsOf(page)).toEqual(['\n  first()\n', 'second()'])
})
