/*
 * Tests the two judgements on a server's answer: the message that somebody is shown, and the
 * framing policy read from the page's headers. Both tables list only what differs from one
 * faultless answer, which is spread in first. The first table judges each answer twice, as a
 * preview and as the live stage, because the stage lets doubtful pages through. The second varies
 * the headers together with the chain of origins around the page.
 */
import { expect, it } from 'vitest'
import { embedVerdict } from './embedVerdict'
import { framingPolicy } from './framingPolicy'

const APP = 'https://app.halvo.example'
/**
 * Has no fault in either view, so a row's result comes from the fields it changes. The charset
 * also makes each row pass through the cutting off of type parameters.
 */
const FINE = { status: 200, finalUrl: 'https://shop.example.com/', contentType: 'text/html; charset=utf-8' }

// The second column is a pattern for the preview's message, or null for none. In the third, null
// means that the stage says nothing, and "the same" that it repeats the preview's message.
it.each([
  [{}, null, null],
  [{ code: 'unsafe_target' }, /public HTTPS/, 'the same'],
  [{ code: 'timeout' }, /too long/, null],
  [{ code: 'proxy_policy' }, /policy blocks/, null],
  [{ status: undefined, canEmbed: true }, /updated API/, null],
  [{ status: 403 }, /HTTP \{status\}/, null],
  [{ status: 404 }, /HTTP \{status\}/, 'the same'],
  [{ status: 404, strategy: 'direct' }, null, null],
  [{ status: 204 }, /no content/, 'the same'],
  [{ finalUrl: 'http://shop.example.com/' }, /insecure/, 'the same'],
  [{ contentType: 'application/octet-stream' }, /a file/, 'the same'],
  [
    { contentType: 'application/pdf', contentDisposition: 'Attachment; filename=a.pdf' },
    /a file/,
    'the same',
  ],
  [{ xFrameOptions: 'DENY' }, /blocks direct/, null],
])('%o: a preview says %s, the stage %s', (answer, inPreview, onStage) => {
  // The row is spread last, so an explicit undefined removes the status 200 of the base answer.
  const said = (isLive: boolean) => embedVerdict({ ...FINE, ...answer }, [APP], isLive)?.message ?? null
  expect(said(false)).toEqual(inPreview && expect.stringMatching(inPreview))
  // Null stays null here, while any text is replaced by what the preview said.
  expect(said(true)).toBe(onStage && said(false))
})

// A source without a port stands for the scheme's usual one, so app.halvo.example does not match
// port 8443 but app.halvo.example:* does. Every origin in the chain must be allowed, and one that
// cannot be parsed, such as "unknown", makes a policy that depends on it unverifiable.
it.each([
  [{ xFrameOptions: '' }, [APP], 'allowed'],
  [{ xFrameOptions: 'SameOrigin, ALLOWALL' }, [APP], 'blocked'],
  [{ xFrameOptions: 'sameorigin' }, ['https://shop.example.com'], 'allowed'],
  [{ xFrameOptions: 'deny', csp: 'frame-ancestors *' }, [APP], 'allowed'],
  [{ csp: "img-src *; Frame-Ancestors 'self' *.halvo.example" }, [APP], 'allowed'],
  [{ csp: 'frame-ancestors *.halvo.example' }, ['https://nothalvo.example'], 'blocked'],
  [{ csp: "frame-ancestors https:, frame-ancestors 'none'" }, [APP], 'blocked'],
  [{ csp: 'frame-ancestors http://app.halvo.example/path' }, [APP], 'allowed'],
  [{ csp: 'frame-ancestors app.halvo.example' }, [`${APP}:8443`], 'blocked'],
  [{ csp: 'frame-ancestors app.halvo.example:*' }, [`${APP}:8443`], 'allowed'],
  [{ csp: `frame-ancestors ${APP}` }, [APP, 'https://outer.example'], 'blocked'],
  [{ csp: 'frame-ancestors *' }, [APP, 'unknown'], 'unverifiable'],
])('framing with %o by %o is %s', (headers, origins, policy) => {
  expect(framingPolicy({ ...FINE, ...headers }, origins)).toBe(policy)
})
