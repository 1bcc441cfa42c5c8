/*
 * Runs whole sends against a fake server and checks who is mailed, with what text, and when a send
 * is refused. The server made by serve keeps its state in memory, so a second send in the same
 * test finds the marks left by the first. The last test needs no server and checks the composed
 * text alone.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { readAttendee } from '../attendees/attendee'
import { AUDIENCES, NEW_CAMPAIGN } from './campaign'
import { composeFollowUp, sendFollowUpCampaign } from './sendFollowUpCampaign'

// Puts back stubbed globals, so that no test inherits those of the one before.
afterEach(() => vi.unstubAllGlobals())

/**
 * Makes an id of 24 characters from one digit. Registrants are numbered from 0 and the campaign
 * has 9, so the ids stay distinct with up to nine people.
 */
const idOf = (digit: number) => String(digit).repeat(24)
/**
 * NEW_CAMPAIGN sets the audience to "all" and leaves the recording's address empty, so no
 * recording link is looked up unless a test sets one.
 */
const CAMPAIGN = { ...NEW_CAMPAIGN, id: idOf(9), folder_id: 'w', status: 'draft', email_body: 'Hi {{name}}' }

/** A server that keeps what is written, and refuses the first mail to each of `failing`. */
function serve(people: AnyRecord[], changes: object = {}, failing = new Set<unknown>()) {
  // A copy, so marking it as sent leaves CAMPAIGN a draft for the next test.
  const campaign = { ...CAMPAIGN, ...changes }
  const registrations = people.map((one, index) => ({ id: idOf(index), ...one }))
  const mails: AnyRecord[] = []
  fakeApi({
    'GET /entities/follow-up-campaign': () => [campaign],
    'GET /entities/webinar-registration': () => registrations,
    'POST /integrations/send-email': ({ body }) => {
      // Set.delete is true only while the address is still in the set. The first mail to it is
      // refused and the next one goes through.
      if (failing.delete(recordOf(body).to)) return refusal(400, { message: 'Mail is down.' })
      mails.push(recordOf(body))
      return {}
    },
    '*': ({ path, body }) => {
      // Every other write lands here. A path that ends with no registrant's id is taken for the
      // campaign's.
      const registration: AnyRecord | undefined = registrations.find(({ id }) => path.endsWith(id))
      // Merging the body into the stored record is what lets a later send see
      // follow_up_campaign_ids and the status "sent".
      return registration?.isRemoved ? refusal(404) : Object.assign(registration ?? campaign, body)
    },
  })
  // The live array: it fills up while a test sends.
  return mails
}

it('goes on where it stopped, leaves out who has no seat, and is sent only once', async () => {
  const people = [
    { email: 'a@x.org', follow_up_campaign_ids: [idOf(8)] },
    { email: 'b@x.org' },
    { email: 'gone@x.org', status: 'cancelled' },
    { email: 'waits@x.org', status: 'waitlisted' },
    { email: 'c@x.org' },
  ]
  // The first run mails a and stops at b, before c. The second finds 1 reached and 2 left, which
  // makes 3. That a was mailed for campaign 8 earlier doesn't count for this one.
  const mails = serve(people, {}, new Set(['b@x.org']))
  await expect(sendFollowUpCampaign(CAMPAIGN)).rejects.toThrow('Mail is down.')
  expect(await sendFollowUpCampaign(CAMPAIGN)).toBe(3)
  // Another tab still holds the draft.
  await expect(sendFollowUpCampaign(CAMPAIGN)).rejects.toThrow('This campaign has already been sent.')
  expect(mails.map(({ to }) => to)).toEqual(['a@x.org', 'b@x.org', 'c@x.org'])
})

