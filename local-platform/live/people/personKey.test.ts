/*
 * Runs a live platform and checks, through the pages of several people, how the room treats
 * somebody who comes back in another tab. Each call of `tabOf` makes a page with its own
 * participant id but the same device for the same name, so what carries over between two such tabs
 * hangs on the person and not on the page. In most cases Hana hosts, gives an order through `put`,
 * and the outcome is read from the answer at the door, the room snapshot, or what other pages
 * hear. Orders are awaited before anybody knocks again, since the door must already know of them.
 */
import { expect, it } from 'vitest'
import { openDatabase } from '../../ground/storage/database'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

/**
 * Shared by every case below; the names Gus and Nia can recur because each case enters its own
 * host and guests.
 */
const test = startLiveTest()

/** A new tab of somebody's browser: another participant, on the same device. */
const tabOf = (name: string) => test.page(name, { door: { registrationDevice: `browser of ${name}` } })
/**
 * Sends an order of the host about one page. Just the `participantId` is taken from that page, so
 * whatever reaches the other tabs of the same person is worked out by the server. Fields in `more`
 * are laid over it, such as the role or the flag that the event needs.
 */
const put = (hana: TestPage, event: string, { participantId }: TestPage, more = {}) =>
  hana.ask(`meeting-state:${event}`, { participantId, ...more })

// The last column is the status for a second tab on the same browser that was not itself named in
// the order: 200 after a kick, 403 after a ban.
it.each([
  ['kick', 'PARTICIPANT_RECENTLY_REMOVED', 200],
  ['ban', 'PARTICIPANT_BANNED', 403],
])('keeps somebody out after a %s who opens a new tab', async (decision, code, otherStatus) => {
  const hana = await test.host().enter()
  // Both tabs are inside before the order, so `sameBrowser` has an id of its own that the host
  // never names.
  const [gus, sameBrowser] = [await tabOf('Gus').enter(), await tabOf('Gus').enter()]
  const nia = await tabOf('Nia').enter()
  await put(hana, decision, gus)
  // This tab is new: its participant id was never in the room, so only the device can give it
  // away.
  expect((await tabOf('Gus').askDoor()).body).toMatchObject({ code })
  // Two people may share a browser, until one of them is banned.
  expect((await sameBrowser.askDoor()).status).toBe(otherStatus)
  // Nia has another browser and must not be touched by either order.
  expect((await nia.askDoor()).status).toBe(200)
  const { participants } = (await hana.snapshot()).body.snapshot
  // After a kick Hana, the second Gus and Nia remain, which makes 3. A ban also takes the second
  // Gus out, which makes 2.
  expect(Object.keys(participants)).toHaveLength(otherStatus === 200 ? 3 : 2)
})

