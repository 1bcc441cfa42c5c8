/*
 * Runs one short meeting of three people against a test server, once for each kind of trouble, and
 * checks that all of them end with the same chat, people and stage. Each table entry says how to
 * cause its trouble and how many joins a page may spend on it. The trouble strikes while the three
 * talk, and the checks wait until each page has settled. A last test covers a request made while
 * the link is paused.
 */
import { describe, expect, it } from 'vitest'
import { wait } from '@/lib/async/wait'
import { type TestPerson, startTestRoom } from './testing/startTestRoom'

const room = startTestRoom()

const REFUSED = { switch: 'room.refuse-handshake', code: 'TOO_BUSY' }

/**
 * Waits after the last turn too, so the promise settles about `times * everyMs` after the start:
 * four turns of 250 ms take at least a second.
 */
async function again(times: number, everyMs: number, act: () => Promise<unknown>): Promise<void> {
  for (let turn = 0; turn < times; turn += 1) {
    await act()
    await wait(everyMs)
  }
}

interface Trouble {
  what: string
  /** Causes the trouble, while people talk. */
  strike?: () => Promise<unknown>
  /**
   * Holds from the moment the three enter, unlike `strike`, which begins once they are all in the
   * room.
   */
  isDoubled?: boolean
  /** The most joins that a page may need during this trouble. */
  mostJoins: number
}

const TROUBLES: Trouble[] = [
  { what: 'is well', mostJoins: 1 },
  { what: 'sends and gets everything twice', isDoubled: true, mostJoins: 2 },
  {
    what: 'drops links',
    // Each abrupt close may cost one more join: 1 on entry plus 4 closes gives the limit of 5.
    strike: () => again(4, 250, () => room.fault({ switch: 'room.close', abrupt: true })),
    mostJoins: 5,
  },
  {
    what: 'closes connections',
    strike: () => again(2, 1_300, () => room.fault({ switch: 'room.close' })),
    mostJoins: 3,
  },
  {
    what: 'acts and never answers',
    strike: () => room.fault({ on: 'meeting-state:*', loseAnswer: 'hold', times: 12 }),
    mostJoins: 2,
  },
  {
    what: 'acts and breaks the link instead of answering',
    strike: () => room.fault({ on: 'meeting-state:chat-message', loseAnswer: 'cut', times: 5 }),
    mostJoins: 7,
  },
  {
    what: 'is slow',
    strike: () => room.fault({ on: 'meeting-state:*', delayMs: 900, times: 30 }),
    mostJoins: 2,
  },
  {
    what: 'refuses connections for a while',
    strike: async () => {
      // The refusals are set up before the link is cut, so the attempts to come back run into
      // them. The limit stays at 2, one join on entry and one on return, because a refused
      // connection must not use up a join.
      await room.fault({ ...REFUSED, times: 5 })
      await room.fault({ switch: 'room.close', abrupt: true })
    },
    mostJoins: 2,
  },
  {
    what: 'hands its people over to another one',
    strike: () => room.fault({ switch: 'room.drain', handoff: true }),
    mostJoins: 2,
  },
  {
    what: 'sends its people away',
    strike: () => room.fault({ switch: 'room.drain', handoff: false }),
    mostJoins: 2,
  },
  {
    what: 'pauses',
    strike: async () => {
      await room.fault({ switch: 'room.pause' })
      await wait(1_500)
      await room.clearFaults()
    },
    mostJoins: 3,
  },
  { what: 'starts anew', strike: () => room.restart(), mostJoins: 2 },
  { what: 'has its clock put ahead', strike: () => room.moveClock(3_600_000), mostJoins: 1 },
  { what: 'has its clock put back', strike: () => room.moveClock(-3_600_000), mostJoins: 1 },
]

