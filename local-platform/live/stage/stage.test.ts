/*
 * Tests what the room does with a stage: elements and votes, wheels, scenes, shares, pointers,
 * drawings, layouts and the brand. Most tests let pages of a host and of guests enter a test room,
 * send events as these pages, and check the answers, the notices and the snapshots. An ask waits
 * for the room's answer, while a tell does not, so a tell is followed by an ask or by a wait for
 * notices before anything is checked. Two tests call countVote and needSpaceOnStage directly
 * instead.
 */
import { expect, it, vi } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import type { RoomNotices } from '@protocol/room/events'
import { fillBallot } from '@/elements/records/poll'
import { wait } from '@/lib/async/wait'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { LiveRoom } from '../rooms/liveRoom'
import type { RoomCaller } from '../socket/roomCaller'
import { startLiveTest } from '../startLiveTest'
import type { Any, TestPage } from '../TestPage'
import { countVote } from './countVote'
import { needSpaceOnStage } from './elementHandlers'

const test = startLiveTest()
/**
 * The same event adds and edits: if an element with this id is on stage already, the room renews
 * it and keeps what people did with it. Many tests below rely on that.
 */
const show = (page: TestPage, element: Record<string, unknown>, more: Record<string, unknown> = {}) =>
  page.ask('meeting-state:element-add', { element, stageScope: '', ...more })

it('shows guests their own view of an element, however they get it', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const data = { segments: [{ label: 'Book', code: 'HALF' }] }
  await show(hana, { id: 'e1', type: 'spin_wheel', data, _pressId: 'p1' })
  // These are four ways for an element to reach a page: the notice, a snapshot, a sync on request,
  // and the sync after joining again. If one of them kept the code, a guest could read a prize
  // before winning it.
  const seen = [
    await gus.next('meeting-state:element-added'),
    (await gus.snapshot()).body.snapshot.activeElements[0],
    (await gus.ask('meeting-state:stage-sync', { stageScope: '' })).elements[0],
    (await gus.join(), await gus.next('meeting-state:active-elements-sync')).activeElements[0],
  ]
  for (const element of seen) expect(element.data).toEqual({ segments: [{ label: 'Book' }] })
  // The echo confirms the host's press, and holds everything.
  expect(await hana.next('meeting-state:element-added')).toMatchObject({
    _pressId: 'p1',
    _stageRevision: 1,
    data,
  })
  // Guests may not put elements on stage themselves.
  expect(await show(gus, { id: 'e2', type: 'timer', data: {} })).toMatchObject({ reason: 'not_presenter' })
})

it("holds one element of each type, and keeps people's entries when one is edited", async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const poll = (title: string) => ({
    id: 'e1',
    type: 'poll',
    data: { title, options: [{ text: 'Yes' }, { text: 'No' }] },
  })
  await show(hana, poll('Old'))
  const vote = { elementId: 'e1', optionIndices: [1] }
  expect(await gus.ask('meeting-state:poll-vote', vote)).toMatchObject({ ok: true })
  // The second vote of the same person is refused, so the count below stays at 1.
  expect(await gus.ask('meeting-state:poll-vote', vote)).toMatchObject({ code: 'ALREADY_VOTED' })
  // Only the title differs, so this is an edit of the poll on show, and its vote has to survive.
  await show(hana, poll('New'))
  const { activeElements } = (await gus.snapshot()).body.snapshot
  expect(activeElements).toHaveLength(1)
  // The comparison is exact: a list of votes with names in the guest's view would fail here. An
  // option without votes has no count at all, rather than 0.
  expect(activeElements[0].data).toEqual({
    title: 'New',
    _pollRound: expect.any(String),
    options: [{ text: 'Yes' }, { text: 'No', votes: 1 }],
  })
  // A host does see who has voted.
  expect((await hana.snapshot()).body.snapshot.activeElements[0].data.votes).toMatchObject([
    { participantName: 'Gus' },
  ])
  // Another id of the same type takes the place of the first poll instead of joining it.
  await show(hana, { ...poll('Next'), id: 'e2' })
  expect((await gus.snapshot()).body.snapshot.activeElements).toMatchObject([{ id: 'e2' }])
})

it('remembers since when a scene is on stage, also while it is edited', async () => {
  const hana = await test.host().enter()
  const take = async (activeSceneId: string, activeLayout: string) => {
    await hana.ask('meeting-state:scene-change', { activeSceneId, activeLayout })
    const notice = await hana.next('meeting-state:scene-changed')
    // The notice and the snapshot must agree, or pages that come later would believe in another
    // start.
    expect((await hana.snapshot()).body.snapshot.activeSceneSince).toBe(notice.activeSceneSince)
    // Lets the clock move on. Without the pause, two scenes could start in the same millisecond,
    // and neither comparison below would prove anything.
    await wait(5)
    return notice.activeSceneSince
  }
  const since = await take('a', 'gallery')
  // The same scene with another layout is an edit and keeps its start; scene b is a new one.
  expect(await take('a', 'solo')).toBe(since)
  expect(await take('b', 'solo')).toBeGreaterThan(since)
})

