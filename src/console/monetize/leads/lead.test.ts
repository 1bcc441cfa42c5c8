/*
 * Checks the pure functions behind the leads list: reading raw records, filtering and sorting,
 * wording the delivery, and writing the CSV. Records go through `readLead` first, as in the
 * section itself, so the expectations cover reading as well.
 */
import { expect, it } from 'vitest'
import { ALL_LEADS, describeDelivery, leadsCsv, readLead, showLeads } from './lead'

const webinar = { source: 'webinar_registration', webinarId: 'w', webinarTitle: 'Clinic' }
/**
 * Each id names the case it stands for. "absent" has no engagement, and "cold" has no date. "warm"
 * has two scores, 65 and 0, which the export must keep apart.
 */
const LEADS = [
  { id: 'replay', ...webinar, replaySignup: true, engagement_score: 90, createdAt: '2027-01-01T10:00' },
  { id: 'absent', ...webinar, createdAt: '2027-01-03T10:00' },
  {
    id: 'warm',
    ai_qualification_score: 0,
    engagement_score: 65,
    time_in_session: 150,
    tags: ['vip', 'eu'],
    formData: { name: '=cmd()', phone: '+1 212 555 0147', company: 'Roth, "Sons"' },
    createdAt: '2027-01-02T10:00',
  },
  { id: 'cold', session_id: 's' },
].map(readLead)

// Without changes the newest come first and the undated lead last. "absent" turns up in none of
// the three score bands, not even "cold".
it.each([
  [{}, 'absent warm replay cold'],
  [{ score: 'hot' }, 'replay'],
  [{ score: 'warm' }, 'warm'],
  [{ score: 'cold' }, 'cold'],
  [{ search: 'ROTH', tag: 'vip' }, 'warm'],
  [{ webinar: 'w', isAscending: true }, 'replay absent'],
  [{ source: 'lead_capture' }, 'warm cold'],
  [{ sortBy: 'score' as const }, 'replay warm absent cold'],
])('shows for %j the leads %s', (view, ids) =>
  expect(showLeads(LEADS, { ...ALL_LEADS, ...view }).map(({ id }) => id)).toEqual(ids.split(' ')),
)

it('finds name, address and number among answers that the host has named', () => {
  // The date stands first on purpose: it is made of digits too and must not be taken for the phone
  // number.
  const formData = {
    desde: '2027-01-02',
    nombre: 'Ana Ruiz',
    correo: 'ana@example.com',
    móvil: '612 345 678',
  }
  const contact = { name: 'Ana Ruiz', email: 'ana@example.com', phone: '612 345 678', company: '' }
  expect(readLead({ formData }).contact).toEqual(contact)
})

// Each record allows a retry, yet it is offered just for the pending one that no longer awaits
// confirmation.
it.each([
  [{}, 'Captured before delivery receipts were available', false],
  [{ ghlDeliveryStatus: 'pending', ghlAwaitingConfirmation: true }, 'Waiting for confirmation', false],
  [{ ghlDeliveryStatus: 'pending' }, 'Delivery not confirmed — you can retry', true],
  [{ ghlDeliveryStatus: 'sent' }, 'Accepted by GoHighLevel', false],
])('words the delivery %j', (record, ghl, canRetry) =>
  expect(describeDelivery(readLead({ ...record, canRetryGhlDelivery: true }))).toMatchObject({
    ghl,
    canRetry,
  }),
)

it('exports what strangers typed as text, and figures only of those who took part', () => {
  // The first row is the header. The others keep the order of the input, as the export does not
  // sort.
  const [, replay, absent, warm] = leadsCsv(LEADS, () => ({ form: 'Guide', session: 'Demo' })).split('\r\n')
  expect(replay).toContain('"Clinic (replay sign-up)"')
  expect(absent).toBe('"2027-01-03 10:00","","","","","","","","","","Clinic",""')
  // A leading "=" gets an apostrophe so that a spreadsheet reads it as text, while the phone
  // number keeps its plus sign unchanged. Inner quotes are doubled.
  expect(warm).toBe(
    `"2027-01-02 10:00","'=cmd()","","+1 212 555 0147","Roth, ""Sons""","65","vip;eu","150","","0","Guide","Demo"`,
  )
})

it('exports who agreed, as soon as a form has asked somebody', () => {
  const asked = { consentText: 'Send me offers.', createdAt: '2027-01-02T10:00' }
  // The last lead was never asked, so its cell is empty and not "No".
  const leads = [{ ...asked, consentGiven: true }, { ...asked, consentGiven: false }, {}].map(readLead)
  const rows = leadsCsv(leads, () => ({ form: '', session: '' })).split('\r\n')
  expect(rows.map((row) => row.split(',').at(-1))).toEqual(['"Consent"', '"Yes"', '"No"', '""'])
})

it('exports the answers to the host’s own questions', () => {
  const formData = { name: 'Ana', email: 'ana@example.com', team_size: '5', topics: ['Clay', 'Glaze'] }
  const leads = [{ formData }, { formData: { name: 'Bo', budget: '=1+1' } }].map(readLead)
  const rows = leadsCsv(leads, () => ({ form: '', session: '' })).split('\r\n')
  // Twelve fixed columns come first, then one for each question in the order first met. Splitting
  // at `","` keeps "Clay, Glaze" in one piece and leaves the closing quote on the last cell.
  expect(rows.map((row) => row.split('","').slice(12))).toEqual([
    ['Team Size', 'Topics', 'Budget"'],
    ['5', 'Clay, Glaze', '"'],
    ['', '', `'=1+1"`],
  ])
})
