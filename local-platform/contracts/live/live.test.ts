/*
 * Runs contracts in live meetings from end to end: a host and guests enter a room of a test
 * platform, launch and sign through the client that the app's pages use, and listen to what the
 * room is told. All tests but the last begin with `openRoom`, which lets the host in, saves a
 * template and makes clients for the running session. Most steps build on each other, since a copy
 * exists only for guests who were present at the launch or joined it on stage. What happens after
 * a meeting is read from the test mailbox.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import {
  createLiveContractsClient,
  type LiveContractsClient,
} from '@/contracts/live/client/createLiveContractsClient'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { PageSettings, TestPage } from '../../live/TestPage'
import { readMessages } from '../../testMailbox'
import { sampleSignValue } from '../samples/sampleContract'
import { connectTestClients, loseNextAnswer } from '../testing/connectTestClients'
import { saveTestTemplate, signAsTestHost, signByTestLink } from '../testing/sendTestContract'

const live = startLiveTest()
const REFUSED = { code: 'live_recipient_not_authorized' }
const SHARE = 'meeting-state:contract-share'

/** The host in the room with a template; `clientOf` is the pages' own client, so every answer must pass its checks. */
async function openRoom(wishes: Parameters<typeof saveTestTemplate>[1] = {}, settings: PageSettings = {}) {
  const hana = await live.host(settings).enter()
  const { origin } = live.platform
  const token = hana.settings.token ?? ''
  const { template } = await saveTestTemplate({ origin, token }, wishes)
  const { body } = await hana.snapshot()
  const sessionId: string = (body.snapshot ?? body.state ?? body).sessionId
  // With another `inSession`, a page's client speaks for a session that isn't the one running in
  // the room.
  const clientOf = (page: TestPage, inSession = sessionId) =>
    createLiveContractsClient({
      apiBase: `${origin}/api`,
      roomId: hana.room,
      sessionId: inSession,
      token: page.settings.token,
      // A function, so that the client gets the page's present grant and not the one from when the
      // client was made.
      admissionGrant: () => page.grant,
      isCurrent: () => true,
    })
  const { templateId, templateRevision } = template
  const request = {
    templateId,
    templateRevision,
    roleId: 'client',
    expiresAt: null,
    sendOptions: { notifyHost: false },
  }
  // By default each call is a launch of its own. A test that passes the same key twice expects the
  // same group back.
  const launch = (requestKey: string = randomUUID()) => clientOf(hana).launch(request, { requestKey })
  // A launch only hands out copies. It takes the `start` message to put it on stage, which
  // `joinShared` and the news about signers depend on.
  const launchOnStage = async () => {
    const { groupId } = await launch()
    await hana.ask(SHARE, { action: 'start', groupId })
    return groupId
  }
  return { hana, clientOf, launch, launchOnStage }
}

/**
 * Takes the first copy listed, so it suits guests who hold just one. The address is saved against
 * the revision that the list has given.
 */
async function leaveAddress(client: LiveContractsClient, email: string) {
  const { copyId = '', revision = 0 } = (await client.listOwnCopies()).copies[0] ?? {}
  await client.saveRecipientEmail(copyId, revision, email, randomUUID())
  return copyId
}

/** A guest without an address leaves one first, as the signing page has them do. */
async function signOwnCopy(client: LiveContractsClient) {
  const { copyId = '' } = (await client.listOwnCopies()).copies[0] ?? {}
  const { fields, revision, recipients, recipientRoleId } = await client.getRecipientView(copyId)
  if (!recipients.find(({ roleId }) => roleId === recipientRoleId)?.email)
    await leaveAddress(client, 'gus@example.com')
  // The value names Gus whichever guest signs, so tests tell signers apart by participant or copy,
  // never by this name.
  const value = sampleSignValue(fields, 'client', 'Gus', 'gus@example.com')
  await client.submitCommand(copyId, { type: 'sign', requestKey: randomUUID(), revision, value })
  return copyId
}