it.each([
  [7_000_000, 900_000, true],
  [7_000_000, 1_100_000, false],
])(
  'limits what its stages hold, so that it can be stored quickly: %i letters, and %i more',
  (held, added, isOk) => {
    // The text lies on two stages, so each gets half: twice 3,500,000 letters make 7,000,000. With
    // 900,000 more that is 7.9 million and passes, with 1,100,000 it is 8.1 million and fails. The
    // limit is thus on all stages together, not on each.
    const [text, more] = ['x'.repeat(held / 2), 'x'.repeat(added)]
    const stage = { elements: [{ id: 'a', type: 'text', data: { text } }] }
    const caller = { state: { stages: { '': stage, red: stage } } } as unknown as RoomCaller
    const add = () => needSpaceOnStage(caller, { data: { text: more } })
    if (isOk) add()
    else expect(add).toThrow(expect.objectContaining({ reason: 'too_large' }))
  },
)

it('shows no votes that nobody has cast', async () => {
  const hana = await test.host().enter()
  // The page claims 900 votes and a voter who was never there. The room has to drop the counts,
  // the total and the list.
  const poll = (...options: object[]) => ({
    id: 'e1',
    type: 'poll',
    data: { options, total_votes: 900, votes: [{ participantName: 'Ida' }] },
  })
  const shown = async () => (await hana.snapshot()).body.snapshot.activeElements[0].data
  await show(hana, poll({ text: 'Yes', votes: 900 }, { text: 'No' }))
  await hana.ask('meeting-state:poll-vote', { elementId: 'e1', optionIndices: [1] })
  // An edit must not bring in votes either, neither for a known option nor for a new one. Only the
  // vote that the room itself has counted stays.
  await show(hana, poll({ text: 'Yes', votes: 900 }, { text: 'No' }, { text: 'New', votes: 900 }))
  expect(await shown()).toMatchObject({
    options: [{ text: 'Yes' }, { text: 'No', votes: 1 }, { text: 'New' }],
    votes: [{ participantName: 'Hana' }],
  })
  // Searches the whole data as text, so that a made-up number or name is also found in a field
  // that the match above does not mention.
  expect(JSON.stringify(await shown())).not.toMatch(/\b900\b|Ida/)
})

it('counts a vote as meant when the host changes the poll while it is on its way', async () => {
  const [hana, gus, ida] = [
    await test.host().enter(),
    await test.page('Gus').enter(),
    await test.page('Ida').enter(),
  ]
  // Shows the poll with these options and returns its data as the host then sees it, which is what
  // a ballot is filled from.
  const ask = async (question: string, ...texts: string[]) => {
    const data = { question, options: texts.map((text) => ({ text })) }
    await show(hana, { id: 'e1', type: 'poll', data })
    return (await hana.snapshot()).body.snapshot.activeElements[0].data
  }
  const seen = await ask('Drink?', 'Tea', 'Coffee')
  await ask('Drink?', 'Coffee', 'Water', 'Tea')
  // The guest chose place 0 in the list as it was first seen, where that was Tea. By now the host
  // has moved Tea to place 2, so the place alone would give the vote to Coffee.
  const vote = { elementId: 'e1', ...fillBallot(seen, [0]) }
  expect((await gus.ask('meeting-state:poll-vote', vote)).ok).toBe(true)
  const { options } = (await hana.snapshot()).body.snapshot.activeElements[0].data
  // The vote has followed the text of the option. The stored answer has to move along too: once
  // Tea is first again, it must read 0, or a later recount would credit another option.
  expect(options).toMatchObject([{ text: 'Coffee' }, { text: 'Water' }, { text: 'Tea', votes: 1 }])
  // The votes are counted again when a guest has left.
  expect(await ask('Drink?', 'Tea', 'Coffee')).toMatchObject({ votes: [{ answers: [0] }] })

  // Another question is another showing, so a ballot for the drinks must not count for a day.
  await ask('Which day?', 'Monday', 'Friday')
  expect((await ida.ask('meeting-state:poll-vote', vote)).ok, 'it was for the question before').toBe(false)
})

