/*
 * Plays whole meetings against a started test platform and checks who hears, sees or reads whom as
 * rights in the room change. Pages act in the room through `ask`, while lines are media
 * connections of their own, joined with what the door or a token route answered. A test can
 * therefore let a line outlive its page, or keep credentials from an earlier moment and try them
 * later. Host actions run on one page and their effect is read on somebody else's line, often by
 * polling, as the news arrives there separately. Lines opened with `newLine` share one list, which
 * is emptied after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import { VIEWER_ID_PREFIX } from '@protocol/room/viewers'
import { USERS } from '../accounts/users/users'
import { PASSWORD } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { askForClient, LOUD, TestLine } from './media/TestLine'
import { Receipts } from './rooms/receipts'
import { startLiveTest } from './startLiveTest'
import type { Any, TestPage } from './TestPage'

const test = startLiveTest()
/**
 * `newLine` enters a line here before anybody joins with it, so the hook below reaches it even
 * when a test fails halfway.
 */
const lines: TestLine[] = []
// `splice(0)` takes everything out of the list while returning it, so the next test starts with an
// empty one and no line is disconnected here twice.
afterEach(() => lines.splice(0).forEach(({ socket }) => socket.disconnect()))

const newLine = () => {
  const line = new TestLine(test.platform.origin)
  lines.push(line)
  return line
}
/**
 * Knocks anew at each call, so the answer belongs to that moment. Tests rely on this: they take it
 * before somebody enters, is banned or leaves, and use it afterwards as a credential from back
 * then.
 */
const doorOf = async (page: TestPage): Promise<Any> => (await page.askDoor()).body

/** A page's camera and microphone, both on. */
async function onAir(page: TestPage) {
  const line = newLine()
  await line.join(await doorOf(page), LOUD)
  return line
}

/** Whether somebody with these credentials gets the sound of a speaker. */
async function opensEars(door: Any, speaker: TestLine) {
  // A line of its own, so that nothing the page has open already counts.
  const spy = newLine()
  // A refused join gives false without listening. A successful one proves nothing yet, because a
  // client can be in the channel and still hear nobody, as Lea does before she enters.
  return (await spy.join(door, { mode: 'rtc' })) && spy.overhears(speaker)
}

async function leave(page: TestPage) {
  await page.ask('meeting-state:leave', { leftOnPurpose: true })
}

it('keeps people backstage from being heard by others, and removed ones out of the media', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const gusMedia = await onAir(gus)
  const [atHost, atNia] = [await onAir(hana), await onAir(nia)]
  // `from` gives sound first and picture second: in the tests below a forced mute changes the
  // first to "muted", cameras kept off the second. It gives null for somebody the line isn't shown
  // at all.
  expect([atHost.from(gus), atNia.from(gus)]).toEqual([
    ['on', 'on'],
    ['on', 'on'],
  ])

  const backstage = (inGreenRoom: boolean) =>
    hana.ask('meeting-state:green-room', { participantId: gus.participantId, inGreenRoom })
  await backstage(true)
  // The answer to `ask` goes to the host's page, while the change travels to Nia's line on its
  // own, hence the poll. The host's view is read after it, when the change has demonstrably got
  // through.
  await expect.poll(() => atNia.from(gus)).toEqual(['off', 'off'])
  expect(atHost.from(gus)).toEqual(['on', 'on'])
  await backstage(false)
  await expect.poll(() => atNia.from(gus)).toEqual(['on', 'on'])

  const gusShare = newLine()
  // The shared screen is a second client with a uid derived from that of its person. A kick that
  // looked for the person's own uid alone would leave this one in the channel.
  await gusShare.join(await askForClient(gus, screenShareUidFor(gus.uid)))
  await hana.ask('meeting-state:kick', { participantId: gus.participantId })
  await expect.poll(() => [gusMedia, gusShare].map(({ isPutOut }) => isPutOut)).toEqual([true, true])
})

