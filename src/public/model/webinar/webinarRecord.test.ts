/*
 * Checks that a webinar setting kept in several places reads back as one value and that an update
 * leaves no copy contradicting it. Most cases build a small stored record, turn it into a patch,
 * and then inspect the patch or lay it over the record and read again. The later cases cover the
 * normalizing of registration questions and the start time that the wizard proposes.
 */
import { describe, expect, it, vi } from 'vitest'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { normalizeRegistrationFields } from './registrationFields'
import { readWebinarSetting, readWebinarSettings, writeWebinarSettings } from './settingCopies'
import { SETTING_NAMES, WEBINAR_SETTINGS } from './settingsTable'
import { buildWebinarSettingsPatch, normalizeWebinarSettings, type WebinarSettings } from './webinarSettings'
import { initialWebinarWizardState, nextFullHourInZone } from './wizardState'

const defaults = readWebinarSettings({})
/**
 * Chosen by the type of the default, so a new boolean setting in the table is covered without
 * being listed here.
 */
const SWITCHES = SETTING_NAMES.filter((name) => typeof defaults[name] === 'boolean')

/**
 * The baseline comes from the same record as the form, so only the entries in `changes` can make a
 * group count as changed.
 */
function patchOf(stored: Record<string, unknown>, changes: Partial<WebinarSettings>) {
  const initial = normalizeWebinarSettings(stored)
  return buildWebinarSettingsPatch({ ...initial, ...changes }, stored, initial)
}

describe('the copies of a setting', () => {
  it.each(SWITCHES)('%s, turned off, stays on in no copy', (name) => {
    const stored = normalizeApiRecord(writeWebinarSettings({}, { [name]: true })) as Record<string, unknown>
    expect(readWebinarSetting(stored, name)).toBe(true)
    // The spread replaces whole blocks, so the patch must carry complete ones. Only one setting
    // was written, so a "true" left anywhere in the text is a copy that was missed.
    expect(
      JSON.stringify({ ...stored, ...writeWebinarSettings({}, { [name]: false }, stored) }),
    ).not.toContain('true')
  })

  it.each(SWITCHES)('%s is read from any one copy', (name) => {
    const { copies, legacy = [] } = WEBINAR_SETTINGS[name]
    for (const [field = '', member] of [...copies, ...legacy].map((place) => place.split('.'))) {
      // The opposite of the default, because a copy that is never read would yield the default and
      // go unnoticed.
      const value = !defaults[name]
      expect(readWebinarSetting({ [field]: member ? { [member]: value } : value }, name)).toBe(value)
    }
  })
})

describe('the update of the settings form', () => {
  const stored = {
    title: 'Old',
    cta_text: 'Join',
    attendee_settings: { approval_mode: 'auto' },
    registration_page_content: { agenda: ['One'] },
  }

  it('writes a new button text where the public page reads it first, and only the blocks that changed', () => {
    const patch = patchOf(stored, { cta_text: ' Save my seat ' })
    const content = { cta_text: 'Save my seat', agenda: ['One'] }
    expect(patch).toMatchObject({
      cta_text: 'Save my seat',
      ctaText: 'Save my seat',
      registration_page_content: content,
    })
    // The content block is mirrored into the landing block, and that one into the room block, so
    // the new text must arrive two levels down.
    expect(patch).toMatchObject({
      webinar_settings: { event_landing_page: { registration_page_content: content } },
    })
    // The stored approval mode "auto" equals the form's, so the stale pass finds nothing to mend
    // in that block.
    expect(Object.keys(patch)).not.toContain('attendee_settings')
    expect(Object.keys(patch)).not.toContain('email_automation')
    expect(patchOf(stored, { title: ' Old ' })).not.toHaveProperty('registration_page_content')
    // An empty text is stored as "Register" in the blocks. Reading skips that word, so the setting
    // comes back empty.
    const emptied = patchOf(stored, { cta_text: '' })
    expect(emptied).toMatchObject({ cta_text: '', registration_page_content: { cta_text: 'Register' } })
    expect(readWebinarSetting({ ...stored, ...emptied }, 'cta_text')).toBe('')
  })

  it('reaches the copies that only older records hold, and adds them to no other', () => {
    const old = { webinar_settings: { requireRegistration: true, waitingRoom: true } }
    const patch = patchOf(old, { require_registration: false, waiting_room_enabled: true })
    // One true copy is enough to read as required, so the old member must be overwritten as well.
    expect(readWebinarSetting({ ...old, ...patch }, 'require_registration')).toBe(false)
    expect(patchOf({}, { waiting_room_enabled: true }).webinar_settings).not.toHaveProperty('waitingRoom')
  })

  it.each([
    [{ require_passcode: true, passcode: '12-34-56' }, { passcode: '1234' }],
    [{ require_passcode: false, passcode: '1234' }, { passcode: '' }],
    [{ capacity_limit: '5000' }, { capacityLimit: 1000 }],
    [{ capacity_limit: '' }, { capacityLimit: null }],
    [{ co_host_emails: [' A@x.io', 'a@x.io'] }, { coHostInvites: ['a@x.io'] }],
    [{ host_name: 'Hana' }, { yourName: 'Hana', emailFromName: 'Hana' }],
  ])('stores %j as %j', (changes, expected) => expect(patchOf({}, changes)).toMatchObject(expected))
})