it('asks everybody the next question of a poll, and counts no votes for the last one', async () => {
  const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
  // Shows a poll, lets the guest vote for its first option, and returns whether that was accepted,
  // followed by the votes of each option, with 0 for none.
  const votesAfter = async (question: string, ...texts: string[]) => {
    const data = { question, options: texts.map((text) => ({ text })) }
    await show(hana, { id: 'e1', type: 'poll', data })
    const answer = await gus.ask('meeting-state:poll-vote', { elementId: 'e1', optionIndices: [0] })
    const [{ data: shown, _shownAt }] = (await hana.snapshot()).body.snapshot.activeElements
    shownAt.push(_shownAt)
    return [answer.ok, ...shown.options.map(({ votes = 0 }: Any) => votes)]
  }
  // Filled by votesAfter with one time for each call. It is declared below that function but
  // before its first call.
  const shownAt: number[] = []
  expect(await votesAfter('Tee or coffee?', 'Tee', 'Coffee')).toEqual([true, 1, 0])
  // A corrected spelling is still the same question. The vote from before stands, now for Tea, and
  // the second one is refused.
  expect(await votesAfter('Tea or coffee?', 'Tea', 'Coffee')).toEqual([false, 1, 0])
  // A new question starts without votes, and the same guest may vote again.
  expect(await votesAfter('Which day?', 'Monday', 'Friday')).toEqual([true, 1, 0])
  expect(shownAt[1], 'an edit covers nothing that has come meanwhile').toBe(shownAt[0])
  expect(shownAt[2]).toBeGreaterThan(shownAt[0]!)
})

it('never shows who has voted for what in an anonymous poll, even to hosts, and still counts each person once', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const settings = { results_settings: { anonymous_voting: true } }
  await show(hana, {
    id: 'e1',
    type: 'poll',
    data: { options: [{ text: 'Yes' }, { text: 'No' }], ...settings },
  })
  const vote = () => gus.ask('meeting-state:poll-vote', { elementId: 'e1', optionIndices: [1] })
  // The calls run one after the other, so the first vote is accepted and the second refused,
  // although no name may show up in the data.
  expect([(await vote()).ok, (await vote()).ok]).toEqual([true, false])
  const { data } = (await hana.snapshot()).body.snapshot.activeElements[0]
  // Hosts still see which answer was given, just not by whom.
  expect(data.votes).toMatchObject([{ answers: [1] }])
  expect(JSON.stringify(data)).not.toContain('Gus')
})

// The two types keep their start in different units: the timer in seconds, the talking point in
// milliseconds. Hence each row has its own function that turns the same moment into the data of
// its type.
it.each([
  [
    'timer',
    { durationSeconds: 60 },
    (at: number) => ({ _timerRuntime: { status: 'running', serverStartTime: at / 1000 } }),
  ],
  ['talking_point', { auto_hide_ms: 60_000 }, (at: number) => ({ design: { v: 2, startedAt: at } })],
])(
  'leaves a %s on stage that was started again while the page of a host was away',
  async (type, data, run) => {
    const hana = await test.host().enter()
    const now = Date.now()
    // The page asks for the removal because the time is over in its own view. The room has to
    // check that against what is on stage now.
    const leave = () => hana.ask('meeting-state:element-remove', { elementId: 'e1', isOver: true })
    // Of 60 seconds only 10 have gone, so the element has to stay, and the answer says that
    // nothing changed.
    await show(hana, { id: 'e1', type, data: { ...data, ...run(now - 10_000) } })
    expect(await leave()).toMatchObject({ ok: true, unchanged: true })
    // Now 62 of 60 seconds have gone. For the timer this is an edit in which the runtime that is
    // sent replaces the one on stage; for the talking point another start makes it a new showing.
    await show(hana, { id: 'e1', type, data: { ...data, ...run(now - 62_000) } })
    expect(await leave()).toEqual({ ok: true })
  },
)

it('shows guests no results of a poll that are for hosts only', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const data = { options: [{ text: 'Yes' }, { text: 'No' }], results_settings: { hide_until_closed: true } }
  await show(hana, { id: 'e1', type: 'poll', data })
  await hana.ask('meeting-state:poll-vote', { elementId: 'e1', optionIndices: [1] })
  const changed = 'meeting-state:element-runtime-changed'
  // The host sees the count as it changes, while the guest's notice of the same vote has the bare
  // options.
  expect((await hana.next(changed)).data.options).toMatchObject([{}, { votes: 1 }])
  expect((await gus.next(changed)).data).toEqual({ options: data.options })
  expect((await gus.snapshot()).body.snapshot.activeElements[0].data).toMatchObject(data)
  // Looks through whatever the guest's page has received since it entered, so that a count that
  // slipped out once and was withdrawn later would fail as well.
  expect(JSON.stringify([gus.everHeard, (await gus.snapshot()).body])).not.toContain('"votes"')
})