it('gives each guest one copy, also when the answer to the launch was lost', async () => {
  const { hana, clientOf, launch } = await openRoom()
  // The host is alone, and people who run the room are not recipients.
  await expect(launch()).rejects.toMatchObject({ code: 'no_live_recipients' })
  const gus = await live.page('Gus').enter()
  await live.page('Ida').enter()

  // The launch takes place, but its answer goes missing. The client must still come by the
  // receipt, and a repeat with the same key must lead to the same group without second copies.
  await loseNextAnswer(live.platform, '/live/launch')
  const { groupId, created } = await launch('launch:once')

  expect(created).toBe(2)
  expect(await launch('launch:once')).toMatchObject({ groupId })
  expect((await clientOf(gus).listOwnCopies()).copies).toMatchObject([{ groupId }])
  expect((await clientOf(hana).listOwnCopies()).copies).toEqual([])
})

it('gives a guest who was made co-host a copy if there is nobody else to sign', async () => {
  const { hana, clientOf, launch } = await openRoom()
  const gus = await live.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Nobody but people who run the room is there, so `launchContract` falls back on those whom
  // `isGuestSigner` accepts: Gus, but not Hana.
  expect(await launch()).toMatchObject({ created: 1 })
  await signOwnCopy(clientOf(gus))
  await live.page('Ida').enter()
  // One ordinary guest is enough to leave co-hosts out. Gus therefore still has only the copy from
  // the first launch.
  expect(await launch(), 'Ida alone gets one').toMatchObject({ created: 1 })
  expect((await clientOf(gus).listOwnCopies()).copies).toHaveLength(1)
})

it('lets a guest who helps to run the room ask nobody to sign for their own workspace', async () => {
  const { hana, clientOf } = await openRoom()
  const token = await live.platform.signIn('other@example.com')
  const otto = await live.page('Otto', { token }).enter()
  // Without a guest, the launch would fail for want of recipients and show nothing about Otto's
  // rights.
  await live.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: otto.participantId, isCohost: true })
  // The template belongs to Otto's own account, so the refusal below can't come from a template
  // that isn't his.
  const { template } = await saveTestTemplate({ origin: live.platform.origin, token })
  const { templateId, templateRevision } = template
  const wishes = { roleId: 'client', expiresAt: null, sendOptions: { notifyHost: false } }
  const launching = clientOf(otto).launch(
    { templateId, templateRevision, ...wishes },
    { requestKey: randomUUID() },
  )
  await expect(launching).rejects.toMatchObject(REFUSED)
})

it('lets a guest sign their own copy and no other, and tells the room', async () => {
  const { hana, clientOf, launchOnStage } = await openRoom()
  const gus = await live.page('Gus').enter()
  const ida = await live.page('Ida').enter()
  const groupId = await launchOnStage()

  const copyId = await signOwnCopy(clientOf(gus))
  // The same news goes out with an empty list when a copy changes before anybody has signed, hence
  // the wait for a list with somebody in it.
  await ida.next('meeting-state:contract-signers-changed', ({ participantIds }) => participantIds.length > 0)
  expect(await ida.ask('meeting-state:contract-signers', { groupId })).toEqual({
    participantIds: [gus.participantId],
  })
  expect((await clientOf(hana).cohostView(copyId)).signatures).toHaveLength(1)

  // Ida is in the same room and has a copy of the same launch, but neither opens Gus's copy to
  // her, nor the views meant for co-hosts.
  await expect(clientOf(ida).getRecipientView(copyId)).rejects.toMatchObject(REFUSED)
  await expect(clientOf(ida).cohostCopies()).rejects.toMatchObject(REFUSED)

  await expect(clientOf(ida).cohostDocument(copyId)).rejects.toMatchObject(REFUSED)
  // Even his own copy is refused to Gus when his client names a different session.
  await expect(clientOf(gus, 'another-session').getRecipientView(copyId)).rejects.toMatchObject(REFUSED)

  for (const isCohost of [false, true]) {
    await hana.ask('meeting-state:cohost-set', { participantId: ida.participantId, isCohost })
    const { unsigned } = await hana.ask('meeting-state:contracts-unsigned')
    // Gus has signed, which leaves Ida. Becoming co-host doesn't take her off the list, as she
    // still holds an unsigned copy and has left no address.
    expect(unsigned, 'the host reads who can sign only before the end').toMatchObject([{ names: ['Ida'] }])
  }
  // Ida is co-host by now and can still sign the copy that she got as a guest.
  await signOwnCopy(clientOf(ida))
})

