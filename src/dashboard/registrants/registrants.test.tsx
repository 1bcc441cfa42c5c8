/*
 * Tests the registrants model, the panel actions and the join link against a faked API, without
 * rendering anything. The tests of panel actions start from new query clients, so no cached list
 * carries over, and then read the runner's state, the cached rows or the recorded requests. The
 * CSV tests call the parser directly and compare its rows.
 */
import { QueryClient } from '@tanstack/react-query'
import { afterEach, expect, it, vi } from 'vitest'
import { recordOf } from '@protocol/fields'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { createJoinLink } from './join-link/joinLink'
import { parseRegistrantCsv } from './model/registrantCsv'
import { readRegistrantList, type RegistrantList, registrantsKey } from './model/registrantList'
import { createPanelActions } from './panel/panelActions'

// Vitest moves this above the imports, so the modules under test get the replaced clipboard as
// well.
vi.mock('@/lib/platform/clipboard')
afterEach(() => vi.unstubAllGlobals())

const ID = 'a'.repeat(24)
const ANN = { email: 'ann@x.org', status: 'registered' }
const BO = { email: 'bo@x.org', status: 'pending_approval' }

it('shows people as turned away at once, and takes that back when the server refuses', async () => {
  fakeApi({ '*': () => refusal(400, { message: 'Not now.' }) })
  const client = new QueryClient()
  client.setQueryData(registrantsKey(ID), readRegistrantList({ registrants: [ANN, BO] }))
  const rows = () => client.getQueryData<RegistrantList>(registrantsKey(ID))?.registrants
  const actions = createPanelActions(client, ID)

  // Not awaited yet, because the new statuses have to show before the answer is in. The registered
  // person reads as cancelled, the one who waits as rejected.
  const answered = actions.onMany('turn_away', [ANN, BO], true)
  expect(rows()).toMatchObject([{ status: 'cancelled' }, { status: 'rejected' }])
  await answered
  // Compares the rows in full, so a leftover mark of the early change would fail here.
  expect(rows()).toEqual([ANN, BO])
  expect(actions.runner.state.get().report).toMatchObject({ type: 'error', text: 'Not now.' })
})

it('sends a message whose answer was lost again as the same one, and later a new one', async () => {
  // The 504 leaves open whether the message went out; the next two answers report success.
  const answers = [refusal(504), { sent: 1, total: 1 }, { sent: 1, total: 1 }]
  const sent = fakeApi({ [`POST /rooms/webinars/${ID}/registrants/message`]: () => answers.shift() ?? null })
  const { message } = createPanelActions(new QueryClient(), ID)
  // The words stay the same and the sends run one after another, so a change of key can come only
  // from how the send before it ended.
  for (const _ of [1, 2, 3]) await message([ANN.email], { subject: 'Tonight', body: 'Bring a pen.' })
  const [first, again, later] = sent.map(({ body }) => recordOf(body).requestKey)
  expect(first).toBeTruthy()
  // The failed send kept its key for the second try. The success of that try gave the key up, so
  // the third send counts as a new message.
  expect(again).toBe(first)
  expect(later).not.toBe(first)
})

it('acts on thousands at once, in several requests, and gives the last seats to those who came first', async () => {
  // Each row registered a minute before the row above it: row 2,499 came first though it stands
  // last. Sending in list order would give the seats to the wrong people.
  const people = Array.from({ length: 2_500 }, (_, row) => ({
    email: `ada${row}@x.org`,
    status: 'pending_approval',
    registeredAt: new Date(Date.UTC(2030, 0, 1) - row * 60_000).toISOString(),
  }))
  let free = 1_200
  // Hands out seats in the order of arrival. After 1,200 approvals the counter drops below zero,
  // and the remaining 1,300 people get `no_seat`.
  const approve = (email: string) => ({
    email,
    outcome: (free -= 1) >= 0 ? 'approved' : 'no_seat',
    emailed: true,
  })
  fakeApi({
    [`POST /rooms/webinars/${ID}/registrants/bulk`]: ({ body }) => {
      const emails = recordOf(body).emails as string[]
      // With this limit, 2,500 people can't pass in a single request.
      return emails.length > 2_000
        ? refusal(400, { message: 'At most 2,000 people can be handled at once.' })
        : { success: true, failed: 0, results: emails.map(approve) }
    },
    '*': () => null,
  })
  const { onMany, runner } = createPanelActions(new QueryClient(), ID)
  await onMany('approve', people, true)
  const { text, details = [] } = runner.state.get().outcome ?? {}
  expect(text).toBe('1200 approved · 1300 not approved: the webinar is full')
  // The earliest registration leads the details, although it was the last one passed in.
  expect(details[0]?.text).toBe('ada2499@x.org')

  // The noun comes from the cached list. The client above had no list, and its text fell back to
  // "webinar".
  const client = new QueryClient()
  client.setQueryData(registrantsKey(ID), readRegistrantList({ registrants: [], session_noun: 'meeting' }))
  const ofMeeting = createPanelActions(client, ID)
  // The same fake API still answers and has no seats left, so this person is refused too.
  await ofMeeting.onMany('approve', [BO], true)
  expect(ofMeeting.runner.state.get().outcome?.text).toBe('0 approved · 1 not approved: the meeting is full')
})