it('lets nobody who was taken off the stage hear what is said backstage, in any tab', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const bringBackstage = async (name: string) => {
    const page = await test.page(name, { door: { registrationDevice: name } }).enter()
    const { participantId } = page
    await hana.ask('meeting-state:role-assign', { participantId, role: 'presenter' })
    await hana.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
    return { page, line: await onAir(page) }
  }
  // The elements are evaluated in order, so each of the three is backstage and on air before the
  // next one comes.
  const [sam, gus, mal] = [
    await bringBackstage('Sam'),
    await bringBackstage('Gus'),
    await bringBackstage('Mal'),
  ]
  // Shows that there is something to hear between two people backstage. Without it, the false
  // below could just as well come from a silent line.
  expect(await gus.line.overhears(sam.line)).toBe(true)

  await hana.ask('meeting-state:role-assign', { participantId: gus.page.participantId, role: 'attendee' })
  expect(await gus.line.overhears(sam.line)).toBe(false)
  await hana.ask('meeting-state:kick', { participantId: mal.page.participantId })
  await test.moveClock(6 * 60_000)
  // Mal comes back on the same device, six minutes after the kick, and is heard of as a new
  // arrival: neither the presenter's role nor the place backstage may return with him.
  const again = await test.page('Mal', { door: { registrationDevice: 'Mal' } }).enter()
  expect(await (await onAir(again)).overhears(sam.line)).toBe(false)
  const { greenRoomParticipants } = (await hana.snapshot()).body.snapshot
  expect(greenRoomParticipants).not.toContain(gus.page.participantId)
})

it('takes nobody for a guest whose id they have brought to the door before that guest came', async () => {
  const hana = await test.host().enter()
  const ann = test.page('Ann', { door: { registrationDevice: 'browser of Ann' } })
  const stranger = test.page('Ann', { participantId: ann.participantId })
  // The order matters: the stranger has an answer for Ann's id from the door before Ann herself
  // has been there.
  const door = await doorOf(stranger)
  await ann.enter()
  await hana.ask('meeting-state:chat-message', {
    message: { id: 'private', message: 'For Ann alone', recipientId: ann.participantId },
  })
  expect((await stranger.snapshot()).status).toBe(403)
  expect(await opensEars(door, await onAir(hana))).toBe(false)
  await stranger.connect()
  // The stranger does get into the room, so the rule isn't a refusal. What has to hold is that the
  // message addressed to Ann's id is missing from the history they are sent, and that Ann still
  // has her own snapshot.
  expect(await stranger.join()).toBe('in')
  expect(JSON.stringify(await stranger.all('meeting-state:chat-history-sync'))).not.toContain('Ann alone')
  expect((await ann.snapshot()).body.exists).toBe(true)
})

it('lets nobody read or hear as a guest whose id they had first, once the door has forgotten whose it was', async () => {
  const hana = await test.host().enter()
  const ann = test.page('Ann', { door: { registrationDevice: 'browser of Ann' } })
  const { participantId } = ann
  const stranger = test.page('Mal', { participantId, door: { registrationDevice: 'browser of Mal' } })
  // A spy still runs the real `set` and notes the object of each call. That is how the test gets
  // hold of the very stores written to while the stranger knocks, in order to empty them.
  const remembers = vi.spyOn(Receipts.prototype, 'set')
  const door = await doorOf(stranger)
  // As after thousands of knocks.
  for (const receipts of remembers.mock.contexts as Receipts<unknown>[]) receipts.clear()
  // Ann's entry must run on the plain method again, as must the tests that follow.
  remembers.mockRestore()
  await ann.enter()
  // Ann keeps the id although the stranger brought it first, so the refusals below are not owed to
  // her having moved to another one.
  expect(ann.participantId).toBe(participantId)
  expect((await stranger.snapshot()).status).toBe(403)
  expect(await opensEars(door, await onAir(hana))).toBe(false)
})