it.each(['still there', 'gone'])(
  'shows the co-host of the next event no contract from before it, whose signer is %s',
  async (where) => {
    const { platform, host, page } = live
    const email = 'other@example.com'
    const { hana, clientOf, launch } = await openRoom()
    const gus = await page('Gus').enter()
    await launch()
    const copyId = await signOwnCopy(clientOf(gus))
    // Somebody else keeps the call going.
    await page('Ida').enter()
    if (where === 'gone') await gus.ask('meeting-state:leave', { leftOnPurpose: true })

    const body = { title: 'Panel', room_id: 'demo', scheduled_start: new Date(), co_host_emails: [email] }
    const { token } = hana.settings
    const panel = await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
    const again = await host({ join: { scheduledMeetingId: panel.body.id } }).enter()
    const cole = await page('Cole', { token: await platform.signIn(email) }).enter()
    // Cole is co-host of the new event only. The contract signed before it is neither listed for
    // him nor opened by its id.
    expect(await clientOf(cole).cohostCopies()).toMatchObject({ items: [] })
    await expect(clientOf(cole).cohostView(copyId)).rejects.toMatchObject(REFUSED)

    const { groupId } = await launch()
    // The new launch goes to whoever is present: to Gus and Ida if he stayed, which makes two
    // copies, or to Ida alone if he left.
    expect(await clientOf(cole).cohostCopies()).toMatchObject({
      items: [{ groupId }, ...(where === 'gone' ? [] : [{ groupId }])],
    })
    // The host keeps access to the earlier contract, also from a page that entered for the new
    // event.
    expect((await clientOf(again).cohostView(copyId)).signatures).toHaveLength(1)
  },
)

it('sends the signed contract to the address given on signing, not to one that was mistyped before', async () => {
  // With the guest as the only signer, the contract is complete once Gus has signed, and the
  // signed one can be mailed.
  const { clientOf, launch } = await openRoom({ roles: [{ name: 'Client', kind: 'signer' }] })
  const gus = clientOf(await live.page('Gus').enter())
  await launch()
  await leaveAddress(gus, 'gsu@example.com')
  // The copy has the mistyped address already, so `signOwnCopy` saves no other. The right one
  // arrives only within the value that is signed.
  await signOwnCopy(gus)
  await expect
    .poll(() => readMessages(live.platform, 'gus@example.com'), { timeout: 20_000 })
    .toMatchObject([{ subject: 'Signed: Services agreement' }])
  // Read after the right mail has come. Before that, an empty mailbox would prove nothing.
  expect(await readMessages(live.platform, 'gsu@example.com')).toEqual([])
})

it('lets no guest sign for an account that staff have disabled, and mails them nothing after the meeting', async () => {
  const { hana, clientOf, launch } = await openRoom()
  const gus = clientOf(await live.page('Gus').enter())
  await launch()
  await leaveAddress(gus, 'gus@example.com')
  const users = live.platform.records.of(USERS)
  // Written straight to the records, in the middle of the meeting: the copy was handed out while
  // the host's account was still in order.
  users.update(users.find({ email: 'host@example.com' })!.id, { staffBlock: 'disabled' })
  await expect(signOwnCopy(gus)).rejects.toMatchObject({ code: 'copy_locked' })
  // Gus has left an address and hasn't signed, so the end of the meeting would normally bring him
  // a link.
  await hana.ask('meeting-state:end')
  expect(await readMessages(live.platform, 'gus@example.com')).toEqual([])
})

