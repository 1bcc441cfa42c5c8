/*
 * Runs webinars from registration to their end, with a host in the Studio and attendees on the
 * Viewer. The long test fills the media channel so that Rita watches by channel and Sam by stream,
 * then takes both through chat, votes, a recording and an outage; its steps build on each other
 * and cannot be reordered. The two shorter tests create their events over the API and check what
 * happens to people in the room when an event ends or the next one opens.
 */
import { viewerMediaUid } from '@protocol/mediaUids'
import { linkIn, readMessage } from './support/outbox'
import { SCREEN_SIZES } from './support/people/Visitor'
import type { PlatformProcess } from './support/platform'
import { expect, type Person, test } from './support/test'

test.use({ seed: 'checks' })
test.setTimeout(240_000)

/** Longer than the stream's player and the media network wait for a lost connection. */
const OUTAGE_SECONDS = 20
const AFTER_AN_OUTAGE_MS = 45_000

/** Registers for the webinar, and returns the personal link from the mail. */
async function register(platform: PlatformProcess, webinarId: string, name: string): Promise<string> {
  const email = `${name.toLowerCase()}@example.com`
  await platform.call('POST', '/api/auth/pre-register', {
    meetingId: webinarId,
    email,
    firstName: name,
    lastName: 'Doe',
  })
  return linkIn(await readMessage(platform, email), '/Viewer')
}

/** Four more attendees, without browsers, take the places that are left in the media channel. */
async function fillChannel(platform: PlatformProcess, webinarId: string) {
  // Rita is already watching, so these four make five, and Sam comes sixth.
  for (const name of ['Ada', 'Ben', 'Cyd', 'Dov']) {
    // The personal link carries the registration token in its `r` parameter.
    const registrationToken = new URL(await register(platform, webinarId, name)).searchParams.get('r')
    const asked = { viewerSessionId: name, name, webinarId, registrationToken }
    await platform.call('POST', '/api/webinar-viewer/show/admit', asked)
  }
}

/**
 * Derives the media uid from the session id that the attendee's own tab has stored, so the
 * attendee must have opened the webinar before.
 */
async function mediaUidOf({ page }: Person) {
  return viewerMediaUid(
    'show',
    await page.evaluate(() => sessionStorage.getItem('webinar-viewer-session:show')),
  )
}

async function ask(attendee: Person, question: string) {
  await attendee.presses('Q&A')
  await attendee.presses('Ask Question')
  await attendee.fills('Your question', question)
  await attendee.presses('Submit Question')
  await attendee.reads(question)
  // Goes back to the chat, because `writesToAll()` needs its field later on.
  await attendee.presses('Chat')
}