it('lets a breakout room see and hear a speaker who is backstage in the main room', async () => {
  const hana = await test.host().enter()
  const group = [await test.page('Gus').enter(), await test.page('Nia').enter()] as const
  const [{ participantId }] = group
  await hana.ask('meeting-state:green-room', { participantId, inGreenRoom: true })
  const participants = group.map(({ uid }) => ({ odId: String(uid) }))
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [{ participants }] })
  await hana.ask('breakout:open-rooms')
  const channelName = `demo-breakout-${rooms[0].roomId}`
  const [atGus, atNia] = [newLine(), newLine()]
  for (const [index, line] of [atGus, atNia].entries()) {
    const { grant: admissionGrant, uid } = group[index]!
    const body = { channelName, admissionGrant }
    // The token for the breakout channel comes from the renewal route, with the grant from the
    // main room as proof. Gus is still backstage there, which must not count in the breakout room.
    const door = await test.platform.call('POST', '/api/agora/rtc-token/renew', { body })
    await line.join({ ...door.body, uid }, LOUD)
  }
  // Four values: sound and picture in both directions. While one of them doesn't see the other
  // yet, `flat` leaves a null in the list, which doesn't match, and the poll goes on.
  await expect
    .poll(() => [atNia.from(group[0]), atGus.from(group[1])].flat())
    .toEqual(['on', 'on', 'on', 'on'])
})

it('lets a co-host be heard in a webinar with their first token', async () => {
  await test.host({ room: 'show' }).enter()
  const ada = test.page('Ada', { room: 'show', token: await test.platform.signIn('ada@example.com') })
  // Ada knocks without entering, and nothing is renewed: the first answer itself has to say
  // publisher.
  expect((await ada.askDoor()).body).toMatchObject({ rtcRole: 'publisher' })
})

it('connects people and shows them the chat only while they are in the room: not before they join, nor after they leave', async () => {
  const hana = await test.host().enter()
  const speaker = await onAir(hana)
  const lea = test.page('Lea')
  const early = newLine()
  // The join succeeds before Lea is in the room. The connection then stays open without showing
  // anybody in either direction, and the same line comes to life once she enters, with no second
  // join.
  expect(await early.join(await doorOf(lea), LOUD)).toBe(true)
  expect([await early.overhears(speaker), early.members.size, speaker.from(lea)]).toEqual([false, 0, null])
  await hana.ask('meeting-state:chat-message', {
    message: { id: 'm', message: 'For those who are here' },
  })
  await hana.ask('meeting-state:message-pin', { messageId: 'm', isPinned: true })
  // Undefined means that there is no snapshot at all, which is different from 0, a snapshot with
  // an empty chat. The pinned message must not slip through either.
  const reads = async () => (await lea.snapshot()).body.snapshot?.chatMessages.length
  expect(await reads()).toBeUndefined()

  await lea.enter()
  await expect.poll(() => speaker.from(lea)).toEqual(['on', 'on'])
  await expect.poll(() => early.from(hana)).toEqual(['on', 'on'])
  expect([await early.overhears(speaker), await reads()]).toEqual([true, 1])

  // Taken while Lea is still in the room, so that what is tried after she has left is an answer
  // which was good when it was given.
  const door = await doorOf(lea)
  await leave(lea)
  // The entry has to be there and hold null; an undefined would fail. Once the speaker's side has
  // it, the old connection is tried along with a new one that uses the earlier answer.
  await expect.poll(() => speaker.wanted.get(early.stay)).toBeNull()
  expect([await early.overhears(speaker), await opensEars(door, speaker)]).toEqual([false, false])
})

