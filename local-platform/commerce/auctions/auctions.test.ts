/*
 * Drives auctions through a live test platform: pages enter rooms and send room messages, and the
 * results are read from the stage, the orders API, the test mailbox or the stored records. The
 * shared `live` harness supplies the pages, the clock and the records. runAuction puts a lot on
 * stage and starts it, and soldToGus builds on that with a purchase at the fixed price. Many cases
 * then go on in the order of the real flow: a winner asks to pay, gets the address of a payment
 * page, and press() chooses an outcome there. Cases about time move the platform's clock instead
 * of waiting.
 */
import { describe, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { TestPage } from '../../live/TestPage'
import { PASSWORD } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'
import { PAYMENT_ACCOUNTS } from '../account/paymentAccount'
import { ORDERS } from '../orders/orders'
import { PAYMENTS } from '../payments/payments'
import { BIDDERS, BIDS, AUCTION_WINS, AUCTION_RUNS } from './auctionRecords'

/**
 * Several cases compare whole lists of records, such as the single paused run or the single won
 * bid. They hold only while no run or bid from another case is left in these records.
 */
const live = startLiveTest()
/**
 * Gus's later pages get the same device, so that the platform can take a new page for the same
 * guest. The device alone is not enough: cases below enter as Cem with this door and must not get
 * Gus's lead or his win.
 */
const DOOR = { registrationDevice: 'browser-of-gus' }
/**
 * This is what the winner types when asking to pay, and its address is also the mailbox that cases
 * read. The name differs from the page name on purpose of the checks: an order for "Gus" took the
 * bidder's name, one for "Gus Green" took this form.
 */
const WINNER = { name: 'Gus Green', email: 'gus@example.com' }

/** A running auction that starts at $100 in steps of $10, with two guests. */
async function runAuction(terms: object = {}) {
  const hana = await live.host().enter()
  const [gus, eve] = [await live.page('Gus', { door: DOOR }).enter(), await live.page('Eve').enter()]
  // The terms are spread last, so a case that passes its own `item` replaces the whole item and
  // has to repeat its name. The element itself stays named "Print" even then.
  const element = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' }, ...terms } }
  const putOnStage = () => hana.ask('meeting-state:element-add', { element })
  // Reads the first element of the main stage. Cases that put up another lot and then call
  // session() count on that lot being the first one there.
  const shownTo = async (page: TestPage) => (await page.ask('meeting-state:stage-sync')).elements[0].data
  const session = async (page = hana) => (await shownTo(page))._auctionSession
  await putOnStage()
  const sessionId: string = (await session()).id
  // The id is that of the run from before the start, and it stays the same for the whole case.
  // Because the payload is spread after it, a case can name a later run by passing its own
  // `sessionId`.
  const ask = (page: TestPage, name: string, payload: object = {}) =>
    page.ask(`auction:${name}`, { sessionId, ...payload })
  const standing = async (page: TestPage) => (await ask(page, 'standing')).standing
  // Names no run, so the bid goes to the auction that is on stage when it arrives. A case below
  // passes `sessionId` itself to show what happens to a bid that comes after its lot has gone.
  const bid = (page: TestPage, amount: unknown) => page.ask('meeting-state:auction-bid', { amount })
  // A refused bid must leave no trace. The counts below, such as two bids in total, start from
  // zero although Gus has already tried once here.
  expect((await bid(gus, 100)).reason).toBe('not_active')
  await ask(hana, 'start')
  return { hana, gus, eve, putOnStage, shownTo, session, ask, standing, bid }
}

/**
 * The redirect is not followed and the answer is not checked. Whether the choice worked has to be
 * read afterwards from the page's text, the order or the payment.
 */
const press = (page: string, choice: string) =>
  fetch(`${page}/${choice}`, { method: 'POST', redirect: 'manual' })

describe('bidding', () => {
  it('takes bids in order, to the cent, and tells who came second the new minimum', async () => {
    // These prices show whether amounts are added in cents. As floating-point dollars, 0.1 + 0.2
    // gives 0.30000000000000004, which would not equal the expected 0.3, while 10 + 20 cents gives
    // exactly 30.
    const { gus, eve, bid, session } = await runAuction({ starting_price: 0.1, bid_increment: 0.2 })
    for (const junk of [0, -1, 1e9, 'much', null]) expect((await bid(gus, junk)).reason).toBe('invalid')
    // Both bids are sent before either is answered, so it is open who comes first. The code below
    // reads the order from the answers instead of assuming that Gus wins.
    const answers = await Promise.all([bid(gus, 0.1), bid(eve, 0.1)])
    expect(answers.filter(({ accepted }) => !accepted)).toMatchObject([{ reason: 'outbid', amount: 0.3 }])
    const [first, second] = answers[0].accepted ? [gus, eve] : [eve, gus]
    expect((await bid(first, 5)).reason).toBe('already_leading')
    expect(await bid(second, 0.3)).toMatchObject({ accepted: true, amount: 0.3 })
    // Two bids count: the first 0.10 and the 0.30. The junk, the bid that came second and the
    // leader's attempt to raise their own bid were refused and add nothing.
    expect(await session(gus)).toMatchObject({ current_price: 0.3, total_bids: 2, unique_bidders: 2 })
  })

  it('lets a late bid move the end, then ends by itself', async () => {
    const { gus, eve, bid, session, standing } = await runAuction({ duration: 2, extension_time: 45 })
    await bid(gus, 100)
    // The argument is the clock's distance from the real time, not a step added to the last move.
    // So the moves to 1.5, 2.1 and 3 minutes below are points on one time line, of which the run
    // was started at about zero.
    await live.moveClock(1.5 * MINUTE_MS)
    await bid(eve, 110)
    const { ends_at, original_end_time } = await session()
    // The extension is added to the planned end, not to the moment of the bid. The bid comes at
    // 1.5 of 2 minutes, so the end moves from 2:00 to 2:45. Counted from the bid, it would be
    // 2:15, only 15 seconds later than planned.
    expect(Date.parse(ends_at) - Date.parse(original_end_time)).toBe(45_000)
    // 2.1 minutes lies after the original end and before the extended one at 2.75, so a run that
    // ignored the extension would have ended here. The move to 3 minutes then passes both.
    await live.moveClock(2.1 * MINUTE_MS)
    expect((await session()).status).toBe('active')
    const { participantId } = eve
    // The leader takes another name while the run is open. She must still be the winner below, so
    // the win may not depend on the name that she had when she bid.
    await eve.ask('meeting-state:participant-rename', { participantId, name: 'Ms. Berg' })
    await live.moveClock(3 * MINUTE_MS)
    // No request ends this run, so there is no answer to wait for. The message about the changed
    // element is the sign that it is over, and only then is the next bid sure to be late.
    await gus.next(
      'meeting-state:element-runtime-changed',
      ({ data }) => data._auctionSession.status === 'ended',
    )
    expect((await bid(gus, 500)).reason).toBe('ended')
    expect([(await standing(gus)).hasWon, (await standing(eve)).hasWon]).toEqual([false, true])
  })

  it('adds the time in which the platform was down to the time for bids', async () => {
    // Starting ten minutes behind the real time leaves room for the outage. The run of 8 minutes
    // would end at minus 2, and at minus 6, when the platform goes down, 4 minutes are left.
    await live.moveClock(-10 * MINUTE_MS)
    const { gus, eve, bid, session } = await runAuction({ duration: 8 })
    await bid(gus, 100)
    // Half of the time passes, and nobody does anything.
    await live.moveClock(-6 * MINUTE_MS)
    await live.platform.crash()
    const { participantId, clientSessionId, grant } = eve
    // These three values let the new page continue as the Eve from before the crash. She can bid
    // at once, and her 110 beats the 100 that Gus bid before it, so his bid must have been kept.
    const back = live.page('Eve', { participantId, clientSessionId, grant: grant ?? '' })
    expect(await bid(await back.enter(), 110)).toMatchObject({ accepted: true })
    const { status, ends_at } = await session(back)
    // Measured against the real time, about 4 minutes must be left, and the bounds of 2 and 6
    // allow for a slow test. Had the end not been moved, it would be 2 minutes in the past.
    const minutesLeft = (Date.parse(ends_at) - Date.now()) / MINUTE_MS
    expect([status, minutesLeft > 2, minutesLeft < 6]).toEqual(['active', true, true])
  })

  it('pauses while its live stream is off air, whose audience could not see who bids', async () => {
    const token = await live.platform.signIn()
    const body = { title: 'Sale', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
    const plan = await live.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
    const join = { scheduledMeetingId: plan.body.id, sessionType: 'livestream' }
    const hana = await live.host({ join }).enter()
    // The update is sent without an answer, so the helper waits for the room's message before it
    // reads the stage. Otherwise it could return the run as it was before the change. The first
    // call comes before there is a lot, hence the optional element.
    const stream = async (isLiveStreaming: boolean) => {
      hana.tell('meeting-state:livestream-update', { isLiveStreaming })
      await hana.next('meeting-state:livestream-changed')
      return (await hana.ask('meeting-state:stage-sync')).elements[0]?.data._auctionSession
    }
    await stream(true)
    const bea = await live.page('Bea').enter()
    const sell = async (name: string) => {
      const element = { id: name, type: 'auction', name, data: { item: { name }, duration: 8 } }
      await hana.ask('meeting-state:element-add', { element })
      // Serves two purposes: it returns the id of the new run, and it puts the stream on air. The
      // second lot needs that, because the stream was switched off after the first one and a bid
      // is expected to be accepted below.
      const { id: sessionId } = await stream(true)
      await hana.ask('auction:start', { sessionId })
      expect(await bea.ask('meeting-state:auction-bid', { amount: 100 })).toMatchObject({ accepted: true })
      expect(await stream(false)).toMatchObject({ status: 'paused', highest_bid: 100 })
      return sessionId
    }
    const runOf = (sessionId: string) => live.platform.records.of(AUCTION_RUNS).need(sessionId)

    const print = await sell('Print')
    await live.moveClock(20 * MINUTE_MS)
    const { status, ends_at } = await stream(true)
    // The clock is 20 minutes ahead and the run has nearly all of its 8 minutes left, so its end
    // lies about 28 minutes after the real time. The bound of 27 leaves a minute for the test
    // itself. Without the pause, the end would still be 8 minutes after the real time.
    expect([status, Date.parse(ends_at) > Date.now() + 27 * MINUTE_MS]).toEqual(['active', true])
    await stream(false)
    await hana.ask('auction:end', { sessionId: print })
    await hana.ask('meeting-state:element-remove', { elementId: 'Print' })
    expect(runOf(print).status).toBe('ended')

    // Who ends the session has often ended the stream before.
    const vase = await sell('Vase')
    // The stream is off, so the Vase is paused at this moment. listLeaders includes runs that wait
    // for their stream, as Bea wins this lot when the meeting ends. The Print has ended, and the
    // list may have just this one entry.
    expect((await hana.ask('auction:unreached-winners')).leaders).toMatchObject([{ item: 'Vase' }])
    await hana.ask('meeting-state:end')
    expect(runOf(vase)).toMatchObject({ status: 'ended', highestBidderName: 'Bea' })
  })

  it('pauses while its lot is off the stage, and starts again with another price', async () => {
    const { hana, gus, bid, putOnStage, session } = await runAuction({ duration: 2 })
    await bid(gus, 100)
    const takeOff = () => hana.ask('meeting-state:element-remove', { elementId: 'lot' })
    await takeOff()
    expect(await hana.next('auction:lot-paused')).toEqual({ item: 'Print' })
    // Nine minutes exceed the 2 minutes that the lot had. It must come back paused with its bid of
    // 100, neither ended nor running, because the host has to start it again.
    await live.moveClock(9 * MINUTE_MS)
    await putOnStage()
    expect(await session()).toMatchObject({ status: 'paused', highest_bid: 100 })
    // The new price differs from that of the paused run, so a new run is opened. In the second
    // round that run is still scheduled, so it is kept and just takes the other terms, the
    // description included. Either way, nobody's bid for the first lot may appear.
    for (const change of [{ starting_price: 1_000 }, { item: { name: 'Print', description: 'A copy' } }]) {
      await takeOff()
      const data = { item: { name: 'Print' }, ...change }
      await hana.ask('meeting-state:element-add', {
        element: { id: 'lot', type: 'auction', name: 'Print', data },
      })
      expect(await session()).toMatchObject({ status: 'scheduled', highest_bid: null })
    }
  })

  it('refuses another lot while people bid on this one, because their bids were not for that', async () => {
    const { hana, gus, bid, session, shownTo } = await runAuction()
    const change = (item: object, terms: object = {}) => {
      const data = { item: { name: 'Print', ...item }, ...terms }
      return hana.ask('meeting-state:element-add', {
        element: { id: 'lot', type: 'auction', name: 'Print', data },
      })
    }
    // The run has started, but without bids the host may still turn it into another lot. The
    // second call brings back the Print, so that the bid below is for that one.
    expect((await change({ name: 'Prints' })).ok).toBe(true)
    expect((await change({})).ok).toBe(true)
    await bid(gus, 100)
    // Name, description and images are the three things that make up a lot when two are compared.
    // Each is changed alone here, so leaving one out of the comparison would make one of these
    // edits pass.
    for (const item of [{ name: 'Vase' }, { description: 'A copy' }, { images: ['/vase.png'] }])
      expect((await change(item)).reason).toBe('lot_has_bids')
    expect((await change({}, { reserve_price: 90 })).ok, 'its terms may change').toBe(true)
    expect(await shownTo(gus)).toMatchObject({
      item: { name: 'Print' },
      _auctionSession: { highest_bid: 100 },
    })

    // The meeting ends before the auction, and the next one begins with another lot.
    await hana.ask('meeting-state:end')
    const again = await live.host().enter()
    const data = { item: { name: 'Vase' } }
    await again.ask('meeting-state:element-add', {
      element: { id: 'lot', type: 'auction', name: 'Vase', data },
    })
    expect(await session(again)).toMatchObject({ status: 'scheduled', highest_bid: null })
    // The order was made from the terms stored with the ended run. It must still name the Print
    // now that the element shows a Vase and more time has passed.
    await live.moveClock(20 * MINUTE_MS)
    const [order] = live.platform.records.of(ORDERS).list({}, { descending: true })
    expect(order).toMatchObject({ customerName: 'Gus', lines: [{ name: 'Print' }] })
  })

  it.each(['close-rooms', 'remove-room', 'time'])(
    'pauses when its breakout room is gone by "%s", and tells its host',
    async (how) => {
      const hana = await live.host().enter()
      const eve = await live.page('Eve').enter()
      // Eve has to be assigned to the room by her `uid`, since she is the one who bids on its
      // stage. The second room stays empty.
      const seated = { name: 'Red', participants: [{ odId: String(eve.uid), odName: 'Eve' }] }
      const { rooms } = await hana.ask('breakout:add-rooms', { rooms: [seated, { name: 'Blue' }] })
      const { roomId: stageScope } = rooms[0]
      const settings = { timerEnabled: true, timerDuration: 60, autoCloseOnTimerEnd: true }
      hana.tell('breakout:update-settings', { settings })
      await hana.ask('breakout:open-rooms')
      const element = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
      // The scope puts the lot on the breakout room's own stage instead of the main one. Reading
      // it back therefore needs the same scope in the next request.
      await hana.ask('meeting-state:element-add', { element, stageScope })
      const [{ data }] = (await eve.ask('meeting-state:stage-sync', { stageScope })).elements
      await hana.ask('auction:start', { sessionId: data._auctionSession.id })
      expect((await eve.ask('meeting-state:auction-bid', { amount: 100 })).accepted).toBe(true)
      // Nobody asks for anything in this variant. Moving the clock past the room's timer has to
      // close the room by itself, because the settings above turn on `autoCloseOnTimerEnd`.
      if (how === 'time') await live.moveClock(2 * MINUTE_MS)
      else await hana.ask(`breakout:${how}`, { roomId: stageScope })
      expect(await hana.next('auction:lot-paused')).toEqual({ item: 'Print' })
      expect(live.platform.records.of(AUCTION_RUNS).list()).toMatchObject([
        { status: 'paused', totalBids: 1 },
      ])
    },
  )

  it('pauses when its host starts it in another room, where everybody has gone', async () => {
    const { hana, gus, eve, bid } = await runAuction()
    await bid(gus, 100)
    // Leaving does not take the lot off the stage, so its run goes on in an empty room. It may be
    // paused from elsewhere just because no other person who runs that room is still connected
    // there.
    for (const page of [gus, eve, hana]) await page.ask('meeting-state:leave', { leftOnPurpose: true })
    const elsewhere = await live.page('Hana', { room: 'lobby', token: hana.settings.token }).enter()
    const element = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
    await elsewhere.ask('meeting-state:element-add', { element })
    const [{ data }] = (await elsewhere.ask('meeting-state:stage-sync')).elements
    await elsewhere.ask('auction:start', { sessionId: data._auctionSession.id })
    await live.moveClock(60 * MINUTE_MS)
    const statuses = live.platform.records
      .of(AUCTION_RUNS)
      .list()
      .map(({ status }) => status)
    // The runs are listed in the order in which they were created. An hour is enough for the one
    // in the lobby to end, while the first one must not have run out, since nobody could bid in
    // its room.
    expect(statuses).toEqual(['paused', 'ended'])
  })

  it('runs again on the first stage after it was won in another room, whose winner can no longer pay', async () => {
    const { hana, gus, bid, session, ask } = await runAuction()
    await bid(gus, 100)
    const elsewhere = { room: 'team-standup', token: hana.settings.token }
    hana.close()
    const there = await live.page('Hana', elsewhere).enter()
    const dan = await live.page('Dan', { room: elsewhere.room }).enter()
    const element = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
    await there.ask('meeting-state:element-add', { element })
    const [{ data }] = (await there.ask('meeting-state:stage-sync')).elements
    const { id: sessionId } = data._auctionSession
    // Starting the lot here also pauses the run in the first room, since Hana has closed her page
    // there and Gus is a guest. That is why it is found paused when she comes back.
    await there.ask('auction:start', { sessionId })
    await dan.ask('meeting-state:auction-bid', { amount: 100 })
    await there.ask('auction:end', { sessionId })
    const { checkoutUrl } = await dan.ask('auction:request-payment', { sessionId, ...WINNER })
    there.close()

    const back = await live.host().enter()
    expect((await session(back)).status).toBe('paused')
    expect((await ask(back, 'standing')).standing.earlierSale).toBe('open')
    // `ask` names the run of the first room, not the `sessionId` above, which belongs to Dan's
    // win. A paused run gets a new start time when it goes on. This makes it later than Dan's win,
    // so the lot counts as put up again and his open page must not take money.
    await ask(back, 'start')
    await press(checkoutUrl, 'pay')
    expect(await (await fetch(checkoutUrl)).text()).toContain('Nothing was charged')
  })

  it('removes the leading bid of a blocked bidder, who stays blocked in the next run', async () => {
    const { hana, gus, eve, ask, bid, session, shownTo, standing } = await runAuction()
    await bid(eve, 100)
    await bid(gus, 900_000)
    const { user_id: userId } = (await standing(gus)).own
    await ask(hana, 'set-bidder', { userId, terms: { status: 'blocked' } })
    // The blocked bidder's page is told that something has changed for it. Waiting for this also
    // makes sure that the new lead has been worked out before Eve reads it.
    await gus.next('auction:standing-changed')
    expect(await session(eve)).toMatchObject({ highest_bid: 100 })
    await ask(hana, 'end')
    expect([(await standing(gus)).hasWon, (await standing(eve)).hasWon]).toEqual([false, true])
    await ask(hana, 'start')
    expect((await bid(gus, 100)).reason).toBe('blocked')
    // The second start opened a new run for the same element, so the stage shows no bid. The block
    // still holds in it, as the refused bid above shows.
    expect((await shownTo(gus))._auctionSession.highest_bid).toBeNull()
  })

  it('keeps a mistyped bid removed after its bidder was blocked and allowed again', async () => {
    const { hana, gus, eve, ask, bid, session, shownTo, standing } = await runAuction()
    const { user_id: userId } = (await standing(gus)).own
    const joker = await live.page('Joker').enter()
    const set = (status: string, id = userId) => ask(hana, 'set-bidder', { userId: id, terms: { status } })
    await bid(gus, 1_000)
    // Blocking voids the bid of 1,000, and allowing Gus again must not bring it back. The bids
    // shown on stage leave out void ones, so the list is empty afterwards.
    for (const status of ['blocked', 'active']) await set(status)
    expect((await shownTo(eve))._auctionBids).toEqual([])
    await bid(gus, 100)
    await bid(eve, 120)
    await bid(joker, 900_000)
    await set('blocked', (await standing(joker)).own.user_id)
    // With the joker's bid gone, the lead is looked for among the remaining ones. If the voided
    // 1,000 still counted, it would beat Eve's 120 here.
    expect(await session()).toMatchObject({ highest_bid: 120 })
  })

  it.each(['kick', 'ban'])(
    'removes the leading bid of a bidder whom the host puts out by "%s"',
    async (how) => {
      const { hana, gus, eve, bid, session } = await runAuction()
      await bid(eve, 100)
      await bid(gus, 900_000)
      await hana.ask(`meeting-state:${how}`, { participantId: gus.participantId })
      expect(await session(eve)).toMatchObject({ highest_bid: 100 })
      // The lead has really passed to Eve, not just the price that is shown: she is now refused as
      // the one who leads already.
      expect(await bid(eve, 110)).toMatchObject({ accepted: false, reason: 'already_leading' })
    },
  )

  it.each(['block', 'kick'])(
    'keeps earlier bids from the same computer when the host stops the next person there by "%s"',
    async (how) => {
      const { hana, gus, ask, bid, session, standing } = await runAuction()
      await bid(gus, 100)
      const door = { registrationDevice: 'showroom' }
      const bea = await live.page('Bea Miller', { door }).enter()
      await bid(bea, 500)
      // Bea must have left before the next person sits down at the same device, so the case waits
      // until the host's page has heard of it.
      bea.tell('meeting-state:leave')
      await hana.next('meeting-state:participant-left')
      const joker = await live.page('Cem Kaya', { door }).enter()
      await bid(joker, 900_000)
      const { user_id: userId } = (await standing(joker)).own
      if (how === 'block') await ask(hana, 'set-bidder', { userId, terms: { status: 'blocked' } })
      else await hana.ask('meeting-state:kick', { participantId: joker.participantId })
      // Bea and Cem share a device but have different names, so they are two bidders. If bids were
      // removed by device, Bea's 500 would go with the joker's 900,000 and the price would fall to
      // 100.
      expect(await session(gus)).toMatchObject({ highest_bid: 500 })
    },
  )

  it('recognizes the leading guest on a new page, and nobody else at that computer', async () => {
    const { gus, bid, ask } = await runAuction()
    await bid(gus, 100)
    gus.close()
    const back = await live.page('Gus', { door: DOOR }).enter()
    expect((await ask(back, 'standing')).standing.own.highest_bid).toBe(100)
    expect((await bid(back, 110)).reason).toBe('already_leading')
    const next = await live.page('Cem', { door: DOOR }).enter()
    expect((await ask(next, 'standing')).standing.own.highest_bid).toBeFalsy()
    expect((await bid(next, 110)).accepted).toBe(true)
  })

  it('keeps the lead of somebody with two pages when the host removes one of them', async () => {
    const { hana, gus, bid } = await runAuction()
    const { participantId } = await live.page('Gus', { door: DOOR }).enter()
    await bid(gus, 100)
    // The removed page belongs to the same guest as the one that bids, since name and device
    // agree. Gus is still in the room with the other page, so his bid has to stay.
    await hana.ask('meeting-state:kick', { participantId })
    expect((await bid(gus, 110)).reason).toBe('already_leading')
  })

  it('cannot be run by a guest who was made co-host, and who could win it for its first price', async () => {
    const { hana, gus, eve, ask, standing, bid } = await runAuction()
    await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
    // The host's standing lists Eve although she has not bid. The case needs a real bidder's id,
    // so that the refusal below is about who asks and not about an unknown id.
    const [row] = (await standing(hana)).bidders.filter(
      (one: { user_name: string }) => one.user_name === 'Eve',
    )
    const wish = { userId: row.user_id, terms: { status: 'blocked' } }
    for (const [name, payload] of [['set-bidder', wish], ['end'], ['start']] as const)
      expect((await ask(gus, name, payload)).reason).toBe('not_allowed')
    expect((await standing(gus)).bidders).toBeUndefined()
    // They can't remove the lot before its time is up either, or change how it is sold.
    const lot = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' }, duration: 1 } }
    // Nobody has bid yet, so the refusal does not depend on bids. It is enough that the run is
    // open, was started and belongs to the current session, as in ensureAuctionSession.
    for (const [name, payload] of [
      ['add', { element: lot }],
      ['add', { element: { ...lot, id: 'other' } }],
      ['update', { elementId: 'lot', config: { duration: 1 } }],
      ['remove', { elementId: 'lot' }],
    ] as const)
      expect((await gus.ask(`meeting-state:element-${name}`, payload)).reason).toBe('not_allowed')
    // A breakout room's stage doesn't help either, because all stages share one run.
    const { roomId: stageScope } = await gus.ask('breakout:add-room', { roomName: 'Aside' })
    await gus.ask('breakout:open-rooms')
    gus.tell('breakout:host-joined-room', { roomId: stageScope })
    const aside = await gus.ask('meeting-state:element-add', { element: lot, stageScope })
    expect(aside.reason).toBe('not_allowed')
    gus.tell('breakout:host-left-room')
    // Being co-host neither takes away Gus's right to bid nor has any of his attempts changed the
    // run: it still takes his 100 and then Eve's 110.
    expect([(await bid(gus, 100)).accepted, (await bid(eve, 110)).accepted]).toEqual([true, true])
  })

  it('sells nothing under the reserve, which guests never get', async () => {
    // An odd amount is used because the end of the case searches everything that Gus's page has
    // heard for these digits. A round reserve could turn up there by chance.
    const { hana, gus, bid, ask, standing } = await runAuction({ reserve_price: 731.25 })
    await bid(gus, 700)
    await ask(hana, 'end')
    expect((await standing(gus)).hasWon).toBe(false)
    expect((await ask(gus, 'request-payment', WINNER)).reason).toBe('not_allowed')
    expect(JSON.stringify(gus.heard)).not.toContain('731.25')
  })

  it('shows guests no sealed bids until the end, and gives a tie to the earlier one', async () => {
    const terms = { auction_type: 'silent', reserve_price: 200, duration: 1 }
    const { hana, gus, eve, bid, ask, shownTo, session, standing, putOnStage } = await runAuction(terms)
    // Even a message without the amount would tell guests that somebody has bid. The case
    // therefore counts the messages before Gus bids and expects the same number afterwards.
    const told = (await eve.all('meeting-state:element-runtime-changed')).length
    const joe = await live.page('Joe').enter()
    const helps = (isCohost: boolean) =>
      hana.ask('meeting-state:cohost-set', { participantId: joe.participantId, isCohost })
    await helps(true)
    await bid(gus, 543.21)
    expect(await eve.all('meeting-state:element-runtime-changed')).toHaveLength(told)
    expect(await joe.all('auction:standing-changed'), 'who helps could count them').toEqual([])
    await helps(false)
    // Her 100 is far below the 543.21 of Gus and is accepted all the same. A refusal as too low
    // would tell her that there is a higher sealed bid.
    expect((await bid(eve, 100)).accepted).toBe(true)
    // Putting the lot up again writes the run's data into the element once more, which is another
    // way in which the sealed amount could get out. The check also looks for `reserve_met`,
    // because 543.21 is over the reserve of 200 and that field would say so.
    await putOnStage()
    const known = JSON.stringify([await shownTo(eve), await standing(eve), eve.heard])
    expect(known).not.toMatch(/543\.21|reserve_met/)
    await bid(eve, 543.21)
    const bidders = live.platform.records.of(BIDDERS)
    // Sets the stored count of Eve's bids to the limit directly, instead of sending that many
    // bids.
    bidders.update(bidders.list().find(({ userName }) => userName === 'Eve')!.id, { totalBids: 1_000 })
    expect((await bid(eve, 600)).reason, 'nobody stores bids without end').toBe('bid_limit')
    await bid(joe, 900_000)
    const { user_id: userId } = (await standing(joe)).own
    await ask(hana, 'set-bidder', { userId, terms: { status: 'blocked' } })
    await ask(hana, 'end')
    // Four bids were accepted: one by Gus, two by Eve and one by Joe. Joe's still counts after its
    // removal, but no longer sets the price. Eve's refused 600 is not counted.
    expect(await session(eve)).toMatchObject({ current_price: 543.21, total_bids: 4, time_extensions: 0 })
    expect((await standing(gus)).hasWon).toBe(true)
  })

  it('lets only people who run the room start it, end it and manage bidders, and holds bidders to their terms', async () => {
    const { hana, gus, eve, bid, ask, standing, session } = await runAuction({ buy_now_price: 900 })
    const userId = (await standing(gus)).own.user_id
    for (const name of ['start', 'end', 'set-bidder', 'remind', 'refund'])
      expect((await ask(eve, name, { userId })).reason).toBe('not_allowed')
    // The host sends an empty session for the element, as a page could do to overwrite what the
    // room has written there. The run must read as active afterwards.
    await hana.ask('meeting-state:element-runtime', { elementId: 'lot', data: { _auctionSession: {} } })
    expect([(await session()).status, (await standing(eve)).bidders]).toEqual(['active', undefined])

    const cases = [
      [{ status: 'blocked' }, 100, 'blocked'],
      [{ status: 'active', role_id: 'observer' }, 100, 'blocked'],
      [{ role_id: 'bidder', max_bid_amount: 500 }, 501, 'max_amount'],
      [{ bid_limit: 1 }, 500, undefined],
      [{ max_bid_amount: 0 }, 600, 'bid_limit'],
    ] as const
    // The terms add up from row to row, because each request sends just what changes. In the
    // fourth row the maximum of 500 still holds and allows a bid of exactly 500. That bid uses up
    // the limit of one, so the 600 after it fails on the number of bids.
    for (const [terms, amount, reason] of cases) {
      await ask(hana, 'set-bidder', { userId, terms })
      expect((await bid(gus, amount)).reason).toBe(reason)
      if (reason === 'blocked')
        expect(await ask(gus, 'buy-now', { amount: 900 })).toMatchObject({ ok: false, reason })
    }
    // The limits also hold in a new tab.
    const gusAgain = await live.page('Gus', { participantId: 'guest-new-tab', door: DOOR }).enter()
    expect((await bid(gusAgain, 600)).reason).toBe('bid_limit')
    // The block names the new tab's id, yet it has to stop both pages, because they are one
    // person. It is lifted below through the other id.
    await ask(hana, 'set-bidder', { userId: 'guest:guest-new-tab', terms: { status: 'blocked' } })
    for (const page of [gus, gusAgain]) expect((await bid(page, 600)).reason).toBe('blocked')
    await ask(hana, 'set-bidder', { userId, terms: { status: 'active' } })

    // Limits are for bids alone.
    await ask(hana, 'set-bidder', { userId, terms: { max_bid_amount: 500 } })
    // The purchase for 900 is over the maximum of 500, and the one bid that Gus may place is used
    // up. Neither stands in its way once he is no longer blocked.
    expect((await ask(gus, 'buy-now', { amount: 900 })).standing.hasWon).toBe(true)
  })
})

describe('buying and paying', () => {
  async function soldToGus(item: object = {}) {
    const auction = await runAuction({ buy_now_price: 118.5, item: { name: 'Print', ...item } })
    await auction.ask(auction.gus, 'buy-now', { amount: 118.5 })
    // The amount of 1 that is sent along must have no effect: the price comes from the run, so the
    // order is for 118.50. The result is undefined when the request is refused or when there is no
    // page to pay on.
    const request = async (more: object = {}): Promise<string> =>
      (await auction.ask(auction.gus, 'request-payment', { ...WINNER, amount: 1, ...more })).checkoutUrl
    const payment = async () => (await auction.standing(auction.hana)).payment
    return { ...auction, request, payment }
  }

  it('sells to one of two people who press at once, and only what they saw at its price', async () => {
    const { gus, eve, ask, session } = await runAuction({ buy_now_price: 400 })
    expect((await ask(gus, 'buy-now', { amount: 1 })).ok).toBe(false)
    // The price is right here but the name of the lot is not. This is the case of somebody who
    // presses the button while the host is putting up something else at the same price.
    expect((await ask(gus, 'buy-now', { amount: 400, item: 'The lot before' })).ok).toBe(false)
    const answers = await Promise.all([gus, eve].map((page) => ask(page, 'buy-now', { amount: 400 })))
    expect(answers.filter(({ ok }) => ok)).toMatchObject([{ standing: { hasWon: true } }])
    expect(await session(eve)).toMatchObject({ status: 'ended', current_price: 400, total_bids: 1 })
    // A purchase is stored as a bid that has won, in cents. There is exactly one, so the person
    // who pressed second has left nothing behind.
    expect(live.platform.records.of(BIDS).list()).toMatchObject([{ status: 'won', amountMinor: 40_000 }])
  })

  it('starts at the prices in the library, whatever prices the lot had on stage', async () => {
    const hana = await live.host().enter()
    const gus = await live.page('Gus').enter()
    const { token } = hana.settings
    const save = async (method: string, path: string, price: number) => {
      const data = { item: { name: 'Vase' }, starting_price: 50, buy_now_price: price }
      const body = { type: 'auction', name: 'Vase', data }
      return (await live.platform.call(method, `/api/entities/element${path}`, { token, body })).body
    }
    const element = await save('POST', '', 80)
    await hana.ask('meeting-state:element-add', { element })
    // The library entry changes after the lot has gone on stage with a price of 80. Starting the
    // run has to fetch the 800, and an offer at the old price is then refused.
    await save('PUT', `/${element.id}`, 800)
    const [{ data }] = (await hana.ask('meeting-state:stage-sync')).elements
    const { id: sessionId } = data._auctionSession
    await hana.ask('auction:start', { sessionId })
    const [shown] = (await gus.ask('meeting-state:stage-sync')).elements
    expect(shown.data.buy_now_price).toBe(800)
    expect((await gus.ask('auction:buy-now', { sessionId, amount: 80 })).reason).toBe('not_sold')
  })

  it('keeps one order for the winning amount after a failed payment and a return to the stage', async () => {
    const { hana, eve, ask, request, payment, standing, putOnStage } = await soldToGus()
    const page = await request()
    // A page that is still open is handed out again. A second one would let the winner pay twice
    // for the same lot.
    expect(await request()).toBe(page)
    await press(page, 'fail')
    await hana.ask('meeting-state:element-remove', { elementId: 'lot' })
    // The lot comes back in the same session with the same name while its winner has not paid. It
    // therefore keeps the ended run, and with it the order, instead of getting a new one.
    await putOnStage()
    expect(await payment()).toMatchObject({ status: 'pending', amount: 118.5 })
    await ask(hana, 'remind')
    const { body: outbox } = await live.platform.call('GET', '/local/outbox')
    expect(JSON.stringify(outbox)).toContain('Amount due: $118.50')
    // The address may belong to a stranger. A host and a winner who work together can't fill that
    // mailbox.
    for (let more = 0; more < 25; more += 1) await ask(hana, 'remind')
    expect((await readMessages(live.platform, WINNER.email)).length).toBeLessThan(25)
    // remindWinner returns false once too many mails have gone to this address, and the host is
    // told so. The first reminder was sent, so the limit does not stop ordinary use.
    expect((await ask(hana, 'remind')).reason).toBe('too_many')

    await press(await request(), 'pay')
    expect((await payment()).status).toBe('completed')
    // After the payment the order is no longer pending, so requestPayment returns nothing and no
    // second page is opened.
    expect(await request()).toBeUndefined()
    expect((await standing(eve)).payment).toBeUndefined()
    expect(await hana.all('checkout:host-notice')).toMatchObject([{ product: 'Print', total: 118.5 }])
  })

  it.each([
    ['Print', 'failed', 'Nothing was charged'],
    ['Vase', 'paid', 'You were charged once'],
  ])('once a %s has replaced it on stage, the payment of the Print is %s', async (name, status, words) => {
    const { hana, gus, ask, request, session } = await soldToGus()
    const page = await request()
    const element = { id: 'lot', type: 'auction', name, data: { item: { name } } }
    await hana.ask('meeting-state:element-add', { element })
    // The id has to be read again. For the Vase it is a new run. The Print keeps its ended run
    // while payment is awaited, and starting that one puts the lot up for sale again, which ends
    // the first winner's chance to pay.
    await ask(hana, 'start', { sessionId: (await session()).id })
    gus.tell('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
    await press(page, 'pay')
    // Gus has left, so a mail would be the way to reach him after a failed payment. None may ask
    // him to pay for the Print: either it is up for auction again, or he has just paid for it.
    const mails = await readMessages(live.platform, WINNER.email)
    expect(mails.map(({ subject }) => subject)).not.toContain('Payment Reminder: Print')
    expect(live.platform.records.of(PAYMENTS).find({}, { descending: true })?.status).toBe(status)
    expect(await (await fetch(page)).text()).toContain(words)
  })

  it("is sent to its winner's address, even if the host asks for that only after the sale", async () => {
    const { hana, request, payment } = await soldToGus()
    const data = { item: { name: 'Print', shippingRequired: true } }
    // This edits the sold lot, whose name is unchanged, so the ended run stays. Its terms are kept
    // except for `shippingRequired`, which is taken over from the edit.
    await hana.ask('meeting-state:element-add', { element: { id: 'lot', type: 'auction', data } })
    const address = { name: 'Gus', line1: 'Main Street 1', city: 'Ghent', postal_code: '9000' }
    // The two requests run one after the other. The first has no address and is refused, and the
    // second gets a page to pay on.
    expect([await request(), await request({ address })]).toEqual([undefined, expect.any(String)])
    expect((await payment()).shipping_address).toMatchObject(address)
  })

  it("keeps the winner's price and lot when the host edits the sold auction", async () => {
    const { hana, gus, ask, session, standing } = await soldToGus({ shippingRequired: true })
    const edit = async (name: string) => {
      const data = { item: { name, description: 'Blue', shippingRequired: name === 'Print' } }
      await hana.ask('meeting-state:element-add', { element: { id: 'lot', type: 'auction', name, data } })
      return (await session()).status
    }
    // The same name with another description is an edit of the sold lot, so its run stays ended
    // and won. A new name means the next lot, which gets a run of its own.
    expect([await edit('Print'), (await standing(gus)).hasWon]).toEqual(['ended', true])
    expect(await edit('Vase')).toBe('scheduled')
    // The Vase was sent without shipping, but the Print's run still asks for an address. The edit
    // for the next lot has not reached the terms of the sold one.
    expect((await gus.ask('auction:won-lots')).lots).toMatchObject([{ item: 'Print', needsAddress: true }])
    expect((await ask(hana, 'start', { sessionId: (await session()).id })).ok).toBe(true)
  })

  it('can be paid only by its winner after the next lot has replaced it', async () => {
    const { hana, gus, eve, ask, request, session, standing } = await soldToGus()
    const { id: sessionId } = await session()
    const print = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
    const elsewhere = await live.page('Hana', { room: 'lobby', token: hana.settings.token }).enter()
    await elsewhere.ask('meeting-state:element-add', { element: print })
    const [{ data }] = (await elsewhere.ask('meeting-state:stage-sync')).elements
    const there = await elsewhere.ask('auction:standing', { sessionId: data._auctionSession.id })
    // Gus has won but has no order yet. findEarlierOrder counts a winner without an order as one
    // who may still pay, so the host in the other room is warned.
    expect(there.standing.earlierSale, 'its host hears of a winner who has not asked to pay').toBe('open')

    const vase = { id: 'next', type: 'auction', name: 'Vase', data: { item: { name: 'Vase' } } }
    await hana.ask('meeting-state:element-add', { element: vase })
    await hana.ask('auction:start', { sessionId: (await session()).id })
    for (const name of ['standing', 'request-payment'])
      expect((await ask(eve, name, WINNER)).reason).toBe('not_found')
    // A page that is reloaded asks what is still to be paid.
    const wonLots = async (page: TestPage) => (await page.ask('auction:won-lots')).lots
    const won = { sessionId, item: 'Print', price: 118.5, needsAddress: false }
    const gusAgain = await live.page('Gus', { door: DOOR }).enter()
    expect([await wonLots(gusAgain), await wonLots(eve)]).toEqual([[won], []])
    // Nor does a bid for the Print that comes late count for the Vase.
    const late = await eve.ask('meeting-state:auction-bid', { amount: 500, sessionId })
    expect([late.accepted, late.reason]).toEqual([false, 'not_active'])
    await press(await request(), 'pay')
    expect((await standing(gus)).payment.status).toBe('completed')
    expect(await wonLots(gusAgain)).toEqual([])
  })

  it('stays won when the winning guest comes back on a new page', async () => {
    const { gus, eve, ask } = await soldToGus()
    gus.tell('meeting-state:leave')
    const next = await live.page('Cem', { door: DOOR }).enter()
    expect((await ask(next, 'standing')).standing.hasWon).toBe(false)
    const back = await live.page('Gus', { door: DOOR }).enter()
    const { checkoutUrl } = await ask(back, 'request-payment', WINNER)
    // Forgets the messages received so far, so that the change awaited below is the one that the
    // payment causes and not one from entering or from asking to pay.
    back.heard = []
    await press(checkoutUrl, 'pay')
    await back.next('auction:standing-changed')
    expect((await ask(back, 'standing')).standing.payment.status).toBe('completed')
    expect((await ask(eve, 'request-payment', WINNER)).ok).toBe(false)
  })

  it('cannot be seen by the next person at the computer of a winner with an account', async () => {
    const { hana, bid, ask } = await runAuction()
    const token = await live.platform.signIn('other@example.com')
    const door = { registrationDevice: 'office' }
    const sam = await live.page('Sam', { token, door }).enter()
    await bid(sam, 500)
    await ask(hana, 'end')
    expect((await ask(sam, 'request-payment', WINNER)).ok).toBe(true)
    sam.tell('meeting-state:leave')
    await hana.next('meeting-state:participant-left')
    const [cem, rafael] = [
      await live.page('Cem', { door }).enter(),
      await live.page('Rafael', { door, token: await live.platform.signIn('rafael@example.com') }).enter(),
    ]
    for (const next of [cem, rafael]) {
      const { hasWon, payment } = (await ask(next, 'standing')).standing
      expect([hasWon, payment]).toEqual([false, undefined])
      expect((await ask(next, 'request-payment', WINNER)).reason).toBe('not_allowed')
    }
    // This page has another name and no device, just the same account. For a winner with an
    // account, the account decides, which is also why the next people at the device get nothing.
    const back = await live.page('Samuel', { token }).enter()
    expect((await ask(back, 'standing')).standing.hasWon).toBe(true)
  })

  it('is an order like any other, also for a winner who pays after the session', async () => {
    const { hana, gus, ask, request, payment } = await soldToGus({ shippingRequired: true })
    const { call, signIn } = live.platform
    const token = await signIn()
    const orders = async () => (await call('GET', '/api/commerce/orders', { token })).body.data
    const known = (await orders()).length
    const address = { name: 'Gus Green', line1: '1 Quay', city: 'Porto', postal_code: '4000' }
    const page = await request({ address })
    expect((await orders())[0]).toMatchObject({ paymentStatus: 'pending', total: 118.5 })
    gus.close()
    await live.moveClock(3 * 24 * 60 * MINUTE_MS)
    // The payment fails three days later, when the winner is gone. This leads to a reminder by
    // mail, and its text holds the link with which the case goes on.
    await press(page, 'fail')
    const [reminder] = await readMessages(live.platform, WINNER.email)
    await press(/http\S*\/pay\/\S+/.exec(reminder?.text ?? '')?.[0] ?? '', 'pay')

    const [order, ...older] = await orders()
    // `known` was counted before the winner asked to pay. Finding that many older orders shows
    // that the failed attempt and the second payment belong to one order.
    expect(older).toHaveLength(known)
    // The address becomes one text for the seller. The empty second line and the missing state are
    // left out, so the city and the postal code share the last line with a single space.
    expect(order).toMatchObject({
      status: 'paid',
      customerEmail: WINNER.email,
      items: [{ name: 'Print', price: 118.5 }],
      answers: [{ value: 'Gus Green\n1 Quay\nPorto 4000' }],
    })
    const [receipt] = await readMessages(live.platform, WINNER.email)
    expect(receipt).toMatchObject({
      to: WINNER.email,
      subject: `Order Confirmation #${order.orderNumber}`,
    })

    const refund = (amountMinor: number, seenRefundedMinor: number) =>
      call('POST', `/api/commerce/orders/${order._id}/refunds`, {
        token,
        body: { amountMinor, seenRefundedMinor },
      })
    // Pays back 1,850 of 11,850 cents, which leaves the lot paid with 18.50 refunded. The host's
    // refund after it returns just the remaining 10,000, so that the total ends at 118.50 and not
    // above it.
    await refund(1_850, 0)
    expect(await payment()).toMatchObject({ status: 'completed', refunded_amount: 18.5 })
    expect((await ask(hana, 'refund')).standing.payment.status).toBe('refunded')
    expect((await orders())[0]).toMatchObject({ status: 'refunded', refundedAmount: 118.5 })
  })

  it('becomes an order, with a mail to its winner, when the meeting ends before they asked to pay', async () => {
    const { call, signIn } = live.platform
    const lot = { id: 'lot', type: 'auction', name: 'Print', data: { item: { name: 'Print' } } }
    const showOnly = async () => {
      const host = await live.host().enter()
      await host.ask('meeting-state:element-add', { element: lot })
      const [{ data }] = (await host.ask('meeting-state:stage-sync')).elements
      return { host, sessionId: data._auctionSession.id }
    }
    // This run is shown but never started, and its meeting ends. It has no winner, so it must not
    // turn into an order; the count below would otherwise be off.
    const rehearsal = await showOnly()
    await rehearsal.host.ask('meeting-state:end')
    const { hana, eve, bid, ask } = await runAuction()
    const token = await signIn('other@example.com')
    const sam = await live.page('Sam', { token }).enter()
    await bid(eve, 100)
    await bid(sam, 500)
    await ask(hana, 'end')
    const orders = async () =>
      (await call('GET', '/api/commerce/orders', { token: hana.settings.token })).body.data
    const known = (await orders()).length
    await hana.ask('meeting-state:end')
    // The orders may be written after the host's request has been answered, so the case asks
    // repeatedly. The increase of one shows that Eve's lower bid did not become an order as well.
    await expect.poll(async () => (await orders()).length).toBe(known + 1)
    expect((await orders())[0]).toMatchObject({ customerName: 'Sam', total: 500, paymentStatus: 'pending' })
    const [mail] = await readMessages(live.platform, 'other@example.com')
    expect(mail?.subject).toBe('Payment Reminder: Print')
    // Before the next meeting auctions it again, its host learns that Sam can still pay.
    const { host, sessionId } = await showOnly()
    const { standing } = await host.ask('auction:standing', { sessionId })
    expect(standing.earlierSale).toBe('open')
    await press(/http\S*\/pay\/\S+/.exec(mail?.text ?? '')?.[0] ?? '', 'pay')
    expect((await orders())[0]).toMatchObject({ status: 'paid' })
    // The host also learns that Sam has paid, even in another room.
    const elsewhere = await live.page('Hana', { room: 'lobby', token: hana.settings.token }).enter()
    await elsewhere.ask('meeting-state:element-add', { element: lot })
    const [{ data }] = (await elsewhere.ask('meeting-state:stage-sync')).elements
    const answer = await elsewhere.ask('auction:standing', { sessionId: data._auctionSession.id })
    // Here the sale is found from another room. A paid order counts because the element has the
    // same id; a copy with another id would be a new item for sale.
    expect(answer.standing.earlierSale).toBe('paid')
  })

  it('goes to the leading bidder when its host ends the meeting, and tells them so before', async () => {
    const { hana, eve, bid } = await runAuction({ reserve_price: 200 })
    const leaders = async () => (await hana.ask('auction:unreached-winners')).leaders
    await bid(eve, 100)
    expect(await leaders(), 'under the reserve, it is nobody’s').toEqual([])
    const sam = await live.page('Sam', { token: await live.platform.signIn('other@example.com') }).enter()
    await bid(sam, 500)
    // Sam signed in with an account, so his address is known before he asks to pay. That is what
    // `hasAddress` tells the host who is about to end the meeting.
    expect(await leaders()).toEqual([
      { name: 'Sam', item: 'Print', price: 500, hasAddress: true, isHere: true },
    ])
    await hana.ask('meeting-state:end')
    const lastMail = async () => (await readMessages(live.platform, 'other@example.com'))[0]?.subject
    await expect.poll(lastMail).toBe('Payment Reminder: Print')
  })

  it.each([
    ['Print', 'open', 'Nothing was charged'],
    ['Auction', undefined, 'paid'],
  ])(
    'is sold once, even if its host has created the auction again for the next meeting: %s, unless nobody has named it',
    async (name, earlierSale, outcome) => {
      const { hana, request } = await soldToGus({ name })
      const page = await request()
      await hana.ask('meeting-state:end')
      const again = await live.host().enter()
      await again.ask('meeting-state:element-add', {
        element: { id: 'anew', type: 'auction', name, data: { item: { name } } },
      })
      const [{ data }] = (await again.ask('meeting-state:stage-sync')).elements
      const { id: sessionId } = data._auctionSession
      expect((await again.ask('auction:standing', { sessionId })).standing.earlierSale).toBe(earlierSale)
      await again.ask('auction:start', { sessionId })
      await press(page, 'pay')
      expect(await (await fetch(page)).text()).toContain(outcome)
    },
  )

  it('asks once for all earlier lots of the same name', async () => {
    const { hana, ask, standing } = await runAuction()
    await ask(hana, 'end')
    const runs = live.platform.records.of(AUCTION_RUNS)
    const { id: _, createdAt: __, updatedAt: ___, ...run } = runs.list()[0]!
    const earlier = {
      startedAt: '2020-01-01',
      endedAt: '2020-01-02',
      highestBidder: 'eve',
      highestMinor: 1e6,
    }
    // Each copy has a winner and the name of the current lot, so all 60 have to be checked for a
    // later run. If each check listed the others again, that would mean about 60 × 60 = 3,600 runs
    // read, well over the limit of 1,000 below.
    for (let night = 0; night < 60; night += 1)
      runs.create({ ...run, ...earlier, elementId: `lot ${night}`, roomSessionId: `night ${night}` })
    const reading = vi.spyOn(JSON, 'parse')
    await standing(hana)
    expect(reading.mock.calls.length).toBeLessThan(1_000)
    // The spy sits on the global JSON object, which other code uses too, so it is taken off again.
    reading.mockRestore()
  })

  it('tells its winner by mail how to go on when the meeting ends while they are about to pay', async () => {
    const { hana, request } = await soldToGus()
    await request()
    await hana.ask('meeting-state:end')
    const lastMail = async () => (await readMessages(live.platform, WINNER.email))[0]?.subject
    await expect.poll(lastMail).toBe('Payment Reminder: Print')
    const [order] = live.platform.records.of(ORDERS).list({}, { descending: true })
    // The time of sale comes from the winning bid, while the order was created when Gus asked to
    // pay. Both are compared as stored.
    expect(order!.soldAt! < order!.createdAt, 'it counts as sold in the meeting').toBe(true)
  })

  it('leaves it to the host to find a winner without an address, and tells them so before the end', async () => {
    const { hana, gus } = await soldToGus()
    const winners = async () => (await hana.ask('auction:unreached-winners')).winners
    // Gus is a guest who has not asked to pay, so there is neither an order nor a known address.
    // The ban below changes just `isHere`: he has still won.
    expect(await winners()).toEqual([{ name: 'Gus', item: 'Print', isHere: true }])
    expect((await gus.ask('auction:unreached-winners')).reason).toBe('not_allowed')
    await hana.ask('meeting-state:ban', { participantId: gus.participantId })
    expect(await winners(), 'nobody can ask him to pay any more').toMatchObject([{ isHere: false }])
    await hana.ask('meeting-state:end')
    const told = async () => (await readMessages(live.platform, 'host@example.com'))[0]?.text
    await expect.poll(told).toContain('Gus has bought from you and left no email address')
  })

  it.each(['whom staff have disabled', 'whose account is being deleted'])(
    'takes no money for a seller %s',
    async (which) => {
      const { gus, request } = await soldToGus()
      const page = await request()
      gus.close()
      const { call, records, signIn } = live.platform
      const users = records.of(USERS)
      if (which === 'whom staff have disabled')
        users.update(users.find({ email: 'host@example.com' })!.id, { staffBlock: 'disabled' })
      else {
        const body = { password: PASSWORD, confirmation: 'DELETE' }
        await call('POST', '/api/auth/delete-account', { token: await signIn(), body })
      }
      // The page was opened while the seller could still take payments. The seller's state
      // therefore has to be looked at again when the winner pays, not just when the page is made.
      await press(page, 'pay')
      expect(await (await fetch(page)).text()).toContain('The seller cannot take payments at the moment')
      expect(await readMessages(live.platform, WINNER.email)).toEqual([])
    },
  )

  it('is paid into the account that is connected now, not into a disconnected one', async () => {
    const { request } = await soldToGus()
    const accounts = live.platform.records.of(PAYMENT_ACCOUNTS)
    const [{ id, ownerId } = { id: '', ownerId: '' }] = accounts.list()
    const former = await request()
    accounts.remove(id)
    const { id: now } = accounts.create({ ownerId, status: 'connected', isViaOAuth: true })
    // Asking again replaces the page that belongs to the removed account. The former one is
    // cancelled first, so pressing "pay" on it charges nothing and leaves the order open for the
    // new page.
    const page = await request()
    await press(former, 'pay')
    expect(await (await fetch(former)).text()).toContain('Nothing was charged')
    await press(page, 'pay')
    const order = live.platform.records.of(ORDERS).find({}, { descending: true })
    expect(order).toMatchObject({ status: 'paid', stripeAccountId: `acct_${now}` })
  })

  it('becomes an order, too, if an earlier version has stored its payment without one', async () => {
    const { request } = await soldToGus()
    await press(await request(), 'pay')
    const { records } = live.platform
    const { id, orderId } = records.of(AUCTION_WINS).find({}, { descending: true })!
    const { paymentId = '', paidAt } = records.of(ORDERS).need(orderId)
    // Brings the stored records into a form in which the win itself holds the winner's name,
    // address and payment, and no order exists. The restart below has to build the order from
    // these fields.
    records.of(ORDERS).remove(orderId)
    records.of(PAYMENTS).update(paymentId, { purpose: 'auction', subjectId: id })
    const earlier = { winnerName: WINNER.name, winnerEmail: WINNER.email, paymentId, paidAt }
    records.of(AUCTION_WINS).update(id, { ...earlier, orderId: undefined })
    const mails = (await readMessages(live.platform, WINNER.email)).length

    await live.platform.restart()
    const token = await live.platform.signIn()
    const path = '/api/commerce/orders'
    const [order] = (await live.platform.call('GET', path, { token })).body.data
    expect(order).toMatchObject({ status: 'paid', total: 118.5, customerEmail: WINNER.email })
    // Building the order must not send the winner a second receipt for what they paid before the
    // restart.
    expect(await readMessages(live.platform, WINNER.email)).toHaveLength(mails)
    const body = { amountMinor: 11_850, seenRefundedMinor: 0 }
    await live.platform.call('POST', `${path}/${order._id}/refunds`, { token, body })
    // The refund was asked for on the new order, but it has to reach the payment that was made
    // before there was one.
    expect(live.platform.records.of(PAYMENTS).need(paymentId).refunds).toMatchObject([
      { status: 'succeeded' },
    ])
  })

  it('can be marked as paid where the host takes no cards', async () => {
    live.platform.records.of(PAYMENT_ACCOUNTS).removeWhere({})
    const { request, payment } = await soldToGus()
    // Without a card account there is no page to pay on, so nothing is returned. The order has
    // been created all the same, and the host finds it in the list below.
    expect(await request()).toBeUndefined()
    const token = await live.platform.signIn()
    const path = '/api/commerce/orders'
    const [{ _id: id }] = (await live.platform.call('GET', path, { token })).body.data
    await live.platform.call('PATCH', `${path}/${id}`, { token, body: { status: 'paid' } })
    expect(await payment()).toMatchObject({ status: 'completed', payment_method_type: 'manual' })
  })

  it('can be marked as paid by a host who got cash, and takes no card from then on', async () => {
    const { hana, gus, request } = await soldToGus()
    const page = await request()
    gus.close()
    const { token } = hana.settings
    const ask = (method: string, path = '', body?: object) =>
      live.platform.call(method, `/api/commerce/orders${path}`, { token, body })
    const [order] = (await ask('GET')).body.data
    expect(order.canBePaidDirectly).toBe(true)
    const mark = async () => (await ask('PATCH', `/${order._id}`, { status: 'paid' })).body.data
    expect(await mark()).toMatchObject({ status: 'paid', paymentMethod: 'manual' })
    await press(page, 'pay')
    expect(await (await fetch(page)).text()).toContain('Nothing was charged')
    // Marking the order a second time changes nothing and is no error. The mailbox check at the
    // end of the case also shows that it sends no second confirmation.
    expect(await mark()).toMatchObject({ status: 'paid', paymentMethod: 'manual' })
    await hana.ask('meeting-state:end')
    const subjects = (await readMessages(live.platform, WINNER.email)).map(({ subject }) => subject)
    expect(subjects).toEqual([expect.stringContaining('Order Confirmation')])
  })

  it('leaves a card payment as it is when the host reports cash', async () => {
    const { hana, request } = await soldToGus()
    await press(await request(), 'pay')
    const { token } = hana.settings
    const [{ _id: id }] = (await live.platform.call('GET', '/api/commerce/orders', { token })).body.data
    const body = { status: 'paid' }
    const { status, body: answer } = await live.platform.call('PATCH', `/api/commerce/orders/${id}`, {
      token,
      body,
    })
    expect([status, answer.data]).toMatchObject([409, { status: 'paid', paymentMethod: 'stripe' }])
  })

  it('lets a colleague who only runs the room see the payment, but not refund it', async () => {
    const { ask, request, standing } = await soldToGus()
    await press(await request(), 'pay')
    const members = live.platform.records.of(TEAM_MEMBERS)
    const { id } = members.update(members.find({ email: 'cole@example.com' })!.id, { allRooms: true })
    const cole = await live.page('Cole', { token: await live.platform.signIn('cole@example.com') }).enter()
    // Access to all rooms lets Cole run the auction and see its payment, but the right to refund
    // is separate. He gets it below by becoming an admin.
    expect(await standing(cole)).toMatchObject({ mayRefund: false, payment: { status: 'completed' } })
    expect((await ask(cole, 'refund')).ok).toBe(false)
    members.update(id, { role: 'admin' })
    expect((await ask(cole, 'refund')).standing.payment.status).toBe('refunded')
  })

  it('reads "refunded" only when the money has gone back, and pays it back once', async () => {
    const { hana, ask, request, payment } = await soldToGus()
    const page = await request()
    expect((await ask(hana, 'refund')).reason).toBe('not_paid')
    await press(page, 'pay')
    // Just the first outcome is reported to the host as an error. The other two leave the refund
    // undecided, so the request gives no reason, but the lot must go on reading as paid until the
    // money has gone back.
    for (const [outcome, reason] of [['failed', 'refund_failed'], ['lost'], ['pending']]) {
      await live.fault({ switch: 'payments.refund', outcome, waitMs: MINUTE_MS, times: 1 })
      expect((await ask(hana, 'refund')).reason).toBe(reason)
      expect((await payment()).status).toBe('completed')
    }
    await ask(hana, 'refund')
    // The refund was held back for one minute, and two minutes have now passed. Reading the
    // payment updates a pending refund first, so no further request is needed to see it finished.
    await live.moveClock(2 * MINUTE_MS)
    expect((await payment()).status).toBe('refunded')
    await ask(hana, 'refund')
    const { refunds } = live.platform.records.of(PAYMENTS).find({}, { descending: true })!
    // Five requests to refund after the payment have led to two refunds. A request during a
    // pending attempt repeats that attempt under its own id, and one after the refund returns at
    // once, so the 11,850 cents went back a single time.
    expect(refunds).toMatchObject([{ status: 'failed' }, { status: 'succeeded', amountMinor: 11_850 }])
  })
})