it('gives the next person at the same computer a copy of their own, and nothing of the one before', async () => {
  const { hana, clientOf, launchOnStage } = await openRoom()
  const door = { registrationDevice: 'shared computer' }
  const gus = await live.page('Gus', { door }).enter()
  const groupId = await launchOnStage()
  const copyId = await signOwnCopy(clientOf(gus))
  // The next person takes over the page's participant id, grant and device. Only the name differs,
  // and the one before has left on purpose.
  const follow = async (before: TestPage, name: string) => {
    await before.ask('meeting-state:leave', { leftOnPurpose: true })
    const { participantId, grant } = before
    return live.page(name, { participantId, grant: grant ?? undefined, door }).enter()
  }
  const bea = await follow(gus, 'Bea')
  expect((await clientOf(bea).listOwnCopies()).copies).toEqual([])
  await expect(clientOf(bea).getRecipientView(copyId)).rejects.toMatchObject(REFUSED)
  // The launch's title may name Gus, so it has left the stage until the host shows it again.
  expect((await bea.snapshot()).body.snapshot.contractShare ?? null).toBeNull()
  // Off the stage, a launch can't be joined, and the answer is a plain `false`. After the host's
  // new `start`, the same call gives Bea a copy.
  expect(await clientOf(bea).joinShared({ groupId })).toEqual({ joined: false })
  await hana.ask(SHARE, { action: 'start', groupId })
  expect(await clientOf(bea).joinShared({ groupId })).toEqual({ joined: true })
  const signers = () => hana.ask('meeting-state:contract-signers', { groupId })
  expect(await signers()).toEqual({ participantIds: [gus.participantId] })
  // A new name must not make her a different person: she still finds and signs the copy that she
  // got as Bea.
  await bea.ask('meeting-state:participant-rename', { agoraUid: bea.uid, name: 'B. Miller' })
  expect(await signOwnCopy(clientOf(bea))).not.toBe(copyId)
  // `signersOf` lists each id once. Two entries thus show that Bea has an id of her own, although
  // she entered with that of Gus.
  expect(await signers()).toEqual({ participantIds: [gus.participantId, bea.participantId] })
  // The browser is the same and the first name fits, so he is taken for the Gus who signed, and
  // sees that copy and not Bea's.
  const back = await follow(bea, 'Gus Gerber')
  expect((await clientOf(back).listOwnCopies()).copies).toMatchObject([{ copyId }])
})

// Each way comes with what Rita brings on both visits (`own`) and, where it takes an event, with
// the host's settings for it (`ofEvent`).
it.each<[string, () => Promise<{ ofEvent?: PageSettings; own: PageSettings }>]>([
  ['account', async () => ({ own: { token: await live.platform.signIn('other@example.com') } })],
  [
    'registration',
    async () => {
      const invitation = (await readMessages(live.platform, 'rita@example.com')).find(({ text }) =>
        text.includes('/Viewer'),
      )
      // The invitation's link holds both halves: the event that the host opens, and the token by
      // which Rita's registration is known.
      const { searchParams } = new URL(/http\S+\/Viewer\S+/.exec(invitation?.text ?? '')?.[0] ?? '')
      const join = { scheduledMeetingId: searchParams.get('webinarId') }
      return {
        ofEvent: { room: 'show', join },
        own: { room: 'show', door: { registrationToken: searchParams.get('r') } },
      }
    },
  ],
  [
    'browser',
    async () => ({
      own: { door: { registrationDevice: 'of-rita' }, join: { registrationDevice: 'of-rita' } },
    }),
  ],
])('recognizes somebody who comes back by their %s, on a new page', async (by, prepare) => {
  const { ofEvent, own } = await prepare()
  const { hana, clientOf, launchOnStage } = await openRoom({}, ofEvent)
  if (ofEvent) await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const rita = await live.page('Rita', own).enter()
  const groupId = await launchOnStage()
  const copyId = await signOwnCopy(clientOf(rita))
  await rita.ask('meeting-state:leave', { leftOnPurpose: true })

  // Two guests may share a browser, so there the name has to match, too.
  const back = await live.page(by === 'browser' ? 'Rita Weber' : 'Dr. Weber', own).enter()
  // She has signed already, and `joined` is true all the same: `joinLaunch` finds her copy and
  // hands out no second one.
  expect(await clientOf(back).joinShared({ groupId })).toEqual({ joined: true })
  expect((await clientOf(back).listOwnCopies()).copies).toMatchObject([{ copyId }])
  expect((await clientOf(back).getRecipientView(copyId)).signatures).toHaveLength(1)
  const { participantIds } = await hana.ask('meeting-state:contract-signers', { groupId })
  // Her signature was given on a page that is gone. `pagesOf` extends it to the new page, so the
  // present id counts as a signer too.
  expect(participantIds).toContain(back.participantId)
})