it('lets nobody of an earlier meeting listen to the next one', async () => {
  const [first, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const [door, gusMedia] = [await doorOf(gus), await onAir(gus)]
  for (const page of [gus, first]) await leave(page)
  // A media token lives for an hour by default, so two minutes alone would not end it. What puts
  // Gus out, and keeps his earlier answer from working in the next meeting, is that everybody has
  // left.
  await test.moveClock(2 * 60_000)
  await expect.poll(() => gusMedia.isPutOut).toBe(true)
  const speaker = await onAir(await test.host().enter())
  expect(await opensEars(door, speaker)).toBe(false)
})

it('lets a guest whose connection is lost hear and read nothing of the next one, who doesn’t see them', async () => {
  const hana = await test.host().enter()
  const ann = await test.page('Ann', { door: { registrationDevice: 'hers' } }).enter()
  const [ofHana, ofAnn] = [await onAir(hana), await onAir(ann)]
  // A page that moves has two connections for a while. Somebody may keep the first one.
  const former = ann.socket
  await ann.connect()
  await ann.join({ retainRoomState: true })
  const heard: string[] = []
  former.onAny((event: string) => heard.push(event))
  ann.cut()
  await hana.next('meeting-state:participant-connection')
  // A lost connection by itself takes nothing away: Ann's line still hears the host. That ends
  // when Ben enters, and from then on she hears neither of them.
  expect(await ofAnn.overhears(ofHana)).toBe(true)
  const ben = await test.page('Ben', { door: { registrationDevice: 'his' } }).enter()
  const ofBen = await onAir(ben)
  expect([await ofAnn.overhears(ofHana), await ofAnn.overhears(ofBen)]).toEqual([false, false])
  expect(await ofBen.overhears(ofHana)).toBe(true)
  expect((await ann.snapshot()).status).toBe(403)
  // The acknowledgement travels over the same socket, behind whatever was sent there before it.
  // Without this wait, the check below might pass merely because the news of Ben had not arrived
  // yet.
  await former.timeout(5_000).emitWithAck('fleet:finish-move')
  expect(heard).not.toContain('meeting-state:participant-joined')
  await ann.connect()
  // Coming back through the room is enough: the media line that fell silent hears again without
  // joining anew.
  expect(await ann.join()).toBe('in')
  expect([await ofAnn.overhears(ofHana), (await ann.snapshot()).status]).toEqual([true, 200])
})

it('brings everybody’s sound back after a restart, but nobody who was put out', async () => {
  const [hana, ben, gus] = [
    await test.host().enter(),
    await test.page('Ben').enter(),
    await test.page('Gus').enter(),
  ]
  // `Promise.all` keeps the order, so 0 is Hana, 1 is Ben and 2 is Gus. Ben's answer dates from
  // before his ban.
  const doors = await Promise.all([hana, ben, gus].map(doorOf))
  await hana.ask('meeting-state:ban', { participantId: ben.participantId })
  await test.platform.restart()
  const [atHana, atBen, atGus] = [newLine(), newLine(), newLine()]
  // The ban has to outlast the restart, while the other two get in again with their answers from
  // before it, and without their pages entering again.
  expect(await atBen.join(doors[1], LOUD)).toBe(false)
  await atHana.join(doors[0], LOUD)
  await atGus.join(doors[2], LOUD)
  expect(await atGus.overhears(atHana)).toBe(true)
})

it("stops somebody listening who came with the host's password and page id once the password is changed", async () => {
  const door = { registrationDevice: 'browser of Hana' }
  const { id } = test.platform.records.of(USERS).find({ email: 'host@example.com' })!
  const hana = await test.host({ door, participantId: `user-${id}-tab` }).enter()
  const [atHana, speaker] = [await onAir(hana), await onAir(await test.page('Gus').enter())]
  const { participantId, uid } = hana
  const thief = test.page('Hana', { token: await test.platform.signIn(), participantId })
  thief.uid = uid
  // The answer itself isn't used, but this knock is the one step the page takes before its grant
  // is read below; it doesn't enter the room.
  await doorOf(thief)
  const { token } = thief.settings
  const { call } = test.platform
  const voice = await call('POST', '/api/agora/rtc-token/voice', {
    token,
    body: { admissionGrant: thief.grant },
  })
  const ear = newLine()
  // Both must be true first: the voice client is in and hears the speaker, so that being put out
  // later is a real change.
  expect([await ear.join(voice.body), await ear.overhears(speaker)]).toEqual([true, true])
  const passwords = { oldPassword: PASSWORD, newPassword: 'another horse battery 9' }
  await call('POST', '/api/auth/change-password', {
    token: hana.settings.token,
    body: { ...passwords, ...door },
  })
  await expect.poll(() => ear.isPutOut).toBe(true)
  expect(await newLine().join(voice.body)).toBe(false)
  // The password was changed with Hana's own token and device. Her line stays in and goes on
  // hearing, although the thief came with the same page id and uid.
  expect([atHana.isPutOut, await atHana.overhears(speaker)]).toEqual([false, true])
})

it('gives no two people one uid for their shared screens', async () => {
  const hana = await test.host().enter()
  const uid = screenShareUidFor(hana.uid)
  const share = newLine()
  await share.join(await askForClient(hana, uid), LOUD)
  const eve = test.page('Eve')
  // Counts up from 1,000,000 until a uid other than Hana's leads to the same uid for a shared
  // screen. The step is the loop's body; its header has none.
  for (eve.uid = 1_000_000; screenShareUidFor(eve.uid) !== uid || eve.uid === hana.uid;) eve.uid += 1
  await eve.enter()
  // The uid found above would still collide, so entering must have given Eve another one. Asking
  // outright for the colliding uid must fail too, and must not throw out Hana's share.
  expect(screenShareUidFor(eve.uid)).not.toBe(uid)
  expect(await newLine().join(await askForClient(eve, uid), LOUD)).toBe(false)
  expect(share.isPutOut).toBe(false)
})

it('shows a shared screen only while it is on stage', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const [watching, share] = [await onAir(hana), newLine()]
  const screenShareAgoraUid = screenShareUidFor(gus.uid)
  const screen = { uid: screenShareAgoraUid }
  // Sharing takes two requests: the first one reserves and returns an id, the second names that id
  // and the uid of the screen. The client joins between them, and its state is checked on both
  // sides of the second.
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  await share.join(await askForClient(gus, screen.uid), LOUD)
  // A share that is only reserved stays muted. Otherwise somebody could renew it for ever, and
  // speak unseen and past a mute.
  await expect.poll(() => watching.from(screen)).toEqual(['muted', 'muted'])
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  await expect.poll(() => watching.from(screen)).toEqual(['on', 'on'])
  await hana.ask('meeting-state:screen-share-stop')
  // The host's stop gives "off", unlike the "muted" of a mere reservation, although the client of
  // the screen is still connected.
  await expect.poll(() => watching.from(screen)).toEqual(['off', 'off'])
})

