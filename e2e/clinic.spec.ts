/*
 * Plays telehealth visits in the browser, with several people acting side by side in one test. A
 * signed-in doctor opens a room and lets guests in, either by the room's invitation link or by the
 * link of a planned appointment. The first test passes a visit on to a specialist; the later ones
 * put one browser in the hands of successive patients and check that nothing of one is left for
 * the next. API calls through `platform` prepare the settings and appointments before the screens
 * that depend on them open. The people panel has to be open before a guest is admitted, because
 * the button sits in the guest's row.
 */
import { linkIn, readMessage } from './support/outbox'
import { expect, test } from './support/test'

test.use({ seed: 'checks' })

const DESK = 'desk@example.com'

test('a doctor calls a specialist, who claims the request and carries the visit on', async ({
  person,
  platform,
}) => {
  test.slow()
  const [klara, dorian, pia, sam] = await Promise.all([
    person('Klara', { signedIn: 'klara@example.com' }),
    person('Dorian', { signedIn: 'dorian@example.com' }),
    person('Pia'),
    person('Sam'),
  ])
  // The request made further down is mailed to this address, and the claim link is read from its
  // outbox, so the setting must be in place before the doctor asks.
  await platform.call('PUT', '/api/telehealth/handoff-email', { customEmail: DESK }, klara.token)

  await test.step('the patient comes by the link of this visit', async () => {
    await dorian.enters('riverside')
    await dorian.opensPeople()
    await dorian.presses('Invite')
    // `inputValue` reads the field once, without waiting for a link to arrive, so this expectation
    // does the waiting first.
    await expect(dorian.field('Guest Join Link')).toHaveValue(/^http/)
    await pia.opens(await dorian.field('Guest Join Link').inputValue())
    await dorian.page.keyboard.press('Escape')
    await pia.joins()
    await dorian.rowOf('Pia').getByRole('button', { name: 'Admit' }).click()
    await pia.isInside()
  })

  await dorian.presses('Request Specialist')
  // The test picks no patient itself. Pia has to be selected already, or the confirmation would
  // not be about her.
  await expect(dorian.page.getByRole('radio', { name: 'Pia' })).toBeChecked()
  await dorian.presses('Confirm and request')
  await pia.reads('A specialist will be joining shortly.')

  // This one link is used twice: Sam claims the request with it, and Klara later opens it to find
  // it used up.
  const link = linkIn(await readMessage(platform, DESK), '/handoff/claim/')
  await sam.opens(link)
  await sam.fills('Your name', 'Sam')
  await sam.presses('Join the call')
  await sam.joins()
  await dorian.presses('Admit specialist')
  await sam.isInside()
  await pia.sees('Sam')
  await klara.opens(link)
  await klara.reads('This handoff has already been claimed.')

  // Dorian leaves without ending the visit, so Pia and Sam stay together. It is Sam, who came by
  // the claim link, who then ends it for everybody, and the log shows it as completed.
  await dorian.leaves()
  await pia.doesNotSee('Dorian')
  await sam.endsForAll()

  await klara.opens('/Dashboard?tab=settings')
  await klara.page.getByText('Logs', { exact: true }).click()
  await expect(klara.page.getByRole('row', { name: /Pia/ })).toContainText('Completed')
})

test('the next patient at a tablet does not stay in the visit of the one before', async ({
  person,
  platform,
}) => {
  const [dorian, tablet] = await Promise.all([
    person('Dorian', { signedIn: 'dorian@example.com' }),
    person('Pia'),
  ])
  // The two links differ in their fragment alone.
  const planCheckUp = async () => {
    const plan = { title: 'Check-up', room_id: 'riverside', scheduled_start: new Date().toISOString() }
    const path = '/api/entities/scheduled-meeting'
    return (await platform.call<{ meetingLink: string }>('POST', path, plan, dorian.token)).meetingLink
  }
  // The array is filled from left to right, so the second appointment is created after the first
  // has been answered.
  const [first, second] = [await planCheckUp(), await planCheckUp()]
  await dorian.enters('riverside')
  await dorian.opensPeople()
  await tablet.opens(first)
  await tablet.joins()
  await dorian.rowOf('Pia').getByRole('button', { name: 'Admit' }).click()
  await tablet.isInside()
  // Browsers list what earlier patients have typed.
  await tablet.opensTab('Q&A')
  await tablet.page.getByText('Ask Question').click()
  await expect(tablet.page.getByRole('textbox', { name: /email/i })).toHaveAttribute('autocomplete', 'off')
  // A change of fragment alone loads no new document, so the page itself has to let go of the
  // first visit. The empty name field shows that Pia's name went with it.
  await tablet.opens(second)
  await expect(tablet.field('Your name')).toHaveValue('')
})