it('counts a person’s click once, even after an edit, and tells guests nothing about who clicked', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const offer = { id: 'c', type: 'cta', data: {} }
  // The clicks are only told, so the sync of the same page is what waits for them. Its elements
  // are the guest's view, which the checks below need.
  const click = async (page: TestPage, productId: string) => {
    page.tell('meeting-state:cta-click', { elementId: 'c' })
    page.tell('meeting-state:product-click', { elementId: 's', productId })
    return (await page.ask('meeting-state:stage-sync', { stageScope: '' })).elements
  }
  await show(hana, { id: 's', type: 'product_showcase', data: {} })
  await show(hana, offer)
  // The click count is a slot that only the room writes, so the 900 is dropped, and counting goes
  // on from what people really clicked.
  await show(hana, { ...offer, data: { _clickCount: 900 } })
  await click(gus, 'book')
  await show(hana, offer)
  // The guest clicks the same things again after the edit. None of this may count a second time.
  await click(gus, 'book')
  await click(gus, 'mug')
  const [showcase, cta] = await click(nia, 'book')
  // Two guests clicked on the book, one of them twice, which makes 2; the mug was clicked by one.
  // The offer has 2 for the same two people. The comparison is exact, so a list of who clicked
  // would fail.
  expect([showcase.data, cta.data]).toEqual([{ _clickStats: { book: 2, mug: 1 } }, { _clickCount: 2 }])
  // Each notice has the counts of all products, so a crowd's clicks are told together.
  hana.heard = []
  // Each click is for another product, so all 60 count as new, and each would be worth a notice of
  // its own.
  for (let count = 0; count < 60; count += 1)
    gus.tell('meeting-state:product-click', { elementId: 's', productId: `book-${count}` })
  await click(gus, 'mug')
  // With fewer than 30 notices for more than 60 clicks, the room must have put several clicks into
  // one notice.
  expect((await hana.all('meeting-state:element-runtime-changed')).length).toBeLessThan(30)
})

/**
 * Sends runtime data for the wheel without waiting for an answer, so callers have to wait by other
 * means.
 */
const turn = (page: TestPage, slots: object) =>
  page.tell('meeting-state:element-runtime', { elementId: 'w', data: slots })

it('lets only a host turn a wheel, once for everybody, by the room’s clock', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await show(hana, { id: 'w', type: 'spin_wheel', data: {} })
  const spin = (page: TestPage, spinId: string) =>
    turn(page, { _spinState: { spinId, baseSpinId: null, startedAt: 5 }, _clickCount: 99 })
  spin(gus, 'by a guest')
  // The guest's turn has no effect, not even for the page that sent it.
  expect(await gus.all('meeting-state:element-runtime-changed')).toEqual([])
  // The first spin is taken. Its repetition is the same spin, and s2 still claims to follow no
  // spin at all, although s1 has been there by then.
  for (const id of ['s1', 's1', 's2']) spin(hana, id)
  const changes = await gus.all('meeting-state:element-runtime-changed')
  expect(changes.map(({ data }) => data._spinState.spinId)).toEqual(['s1'])
  // The page gave 5 as the start, which the room has to replace with its own time. Otherwise a
  // host's wrong clock would shift the wheel for everybody.
  expect(changes[0].data._spinState.startedAt).toBeGreaterThan(5)
})

it('shows guests only the coupon that was won, and only after the host has announced it', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const rewards = ['MUG', 'HAT'].map((code) => ({ id: code, label: 'A prize', code }))
  await show(hana, { id: 'w', type: 'spin_wheel', data: { rewards } })
  // The spin names its winner by id and by place; here both point to the second reward.
  const spin = { spinId: 's', baseSpinId: null, winnerId: 'HAT', winnerIndex: 1, targetRotation: 9 }
  turn(hana, { _spinState: { ...spin, durationSeconds: 3, startedAt: 5 } })
  const codeNow = async () => (await gus.ask('meeting-state:stage-sync', {})).elements[0].data._wonCode
  // The answer is not used. Asking on the host's connection makes sure that the turn, which was
  // only told, has been handled before the guest looks.
  await hana.ask('meeting-state:stage-sync', {})
  expect(await codeNow()).toBe('')
  // The approval names the spin that it is for. Only now may the guest see the code.
  turn(hana, { _approvedSpinId: 's' })
  await hana.ask('meeting-state:stage-sync', {})
  expect(await codeNow()).toBe('HAT')
  const { elements } = await gus.ask('meeting-state:stage-sync', {})
  // The reward that was not won stays without its code even after the announcement.
  expect(elements[0].data.rewards[0]).toEqual({ id: 'MUG', label: 'A prize' })
})