it.each([
  [true, 'copied'],
  [false, 'blocked'],
])('when the clipboard answers %s, a join link is %s', async (isTaken, clipboard) => {
  vi.mocked(copyTextWithFallback).mockResolvedValue(isTaken)
  fakeApi({ '*': () => ({ joinUrl: 'https://x.org/join' }) })
  const link = createJoinLink({ webinarId: ID, registrant: ANN })
  await link.open()
  // The link is in the state in both cases, so a blocked clipboard doesn't lose it.
  expect(link.state.get()).toMatchObject({ clipboard, link: { url: 'https://x.org/join' } })
})

it('imports names in one column or two, and nobody without an e-mail column', () => {
  // The header counts as row 1, so the first person has row number 2.
  expect(parseRegistrantCsv('Name,E-Mail\n"Ada van Dam",ada@x.org')).toEqual([
    { firstName: 'Ada', lastName: 'van Dam', email: 'ada@x.org', phone: '', rowNumber: 2 },
  ])
  // With semicolons as separators, a comma belongs to the name. "Eze, Bo" is turned round, while
  // the "MD" in "Ada Lee, MD" stays with the last name.
  expect(parseRegistrantCsv('Name;Email\nEze, Bo;bo@x.org\nAda Lee, MD;ada@x.org')).toMatchObject([
    { firstName: 'Bo', lastName: 'Eze' },
    { firstName: 'Ada', lastName: 'Lee, MD' },
  ])
  // Beside a column for first names, "Name" may hold a last name or a full one; "Ada" is then
  // taken off "Ada Lee".
  expect(parseRegistrantCsv('Name,First name,Email\nEze,Bo,bo@x.org\nAda Lee,Ada,ada@x.org')).toMatchObject([
    { firstName: 'Bo', lastName: 'Eze' },
    { firstName: 'Ada', lastName: 'Lee' },
  ])
  // "Email consent" comes first but mustn't be taken for the address.
  expect(parseRegistrantCsv('Email consent,First Name,E-mail Address\nyes,Bo,bo@x.org')).toMatchObject([
    { firstName: 'Bo', email: 'bo@x.org' },
  ])
  // A row with an empty email is kept, unlike a file that has no email column.
  expect(parseRegistrantCsv('Last,First,Email\nEze,Bo,')).toMatchObject([
    { firstName: 'Bo', lastName: 'Eze', email: '' },
  ])
  expect(parseRegistrantCsv('Nombre;Apellidos;Correo electrónico\nMaría José;Peña;mj@x.org')).toMatchObject([
    { firstName: 'María José', lastName: 'Peña', email: 'mj@x.org' },
  ])
  expect(parseRegistrantCsv('Nome,E-mail\nAna Souza,ana@x.org')).toMatchObject([
    { firstName: 'Ana', lastName: 'Souza' },
  ])
  expect(parseRegistrantCsv('Name,Email,Status\nTom,tom@x.org,cancelled')).toMatchObject([
    { firstName: 'Tom', status: 'cancelled' },
  ])
  expect(parseRegistrantCsv('Name\nAda')).toEqual([])
})

it('imports a long file in several requests, and reports it as one', async () => {
  // Makes the first row of each request invalid and registers the rest, so the joined report has
  // one fault for each request.
  const answerTo = (rows: readonly { rowNumber: number }[]) => ({
    summary: { registered: rows.length - 1, waitlisted: 0, duplicate: 0, rejected: 0, invalid: 1 },
    invalidRows: [{ row: rows[0]?.rowNumber, reason: 'No valid email address' }],
  })
  const sent = fakeApi({
    [`POST /rooms/webinars/${ID}/registrants/import`]: ({ body }) => answerTo(recordOf(body).rows as []),
    '*': () => null,
  })
  const { importFile, runner } = createPanelActions(new QueryClient(), ID)
  const people = Array.from({ length: 10_000 }, (_, row) => `ada${row}@x.org`)
  await importFile(new Blob([['email', ...people].join('\n')]))
  expect(sent.filter(({ method }) => method === 'POST').length).toBeGreaterThan(5)
  const { text, details = [] } = runner.state.get().report ?? {}
  // The number of parts is left open. With 10 of them, the report would have to say 9,990 imported
  // and 10 invalid.
  const faults = details.length
  expect(text).toContain(`Imported ${10_000 - faults} `)
  expect(text).toContain(`invalid ${faults}`)
})
