/*
 * Pins down how the webinar wizard and the later settings form judge and store the same webinar.
 * One live record is turned into wizard state and into a settings form, and each case lays a few
 * changes over that start and checks the fault or the payload that results. The question tests
 * feed the state's registration fields through the add, change and remove helpers. Times are
 * passed in wherever the outcome depends on them, so the results don't move with the real clock.
 */
import { describe, expect, it } from 'vitest'
import { readQuestions } from '@/public/model/page/registrationQuestions'
import { initialWebinarWizardState, type WebinarWizardState } from '@/public/model/webinar/wizardState'
import { addCustomQuestion, changeQuestion, removeQuestion } from '../fields/registrationQuestions'
import {
  buildSessionUpdate,
  checkSessionForm,
  type SessionForm,
  sessionFormFromSession,
} from '../settings/sessionForm'
import { buildWizardPayload, findWizardFault, remindersToCome } from './wizardRules'

/**
 * Lies 22 hours before the webinar starts, so the one-day reminder is already past and the
 * one-hour reminder is still ahead.
 */
const NOW = Date.parse('2027-03-01T12:00:00Z')
/**
 * The registration deadline lies a month before NOW on purpose: a stored deadline that has passed
 * must not block an edit that leaves it alone.
 */
const webinar = {
  id: 'w',
  title: 'Tour',
  status: 'live',
  session_type: 'webinar',
  timezone: 'UTC',
  scheduled_start: '2027-03-02T10:00:00.000Z',
  registration_closes_at: '2027-02-01T00:00:00.000Z',
  webinar_settings: { allow_q_and_a: false, panelists: ['Pia'] },
  registration_page_branding: { logo_url: '/logo.png' },
}
/**
 * With no webinar here, the state is judged as a new one although it was read from a record, so
 * the rule that the start must be ahead applies.
 */
const context = { webinar: null, rooms: [], delegatedRooms: [], allowDedicatedRoom: true }
const state = initialWebinarWizardState({ webinar })

describe('the wizard', () => {
  // The third row keeps the stored time of 10:00, which on 1 March is two hours before NOW. A
  // draft is stopped by the blank title alone, since the other checks come after the point where
  // drafts pass.
  it.each<[Partial<WebinarWizardState>, number | undefined, number | undefined]>([
    [{ title: ' ' }, 1, 1],
    [{ scheduled_time: '' }, 1, undefined],
    [{ scheduled_start: '2027-03-01' }, 1, undefined],
    [{ duration_minutes: '90.5' }, undefined, undefined],
    [{ duration_minutes: 481 }, 1, undefined],
    [{ require_passcode: true, passcode: '12a' }, 2, undefined],
    [{ emailReplyTo: 'nobody' }, 4, undefined],
  ])('sends %j back to step %s, and as a draft to step %s', (changes, step, draftStep) => {
    // No fault is null, which the optional chaining turns into the undefined of the table.
    expect(findWizardFault({ ...state, ...changes }, 'scheduled', context, NOW)?.step).toBe(step)
    expect(findWizardFault({ ...state, ...changes }, 'draft', context, NOW)?.step).toBe(draftStep)
  })

  it('asks a colleague without rooms of their own for one of the delegated rooms', () => {
    // The room is asked for even of a draft, because that check comes before drafts are let
    // through.
    const delegated = { ...context, allowDedicatedRoom: false, delegatedRooms: [{ id: 'sales' }] }
    expect(findWizardFault(state, 'draft', delegated)?.message).toBe('Select a room for this webinar')
    expect(findWizardFault({ ...state, room_id: 'sales' }, 'draft', delegated)).toBeNull()
  })

  it('promises only reminders that can still be sent', () => {
    // The start is 10:00 on 2 March, so the three times leave 25 hours, 22 hours and 30 minutes:
    // both reminders, the one-hour reminder, none.
    const remindersAt = (time: string) => remindersToCome(state, null, Date.parse(time)).length
    expect(['2027-03-01T09:00Z', '2027-03-01T12:00Z', '2027-03-02T09:30Z'].map(remindersAt)).toEqual([
      2, 1, 0,
    ])
  })

  it('changes the title of a running webinar without touching its status or what only the record holds', () => {
    const edited = { ...state, title: ' Grand tour ' }
    // The clock stands long after the start, which is no fault for a webinar that is already
    // published.
    expect(findWizardFault(edited, 'scheduled', { ...context, webinar }, Date.parse('2028-01-01'))).toBeNull()
    const payload = buildWizardPayload(edited, 'scheduled', { ...context, webinar })
    // Matches every top-level key that contains "status", so that no spelling of it slips into the
    // payload.
    expect(Object.keys(payload).filter((name) => /status/i.test(name))).toEqual([])
    // The panelists and the logo come from the record and must survive the merge. The nested
    // landing page still carries the stored status "live".
    expect(payload).toMatchObject({
      roomName: 'Grand tour',
      endTime: '2027-03-02T11:00:00.000Z',
      webinar_settings: {
        allow_q_and_a: false,
        panelists: ['Pia'],
        event_landing_page: { name: 'Grand tour', status: 'live', cta_text: 'Register' },
      },
      registration_page_branding: { logo_url: '/logo.png', use_account_default: true },
    })
  })
})

