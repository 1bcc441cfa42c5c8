/*
 * Plays the whole course of one webinar, from an account with nothing scheduled to the figures in
 * the reports. The helpers each do one errand for one person, and the test at the end puts them in
 * order. Later steps rest on what earlier ones made: the brand kit is chosen while scheduling, the
 * product and the contract template are needed during the show, and the recording feeds the replay
 * and the clip. Two browsers for each person let independent errands run side by side. The last
 * step compares the reports with what the earlier steps did.
 */
import { writePdf } from '../local-platform/services/decks/writePdf'
import { makePdf } from './support/mediaFiles'
import { linkIn, readMessage } from './support/outbox'
import { expect, test, type Person } from './support/test'

/**
 * Registration, payment, contract and replay all use this one address, so the reports can count
 * them as one person.
 */
const EMAIL = 'gus@example.com'
/** Enough words for notes. */
const SPEECH = [
  'Welcome. Today we talk about growing a studio from one room to three.',
  'A second studio pays for itself once the first studio is booked four evenings a week.',
  'We agreed to keep the old lease until spring. I will send the price list tomorrow.',
]

async function makesBrandKit(hana: Person) {
  await hana.presses('Branding')
  await hana.button('Create Brand Kit').first().click()
  await hana.fills('Name', 'Lumen')
  await hana.fills('Primary', '#e11d48')
  await hana.page.getByRole('tab', { name: 'Frames' }).click()
  // Typed without the leading #, unlike the primary colour. It must still arrive as rgb(255, 136,
  // 0), which the live room is checked for: ff is 255, 88 is 136 and 00 is 0.
  await hana.fills('Border color', 'ff8800')
  await hana.presses('Save')
  await expect(hana.page.getByRole('article', { name: 'Lumen' })).toBeVisible()
}

/** Returns the address of the public page. */
async function schedulesWebinar(hana: Person): Promise<string> {
  await hana.opens('/Dashboard?tab=new-session')
  await hana.presses('Set up a webinar')
  await hana.fills('Title', 'Growing a studio')
  for (let step = 0; step < 2; step += 1) await hana.presses('Next')
  // The kit must have been saved before, since it is picked here by its name.
  await hana.page.getByRole('combobox', { name: 'Brand Kit' }).click()
  await hana.page.getByRole('option', { name: 'Lumen' }).click()
  await hana.presses('Step 5: Review')
  await hana.presses('Schedule webinar')
  await hana.reads('Session scheduled.')
  await hana.readsFigures({ Registered: '0', Revenue: '$0' })
  // The address is read from the link and not opened, because it is Gus who visits it, in his own
  // browser.
  return (await hana.page.getByRole('link', { name: 'Open landing page' }).first().getAttribute('href')) ?? ''
}

async function preparesContract(hana: Person) {
  // The PDF is built in memory, so no file has to be kept beside the tests.
  const lease = writePdf([{ title: 'Studio lease', lines: ['Ten evenings, one studio', 'Signed below'] }])
  await hana.startsContract('Studio lease', lease)
  await hana.presses('Continue')
  await hana.presses('Signature')
  // Two marks are placed apart from each other on page 1, the second after pressing Signer. Two
  // signatures are collected later, from Gus and from the host.
  await hana.clicksOnPage(1, 0.15, 0.6)
  await hana.presses('Signer')
  await hana.clicksOnPage(1, 0.6, 0.6)
  for (let step = 0; step < 2; step += 1) await hana.presses('Continue')
  await hana.presses('Save template')
  // The status has to read exactly Saved, apart from leading blanks, so that a longer message
  // containing the word does not pass.
  await expect(hana.page.getByRole('status').filter({ hasText: /^\s*Saved$/ })).toBeVisible()
}

async function registers(gus: Person, publicPage: string) {
  await gus.opens(publicPage)
  await gus.reads('Growing a studio')
  await gus.fills('First Name', 'Gus')
  await gus.fills('Last Name', 'Vega')
  await gus.fills('Email Address', EMAIL)
  await gus.presses('Register')
  await gus.reads("You're Registered!")
}

async function createsElement(hana: Person) {
  await hana.presses('Create')
  // An open dialog would cover the room, so the callers put the element on stage only after the
  // last one has closed.
  await expect(hana.page.getByRole('dialog')).toHaveCount(0)
}

async function presentsDeck(hana: Person) {
  await hana.startsElement('Slides')
  // No name is typed for the slides. The element is later found as 'Deck', the name of the file
  // without its ending.
  await hana.page.getByRole('dialog').last().locator('input[type=file]').setInputFiles(makePdf('Deck.pdf', 3))
  await expect(hana.button('Replace')).toBeVisible()
  await hana.presses('Next')
  await createsElement(hana)
  await hana.putsOnStage('Deck')
  // Moves from page 1 to page 2, which is the page that Gus is then expected to see.
  await hana.button('Next (→)').first().click()
}