test('a doctor’s personal room knows by the links of the appointments that another patient of one name sits at the tablet', async ({
  person,
  platform,
}) => {
  const [klara, tablet] = await Promise.all([
    person('Klara', { signedIn: 'klara@example.com' }),
    person('Maria'),
  ])
  // `kind` is the last part of the path. The result type serves both uses: the folder gives its
  // `id` for `room_id`, the appointments give their `meetingLink`.
  const create = (kind: string, body: object) =>
    platform.call<{ id: string; meetingLink: string }>('POST', `/api/entities/${kind}`, body, klara.token)
  const room = { name: 'Quick Meeting', session_type: 'meeting', waitingRoomEnabled: true }
  const { id: room_id } = await create('event-folder', room)
  const planCheckUp = async (email: string) => {
    const plan = { title: 'Check-up', room_id, scheduled_start: new Date().toISOString() }
    // The invitee is what tells the appointments apart, as they share the title and the room.
    return create('scheduled-meeting', { ...plan, invitees: [{ email }] })
  }
  // Two results are reduced to their links, while the third is kept whole because its `id` is
  // needed to cancel it.
  const [{ meetingLink: first }, { meetingLink: second }, cancelled] = [
    await planCheckUp('maria@example.com'),
    await planCheckUp('other@example.com'),
    await planCheckUp('third@example.com'),
  ]
  const path = `/api/entities/scheduled-meeting/${cancelled.id}`
  await platform.call('PUT', path, { status: 'cancelled' }, klara.token)
  // All three have one title.
  await tablet.opens(cancelled.meetingLink)
  await tablet.reads('This event was cancelled')
  await klara.enters(room_id)
  await klara.opensPeople()
  for (const [index, link] of [first, second].entries()) {
    // The first one doesn't press "Leave".
    await tablet.opens(link)
    await tablet.fills('Your name', 'Maria')
    await tablet.presses('Join')
    // Without `exact`, a role's name matches as a substring, so a longer label such as "Admit
    // specialist" would be found as well.
    await klara.rowOf('Maria').getByRole('button', { name: 'Admit', exact: true }).click()
    await tablet.isInside()
    await tablet.opensTab('Chat')
    await tablet.says(`My knee ${index}`)
    await tablet.readsInChat(`My knee ${index}`)
    // The search is for the words both messages share. In the second round a count of 1 means that
    // "My knee 1" is there and "My knee 0" is not.
    await expect(tablet.messageOf('My knee')).toHaveCount(1)
  }
})

// Each row becomes a test of its own. In the first the tablet has no account and the names are
// equal; in the second an account is signed in on the tablet and the names differ.
for (const [how, signedIn, names] of [
  ['of one name', undefined, ['Maria', 'Maria']],
  ['where the front desk is signed in', 'silvia@example.com', ['Pia', 'Peter']],
] as const)
  test(`patients ${how} come in one after the other in one tab, and read nothing of each other`, async ({
    person,
  }) => {
    const [dorian, tablet] = await Promise.all([
      person('Dorian', { signedIn: 'dorian@example.com' }),
      person('Tablet', { signedIn }),
    ])
    await dorian.enters('riverside')
    await dorian.opensPeople()
    await dorian.presses('Invite')
    await expect(dorian.field('Guest Join Link')).toHaveValue(/^http/)
    // Both patients come by this same link, so it cannot tell them apart. What separates them is
    // that the first one leaves before the second opens it.
    const link = await dorian.field('Guest Join Link').inputValue()
    await dorian.page.keyboard.press('Escape')
    for (const [index, name] of names.entries()) {
      await tablet.opens(link)
      await tablet.fills('Your name', name)
      await tablet.presses('Join')
      await dorian.rowOf(name).getByRole('button', { name: 'Admit', exact: true }).click()
      await tablet.isInside()
      await tablet.opensTab('Chat')
      await tablet.says(`My knee ${index}`)
      await tablet.readsInChat(`My knee ${index}`)
      await expect(tablet.messageOf('My knee')).toHaveCount(1)
      await tablet.leaves()
    }
  })