it('gives the client of a shared screen neither sound nor a second voice when its person changes rooms', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const [atMain, screen] = [await onAir(hana), { uid: screenShareUidFor(gus.uid) }]
  const plan = { name: 'One', participants: [{ odId: String(gus.uid), odName: 'Gus' }] }
  const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [plan] })
  const share = async (stageScope: string) => {
    const { reservationId } = await gus.ask('meeting-state:screen-share-start', { stageScope })
    const claim = { reservationId, stageScope, screenShareAgoraUid: screen.uid }
    expect(await gus.ask('meeting-state:screen-share-start', claim)).toMatchObject({ allowed: true })
  }
  await share('')
  const client = newLine()
  await client.join(await askForClient(gus, screen.uid), LOUD)
  await hana.ask('breakout:open-rooms')
  await atMain.send(LOUD)
  // The screen is still seen in the main room, but its client gets no sound from there, though it
  // is a client of Gus like his camera.
  expect([atMain.from(screen), await client.overhears(atMain)]).toEqual([['on', 'on'], false])

  await hana.ask('meeting-state:screen-share-stop')
  // Now the share belongs to the breakout room's stage, while its client is still the one that
  // joined the main channel. When Gus is assigned to no breakout room again, that share must not
  // start to count in the main room.
  await share(rooms[0].roomId)
  await hana.ask('breakout:assign-participant', { roomId: null, odId: String(gus.uid) })
  await client.send(LOUD)
  await atMain.send(LOUD)
  expect(atMain.from(screen)).toEqual(['off', 'off'])
})