/** What the three do while the trouble lasts. Returns their messages. */
async function holdMeeting(hana: TestPerson, ben: TestPerson, cleo: TestPerson): Promise<string[]> {
  // Three turns with three speakers give nine messages. The host controls go false, true, false,
  // so a page that keeps a late or repeated `true` ends up in the wrong state and fails the wait
  // in the test.
  const said: string[] = []
  const { actions } = hana.client
  void ben.client.actions.emitHandRaise()
  ben.client.actions.emitMediaState({ micMuted: true })
  void actions.emitElementAdd({ id: 'poll-1', type: 'poll', data: { question: 'Tea?' } })
  for (const [turn, isAllowed] of [false, true, false].entries()) {
    void actions.emitHostControlsUpdate({ allowGuestReactions: isAllowed })
    for (const person of [hana, ben, cleo]) said.push(person.says(`message ${turn}`))
    await wait(250)
  }
  return said
}

const sorted = (texts: readonly string[]) => texts.toSorted()

describe.each(TROUBLES)('in a room whose server $what', ({ strike, isDoubled = false, mostJoins }) => {
  it('nothing is lost, doubled or taken back', async () => {
    const hana = await room.host('Hana', { isDoubled }).enters()
    const ben = await room.guest('Ben', { isDoubled }).enters()
    const cleo = await room.guest('Cleo', { isDoubled }).enters()
    const everyone = [hana, ben, cleo]

    // Not awaited yet, so that the trouble and the talk overlap. It is awaited after the talk, so
    // a strike that fails also fails the test.
    const struck = strike?.()
    const said = await holdMeeting(hana, ben, cleo)
    await struck
    for (const person of everyone) {
      await person.until('everything to be as it was meant', (sees) => {
        // Counts only messages that bear a server time and are no longer pending; a sender's own
        // unconfirmed copy does not pass. The exact count also keeps the wait from succeeding
        // while a duplicate is in the list.
        const arrived = sees.chatHistory.filter(({ serverTs, _pending }) => serverTs && !_pending)
        const people = Object.values(sees.snapshot?.participants ?? {})
        return (
          sees.isRoomJoinConfirmed &&
          arrived.length === said.length &&
          people.length === everyone.length &&
          people.every(({ connectionState }) => connectionState === 'connected') &&
          people.some(({ name, micMuted }) => name === 'Ben' && micMuted) &&
          !sees.hostControls.allowGuestReactions &&
          sees.raisedHands.length === 1 &&
          sees.activeElements.length === 1
        )
      })
      // Compared without regard to order, since trouble may change the order in which messages
      // arrive; a lost or doubled text still shows.
      expect(sorted(person.readChat())).toEqual(sorted(said))
      expect(person.readPeople()).toEqual(['Ben', 'Cleo', 'Hana'])
      expect(person.sees.activeElements).toMatchObject([{ id: 'poll-1' }])
      expect(person.sent.joins).toBeLessThanOrEqual(mostJoins)
    }
    // The host must still hold the role after the trouble, and the lock below proves it by use:
    // the server accepts it and another page sees it.
    expect(hana.sees.currentHostId).toBe(hana.participantId)
    await expect(hana.client.actions.emitHostControlsUpdate({ meetingLocked: true })).resolves.toMatchObject({
      ok: true,
    })
    await cleo.until('the lock', ({ hostControls }) => hostControls.meetingLocked)

    cleo.leaves()
    for (const person of [hana, ben])
      await person.until('a room for two', () => person.readPeople().length === 2)
    expect(hana.readPeople()).toEqual(['Ben', 'Hana'])
  })
})

it('sends what was asked for during a pause of the link as soon as the link is back', async () => {
  const hana = await room.host('Hana').enters()
  await room.fault({ switch: 'room.pause', linkOnly: true })
  await hana.until('the pause', ({ socket }) => socket?.roomLinkPaused === true)
  // Kept as a promise, because the answer is expected only after the faults are cleared; awaiting
  // it here would hold up the very step that brings the link back.
  const renamed = hana.client.actions.emitSessionUpdate({ sessionName: 'Standup' })
  await room.clearFaults()
  await expect(renamed).resolves.toMatchObject({ ok: true })
})