it('never names a person as the winner because an edit has put them there', async () => {
  const hana = await test.host().enter()
  // Shows the wheel with these names and returns the spin that is left on it. The data that is
  // sent has no spin, so whatever comes back was carried over by the room.
  const spinAfter = async (...names: string[]) => {
    const data = { segments: names.map((label) => ({ label })) }
    await show(hana, { id: 'w', type: 'spin_wheel', data })
    return (await hana.snapshot()).body.snapshot.activeElements[0].data._spinState
  }
  await spinAfter('Ana', 'Ben', 'Cleo')
  turn(hana, { _spinState: { spinId: 's', winnerIndex: 1 } })
  // The same names in the same order: the edit leaves the winner alone.
  expect(await spinAfter('Ana', 'Ben', 'Cleo')).toMatchObject({ winnerIndex: 1 })
  // Place 1 was Ben when the wheel was turned and would be Cleo now, so the spin is dropped
  // instead of moved.
  expect(await spinAfter('Ana', 'Cleo')).toBeUndefined()
})

it('keeps the stars of a rating that is edited on stage', async () => {
  const hana = await test.host().enter()
  // The stored options don't fit a rating: there are two of them, while stars are counted by their
  // place.
  const poll = {
    id: 'p',
    type: 'poll',
    data: { poll_type: 'rating', options: [{ text: 'Yes' }, { text: 'No' }] },
  }
  await show(hana, poll)
  await hana.ask('meeting-state:poll-vote', { elementId: 'p', optionIndices: [4] })
  await show(hana, poll)
  // The fifth star is at place 4, beyond the two options that were sent. The edit has to leave the
  // counted stars as they are rather than match them with those options.
  expect((await hana.snapshot()).body.snapshot.activeElements[0].data.options[4]).toEqual({ votes: 1 })
})

it('gives the share slot to one person at a time', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const ask = (page: TestPage, more: Record<string, unknown> = {}) =>
    page.ask('meeting-state:screen-share-start', more)
  const { reservationId, screenShare } = await ask(gus)
  // A reservation already keeps others out, before any picture is live, and the refusal names the
  // person who holds it.
  expect(await ask(nia)).toMatchObject({
    allowed: false,
    reason: 'already_sharing',
    screenShare: { presenterName: 'Gus' },
  })

  const claim = { reservationId, expectedStartedAt: screenShare.startedAt }
  // Any uid but the one derived from the guest's own is refused. The reservation outlives that, so
  // the next try with the right uid succeeds.
  expect(await ask(gus, { ...claim, screenShareAgoraUid: '5' })).toMatchObject({
    reason: 'invalid_share_uid',
  })
  const uid = String(screenShareUidFor(gus.uid))
  const live = await ask(gus, { ...claim, screenShareAgoraUid: uid })
  expect(live).toMatchObject({
    allowed: true,
    screenShare: { isSharing: true, startedAt: screenShare.startedAt },
  })
  // Its answer was lost: asking again finds the share running.
  expect(await gus.ask('meeting-state:screen-share-recover', claim)).toMatchObject({ allowed: true })

  // Asking to take over is not enough: a guest gets the same refusal as without it, while the host
  // gets the slot.
  expect(await ask(nia, { takeOver: true })).toMatchObject({ reason: 'already_sharing' })
  expect(await ask(hana, { takeOver: true })).toMatchObject({ allowed: true })
  // The takeover has ended the guest's share but only reserved the slot for the host, so nothing
  // is live until the host confirms.
  expect((await nia.snapshot()).body.snapshot.screenShare.isSharing).toBe(false)
  // A stop that means an earlier share ends nothing.
  const stale = { expectedStartedAt: 1 }
  // Nothing is live at this point, and the guest who was sharing still gets a success instead of
  // an error for the late stop.
  expect(await gus.ask('meeting-state:screen-share-stop', stale)).toMatchObject({ success: true })
})

it('ends a share when its person loses the right to it', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  const screenShareAgoraUid = String(screenShareUidFor(gus.uid))
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  // Waits until the share is live, since the change of controls is meant to end a running share.
  await hana.next('meeting-state:screen-share-changed', ({ screenShare }) => screenShare.isSharing)
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestScreenShare: false } })
  // The notice of the start has isSharing set, so the condition passes over it and waits for the
  // one that ends the share.
  await gus.next('meeting-state:screen-share-changed', ({ screenShare }) => !screenShare.isSharing)
})

it('lets a guest who has come down from the stage share again like the others, but no former co-host', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const isBlocked = async () => (await gus.snapshot()).body.localScreenShareBlocked
  const become = (role: string) =>
    hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role })
  await become('presenter')
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  const screenShareAgoraUid = String(screenShareUidFor(gus.uid))
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  await become('attendee')
  // Attendees may share here, so the missing right is not what ends it: the share ends because its
  // person came down from the stage.
  expect((await gus.snapshot()).body.snapshot.screenShare.isSharing).toBe(false)
  // The guest can start again at once, and the page is not told that sharing is blocked.
  expect([(await gus.ask('meeting-state:screen-share-start')).allowed, await isBlocked()]).toEqual([
    true,
    false,
  ])

  await become('admin')
  await become('attendee')
  // After a time as admin, the same step down does take the right away, and the snapshot has to
  // say so too.
  expect(await gus.ask('meeting-state:screen-share-start')).toMatchObject({ reason: 'demoted_from_admin' })
  expect(await isBlocked()).toBe(true)
})