it('adds a question once, and neither relaxes nor removes a locked one', () => {
  const questions = addCustomQuestion(state.registration_fields, ' Team size ')
  expect(questions.map(({ id }) => id)).toEqual(['name', 'email', 'team_size'])
  // Case and punctuation don't make a new question: "team SIZE?" meets the existing team_size. A
  // blank label adds nothing.
  for (const typed of ['team SIZE?', '  ']) expect(addCustomQuestion(questions, typed)).toEqual(questions)
  expect(changeQuestion(questions, 'email', { required: false, enabled: false })).toEqual(questions)
  // Removing email has no effect and removing team_size does, which leaves name and email.
  expect(removeQuestion(removeQuestion(questions, 'email'), 'team_size')).toHaveLength(2)
})

// A label that only rewords the built-in name or email is dropped, while a number or words in
// another script make it a question of its own.
it.each([
  ['Name', 0],
  ['First name', 0],
  ['E-mail', 0],
  ['Name 2', 1],
  ['Name (フリガナ)', 1],
  ['Имя ребёнка (name)', 1],
])('the registration page asks "%s" beside its own name and email %i times', (label, times) => {
  expect(readQuestions(addCustomQuestion(state.registration_fields, label))).toHaveLength(times)
})

describe('the settings form', () => {
  // The untouched form also serves as `initial`, against which the checks and the update tell what
  // was edited.
  const initial = sessionFormFromSession(webinar)
  const edit = { stored: webinar, rooms: [], initial }

  // The event ends at 11:00, so a deadline of 11:01 is one minute too late. A half-typed co-host
  // blocks saving, but one already in the list passes whatever its case.
  it.each<[Partial<SessionForm>, string]>([
    [{}, ''],
    [{ deadline: '2027-02-20T00:00' }, 'Registration closes must be in the future.'],
    [{ deadline: '2027-03-02T11:01' }, 'Registration closes must be before the event ends.'],
    [{ duration_minutes: '481' }, 'Duration must be between 5 and 480 minutes.'],
    [{ typedCoHost: 'cole@' }, 'Finish or clear the co-host email before saving.'],
    [{ typedCoHost: 'Cole@x.io', co_host_emails: ['cole@x.io'] }, ''],
  ])('answers %j with "%s"', (changes, message) => {
    const checked = checkSessionForm({ ...initial, ...changes }, edit, NOW)
    expect('fault' in checked ? checked.fault.message : '').toBe(message)
  })

  it('sends what was still being typed, an emptied deadline, and nothing of a meeting', () => {
    const checked = checkSessionForm({ ...initial, typedPresenter: ' Pia@X.io ', deadline: '' }, edit, NOW)
    const update = 'values' in checked ? buildSessionUpdate(checked.values, edit) : {}
    // The address still in the input is trimmed, lowercased and added. An emptied deadline goes
    // out as an explicit null, so that the stored one is cleared.
    expect(update).toMatchObject({ preAssignPresenters: ['pia@x.io'], registration_closes_at: null })
    for (const name of ['invitees', 'emails', 'meeting_link', 'status'])
      expect(update).not.toHaveProperty(name)
    // An untouched deadline is left out altogether, unlike an emptied one.
    expect(buildSessionUpdate(initial, edit)).not.toHaveProperty('registration_closes_at')
  })
})
