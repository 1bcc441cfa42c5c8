/*
 * Renders the shared clip page at `/shared/clip/abc` against a faked API and checks what a visitor
 * sees and which requests went out. The table covers links that end in a notice or a form; the
 * last test covers a video address that expires during playback. Both use the list that `fakeApi`
 * returns, where requests stand in the order they were sent.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import SharedClipPage from './SharedClipPage'

afterEach(() => void vi.unstubAllGlobals())

const GATED = { requires_access: true, share: { permission_type: 'password_protected' } }
const UNCUT = { clip: { title: 'Glazing', file_url: '' } }

const show = () =>
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/shared/clip/abc']}>
        <SharedClipPage />
      </MemoryRouter>
    </WithQueries>,
  )

// The last column counts requests up to the heading: 1 where the page stops at the gates request,
// 2 where it goes on to open the clip by itself.
it.each([
  ['a link that is gone', refusal(404), UNCUT, 'Unable to Load', 1],
  ['a clip that does not open', {}, refusal(403), 'Unable to Open Clip', 2],
  ['a clip that is still being cut', {}, UNCUT, 'Clip Media Unavailable', 2],
  ['a link with a password', GATED, UNCUT, 'Access Required', 1],
])('tells of %s, and asks once', async (_, link, access, heading, requests) => {
  const sent = fakeApi({ 'GET /shared-clips/abc': () => link, 'POST /shared-clips/abc/access': () => access })
  show()
  await screen.findByRole('heading', { name: heading })
  expect(sent).toHaveLength(requests)
  if (link !== GATED) return
  const password = screen.getByLabelText<HTMLInputElement>('Enter password...')
  // With "off", browsers fill in the password that the visitor has for this site.
  expect(password.autocomplete).toBe('one-time-code')
  fireEvent.change(password, { target: { value: 'kiln' } })
  fireEvent.click(screen.getByText('View Clip'))
  await screen.findByText('Clip Media Unavailable')
  // Index 1 is the opening, after the gates request at 0. The body holds more than the password,
  // hence the partial match.
  expect(sent[1]?.body).toMatchObject({ password: 'kiln' })
})

it('plays on with a new address after a night, without asking for the password again', async () => {
  // Numbers the addresses: the form gets one that ends in `=1`, the renewal after the error one
  // that ends in `=2`.
  let opened = 0
  const sent = fakeApi({
    'GET /shared-clips/abc': () => GATED,
    'POST /shared-clips/abc/access': () => ({
      clip: {
        title: 'Glazing',
        file_url: `https://files.example.com/a.mp4?X-Amz-Signature=${(opened += 1)}`,
      },
    }),
  })
  show()
  fireEvent.change(await screen.findByLabelText('Enter password...'), { target: { value: 'kiln' } })
  fireEvent.click(screen.getByText('View Clip'))
  const video = await vi.waitUntil(() => document.querySelector('video'))
  // A media element's `error` is read-only, so it is defined by hand; code 2 is a network error in
  // the HTML standard.
  Object.defineProperty(video, 'error', { value: { code: 2 } })
  fireEvent.error(video)
  await vi.waitUntil(() => video.src.endsWith('=2'))
  expect(sent.at(-1)?.body).toMatchObject({ password: 'kiln' })
  expect(screen.queryByText("Can't play this video")).toBeNull()
})