it('relays the pointer of its holder, in order', async () => {
  await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  expect(await gus.ask('meeting-state:laser-pointer-claim')).toMatchObject({ allowed: true })
  expect(await nia.ask('meeting-state:laser-pointer-claim')).toMatchObject({
    allowed: false,
    reason: 'in_use',
  })
  // Number 2 arrives after 3 and would make the pointer jump back, so it is dropped. The position
  // follows the number, which keeps the moves apart.
  for (const seq of [1, 3, 2]) gus.tell('laser-pointer:move', { seq, x: seq / 10, y: 0.5, visible: true })
  // This guest holds no pointer, so the move is ignored, however high its number.
  nia.tell('laser-pointer:move', { seq: 9, x: 1, y: 1, visible: true })
  await gus.all('laser-pointer:move')
  expect((await nia.all('laser-pointer:move')).map(({ seq }) => seq)).toEqual([1, 3])
  // Leaving has to free the pointer without a release, or nobody else could claim it.
  gus.tell('meeting-state:leave', { leftOnPurpose: true })
  await nia.next('meeting-state:laser-pointer-changed', ({ laserPointer }) => !laserPointer.isActive)
})

// Each row has a poll, the chosen places and the votes expected at each place, where undefined
// stands for an option without votes and null for a refused vote. Places 2 and 0 of A, B and C
// give 1, undefined, 1. The last row sends a word instead of a number: each array has a length, so
// a mere lookup would find something there.
it.each([
  ['one answer', { options: ['A', 'B'] }, [1], [undefined, 1]],
  ['two answers where one is asked for', { options: ['A', 'B'] }, [0, 1], null],
  ['several answers', { options: ['A', 'B', 'C'], poll_type: 'multiple_answer' }, [2, 0], [1, undefined, 1]],
  ['the same answer twice', { options: ['A', 'B'], poll_type: 'multiple_answer' }, [1, 1], null],
  [
    'a star, which no option is stored for',
    { poll_type: 'rating' },
    [3],
    [undefined, undefined, undefined, 1],
  ],
  ['more stars than there are', { poll_type: 'rating' }, [5], null],
  ['a name that every list has', { options: ['A', 'B'] }, ['length'], null],
])('counts a vote for %s correctly', (_, data, chosen, votes) => {
  const counted = countVote({ id: 'p', type: 'poll', data }, chosen)
  // A refused vote gives no options, which the fallback turns into the null of the table.
  expect(counted?.map((option) => (option as { votes?: number }).votes) ?? null).toEqual(votes)
})

it('lets nobody keep others off the shared picture by drawing on one that is not there', async () => {
  await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const draw = async (page: TestPage, id: string, shareId: string | null) =>
    (await page.ask('meeting-state:annotation-start', { stroke: { id }, shareId })).allowed
  const { reservationId } = await gus.ask('meeting-state:screen-share-start')
  const screenShareAgoraUid = String(screenShareUidFor(gus.uid))
  await gus.ask('meeting-state:screen-share-start', { reservationId, screenShareAgoraUid })
  const shareId = shareIdOf((await nia.snapshot()).body.snapshot.screenShare)
  const eve = await test.page('Eve').enter()
  // While a picture is shared, drawing without a share, or on one that doesn't exist, is refused.
  // Otherwise strokes for a false share could block those on the real one.
  expect([await draw(eve, 'e1', null), await draw(eve, 'e2', 'nothing')]).toEqual([false, false])
  // The real share is open to more than one person at the same time.
  expect([await draw(nia, 'n1', shareId), await draw(eve, 'e3', shareId)]).toEqual([true, true])
  // Gus may clear his picture, and so may erase each stroke on it.
  const erase = async (page: TestPage) =>
    (await page.ask('meeting-state:annotation-erase', { strokeId: 'n1' })).success === true
  // One guest neither drew this stroke nor shares the picture, so erasing fails; the other may do
  // it as the presenter.
  expect([await erase(eve), await erase(gus)]).toEqual([false, true])
})