it('lets the next person at that computer knock after a kick, if the host lets everybody in', async () => {
  const hana = await test.host().enter()
  const gus = await tabOf('Gus').enter()
  // With the waiting room on, a host decides about each newcomer, so a new tab is sent to wait
  // instead of being turned away. The id that was kicked gets no such chance, as the last line
  // checks.
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  await put(hana, 'kick', gus)
  expect((await tabOf('Gus').askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  expect((await gus.askDoor()).body).toMatchObject({ code: 'PARTICIPANT_RECENTLY_REMOVED' })
})

it('keeps somebody out after a kick who opens an earlier tab again, even if they have only watched', async () => {
  const hana = await test.host().enter()
  // `watching` is not entered here: it takes a viewer's seat below, so it never becomes a
  // participant by joining.
  const [earlier, watching, nia] = [await tabOf('Gus').enter(), tabOf('Gus'), await tabOf('Nia').enter()]
  await watching.askDoor()
  await watching.connect()
  // The seat needs the grant, so the page has to ask at the door before this line.
  const seat = { viewerSessionId: watching.participantId, admissionGrant: watching.grant }
  expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  for (const page of [earlier, watching, nia]) page.close()
  // Nia closes last, and the wait is for her event: the kick is not sent while the room still
  // takes her for connected. The uid is compared as a string because the event carries it so.
  await hana.next('meeting-state:participant-connection', ({ agoraUid }) => agoraUid === String(nia.uid))
  // A third tab is the one kicked. The two earlier ones are gone by then and must be refused for
  // belonging to the same person.
  await put(hana, 'kick', await tabOf('Gus').enter())
  const code = 'PARTICIPANT_RECENTLY_REMOVED'
  for (const page of [earlier, watching]) expect((await page.askDoor()).body).toMatchObject({ code })
  expect((await nia.askDoor()).status).toBe(200)
})

it('keeps out a banned account that comes back signed out, but not the owner from their own room', async () => {
  // The owner and Otto name the same device on purpose, so a ban that reaches the device also
  // touches the owner's keys.
  const hana = await test.host({ door: { registrationDevice: 'shared' } }).enter()
  const token = await test.platform.signIn('other@example.com')
  const door = { registrationDevice: 'shared' }
  await put(hana, 'ban', await test.page('Otto', { token, door }).enter())
  // Without the token the account is unknown, and the device is all that this page has in common
  // with the banned one.
  expect((await test.page('Otto', { door }).askDoor()).body).toMatchObject({ code: 'PARTICIPANT_BANNED' })
  expect(await hana.join()).toBe('in')
})

it('keeps people silenced and backstage on their next page, until a host ends that for good', async () => {
  const hana = await test.host().enter()
  // The order is fixed: silenced people first, those backstage second. The expectations below rely
  // on it.
  const lists = async () => {
    const { shadowBannedParticipants, greenRoomParticipants } = (await hana.snapshot()).body.snapshot
    return [shadowBannedParticipants, greenRoomParticipants]
  }
  const roles = async () =>
    Object.values<{ role: string }>((await hana.snapshot()).body.snapshot.participants).map(
      ({ role }) => role,
    )
  const first = await tabOf('Gus').enter()
  await put(hana, 'role-assign', first, { role: 'viewer' })
  await put(hana, 'shadow-ban', first, { banned: true })
  await put(hana, 'green-room', first, { inGreenRoom: true })
  first.tell('meeting-state:leave')
  // `tell` brings no answer, so the departure is awaited before the next tab enters; otherwise
  // both pages could be in the room at once.
  await hana.next('meeting-state:participant-left')
  const second = await tabOf('Gus').enter()
  // Both lists must hold the new id. `arrayContaining` allows ids of earlier pages to be there
  // too.
  expect(await lists()).toEqual(Array(2).fill(expect.arrayContaining([second.participantId])))
  expect(await roles()).toContain('viewer')
  await put(hana, 'role-assign', second, { role: 'attendee' })
  await put(hana, 'shadow-ban', second, { banned: false })
  await put(hana, 'green-room', second, { inGreenRoom: false })
  second.tell('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  await tabOf('Gus').enter()
  // Here the lists must be entirely empty: lifting the restrictions on the second page also has to
  // clear what was noted for the first.
  expect(await lists()).toEqual([[], []])
  expect(await roles()).not.toContain('viewer')
})

it('silences people also on the other pages that they have open', async () => {
  const hana = await test.host().enter()
  const [first, second, nia] = [
    await tabOf('Gus').enter(),
    await tabOf('Gus').enter(),
    await tabOf('Nia').enter(),
  ]
  await put(hana, 'shadow-ban', first, { banned: true })
  // Each page sends its own name as the text, so what Nia hears tells who got through. Hana speaks
  // last, after both silenced tabs.
  for (const page of [first, second, hana])
    await page.ask('meeting-state:chat-message', { message: { id: page.participantId, message: page.name } })
  const heard = await nia.all('meeting-state:chat-message-broadcast')
  expect(heard.map(({ message }) => message.message)).toEqual(['Hana'])
})

it('gives an account the role back that it had in the room, but a browser only its restrictions', async () => {
  const hana = await test.host().enter()
  const token = await test.platform.signIn('other@example.com')
  const roles = async () => {
    const { participants } = (await hana.snapshot()).body.snapshot
    const people = Object.values<{ name: string; role: string }>(participants)
    return Object.fromEntries(people.map(({ name, role }) => [name, role]))
  }
  // Makes fresh pages on each call, with new participant ids, so the second round can lean on
  // nothing but the account or the browser.
  const open = () => [test.page('Otto', { token }), tabOf('Gus'), tabOf('Nia')]
  for (const [index, page] of open().entries()) {
    await page.enter()
    // Otto and Gus, at index 0 and 1, become presenters and Nia a viewer. On return Otto keeps his
    // role through the account, Gus falls back to attendee because a browser passes on no
    // privilege, and Nia stays a viewer because that is a restriction.
    await put(hana, 'role-assign', page, { role: index < 2 ? 'presenter' : 'viewer' })
    page.tell('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
  }
  for (const page of open()) await page.enter()
  expect(await roles()).toEqual({ Hana: 'owner', Otto: 'presenter', Gus: 'attendee', Nia: 'viewer' })
})

it('counts one vote and one click for each person, however many tabs they open', async () => {
  const hana = await test.host().enter()
  const data = { question: 'Lunch?', options: [{ text: 'Yes' }, { text: 'No' }] }
  await hana.ask('meeting-state:element-add', { element: { id: 'poll', type: 'poll', data } })
  await hana.ask('meeting-state:element-add', { element: { id: 'offer', type: 'cta', data: {} } })
  // Clicks and votes with the same page, so one call tries both counts for one tab.
  const vote = async (page: TestPage) => {
    await page.enter()
    page.tell('meeting-state:cta-click', { elementId: 'offer' })
    return page.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  }
  expect(await vote(tabOf('Gus'))).toMatchObject({ ok: true })
  expect(await vote(tabOf('Gus'))).toMatchObject({ reason: 'ALREADY_VOTED' })
  expect(await vote(tabOf('Nia'))).toMatchObject({ ok: true })
  const { elements } = await hana.ask('meeting-state:stage-sync')
  // Three tabs have clicked, two of them Gus's, so the count is 2.
  expect(elements.find(({ id }: { id: string }) => id === 'offer').data._clickCount).toBe(2)
})

it('knows whom it has banned after a restart, also in a session from before people had keys', async () => {
  const hana = await test.host().enter()
  const gus = await tabOf('Gus').enter()
  await put(hana, 'ban', gus)
  // Sessions of earlier versions have no `personKeys`.
  const database = openDatabase(test.platform.dataFolder)
  // Takes the stored keys away behind the platform's back. The restart then makes it read the
  // session from the database, and the ban must still hold for a new tab with a new id.
  database.exec("DELETE FROM session_parts WHERE name LIKE 'personKeys %'")
  database.close()
  await test.platform.restart()
  // The connection does not outlast the restart, so Hana connects again before she joins.
  await hana.connect()
  expect(await hana.join()).toBe('in')
  expect((await tabOf('Gus').askDoor()).body).toMatchObject({ code: 'PARTICIPANT_BANNED' })
})

it('removes people, and silences them, even where they only watch', async () => {
  const hana = await test.host().enter()
  const says = (message: string) =>
    hana.ask('meeting-state:chat-message', { message: { id: message, message } })
  // Watches over a separate connection with the id and grant of `viewer`, which is `page` itself
  // unless another one is given. The connection's own id is thus not that of the person whose seat
  // it uses.
  const watchAs = async (page: TestPage, viewer = page) => {
    const watching = await test.page(`${page.name} watching`).connect()
    const seat = { viewerSessionId: viewer.participantId, admissionGrant: viewer.grant }
    expect(await watching.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
    return watching
  }
  const gus = await tabOf('Gus').enter()
  await put(hana, 'shadow-ban', gus, { banned: true })
  const ofGus = await watchAs(gus)
  await ofGus.ask('meeting-state:chat-message', { message: { id: 'of Gus', message: 'Hey' } })

  const token = await test.platform.signIn('other@example.com')
  const otto = await test.page('Otto', { token }).enter()
  const viewer = test.page('Otto', { token })
  // This page of Otto's only asks at the door and never enters. Its seat is tied to the
  // participant who is kicked through the account alone.
  await viewer.askDoor()
  const ofOtto = await watchAs(otto, viewer)
  const bystander = await tabOf('Ivy').enter()
  await put(hana, 'kick', gus)
  await put(hana, 'kick', otto)
  await says('Among us')
  for (const page of [ofGus, ofOtto])
    expect(await page.all('meeting-state:chat-message-broadcast')).not.toContainEqual(
      expect.objectContaining({ message: expect.objectContaining({ message: 'Among us' }) }),
    )
  const heard = await bystander.all('meeting-state:chat-message-broadcast')
  // An array in `toMatchObject` must match in length, so this also shows that the silenced "Hey"
  // never reached Ivy.
  expect(heard).toMatchObject([{ message: { message: 'Among us' } }])
  expect(JSON.stringify((await hana.snapshot()).body.snapshot.chatMessages)).not.toContain('Hey')
})