it('carries nothing between two rooms, even if one has the former address of the other or that of a breakout room', async () => {
  const [token, other] = [await test.platform.signIn(), await test.platform.signIn('other@example.com')]
  // Serves both cases: `/api/rooms` makes a room, and the same path with an id changes that one.
  // Either way the room's id comes back.
  const save = async (path: string, owner: string, roomPermalink: string) =>
    (
      await test.platform.call('POST', path, {
        token: owner,
        body: { roomName: roomPermalink, roomPermalink },
      })
    ).body.data.id
  const openAs = async (owner: string, room: string) => {
    const page = await test.page('Owner', { room, token: owner }).enter()
    return { page, line: await onAir(page) }
  }
  const squatted = await save('/api/rooms', other, 'acme-clinic')
  const squatter = await openAs(other, 'acme-clinic')
  // The first room gives up its address while its owner's line is still open in the channel of
  // that name.
  await save(`/api/rooms/${squatted}`, other, 'elsewhere')
  // Earlier versions let anybody take an address that was free again.
  const { records } = test.platform
  records.of(ROOMS).update(await save('/api/rooms', token, 'acme'), { roomPermalink: 'acme-clinic' })
  const acme = await openAs(token, 'acme-clinic')
  // Two channels now have the name `acme-clinic`. The network keys a channel by room id and name
  // together, so they stay apart; the name alone would have joined them.
  expect([await squatter.line.overhears(acme.line), acme.line.from(squatter.page)]).toEqual([false, null])

  const plan = { name: 'One', participants: [{ odId: String(acme.page.uid), odName: 'Owner' }] }
  const { rooms } = await acme.page.ask('breakout:add-rooms', { rooms: [plan] })
  await acme.page.ask('breakout:open-rooms')
  const channelName = `acme-clinic-breakout-${rooms[0].roomId}`
  const renew = async ({ grant, uid }: TestPage, own: string) => {
    const body = { channelName, admissionGrant: grant }
    return {
      ...(await test.platform.call('POST', '/api/agora/rtc-token/renew', { token: own, body })).body,
      uid,
    }
  }
  const inBreakout = newLine()
  await inBreakout.join(await renew(acme.page, token), LOUD)
  // This room's address equals the channel name of the breakout room, letter for letter.
  await save('/api/rooms', other, channelName)
  const spy = await openAs(other, channelName)
  expect([await spy.line.overhears(inBreakout), inBreakout.from(spy.page)]).toEqual([false, null])
  // The other room may still use its own name.
  expect(await renew(spy.page, other)).toMatchObject({ mediaChannel: channelName })
})

it('ends the share of a crashed browser before its person counts as gone', async () => {
  const [hana, gus, nia] = [
    await test.host().enter(),
    await test.page('Gus').enter(),
    await test.page('Nia').enter(),
  ]
  const screenShareAgoraUid = screenShareUidFor(gus.uid)
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  const share = newLine()
  await share.join(await askForClient(gus, screenShareAgoraUid), LOUD)
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  expect(await nia.ask('meeting-state:screen-share-start')).toMatchObject({ allowed: false })
  share.socket.disconnect()
  gus.close()
  // The platform has to have noticed the loss before the clock moves. Time skipped earlier would
  // not count for a delay that starts with the loss.
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(11_000)
  // Eleven seconds later the stage is free, although Gus neither stopped his share nor left the
  // room.
  expect(await nia.ask('meeting-state:screen-share-start')).toMatchObject({ allowed: true })
})

it('keeps people backstage, and an audience silent, who leave the room while their media stay connected', async () => {
  const [hana, ann, bert] = [
    await test.host().enter(),
    await test.page('Ann').enter(),
    await test.page('Bert').enter(),
  ]
  const [audience, line] = [await onAir(ann), await onAir(bert)]
  await hana.ask('meeting-state:green-room', { participantId: bert.participantId, inGreenRoom: true })
  await expect.poll(() => audience.from(bert)).toEqual(['off', 'off'])
  bert.tell('meeting-state:leave')
  // `tell` waits for no answer, so the host's page has to report the departure before the lines
  // are tried.
  await hana.next('meeting-state:participant-left')
  // The expected value is the same as before Bert left, so a poll would succeed at once and prove
  // nothing. Both lines send again first, which gives a wrongly restored right the chance to show.
  await line.send(LOUD)
  await audience.send(LOUD)
  expect(audience.from(bert)).toEqual(['off', 'off'])
})