it('passes on strokes no faster than people draw them', async () => {
  await test.host().enter()
  const gus = await test.page('Gus').enter()
  const draw = (id: string, length: number) =>
    gus.ask('meeting-state:annotation-start', {
      stroke: { id, points: Array.from({ length }, () => ({ x: 0, y: 0 })) },
    })
  // All 20 strokes are sent at once with 250 points each, 5,000 points in all. Ten of them pass,
  // which is 2,500 points.
  const answers = await Promise.all(Array.from({ length: 20 }, (_, count) => draw(`${count}`, 250)))
  expect(answers.filter(({ allowed }) => allowed)).toHaveLength(10)
  // The limit is one of pace: once the test's clock has moved on, the guest may draw again.
  await test.moveClock(3_000)
  expect(await draw('later', 1)).toMatchObject({ allowed: true })
  // Gus may only add to his latest line. After an earlier one, all pages would paint the later ones
  // again.
  const addTo = (strokeId: string) =>
    gus.ask('meeting-state:annotation-point', { strokeId, point: { x: 1, y: 1 } })
  expect([await addTo('0'), await addTo('later')]).toMatchObject([{ ok: false }, { ok: true }])
})

it('keeps of a drawing what screens can show, for everybody gets all of its points', async () => {
  const hana = await test.host().enter()
  const points = [
    { x: 0.123456789, y: 1 / 3 },
    { x: -1e300, y: 0 },
  ]
  await hana.ask('meeting-state:annotation-start', { stroke: { id: 's1', points } })
  const { strokes } = (await hana.snapshot()).body.snapshot.annotation
  // Places are rounded to four decimals, so a third becomes 0.3333, and the point far outside of
  // the picture is left out entirely.
  expect(strokes[0].points).toEqual([{ x: 0.1235, y: 0.3333 }])
})

it('keeps a long drawing after a restart, with the latest strokes', async () => {
  const hana = await test.host().enter()
  const spot = (x: number) => ({ x, y: 0.5 })
  const start = (id: string, length: number) =>
    hana.ask('meeting-state:annotation-start', {
      stroke: { id, points: Array.from({ length }, (_, x) => spot(x)) },
    })
  // The strokes are started one after the other, because their order is part of what is checked.
  for (const [id, length] of [
    ['gone', 700],
    ['long', 1_200],
    ['short', 0],
  ] as const)
    await start(id, length)
  // An erased stroke comes back under the same id. It must then be the last one and have only its
  // new point, without any of the 700 from before.
  await hana.ask('meeting-state:annotation-erase', { strokeId: 'gone' })
  await start('gone', 1)
  // The points go to two strokes in turns, so each has to find its own: the long one ends with
  // 1,200 and 2, the short one with a single point.
  for (const strokeId of ['long', 'short', 'long'])
    await hana.ask('meeting-state:annotation-point', { strokeId, point: spot(-1) })
  const drawn = async () => (await hana.snapshot()).body.snapshot.annotation
  const before = await drawn()
  expect(before.strokes).toMatchObject([
    { id: 'long', points: { length: 1_202 } },
    { id: 'short', points: [spot(-1)] },
    { id: 'gone', points: [spot(0)] },
  ])
  await test.platform.restart()
  // Comparing with the state from before the restart covers each point and the order of the
  // strokes.
  expect(await drawn()).toEqual(before)
  await hana.connect()
  await hana.join()
  // A stroke from before the restart can still be added to. The second restart shows that its old
  // and new points are stored together.
  await hana.ask('meeting-state:annotation-point', { strokeId: 'short', point: spot(-2) })
  await test.platform.restart()
  expect((await drawn()).strokes[1].points).toEqual([spot(-1), spot(-2)])
})

it('counts the versions of the layout for a shared screen and for people separately', async () => {
  const hana = await test.host().enter()
  const set = (layouts: Record<string, unknown>) => hana.ask('meeting-state:stage-layout-set', layouts)
  await set({ layoutId: 'focus' })
  await set({ shareLayoutId: 'screen_filmstrip' })
  // Each layout was set once, so both versions are 1. With one count for both, the second would be
  // 2.
  const held = { layoutId: 'focus', version: 1, shareLayoutId: 'screen_filmstrip', shareLayoutVersion: 1 }
  expect((await hana.snapshot()).body.snapshot.stageLayout).toMatchObject(held)
  // An empty request, a name that is not valid for its field, and a number are all refused.
  for (const wrong of [{}, { layoutId: 'content_focus' }, { shareLayoutId: 'gallery' }, { shareLayoutId: 7 }])
    expect(await set(wrong)).toMatchObject({ code: 'invalid' })
  // The refused requests have changed neither the layouts nor their versions.
  expect((await hana.snapshot()).body.snapshot.stageLayout).toMatchObject(held)
})