async function offersMasterclass(hana: Person) {
  await hana.startsElement('Checkout')
  await hana.fills('Checkout name', 'Live offer')
  await hana.field('From your catalog').click()
  // The product is added by another browser in the first step, which therefore has to be finished
  // before this runs.
  await hana.page.getByRole('option', { name: 'Masterclass' }).click()
  for (let step = 0; step < 2; step += 1) await hana.presses('Next')
  await hana.field('Stripe').click()
  for (let step = 0; step < 3; step += 1) await hana.presses('Next')
  await createsElement(hana)
  await hana.putsOnStage('Live offer')
}

async function buys(gus: Person) {
  await gus.presses('Continue to payment')
  await gus.fills('Email *', EMAIL)
  // The press is handed over as a function and not carried out here, so the helper decides when it
  // happens. The amount is the price given to the product, 49.90.
  const payment = await gus.opensPaymentPage(() => gus.presses('Pay $49.90'))
  await payment.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(payment.getByText('Payment received')).toBeVisible()
  await payment.close()
  // The payment page is closed by then, so the confirmation has to appear on the page of the room.
  await gus.reads('Your order has been confirmed.')
}

async function sendsContract(hana: Person) {
  await hana.opens('/Dashboard?tab=signed-contracts')
  await hana.presses('Send')
  await hana.presses('Continue')
  await hana.addsSigner('Gus Vega', EMAIL)
  for (let step = 0; step < 2; step += 1) await hana.presses('Continue')
  await hana.presses('Send contract')
  await hana.reads(/Contract sent\. Copy \w{6}, revision 1\./)
}

async function signsContract(gus: Person) {
  // The same address has already received mail about the webinar, so the path of the signing page
  // is given both for choosing the message and for finding the link in it.
  const link = linkIn(await readMessage(gus.platform, EMAIL, '/contracts/v1/sign/'), '/contracts/v1/sign/')
  await gus.opensContract({ link, email: EMAIL })
  await gus.presses('Sign')
  await signs(gus, 'Gus Vega')
  await gus.reads('Your signature is recorded')
}

async function countersigns(hana: Person) {
  // This page was loaded before Gus signed, and a reload brings the present state of the contract.
  await hana.page.reload()
  await hana.page.getByText('Group · 1 Signer').click()
  await hana.presses('Sign as host')
  await signs(hana, 'Demo Host')
  await expect(hana.page.getByRole('table').getByText('Completed', { exact: true }).last()).toBeVisible()
}

/**
 * Shared by the guest and the host. The signing dialog must already be open, and the consent is
 * ticked before the button is pressed.
 */
async function signs(signer: Person, name: string) {
  await signer.fills('Type your signature', name)
  await signer.field(/agree to sign electronically/).check()
  await signer.page.getByRole('dialog').getByRole('button', { name: 'Sign', exact: true }).click()
}

async function presents(hana: Person, gus: Person) {
  // The room's key is read from the address, so Hana must be inside the room when this begins.
  const room = new URL(hana.page.url()).searchParams.get('roomKey') ?? ''
  await hana.turnsCaptionsOn()
  // The sentences are spoken one after another, which keeps their order in the transcript.
  for (const text of SPEECH) await hana.speaks(text, { room, everyMs: 0 })
  await presentsDeck(hana)
  await expect(gus.page.getByRole('img', { name: 'Presentation page 2 of 3' })).toBeVisible()
  await hana.asksWendro('Poll: A studio at home or rented?')
  await gus.presses(/^Rented/)
  // One vote was cast, by Gus, and both sides must show the same total.
  for (const somebody of [hana, gus]) await somebody.reads('1 total vote')
  await offersMasterclass(hana)
  await buys(gus)
  await hana.reads('New Purchase!')
}

async function watchesReplay(gus: Person) {
  let link = ''
  // The replay is mailed some time after the session. The function is repeated whenever it throws,
  // for up to a minute, and leaves the link in the outer variable.
  await expect(async () => {
    link = linkIn(await readMessage(gus.platform, EMAIL, '/PostEventReplay'), '/PostEventReplay')
  }, 'the replay is mailed').toPass({ timeout: 60_000 })
  await gus.opens(link)
  await gus.fills('Email', EMAIL)
  await gus.presses('Watch Replay')
  const playedSeconds = () =>
    gus.page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)
  // A position beyond zero shows that the video really runs and was not merely loaded.
  await expect.poll(playedSeconds, 'the replay plays').toBeGreaterThan(0)
}

async function cutsClip(hana: Person) {
  await hana.opens('/Dashboard?tab=recordings')
  await hana.presses('Create Clip')
  await hana.page.getByRole('menuitem', { name: 'Manual Clip Editor' }).click()
  // From 2 to 8 makes the six seconds of the title.
  await hana.fills('Clip start time', '2')
  await hana.fills('Clip end time', '8')
  await hana.fills('Clip Title *', 'The best six seconds')
  await hana.presses('Save Clip Draft')
  await hana.reads('Clip draft saved for processing.')
  await hana.opens('/Dashboard?tab=clips')
  await expect(hana.button('Play')).toBeVisible()
}