it('fills in questions, drops repeats, and keeps name and e-mail required', () => {
  expect(
    normalizeRegistrationFields([
      { id: 'email', required: false, enabled: false },
      'Job Title',
      {},
      { name: 'job title' },
    ]),
  ).toMatchObject([
    { id: 'email', required: true, enabled: true },
    { id: 'job_title', label: 'Job Title', type: 'text', required: false, enabled: true },
    { label: 'Field 3' },
  ])
})

// Hours are full on the zone's clocks: 14:00Z is 19:30 in Kolkata, which gives 20:00. A start on
// the hour moves to the next one, and New York skips from 01:20 to 03:00 as summer time begins.
it.each([
  ['2027-01-05T23:40:00Z', 'UTC', '2027-01-06 00:00'],
  ['2027-01-05T14:00:00Z', 'UTC', '2027-01-05 15:00'],
  ['2027-03-14T06:20:00Z', 'America/New_York', '2027-03-14 03:00'],
  ['2027-01-05T14:00:00Z', 'Asia/Kolkata', '2027-01-05 20:00'],
])('proposes the next full hour at %s in %s', (now, zone, expected) => {
  expect(Object.values(nextFullHourInZone(zone, Date.parse(now))).join(' ')).toBe(expected)
})

it("shows a stored webinar on its own zone's clocks, and gives a new one the user as host", () => {
  const currentUser = { id: 'u', full_name: 'Hana', email: 'h@x.io', timezone: 'Asia/Tokyo' }
  const webinar = {
    scheduled_start: '2027-07-01T02:00:00Z',
    timezone: 'America/Los_Angeles',
    requireRegistration: false,
  }
  // 02:00Z is 19:00 of the previous day in Los Angeles. The webinar's zone wins over the user's,
  // and a stored false is kept because the record does state it.
  expect(initialWebinarWizardState({ webinar, currentUser })).toMatchObject({
    scheduled_start: '2027-06-30',
    scheduled_time: '19:00',
    require_registration: false,
  })
  expect(initialWebinarWizardState({ currentUser, prefilledDate: '2027-02-03' })).toMatchObject({
    timezone: 'Asia/Tokyo',
    scheduled_start: '2027-02-03',
    require_registration: true,
    emailReplyTo: 'h@x.io',
  })
})

// At 23:30 the next full hour is 00:00 on the 13th. Only a later day replaces that date, and it
// keeps the time.
it.each([
  ['2027-03-12', '2027-03-13'],
  ['2027-03-01', '2027-03-13'],
  ['2027-03-20', '2027-03-20'],
])('late on March 12, proposes for %s a start that is still to come, on %s', (prefilledDate, expected) => {
  vi.useFakeTimers({ now: Date.parse('2027-03-12T23:30:00Z') })
  const { scheduled_start, scheduled_time } = initialWebinarWizardState({
    prefilledDate,
    currentUser: { timezone: 'UTC' },
  })
  // Restored before the assertion, so a failed expectation can't leave the fake clock running for
  // other tests.
  vi.useRealTimers()
  expect([scheduled_start, scheduled_time]).toEqual([expected, '00:00'])
})
