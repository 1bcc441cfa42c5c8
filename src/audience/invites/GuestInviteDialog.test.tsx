/*
 * Renders the invite dialog against a fake API and a fake clock, and checks what a user reads in
 * it and how many requests it sent. The first tests cover visit links, which belong to one session
 * and may be refused; the later ones cover the list of webinar speakers. Each test renders, lets
 * pending work finish with `pass`, and then reads the screen.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeApi, fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { GuestInviteDialog, type GuestInviteDialogProps } from './GuestInviteDialog'

// Keeps the rest of the token module real and replaces just these two functions, so the tests need
// no signed-in session.
vi.mock(import('@/lib/session/tokenStore'), async (original) => ({
  ...(await original()),
  getAuthToken: () => 'token',
  isWriteForOtherAccount: () => false,
}))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const VISIT = { visitInviteRequired: true, visitConnected: true, visitSessionId: 's1' }
const dialog = (props: Partial<GuestInviteDialogProps>) => (
  <WithQueries>
    <GuestInviteDialog isOpen onClose={() => {}} roomId="r1" {...props} />
  </WithQueries>
)
/**
 * Moves the fake clock inside `act`, so that React applies the resulting updates before the next
 * check. Even 0 ms lets answers that are already due arrive.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const link = () => screen.getByLabelText<HTMLInputElement>('Guest Join Link').value

test('a visit’s link holds only for the session that it was issued for', async () => {
  // The answer repeats the session from the request, so the link itself shows which session it was
  // issued for.
  fakeApiAnswer(({ body }) => ({ invite: `for ${(body as { sessionId: string }).sessionId}` }))
  const { rerender } = render(dialog(VISIT))
  await pass()
  expect(link()).toMatch(/\/Studio\?roomId=r1&guest=true#visitInvite=for%20s1$/)
  rerender(dialog({ ...VISIT, visitSessionId: 's2' }))
  // Checked before any time passes: the link for s1 must be gone as soon as the session changes,
  // not just when the one for s2 arrives.
  expect(link()).toBe('')
  await pass()
  expect(link()).toMatch(/s2$/)
})

// Each row gives the API's answer, the dialog's props, the number of requests expected within 20
// seconds, and the words shown. A 409 is asked again only with the code `visit_unavailable`, 15
// requests in all; a plain 409 or a 403 stops after one, and a visit that is still connecting
// sends none.
test.each([
  ['forbidden', refusal(403), VISIT, 1, 'Only a clinic manager can create a visit link.'],
  [
    'never set up',
    refusal(409, { code: 'visit_unavailable' }),
    VISIT,
    15,
    'The visit link could not be created.',
  ],
  ['not joined', refusal(409), { visitInviteRequired: true }, 1, 'Join the visit to create a link.'],
  ['stuck connecting', {}, { visitInviteRequired: true, visitConnecting: true }, 0, 'Try again'],
])('a visit without a link says why: %s', async (_, answer, visit, requests, words) => {
  const sent = fakeApiAnswer(answer)
  render(dialog(visit))
  await pass(20_000)
  expect([sent.length, link()]).toEqual([requests, ''])
  expect(screen.getByText(words)).toBeTruthy()
})

async function addSam() {
  fireEvent.change(screen.getByLabelText('Speaker name'), { target: { value: 'Sam' } })
  fireEvent.change(screen.getByLabelText('Speaker email'), { target: { value: 'sam@example.com' } })
  fireEvent.click(screen.getByText('Create speaker link'))
  await pass()
}
/**
 * The names used here have three letters, so the slice cuts off whatever else a row contains.
 */
const speakers = () => screen.getAllByRole('listitem').map((row) => row.textContent.slice(0, 3))

test('a speaker who is added again moves to the top, and a blank form sends nothing', async () => {
  const [kim, sam] = ['Kim', 'Sam'].map((name) => ({ id: name, name, email: '', link: name }))
  const sent = fakeApi({
    'GET /webinar-speakers/w1': () => ({ speakers: [kim, sam] }),
    'POST /webinar-speakers/w1': () => ({ speaker: sam, existed: true }),
  })
  render(dialog({ webinarId: 'w1' }))
  await pass()
  fireEvent.click(screen.getByText('Create speaker link'))
  // The one request is the loading of the list; the blank form has added none.
  expect([screen.getByRole('alert').textContent, sent.length]).toEqual([
    'Add the speaker’s name and a valid email.',
    1,
  ])

  await addSam()
  expect(screen.getByRole('status').textContent).toMatch(/^Sam was already a speaker/)
  // Sam was second and is now first, and appears once although the API returned him again.
  expect(speakers()).toEqual(['Sam', 'Kim'])
})

test('a new speaker brings the others, whose list could not be loaded before', async () => {
  const [kim, sam] = ['Kim', 'Sam'].map((name) => ({ id: name, name, email: '', link: name }))
  // The first load takes the refusal out of the array; every later one finds it empty and gets
  // both speakers. As the POST returns Sam alone, Kim can appear only through another load.
  const lists: object[] = [refusal(502)]
  fakeApi({
    'GET /webinar-speakers/w1': () => lists.shift() ?? { speakers: [sam, kim] },
    'POST /webinar-speakers/w1': () => ({ speaker: sam, existed: false }),
  })
  render(dialog({ webinarId: 'w1' }))
  await pass()
  await addSam()
  expect(speakers()).toEqual(['Sam', 'Kim'])
})