/** The words of the exit page as the history writes them: "3 min" is "3m" there. */
const inHistory = (length: string) => (length === 'Under a minute' ? '1m' : length.replace(' min', 'm'))

test('a new host brands, schedules, presents, sells, signs and records, and every figure says so afterwards', async ({
  person,
}) => {
  const [hana, gus] = [await person('Hana'), await person('Gus', { phone: true })]
  // Both people also have a second browser, so that independent steps can run in parallel.
  const office = await person('Hana at her desk', { signedIn: true })
  const mail = await person('Gus, reading mail', { phone: true })
  // Filled from the exit page when the session ends and compared with the history in the last
  // step, so it has to live outside the steps.
  let length = ''

  await test.step('the host prepares the show, and a stranger registers for it', async () => {
    const show = async () => {
      await hana.signsIn()
      // Shows that the account starts empty, which the totals of one in the last step depend on.
      await hana.reads('Nothing is scheduled yet')
      await makesBrandKit(hana)
      await registers(gus, await schedulesWebinar(hana))
      await gus.opens(linkIn(await readMessage(gus.platform, EMAIL), '/Viewer'))
      await gus.presses('Join')
      await gus.reads("You'll continue automatically")
    }
    const shop = async () => {
      await office.connectsStripe()
      await office.addsProduct('Masterclass', '49.90')
      await preparesContract(office)
    }
    // The two errands share no browser: one uses those of Hana and Gus, the other only the office.
    await Promise.all([show(), shop()])
  })

  await test.step('the host goes live in the brand, and is recorded', async () => {
    await hana.opens('/Dashboard?tab=schedule')
    // Once the start is near, the alarm above the list has such a button too.
    const agenda = hana.page.getByRole('tabpanel', { name: 'Upcoming' })
    await agenda.getByRole('button', { name: 'Start Webinar' }).click()
    await hana.joins()
    await hana.isInside()
    // The selector searches the text of the style attribute, where the colour stands as rgb and
    // not as the hex value that was typed.
    await expect(hana.page.locator('[style*="solid rgb(255, 136, 0)"]').first()).toBeVisible()
    await hana.startsWebinar()
    await gus.watches('channel')
    await hana.presses('Start recording')
    // Nothing is recorded before the recorder's browser is ready.
    await expect(hana.button('Pause recording')).toBeVisible()
    await gus.reads(/^REC$/)
  })

  await test.step('they see the slides, vote and buy, while a contract is signed by both', async () => {
    const lease = async () => {
      await sendsContract(office)
      await signsContract(mail)
      await countersigns(office)
    }
    // Again no browser is used by both sides. The show has Hana and Gus, and the contract has the
    // office and the mail reader.
    await Promise.all([presents(hana, gus), lease()])
  })

  await test.step('the session ends for all', async () => {
    await hana.endsForAll()
    await gus.isOnExitPage('ended')
    await hana.readsFigures({ Audience: '2' })
    length = await hana.figure('Length').innerText()
  })

  await test.step('the registrant watches the replay, and the host cuts a clip', async () => {
    await watchesReplay(gus)
    await cutsClip(hana)
  })

  await test.step('all figures agree with what happened', async () => {
    await hana.opens('/Dashboard')
    await hana.readsFigures({ Upcoming: '0', Recordings: '1' })
    await hana.reads(EMAIL)

    await hana.opens('/Dashboard?tab=orders')
    // The one sale was the product for 49.90, so the revenue equals a single order.
    await hana.readsFigures({ 'Total Revenue': '$49.90', 'Total Orders': '1', 'Paid Orders': '1' })
    await hana.opens('/Dashboard?tab=leads')
    await hana.reads('1 lead')
    await hana.reads('Gus Vega')

    await hana.opens('/Dashboard?tab=history')
    await hana.readsFigures({
      'Total Meetings': '1',
      'Total Duration': inHistory(length),
      'With Recording': '1',
    })
    await hana.reads('1 / 1 registered')

    await hana.opens('/MeetingNotes')
    await hana.presses(/Growing a studio/)
    await hana.reads('Send the price list tomorrow.')

    await hana.opens('/Dashboard?tab=analytics')
    await hana.readsFigures({
      'Total attendees': '1',
      'Replay views': '1',
      Recordings: '1',
      'Engagement rate': '100%',
    })

    await hana.opens('/Dashboard?tab=schedule')
    await hana.page.getByRole('tab', { name: /Past/ }).click()
    await hana.presses('Manage')
    await hana.reads(/^Webinar Snapshot/)
    // One registered and one attended, which gives 100%.
    await hana.readsFigures({ Registered: '1', Attended: '1', 'Show Rate': '100%', Revenue: '$49.90' })
  })
})