it('passes on no microphone that the host has muted until that mute is lifted, and no camera that is kept off', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  const [listener, line] = [await onAir(hana), await onAir(gus)]
  const set = (controls: object) => hana.ask('meeting-state:host-controls-update', { controls })
  // Gus switches everything on again before each look, so a "muted" is what the platform makes of
  // it and not his own choice. The listener sends as well before it is read, so that the news has
  // time to arrive.
  const gusSends = async () => {
    await line.send(LOUD)
    await listener.send(LOUD)
    return listener.from(gus)
  }
  const { participantId } = gus

  await hana.ask('meeting-state:force-mute', { participantId })
  expect(await gusSends()).toEqual(['muted', 'on'])
  // The version that came with the mute goes back with the request to lift it.
  const { forceMuteVersion } = await gus.next('meeting-state:force-muted')
  await gus.ask('meeting-state:self-unmuted', { forceMuteVersion })
  expect(await gusSends()).toEqual(['on', 'on'])

  // Two different settings that lock the microphone in the same way, each with the value that
  // undoes it. The second round must start without the first lock, or it would show nothing about
  // its own.
  for (const [locked, unlocked] of [
    [{ guestCanMute: false }, { guestCanMute: true }],
    [{ muteAttendees: true }, { muteAttendees: false }],
  ]) {
    await set(locked!)
    await hana.ask('meeting-state:force-mute', { participantId })
    const mute = await gus.next('meeting-state:force-muted')
    expect(await gus.ask('meeting-state:self-unmuted', mute)).toMatchObject({
      reason: 'host_microphone_locked',
    })
    expect(await gusSends()).toEqual(['muted', 'on'])
    // The host's permission lifts the mute for Gus while the lock itself still stands; it is
    // undone only two steps later.
    await hana.ask('meeting-state:grant-unmute', { participantId })
    expect(await gusSends()).toEqual(['on', 'on'])
    await set(unlocked!)
  }

  await set({ camerasOff: true })
  expect(await gusSends()).toEqual(['on', 'muted'])
  await hana.ask('meeting-state:camera-control', { participantId, action: 'request-on' })
  // Gus's camera gets through again although `camerasOff` has not been taken back: the host's
  // request outweighs it for him.
  expect(await gusSends()).toEqual(['on', 'on'])
})

it('passes on nothing that people switch on while their controls are locked, but what was on until a host ends it', async () => {
  const [hana, gus, nia] = [
    await test.host().enter(),
    await test.page('Gus').enter(),
    await test.page('Nia').enter(),
  ]
  const [listener, niaLine, gusLine] = [await onAir(hana), await onAir(nia), newLine()]
  // Gus joins with nothing switched on, unlike Nia. That is the difference the lock has to make:
  // what he starts afterwards is muted, what she had on goes on.
  await gusLine.join(await doorOf(gus))
  const lock = ({ participantId }: TestPage, locked: boolean) =>
    hana.ask('meeting-state:participant-lock', { participantId, locked })
  const heard = async () => {
    for (const line of [gusLine, niaLine]) await line.send(LOUD)
    await listener.send(LOUD)
    return [listener.from(gus), listener.from(nia)]
  }
  const { reservationId } = await nia.ask('meeting-state:screen-share-start')
  for (const page of [gus, nia]) await lock(page, true)
  const screenShareAgoraUid = screenShareUidFor(nia.uid)
  // The reservation dates from before the lock, yet it must not serve to bring a screen on stage
  // after it.
  const shared = await nia.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  expect(shared).toMatchObject({ reason: 'disabled_by_host' })
  expect(await heard()).toEqual([
    ['muted', 'muted'],
    ['on', 'on'],
  ])
  const mute = await gus.next('meeting-state:force-muted')
  expect(await gus.ask('meeting-state:self-unmuted', mute)).toMatchObject({ ok: false })
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ allowed: false })
  const { participantId } = nia
  await hana.ask('meeting-state:camera-control', { participantId, action: 'force-off' })
  // Only the second entry, Nia's, is looked at: the camera that the host ended stays muted even
  // though `heard` switches it on again.
  expect((await heard())[1]).toEqual(['on', 'muted'])

  for (const page of [gus, nia]) await lock(page, false)
  // The same mute that was refused under the lock is accepted after it. Nia needs no request of
  // her own: sending again is enough for her camera.
  await gus.ask('meeting-state:self-unmuted', mute)
  expect(await heard()).toEqual([
    ['on', 'on'],
    ['on', 'on'],
  ])
})

