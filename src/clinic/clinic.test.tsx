/*
 * Checks the claim page, the doctor's patient picker, the status lines and the history's timing
 * against a fake server. Fake timers run throughout, so retries and polling happen only when a
 * test moves the clock, and each move has to outlast the waits in the code. Several tests take
 * their answers off the front of a list, so the order of the list is the order of the server's
 * replies.
 */
import { act, render, screen } from '@testing-library/react'
import { createMemoryRouter, MemoryRouter, Route, RouterProvider, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HandoffPatient, WarmHandoff } from '@protocol/clinic'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import {
  storeWarmHandoffClaim,
  warmHandoffHeaders,
} from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import WarmHandoffClaimPage from './claim/WarmHandoffClaimPage'
import { measureHandoff } from './history/handoffWords'
import { PatientPicker } from './request/PatientPicker'
import { PatientPickerDialog } from './request/PatientPickerDialog'
import { specialistRequestStatusLine } from './request/statusLine'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const PATIENTS = 'GET /telehealth/visits/v1/warm-handoff/patients'
const REQUEST = 'POST /telehealth/visits/v1/warm-handoff'
/**
 * The name doubles as the participant id, which is why a test can expect "Pia" as the id of the
 * chosen patient.
 */
const patient = (name: string): HandoffPatient => ({ participantId: name, name, ambiguous: false })

function openClaimLink() {
  render(
    <MemoryRouter initialEntries={['/claim/h1']}>
      <Routes>
        <Route path="/claim/:token" element={<WarmHandoffClaimPage />} />
      </Routes>
    </MemoryRouter>,
    { wrapper: WithQueries },
  )
}

// Four 502 answers use up the first attempt and its three retries, and only then does the error
// card appear. A 410 settles the page at the first answer, and a single 502 is made good by the
// next one.
test.each([
  ['a request that is gone', [refusal(410)], 'Thanks for jumping in'],
  [
    'a server that stays away',
    [refusal(502), refusal(502), refusal(502), refusal(502)],
    'Something went wrong. Try again in a moment.',
  ],
  ['a server that comes back', [refusal(502), { view: 'open' }], 'Join the call'],
])('a claim link tells %s apart', async (_, answers, words) => {
  // Once the list is empty the answer is a 500, so a request beyond the planned ones fails and
  // does not repeat an earlier answer.
  fakeApi({ 'GET /telehealth/warm-handoff-claims/h1': () => answers.shift() ?? refusal(500) })
  openClaimLink()
  // The page's waits add up to 500 + 1500 + 3000 = 5000 ms; the other 100 leave room for the
  // answers to arrive.
  await act(() => vi.advanceTimersByTimeAsync(5_100))
  expect(screen.getByText(words)).toBeTruthy()
})

test.each(['keeps', 'refuses'])(
  'a specialist whose browser %s what is stored comes from their claim link into the room, and not back to it',
  async (storage) => {
    // Makes the mere reading of window.localStorage throw, as in a browser that blocks storage.
    // The claim then has to last in memory until the room opens.
    if (storage === 'refuses')
      for (const area of ['localStorage', 'sessionStorage'])
        vi.spyOn(window, area as 'localStorage', 'get').mockImplementation(() => {
          throw new DOMException('The operation is insecure.', 'SecurityError')
        })
    // Plays the part of an earlier claim on this device, so the page resumes it by its secret and
    // never shows the name form.
    storeWarmHandoffClaim('h1', { handoffId: 'h1', claimSecret: 's', roomId: 'visit' })
    fakeApi({ 'POST /telehealth/warm-handoff-claims/h1/claim': () => ({ roomId: 'visit', resume: true }) })
    // The router starts at the last entry, the claim link, with "/mail" behind it in the history.
    const router = createMemoryRouter(
      [
        { path: '/claim/:token', element: <WarmHandoffClaimPage /> },
        { path: '*', element: null },
      ],
      { initialEntries: ['/mail', '/claim/h1'] },
    )
    render(<RouterProvider router={router} />, { wrapper: WithQueries })
    await act(() => vi.advanceTimersByTimeAsync(100))
    expect(router.state.location.pathname).toBe('/Studio')
    // The header joins the request's id and the claim's secret with a dot: "h1" and "s" give
    // "h1.s".
    expect(warmHandoffHeaders('visit')).toEqual({ 'X-Halvo-Warm-Handoff': 'h1.s' })
    // One step back reaches "/mail" only if the redirect replaced the claim link. Had it been
    // pushed, this step would land on "/claim/h1".
    await act(() => router.navigate(-1))
    expect(router.state.location.pathname).toBe('/mail')
  },
)

test('the only patient is chosen, until somebody else comes', async () => {
  // Reassigned further down, so that the picker's next look at the call finds somebody else there.
  let patients = [patient('Pia')]
  fakeApi({ [PATIENTS]: () => ({ patients, sessionId: 's1' }) })
  const picker = new PatientPicker('v1', () => {})
  picker.loadHandoffPatients()
  await vi.advanceTimersByTimeAsync(10)
  expect(picker.state.get().selection?.participantId).toBe('Pia')

  patients = [patient('Pia'), patient('Paul')]
  // Long enough for the picker to ask for the people again on its own; the test does not call for
  // a reload.
  await vi.advanceTimersByTimeAsync(16_000)
  expect(picker.state.get()).toMatchObject({
    selection: null,
    notice: expect.stringContaining('People in the call changed'),
  })
  // With the selection gone there is no patient to ask for, so the result is null. The fake server
  // has no reply for such a request here either.
  expect(await picker.sendSpecialistRequest()).toBeNull()
  picker.close()
})

