/*
 * Follows registrations from the API to the export: loading and merging, reading, filtering, the
 * update for a manual status, and the CSV text. The loader's tests answer its requests from a fake
 * API, while the others call the functions on small records. Exports are parsed again by a CSV
 * reader instead of being compared as text, so quoting is judged by what comes back.
 */
import { parse } from 'csv-parse/sync'
import { afterEach, expect, it, vi } from 'vitest'
import { registrantsCsv } from '@/dashboard/registrants/model/registrantCsv'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { readAttendee } from './attendee'
import { attendeeCsvFileName, attendeesCsv } from './attendeeCsv'
import { filterAttendees, manualStatusPatch, NO_FILTERS } from './attendeeList'
import { loadEventRegistrations } from './loadEventRegistrations'

// Keeps a stubbed global from reaching the next test.
afterEach(() => vi.unstubAllGlobals())

it('pages on past 500, skips a lookup that fails, and lists everybody once', async () => {
  // 1,000 rows fill two pages of 500 exactly, so the loader has to ask for a third, empty page
  // before it can stop. Each row is a second older than the one before, which makes r0 the newest.
  const stored = Array.from({ length: 1_000 }, (_, index) => ({
    id: `r${index}`,
    webinar_id: 'w',
    email: `p${index}@x.org`,
    registeredAt: new Date(2e12 - index * 1_000).toISOString(),
  }))
  fakeApi({
    '*': ({ path }) => {
      // Lookups by a meeting id are refused. The remaining ones all answer with the same rows, so
      // the result is right only if duplicates are merged.
      const query = new URLSearchParams(path.split('?')[1])
      const skip = Number(query.get('skip'))
      return /meeting/i.test(path) ? refusal(400) : stored.slice(skip, skip + Number(query.get('limit')))
    },
  })
  const all = await loadEventRegistrations({
    id: 'w',
    registeredUsers: [{ email: ' P7@x.org' }, { email: 'new@x.org' }],
  })
  expect(all).toHaveLength(1_001)
  expect([all[0], all.at(-1)]).toMatchObject([
    { id: 'r0' },
    { id: 'embedded-new@x.org', _embeddedOnly: true },
  ])
})

it('fails when every lookup does, instead of answering that nobody registered', async () => {
  fakeApi({ '*': () => refusal(403, { message: 'Not yours.' }) })
  await expect(loadEventRegistrations({ id: 'w' })).rejects.toThrow('Not yours.')
})

// toMatchObject compares just the listed fields, so each case names only what it is about.
it.each([
  [{ total_duration_seconds: 30 }, { minutes: 1, hasAttended: true }],
  [{ totalDurationSeconds: 20 }, { minutes: 0, hasAttended: false }],
  [{ full_name: 'Ada van Dam' }, { firstName: 'Ada', lastName: 'van Dam' }],
  [{ registration_type: ' Post_Event' }, { type: 'post', name: 'Unnamed attendee' }],
  [{ custom_fields: { company: 'Old' }, formData: { company: 'New' } }, { company: 'New' }],
])('reads %j', (record, expected) => expect(readAttendee(record)).toMatchObject(expected))

it('applies search and both filters together', () => {
  const people = [
    { name: 'Ann', status: 'no_show', customFields: { team: 'Sales' } },
    { name: 'Bo', status: 'attended', type: 'replay', manual_status_override: true, company: 'Salesly' },
  ].map(readAttendee)
  // Ann is found by her answer "Sales" and Bo by his company "Salesly".
  const names = (filters: object) =>
    filterAttendees(people, { ...NO_FILTERS, ...filters }).map(({ name }) => name)
  expect(names({ search: ' SALES' })).toEqual(['Ann', 'Bo'])
  expect(names({ search: 'no show' })).toEqual(['Ann'])
  expect(names({ search: 'sales', status: 'manual_override' })).toEqual(['Bo'])
  expect(names({ status: 'no_show', type: 'replay' })).toEqual([])
})

it('gives a reason for a rejection, and none for a removal', () => {
  expect(manualStatusPatch('rejected')).toHaveProperty('rejection_reason')
  expect(manualStatusPatch('removed')).toMatchObject({ approval_status: 'rejected' })
  expect(manualStatusPatch('removed')).not.toHaveProperty('rejection_reason')
})

it('exports files that a CSV reader takes back, with no formula in them', () => {
  const people = [
    {
      firstName: '=SUM(A1)',
      lastName: '"Q", jr',
      phone: '+1 555 0100',
      customFields: { why: 'a\nb', Age: { is: 3 } },
    },
    { email: '@x.org' },
  ]
  // The leading apostrophe makes a spreadsheet take the cell as text. A phone number keeps its
  // plus sign without one.
  const shared = { Name: `'=SUM(A1) "Q", jr`, Phone: '+1 555 0100' }
  expect(parse(attendeesCsv(people.map(readAttendee)), { columns: true })).toMatchObject([
    { ...shared, '#': '1', why: 'a\nb', Age: '{"is":3}', Rejoins: '0', 'First Joined': '-' },
    { Email: "'@x.org", why: '' },
  ])
  const questions = [{ id: 'why', label: 'Why do you come?' }]
  // The registrants' export takes raw records and heads a column with the question's label, where
  // attendeesCsv uses the key of the answer.
  expect(parse(registrantsCsv(people, { withNotes: true, questions }), { columns: true })).toMatchObject([
    { ...shared, 'Why do you come?': 'a\nb' },
    { Email: "'@x.org", 'Why do you come?': '' },
  ])
  expect(['Spring Launch 2026!', 'Весна'].map(attendeeCsvFileName)).toEqual([
    'spring-launch-2026-attendees.csv',
    'webinar-attendees.csv',
  ])
})