it('gives an attendee a seat in the audience, but no second place as a participant', async () => {
  const hana = await test.host({ room: 'show' }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const viewer = { viewerSessionId: 'watching', name: 'Vic' }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/show/admit', { body: viewer })
  const vic = test.page('Vic', { room: 'show' })
  const seat = { participantId: 'watching', viewerAdmissionToken: body.admissionToken }
  const door = (await vic.askDoor(seat)).body
  const [watching, speaker] = [newLine(), await onAir(hana)]
  // The line asks for the host's role with an attendee's credentials. It may hear the speaker, but
  // the speaker is not shown it.
  await watching.join(door, { mode: 'rtc', role: 'host' })
  expect([await watching.overhears(speaker), speaker.from(vic)]).toEqual([true, null])
  await vic.connect()
  const listViewers = async () =>
    (await test.platform.call('GET', '/api/webinar-viewer/show/viewers', { token: hana.settings.token! }))
      .body.viewers
  const participantId = VIEWER_ID_PREFIX + (await listViewers())[0].sessionId
  // The viewer's id, built from the prefix and the session in the host's list, must not open a
  // place as a participant.
  expect(await vic.join({ participantId })).toBe('admission_identity_mismatch')

  // After leaving, an attendee is on no list and hears nothing, though the seat is kept in case the
  // page was only reloaded.
  const away = { ...viewer, viewerAdmissionToken: body.admissionToken }
  await test.platform.call('POST', '/api/webinar-viewer/show/leave', { body: away })
  expect([await listViewers(), await watching.overhears(speaker)]).toEqual([[], false])
  await test.platform.call('POST', '/api/webinar-viewer/show/admit', { body: away })
  // Admitting the viewer again with the same token revives the line that is already connected.
  await expect.poll(() => watching.from(hana)).toEqual(['on', 'on'])
  expect([(await listViewers()).length, await watching.overhears(speaker)]).toEqual([1, true])
})

it('lets nobody in the room listen as its audience, too', async () => {
  const speaker = await onAir(await test.host().enter())
  const { participantId, grant } = await test.page('Gus').enter()
  const watching = test.page('Gus', { participantId, grant: grant ?? '', door: { uid: 4_711 } })
  const door = await doorOf(await watching.connect())
  const seat = { viewerSessionId: participantId, admissionGrant: watching.grant }
  // The seat in the audience itself is granted, so the missing sound below is a matter of media
  // rights and not of a failed request. The door's answer was taken earlier, for another uid than
  // that of Gus in the room.
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  expect(await opensEars(door, speaker)).toBe(false)
})

it('lets people in a breakout room hear the main room on no second page', async () => {
  const hana = await test.host().enter()
  const speaker = await onAir(hana)
  const device = { registrationDevice: 'bob' }
  const bob = await test.page('Bob', { door: device }).enter()
  const viewer = { viewerSessionId: 'watching', name: 'Bob', ...device }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: viewer })
  const page = test.page('Bob', { door: device })
  const watching = newLine()
  const seat = { participantId: 'watching', viewerAdmissionToken: body.admissionToken }
  // The second page shares Bob's device, which is what ties this viewer to the participant who is
  // about to go into a breakout room.
  await watching.join((await page.askDoor(seat)).body, { mode: 'rtc' })
  expect(await watching.overhears(speaker)).toBe(true)
  const participants = [{ odId: String(bob.uid), odName: 'Bob' }]
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Alone', participants }] })
  await hana.ask('breakout:open-rooms')
  await expect.poll(() => watching.overhears(speaker)).toBe(false)
  // Closing the first page doesn't bring them back.
  await bob.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await watching.overhears(speaker)).toBe(false)
  await hana.ask('breakout:close-rooms')
  // Closing the breakout rooms gives the sound back to the same line, without a new seat or join.
  await expect.poll(() => watching.overhears(speaker)).toBe(true)
})