it('counts who attended and watched the replay as well among its viewers, but nobody who cancelled', async () => {
  const people = [
    { email: 'both@x.org', status: 'attended', watchedReplay: true },
    { email: 'late@x.org', status: 'replay_viewer' },
    { email: 'live@x.org', status: 'attended' },
    { email: 'gone@x.org', status: 'cancelled', watchedReplay: true },
  ]
  const mails = serve(people, { target_audience: 'replay_viewer' })
  // Uses the segment's own test without recipientsOf, so it also proves that holds alone leaves
  // out the cancelled viewer.
  const shown = people.map(readAttendee).filter((one) => AUDIENCES.get('replay_viewer')?.holds(one))
  expect(await sendFollowUpCampaign(CAMPAIGN)).toBe(shown.length)
  expect(mails.map(({ to }) => to)).toEqual(['both@x.org', 'late@x.org'])
})

it('goes on when somebody is taken off the list meanwhile', async () => {
  // The person is still in the list that was read, so the mail goes out. Only marking the
  // registration answers 404, and the send must pass over that.
  const mails = serve([{ email: 'a@x.org', isRemoved: true }, { email: 'b@x.org' }])
  await sendFollowUpCampaign(CAMPAIGN)
  expect(mails.map(({ to }) => to)).toEqual(['a@x.org', 'b@x.org'])
})

it('mails no link to a recording that was switched off since the campaign was written', async () => {
  // The query has to be cut off the token. Otherwise the request would miss the share route below,
  // and the catch-all would answer as if the link were open.
  const recording_url = toPublicAppUrl('/recording/secret?part=1')
  // The route reads this variable at each request, so assigning it changes the answer.
  let link: object = refusal(404)
  fakeApi({
    'GET /recording/share/secret': () => link,
    'GET /entities/follow-up-campaign': () => [{ ...CAMPAIGN, recording_url }],
    'GET /entities/webinar-registration': () => [{ id: idOf(1), email: 'a@x.org' }],
    '*': () => ({}),
  })
  await expect(sendFollowUpCampaign(CAMPAIGN)).rejects.toThrow('opens for nobody else')
  // An open link and one that asks for a sign-in both let the mail go. This server stores nothing,
  // so the same draft can be sent in each round.
  for (const openLink of [{}, refusal(401)]) {
    link = openLink
    expect(await sendFollowUpCampaign(CAMPAIGN)).toBe(1)
  }
})

it('refuses a segment without anybody', async () => {
  serve([{ email: 'a@x.org' }], { target_audience: 'replay_viewer' })
  await expect(sendFollowUpCampaign(CAMPAIGN)).rejects.toThrow('No recipients match')
})

it('fills every placeholder, and lets no markup of the public form through', async () => {
  // The name holds a replacement pattern and a placeholder. Both must come out as typed, which a
  // second pass or a plain replacement string would break.
  const mails = serve([{ email: 'a@x.org', name: '<b>$& {{company}}', company: 'Co' }], {
    email_body: '{{name}}\n{{company}} {{company}}',
  })
  await sendFollowUpCampaign(CAMPAIGN)
  expect(mails).toMatchObject([
    { text: '<b>$& {{company}}\nCo Co', html: '&lt;b&gt;$&amp; {{company}}<br>\nCo Co' },
  ])
})

it('appends the recording, the answered questions and a call to action that has its link', () => {
  const ann = readAttendee({ name: 'Ann' })
  const open = { status: 'pending', question: 'When?' }
  // A call to action without a link, a recording without an address and a pending question each
  // add nothing.
  expect(composeFollowUp({ ...CAMPAIGN, cta_text: 'Book' }, ann, [open])).toBe('Hi Ann')
  const full = { ...CAMPAIGN, recording_url: 'https://r', cta_text: 'Book', cta_url: 'b.example/now' }
  // Numbers count answered questions only, so the second question in the list becomes 1. Its block
  // ends with a line break of its own, hence three breaks before the call to action.
  expect(composeFollowUp(full, ann, [open, { status: 'answered', question: 'Why?' }])).toBe(
    'Hi Ann\n\nWatch Recording: https://r\n\n--- Your Questions & Answers ---\n\n1. Q: Why?\n   A: Answered during the webinar\n\n\nBook: https://b.example/now',
  )
})