it('keeps what one host changes of the brand while another changes the rest', async () => {
  const hana = await test.host().enter()
  // The optional list names the fields that the sender has really changed; the brand itself is
  // sent whole each time.
  const change = async (brandKit: Any, changedFields?: string[]) => {
    hana.tell('meeting-state:brand-kit-update', { brandKit, changedFields })
    return (await hana.next('meeting-state:brand-kit-changed')).brandKit
  }
  await change({ frameColor: 'red', lowerThirdName: '' })
  // Both hosts' pages began with the same brand.
  await change({ frameColor: 'blue', lowerThirdName: '' }, ['frameColor'])
  // This page still holds the old red, but names only the other field as changed, so the blue of
  // the first host stays.
  expect(await change({ frameColor: 'red', lowerThirdName: 'Ivo' }, ['lowerThirdName'])).toEqual({
    frameColor: 'blue',
    lowerThirdName: 'Ivo',
  })
  // Without the list, the brand is replaced as a whole, and the name is gone.
  expect(await change({ frameColor: 'green' })).toEqual({ frameColor: 'green' })
})

it('lets a webinar’s audience write or point on a shared screen only while they are on stage', async () => {
  const hana = await test.host({ room: 'show' }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const gus = await test.page('Gus', { room: 'show' }).enter()
  const stroke = { id: 's1', tool: 'text', text: 'Buy here', points: [{ x: 0.5, y: 0.5 }] }
  // The two requests run in this order, and the results are whether the stroke and the pointer
  // were allowed.
  const tryBoth = async () => [
    (await gus.ask('meeting-state:annotation-start', { stroke, shareId: null })).allowed,
    (await gus.ask('meeting-state:laser-pointer-claim')).allowed,
  ]
  expect(await tryBoth()).toEqual([false, false])
  const makeGus = (role: string) =>
    hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role })
  await makeGus('presenter')
  // As a presenter, the same guest may do both. The stroke and the claim made here are what the
  // guest tries to go on with below.
  expect(await tryBoth()).toEqual([true, true])
  // Gus cannot go on with what he has begun as a presenter either.
  await makeGus('viewer')
  const point = { strokeId: 's1', point: { x: 0.6, y: 0.5 } }
  // The right is checked for each further point too, not only when a stroke begins.
  expect(await gus.ask('meeting-state:annotation-point', point)).toMatchObject({ reason: 'disabled_by_host' })
  // A move gives no answer to look at, so the test checks instead that the host never hears of it.
  gus.tell('laser-pointer:move', { seq: 1, x: 0.5, y: 0.5 })
  await gus.all('')
  expect(await hana.all('laser-pointer:move')).toEqual([])
})

it('tells hosts of hundreds of votes in steps, because they get all of them each time', async () => {
  const hana = await test.host().enter()
  await test.fault({ switch: 'broadcast.withheld' })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const poll = { id: 'p1', type: 'poll', data: { question: 'Tea?', options: ['Yes', 'No'] } }
  await hana.ask('meeting-state:element-add', { element: poll })
  const viewers = Array.from({ length: 150 }, (_, index) => `viewer-${index}`)
  const { call } = test.platform
  for (const viewerSessionId of viewers)
    await call('POST', '/api/webinar-viewer/demo/admit', {
      body: { viewerSessionId, registrationDevice: viewerSessionId, name: 'Vic' },
    })
  // The viewers were admitted one by one, but they vote all at once, so that many votes fall into
  // the same short time.
  const votes = viewers.map((sessionId) =>
    call('POST', '/api/polls/p1/vote', { body: { meetingId: 'demo', sessionId, optionIndices: [0] } }),
  )
  expect((await Promise.all(votes)).every(({ status }) => status === 200)).toBe(true)
  // Votes may be told together, but none may be left out: the last notice has to hold all 150.
  await hana.next('meeting-state:element-runtime-changed', ({ data }) => data.votes.length === viewers.length)
  const told = hana.everHeard.filter(({ event }) => event === 'meeting-state:element-runtime-changed')
  // Fewer than 50 notices for 150 votes. One for each would send the growing list 150 times.
  expect(told.length).toBeLessThan(50)
})

it('tells of a long list no faster than a poor line carries it', async () => {
  // The spy is only a way to get hold of the room: entering calls changed, and the first call's
  // this is the LiveRoom that the test needs. The original method is put back before the test goes
  // on.
  const changed = vi.spyOn(LiveRoom.prototype, 'changed')
  const hana = await test.host().enter()
  const room = changed.mock.contexts[0] as LiveRoom
  changed.mockRestore()
  const notice = { watching: 1, list: 'x'.repeat(300_000) } as RoomNotices['meeting-state:people-changed']
  // All 15 calls use the same key and come without a pause, each with a notice of some 300,000
  // letters.
  const isTold = Array.from({ length: 15 }, () =>
    room.tellInSteps('long', () => room.tell('meeting-state:people-changed', notice)),
  )
  // A truthy result means that the notice was told at once, which only one of the calls may get.
  expect(isTold.filter(Boolean)).toHaveLength(1)
  // The host gets a second notice later, so what was held back is still told in the end.
  for (const _ of ['at once', 'later']) await hana.next('meeting-state:people-changed')
})