it('gives no copy to people who wait for a live stream that is off air', async () => {
  const plan = { title: 'Opening', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const { body } = await live.platform.call('POST', '/api/entities/scheduled-meeting', {
    token: await live.platform.signIn(),
    body: plan,
  })
  const { hana, clientOf, launchOnStage } = await openRoom({}, { join: { scheduledMeetingId: body.id } })
  // `tell` brings no answer, so the news is awaited before anything relies on the new state.
  const stream = async (isLiveStreaming: boolean) => {
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.next('meeting-state:livestream-changed')
  }
  await stream(true)
  const [pia, gus] = [await live.page('Pia').enter(), await live.page('Gus').enter()]
  await hana.ask('meeting-state:role-assign', { participantId: pia.participantId, role: 'presenter' })
  await stream(false)
  const groupId = await launchOnStage()
  const copiesOf = async (page: TestPage) => (await clientOf(page).listOwnCopies()).copies.length
  // Off air, Pia as a presenter is among the hosts of the stream and gets a copy. Gus waits for
  // the stream and gets none.
  expect([await copiesOf(pia), await copiesOf(gus)]).toEqual([1, 0])
  // The launch is on stage, but `getsCopy` refuses people who wait. Once the stream runs again,
  // the same call succeeds.
  await expect(clientOf(gus).joinShared({ groupId })).rejects.toMatchObject(REFUSED)
  await stream(true)
  expect(await clientOf(gus).joinShared({ groupId })).toEqual({ joined: true })
})

it('tells only the hosts of a webinar who in the audience has signed', async () => {
  const { hana, clientOf, launchOnStage } = await openRoom({}, { room: 'show' })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const [gus, ida] = [
    await live.page('Gus', { room: 'show' }).enter(),
    await live.page('Ida', { room: 'show' }).enter(),
  ]
  const groupId = await launchOnStage()
  await signOwnCopy(clientOf(gus))
  const news = 'meeting-state:contract-signers-changed'
  // Once the host's news names Gus, the signature has been told to the room, and what Ida has
  // heard can be judged.
  await hana.next(news, ({ participantIds }) => participantIds.includes(gus.participantId))
  expect(await ida.ask('meeting-state:contract-signers', { groupId })).toEqual({ participantIds: [] })
  // Looks through everything that Ida was sent, not just the last list, because a single mention
  // would give Gus away.
  expect(JSON.stringify(await ida.all(news))).not.toContain(gus.participantId)
})

it.each([true, false])(
  "mails nobody who can sign in the meeting, and after it a guest who hasn't, and the host's signers for each contract (in order: %s)",
  async (sequential) => {
    const { hana, clientOf, launch } = await openRoom({ settings: { sequential } })
    const gus = await live.page('Gus').enter()
    const ida = await live.page('Ida').enter()
    await launch()
    // Leaves out mails about the sample's unpaid orders.
    const subjectsFor = async (email: string) =>
      (await readMessages(live.platform, email))
        .map(({ subject }) => subject)
        .filter((subject) => !subject?.startsWith('Order'))
    await signOwnCopy(clientOf(gus))
    const copyId = await leaveAddress(clientOf(ida), 'ida@example.com')
    // Two guests have left addresses and one contract already waits for the host, yet no mail goes
    // out while the meeting runs.
    for (const email of ['gus@example.com', 'ida@example.com', 'host@example.com'])
      expect(await subjectsFor(email)).toEqual([])

    await hana.ask('meeting-state:end')
    const asked = 'Your signature is needed: Services agreement'
    // One mail for two contracts: Gus has signed his, so the host is next there, while Ida's still
    // lacks her signature. This holds with and without a fixed order.
    expect(await subjectsFor('host@example.com')).toEqual([asked])
    expect(await subjectsFor('gus@example.com')).toEqual([])
    const [invitation] = await readMessages(live.platform, 'ida@example.com')
    const link = /http\S+\/sign\/\S+/.exec(invitation?.text ?? '')?.[0] ?? ''
    // The token follows the `#` of the link, and `slice(1)` takes off that sign.
    const token = new URL(link).hash.slice(1)
    const ofIda = { copyId, roleId: 'client', name: 'Ida', email: 'ida@example.com', link, token }
    await signByTestLink(live.platform.origin, ofIda)
    // Ida's signature makes her contract ready for the host as well, which brings the second
    // request.
    expect(await subjectsFor('host@example.com')).toEqual([asked, asked])
  },
)

it.each([
  ['the owner of an account', 'Other'],
  ['somebody else at their computer', 'Ida'],
])('after the meeting, mails the link of %s only to an address that is theirs', async (_, name) => {
  const { hana, launch } = await openRoom()
  const email = 'other@example.com'
  const isTheirs = name === 'Other'
  // Both cases sign in to the same account; only the name given in the room differs.
  await live.page(name, { token: await live.platform.signIn(email) }).enter()
  await launch()
  const subjects = async () => (await readMessages(live.platform, email)).map(({ subject }) => subject)
  expect(await subjects(), 'they can sign here').toEqual([])
  const { unsigned } = await hana.ask('meeting-state:contracts-unsigned')
  // Other's address is known from the account, so a link can reach them later and the host needn't
  // be warned. Under the name Ida, that address isn't taken for hers: she is listed here and gets
  // no mail afterwards.
  expect(unsigned, 'the host reads who can sign only before the end').toHaveLength(isTheirs ? 0 : 1)
  await hana.ask('meeting-state:end')
  expect(await subjects()).toEqual(isTheirs ? ['Please review and sign Services agreement'] : [])
})

it('asks a host who signs first to do so after the meeting, because the guests wait for it', async () => {
  // The order of the roles matters: with `sequential`, the client's turn comes only after the
  // host's.
  const roles = [
    { name: 'Host', kind: 'host' as const },
    { name: 'Client', kind: 'signer' as const },
  ]
  const { hana, clientOf, launch } = await openRoom({ roles, settings: { sequential: true } })
  const ida = await live.page('Ida').enter()
  await launch()
  const copyId = await leaveAddress(clientOf(ida), 'ida@example.com')
  await hana.ask('meeting-state:end')
  const subjectsFor = async (email: string) =>
    (await readMessages(live.platform, email)).map(({ subject }) => subject)
  expect(await subjectsFor('host@example.com')).toContain('Your signature is needed: Services agreement')
  // Ida has left an address, but a link would be of no use to her before the host has signed. That
  // signature then releases exactly one mail.
  expect(await subjectsFor('ida@example.com')).toEqual([])

  await signAsTestHost({ origin: live.platform.origin, token: hana.settings.token ?? '' }, copyId)
  expect(await subjectsFor('ida@example.com')).toHaveLength(1)
})

it('gives a late arrival one copy while the launch is on stage, and the host none', async () => {
  const { hana, clientOf, launch } = await openRoom()
  await live.page('Gus').enter()
  const { groupId } = await launch()
  const lea = clientOf(await live.page('Lea').enter())
  // Before the launch is on stage, a late arrival is told `false` and gets no copy.
  expect(await lea.joinShared({ groupId })).toEqual({ joined: false })

  await hana.ask(SHARE, { action: 'start', groupId })
  // Both requests run at once, as from a page that asks twice. They must not each create a copy.
  await Promise.all([lea.joinShared({ groupId }), lea.joinShared({ groupId })])
  expect((await lea.listOwnCopies()).copies).toHaveLength(1)
  // On stage, the host is refused outright, since `getsCopy` leaves out whoever runs the room.
  await expect(clientOf(hana).joinShared({ groupId })).rejects.toMatchObject(REFUSED)
})

it('keeps the launch on stage in the lists of co-hosts and team signers, however many contracts came after it', async () => {
  const { hana, clientOf, launch, launchOnStage } = await openRoom()
  for (const name of ['Gus', 'Ida', 'Lea', 'Max']) await live.page(name).enter()
  const groupId = await launchOnStage()
  let copyId = ''
  // With the one on stage this makes 17 launches for 4 guests, or 68 copies. A list of the 60
  // newest would drop the first two launches, and the one on stage is the very first.
  for (let count = 0; count < 16; count++) copyId = (await launch()).items[0]?.copyId ?? ''

  const { items } = await clientOf(hana).cohostCopies()
  const { sessionId } = await hana.next('meeting-state:contracts-changed', (news) => news.copyId === copyId)
  const path = `/api/contracts-v1/host-sign/team-copies?roomId=demo&sessionId=${sessionId}`
  const team = await live.platform.call('GET', path, { token: hana.settings.token })
  for (const listed of [items, team.body.items as typeof items]) {
    expect(listed).toHaveLength(60)
    // All four copies of the oldest launch are still there, though the list is cut.
    expect(listed.filter((copy) => copy.groupId === groupId)).toHaveLength(4)
  }
})

it('lists first what a team signer has yet to sign, so that a cut list still contains it', async () => {
  const { hana, launchOnStage } = await openRoom()
  for (const name of ['Gus', 'Ida', 'Lea']) await live.page(name).enter()
  await launchOnStage()
  const sessionId = (await hana.next('meeting-state:contract-share-changed')).contractShare.sessionId
  const { manager, sender } = await connectTestClients(live.platform)
  const listIds = async () =>
    (await manager.listTeamCopies({ roomId: 'demo', sessionId })).items.map(({ id }) => id)
  const [newest = '', ...older] = await listIds()
  await signAsTestHost(sender, newest)
  // The signed copy moves from the front to the end, and the unsigned ones keep their order among
  // themselves.
  expect(await listIds()).toEqual([...older, newest])
})

it('takes the shared view from the leader only, and gives it to people who come later', async () => {
  const { hana, launchOnStage } = await openRoom()
  const gus = await live.page('Gus').enter()
  const groupId = await launchOnStage()
  // The launch exists and is on stage, so the refusal is about Gus's rights alone.
  for (const action of ['start', 'sync', 'stop'])
    expect(await gus.ask(SHARE, { action, groupId })).toMatchObject({ ok: false, code: 'not_allowed' })
  // Shaped like a real group id, whose 20 random bytes make 40 hex digits, but no launch has it.
  expect(await hana.ask(SHARE, { action: 'start', groupId: `live:${'0'.repeat(40)}` })).toMatchObject({
    ok: false,
  })

  // A position from somebody who may not lead gets no answer, so the check is that nobody hears of
  // it.
  gus.tell('meeting-state:contract-share-view', { groupId, page: 1, offset: 0, zoom: 1 })
  expect(await gus.all('meeting-state:contract-share-view')).toEqual([])
  // The offset of 7 is cut to 1, the end of its range from 0 to 1. Page 2 and zoom 1.5 lie within
  // theirs and pass unchanged.
  hana.tell('meeting-state:contract-share-view', { groupId, page: 2, offset: 7, zoom: 1.5 })
  const view = { page: 2, offset: 1, zoom: 1.5, leaderName: 'Hana' }
  expect(await gus.next('meeting-state:contract-share-view')).toMatchObject(view)
  // The position is also kept in the room's state, from which later arrivals take it.
  expect(JSON.stringify((await gus.snapshot()).body)).toContain('"page":2,"offset":1,"zoom":1.5')

  await hana.ask(SHARE, { action: 'stop', groupId })
  expect(await gus.next('meeting-state:contract-share-changed')).toMatchObject({ contractShare: null })
})

it('stores a proposal to a contract element once, for people who run the room', async () => {
  const hana = await live.host().enter()
  const gus = await live.page('Gus').enter()
  const element = {
    id: 'nda',
    type: 'contract',
    name: 'NDA',
    data: { content: 'Terms', allow_proposals: true },
  }
  await hana.ask('meeting-state:element-add', { element })
  const proposal = { contractId: 'nda', message: 'Two years, please.', requestId: 'first' }
  const list = (page = hana) =>
    page.ask('meeting-state:contract-proposals', { contractId: 'nda', cursor: null })

  expect(await gus.ask('meeting-state:contract-proposal', proposal)).toEqual({ ok: true })
  // A repeat with the same `requestId` is answered like the first, but stored once: the host's
  // list below has one unread proposal.
  expect(await gus.ask('meeting-state:contract-proposal', proposal)).toEqual({ ok: true })
  expect(await gus.ask('meeting-state:contract-proposal', { ...proposal, contractId: 'x' })).toMatchObject({
    ok: false,
  })
  expect(await list(gus)).toMatchObject({ ok: false })
  const page = await list()
  expect(page).toMatchObject({ unreadCount: 1, proposals: [{ participantName: 'Gus', contractName: 'NDA' }] })
  const cora = await live.page('Cora').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  // Cora may ask for the list as co-host, unlike Gus, but sees none of the proposals in it.
  expect(await list(cora)).toMatchObject({ proposals: [] })

  await hana.ask('meeting-state:contract-proposals-read', { contractId: null, ids: [page.proposals[0].id] })
  expect(await list()).toMatchObject({ unreadCount: 0, proposals: [{ unread: false }] })

  // Hosts' pages read the list again after each notice, so a crowd's proposals are told together.
  hana.heard = []
  const tom = await live.page('Tom').enter()
  const send = (page: TestPage, count: number) =>
    page.ask('meeting-state:contract-proposal', { ...proposal, requestId: `more ${count}` })
  // Two pages send 19 proposals each, all with new request ids. Fewer than 20 notices for these 38
  // mean that many were told together.
  for (const page of [gus, tom])
    await Promise.all(Array.from({ length: 19 }, (_, count) => send(page, count)))
  expect((await hana.all('meeting-state:contract-proposals-changed')).length).toBeLessThan(20)
})