test('registered people wait, watch by channel and by stream, take part, outlast an outage and are seen out', async ({
  person,
  platform,
}) => {
  // Rita does not register in this test: her mail is there from the start, and its link also tells
  // which webinar everybody else joins.
  const link = linkIn(await readMessage(platform, 'rita@example.com'), '/Viewer')
  const webinarId = new URL(link).searchParams.get('webinarId') ?? ''
  const [hana, rita, sam] = [
    await person('Hana', { signedIn: true }),
    await person('Rita'),
    await person('Sam', { phone: true }),
  ]

  await test.step('the first one waits, and watches in the media channel once the host starts', async () => {
    // Only the path changes; the webinar and her personal parameters stay in the link.
    await rita.opens(link.replace('/Viewer', '/WaitingRoom'))
    await rita.presses(/^Join/)
    await rita.reads("The host hasn't started this session yet")
    await hana.opensWebinar(webinarId)
    await hana.startsWebinar()
    // Rita presses nothing after joining: the picture has to reach her waiting page by itself.
    await rita.watches('channel')
  })

  await test.step('the sixth one gets the stream', async () => {
    await fillChannel(platform, webinarId)
    await sam.opens(await register(platform, webinarId, 'Sam'))
    await sam.presses(/^Join/)
    await sam.watches('stream', 60_000)
    await sam.presses('Tap to unmute')
  })

  await test.step('an open keyboard leaves the phone its field to write in', async () => {
    // What a keyboard leaves of the screen, first upright and then sideways.
    for (const left of [
      { width: 390, height: 370 },
      { width: 844, height: 190 },
    ]) {
      await sam.page.setViewportSize(left)
      await expect(sam.field('Chat message')).toBeInViewport({ ratio: 1 })
      // A field can be fully in view and still be squeezed too narrow to write in.
      expect((await sam.field('Chat message').boundingBox())?.width).toBeGreaterThan(200)
    }
    // Without this, the later steps would run in the 844 by 190 viewport.
    await sam.page.setViewportSize(SCREEN_SIZES.phone)
  })

  await test.step('they write and ask', async () => {
    // The message crosses over from the stream's audience to the channel's.
    await sam.writesToAll('Hello from the stream')
    await rita.reads('Hello from the stream')
    await ask(rita, 'Is there a replay?')
    await hana.opensTab('Q&A')
    await hana.reads('Is there a replay?')
  })

  await test.step('they vote, and see the count', async () => {
    const options = [{ text: 'Tea' }, { text: 'Coffee' }]
    const data = { question: 'Tea or coffee?', options, results_settings: { show_immediately: true } }
    await hana.hasElement({ type: 'poll', name: 'Drinks', data })
    await hana.putsOnStage('Drinks')
    for (const attendee of [rita, sam]) await attendee.presses(/^Coffee/)
    // Two votes from two attendees; the host does not vote but sees the same count.
    for (const somebody of [rita, sam, hana]) await somebody.reads('2 total votes')
  })

  await test.step('a recorded stream has the poll in its picture, and draws it again only on request', async () => {
    await hana.presses('Start recording')
    await sam.doesNotRead('Tea or coffee?')
    await sam.presses('Take part')
    // Still two votes: hiding the poll and drawing it again must not lose Sam's.
    await sam.reads('2 total votes')
    await hana.presses('Stop recording')
    await expect(sam.button('Show video')).toHaveCount(0)
  })

  await test.step('both lose their network, and are back without doing anything', async () => {
    // Cuts Rita's media on the platform by its uid, in addition to `setOffline()`, which acts on
    // the browser context. Sam watches the stream and only goes offline.
    await platform.fault({
      switch: 'media.cut',
      seconds: OUTAGE_SECONDS,
      channel: 'show',
      uid: await mediaUidOf(rita),
    })
    for (const { context } of [rita, sam]) await context.setOffline(true)
    await sam.page.waitForTimeout(OUTAGE_SECONDS * 1_000)
    // Both have to notice the loss before the network returns, or the checks below would prove no
    // recovery.
    for (const attendee of [rita, sam]) await attendee.reads(/Reconnecting…/)
    for (const { context } of [rita, sam]) await context.setOffline(false)

    // `watches()` wants a growing count of frames, so a picture frozen since the outage does not
    // pass.
    await rita.watches('channel', AFTER_AN_OUTAGE_MS)
    await sam.watches('stream', AFTER_AN_OUTAGE_MS)
    await rita.writesToAll('Back again')
    await expect(sam.text('Back again')).toBeVisible({ timeout: AFTER_AN_OUTAGE_MS })
  })

  await test.step('the host bans one of them', async () => {
    await hana.actsOn('Sam Doe', 'Ban')
    await sam.isOnExitPage('banned')
    await expect(hana.rowOf('Sam Doe')).toHaveCount(0)
  })

  await hana.presses('Webinar is live')
  // Takes `1 live attendee` as well as `5 live attendees`, but not zero.
  await hana.reads(/^[1-9]\d* live attendees? right now$/)
  await hana.presses('End webinar')
  await rita.isOnExitPage('webinar-ended')
})

test('hosts who stay after their webinar let a guest in who comes by the plain link', async ({
  person,
  platform,
}) => {
  const [hana, cleo] = [await person('Hana', { signedIn: true }), await person('Cleo')]
  // The room has to be `show`, the one that `opensWebinar()` enters by default.
  const plan = { title: 'Show', room_id: 'show', session_type: 'webinar', scheduled_start: new Date() }
  const path = '/api/entities/scheduled-meeting'
  const { id } = await platform.call<{ id: string }>('POST', path, plan, hana.token)
  await hana.opensWebinar(id)
  await hana.startsWebinar()
  await hana.presses('Webinar is live')
  await hana.presses('End webinar')
  // Waits for the end, so that Cleo does not arrive while the webinar is still running.
  await hana.reads('Webinar ended')
  await cleo.knocks('show')
  await hana.admits('Cleo')
  await cleo.sees('Hana')
  await hana.sees('Cleo')
})

test('a colleague who stays is with the host in the next event, without leaving the room', async ({
  person,
  platform,
}) => {
  const hana = await person('Hana', { signedIn: true })
  const ada = await person('Ada', { signedIn: 'ada@example.com' })
  // Both events are planned for the same room, which is what lets Ada stay while Hana moves on.
  const plan = async (title: string, session_type: string) => {
    const body = { title, room_id: 'show', session_type, scheduled_start: new Date() }
    const path = '/api/entities/scheduled-meeting'
    return (await platform.call<{ id: string }>('POST', path, body, hana.token)).id
  }
  await hana.opensWebinar(await plan('Panel', 'webinar'))
  await ada.enters('show')
  await hana.sees('Ada')
  // Only Hana's page navigates. Ada does nothing between the two events, yet both must see each
  // other again.
  await hana.opensWebinar(await plan('Interview', 'meeting'))
  await hana.sees('Ada')
  await ada.sees('Hana')
  await ada.isInside()
  // Comes after `isInside()`, since a missing button would also pass on a page that is still
  // loading.
  await expect(ada.button('Start webinar')).toHaveCount(0)
})