test('a doctor whose patient has joined on two devices reads how to go on', async () => {
  // Same name under two ids: the doctor could not tell the entries apart by what they read.
  const twin = (id: string): HandoffPatient => ({
    participantId: id,
    name: 'Pia',
    ambiguous: true,
    ambiguousReason: 'same_name',
  })
  fakeApi({ [PATIENTS]: () => ({ patients: [twin('laptop'), twin('phone')], sessionId: 's1' }) })
  const picker = new PatientPicker('v1', () => {})
  render(<PatientPickerDialog picker={picker} onRequested={() => {}} onClose={() => {}} />)
  await act(() => vi.advanceTimersByTimeAsync(10))
  expect(screen.getByText(/ask them to leave on one device/)).not.toBeNull()
  picker.close()
})

test('a request whose answer was lost is sent again as the same request', async () => {
  // The 502 stands for the lost answer; the second reply carries the hand-off.
  const answers = [refusal(502), { handoff: { handoffId: 'h1', status: 'pending' } }]
  const sent = fakeApi({
    [PATIENTS]: () => ({ patients: [patient('Pia')], sessionId: 's1' }),
    [REQUEST]: () => answers.shift() ?? refusal(500),
  })
  const picker = new PatientPicker('v1', () => {})
  picker.loadHandoffPatients()
  await vi.advanceTimersByTimeAsync(10)
  const sending = picker.sendSpecialistRequest()
  // The picker repeats the request by itself within this time. The result is awaited only
  // afterwards, because under fake timers the retry would otherwise never come.
  await vi.advanceTimersByTimeAsync(600)
  expect(await sending).toMatchObject({ handoffId: 'h1' })
  // The first call sent was the one for the patients, so the two requests for a specialist start
  // at index 1.
  const [first, second] = sent.slice(1)
  // The bodies include the requestId, so a new id for the second attempt would make them differ.
  expect(second?.body).toEqual(first?.body)
  picker.close()
})

test('a request goes on when its dialog is closed, and the doctor hears why it was not sent', async () => {
  // The 502 is worth another attempt, while the 409 with its code ends the request and is put into
  // words for the doctor.
  const answers = [refusal(502), refusal(409, { code: 'patient_selection_changed' })]
  const said: string[] = []
  fakeApi({
    [PATIENTS]: () => ({ patients: [patient('Pia')], sessionId: 's1' }),
    [REQUEST]: () => answers.shift() ?? refusal(500),
  })
  const picker = new PatientPicker('v1', (message) => said.push(message))
  picker.loadHandoffPatients()
  await vi.advanceTimersByTimeAsync(10)
  const sending = picker.sendSpecialistRequest()
  picker.hide()
  // Hiding the dialog does not abort the request: the picker stays busy until the second answer is
  // in.
  expect(picker.state.get().isBusy).toBe(true)
  await vi.advanceTimersByTimeAsync(600)
  expect(await sending).toBeNull()
  // The reason arrives through the callback given to the picker, since the dialog is no longer
  // there to show it.
  expect(said).toEqual(['Request not sent. People in the call changed.'])
  expect(picker.state.get().isBusy).toBe(false)
})

const NOBODY_CAME = 'No specialist claimed this request. Please contact your clinic.'

// Each row holds a state, the line for patients and the line for staff, where null means no line.
// An expired request says something to patients only if it had been reopened or the doctor had
// left.
test.each<[Omit<WarmHandoff, 'handoffId'>, string | null, string | null]>([
  [{ status: 'waiting', admitted: true }, null, null],
  [
    { status: 'pending', reopenCount: 1 },
    'Reconnecting you with a specialist.',
    'A specialist will be joining shortly.',
  ],
  [{ status: 'expired' }, null, null],
  [{ status: 'expired', reopenCount: 1 }, NOBODY_CAME, null],
  [{ status: 'expired', doctorLeft: true }, NOBODY_CAME, null],
])('%o is put into words for patients and for staff', (state, forPatients, forStaff) => {
  // Patients come first and staff second, in the order of the expected columns.
  const lines = [false, true].map((isStaff) =>
    specialistRequestStatusLine({ handoffId: 'h1', ...state }, isStaff),
  )
  expect(lines).toEqual([forPatients, forStaff])
})

test('the time after admission counts from the admission that stood', () => {
  const at = (seconds: number) => new Date(seconds * 1000).toISOString()
  const types = ['claimed', 'admission_granted', 'admission_revoked', 'admission_granted', 'ended']
  // The events fall at 40, 80, 120, 160 and 200 seconds. The claim comes 40 s after the request at
  // 0. The admission at 80 was revoked, so the one at 160 counts, and 200 - 160 gives 40 s;
  // counting from the first would give two minutes.
  const events = types.map((type, index) => ({ type, at: at(40 * (index + 1)) }))
  expect(measureHandoff({ requestedAt: at(0), events })).toEqual({
    untilClaim: '0m 40s',
    afterAdmission: '0m 40s',
  })
})
