/*
 * Runs authorizeConnection against a faked POST /oauth/authorize and checks what it returns, shows
 * and sends. The helper gathers all three; each test sets up the stored session itself, before
 * calling it.
 */
import { expect, it } from 'vitest'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { authorizeConnection, readOAuthFields, type AuthorizeState } from './authorizeConnection'

const SEARCH = '?client_id=z&redirect_uri=https%3A%2F%2Fexample.com%2Fback'

async function authorize(answer: object, search = SEARCH) {
  const sent = fakeApi({ 'POST /oauth/authorize': () => answer })
  const shown: AuthorizeState[] = []
  const redirect = await authorizeConnection(readOAuthFields(search), (state) => shown.push(state))
  // On success the last state shown is still a 'loading' one, because the address is returned and
  // not shown.
  return { redirect, last: shown.at(-1), sent }
}

it('never asks without a session', async () => {
  localStorage.clear()
  const { last, sent } = await authorize({ redirectUrl: 'https://example.com/back' })
  expect(last?.status).toBe('needs-login')
  expect(sent).toEqual([])
})

it('passes the request on and goes back only to a web address', async () => {
  setAuthToken(tokenOf('1'))
  const { redirect, sent } = await authorize({ redirectUrl: 'https://example.com/back?code=7' })
  expect(redirect).toBe('https://example.com/back?code=7')
  // Comparing the JSON string also pins the field order. response_type is absent from SEARCH and
  // falls back to 'code'; the other absent fields become empty strings.
  expect(JSON.stringify(sent[0]?.body)).toBe(
    '{"client_id":"z","redirect_uri":"https://example.com/back","response_type":"code","state":"","scope":""}',
  )
  for (const redirectUrl of ['javascript:alert(1)', '/Dashboard', 'data:text/html,x', undefined]) {
    const refused = await authorize({ redirectUrl })
    expect(refused).toMatchObject({ redirect: null, last: { status: 'error' } })
  }
})

it('shows what the platform refuses with', async () => {
  setAuthToken(tokenOf('1'))
  const { last } = await authorize(refusal(400, { message: 'Unknown client.' }))
  expect(last).toEqual({ status: 'error', message: 'Unknown client.' })
  // Without redirect_uri the call stops at the field check, so the empty answer is never asked
  // for.
  expect((await authorize({}, '?client_id=z')).last?.message).toContain('required OAuth fields')
})
