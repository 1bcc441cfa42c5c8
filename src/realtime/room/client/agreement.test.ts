/*
 * Plays a long random mix of room actions and connection faults, then checks that all pages agree.
 * Dice with a fixed seed choose each action, its person and its values, and whether to wait before
 * the next. A guest who enters afterwards gives the state to compare with, and describeRoom
 * reduces every page to the parts that must match.
 */
import { expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { type TestPerson, startTestRoom } from './testing/startTestRoom'

const room = startTestRoom()

const STEPS = 250

/** The same numbers each time, so that a failure can be played again. */
function createDice(seed: number) {
  // The seed must not be 0 or a multiple of the modulus, for then every roll would be 0.
  let state = seed
  const roll = (sides: number) => {
    // The product stays below about 1.04e14, so it is exact as a number. Seed 20261 gives
    // 978018731 first, and with 19 happenings the first pick is index 1, the lowering of a hand.
    state = (state * 48_271) % 2_147_483_647
    return state % sides
  }
  return {
    roll,
    isEven: () => roll(2) === 0,
    pick: <Value>(list: readonly Value[]) => list[roll(list.length)]!,
  }
}

/**
 * Entries are compared as text in a fixed order, so pages that hold the same things in another
 * order still agree.
 */
const sorted = (list: readonly unknown[]) => list.map((entry) => JSON.stringify(entry)).toSorted()
/**
 * Lists may hold records or other objects; a record counts by its participantId alone, and so
 * other differences in it are ignored.
 */
const idsOf = (list: readonly object[]) =>
  sorted(list.map((entry) => ('participantId' in entry ? entry.participantId : entry)))

/** What everybody in a room sees alike. */
function describeRoom({ sees }: TestPerson) {
  const { snapshot, hostControls, stageLayout, breakoutSession } = sees
  const { muteAll, allowGuestReactions } = hostControls
  const people = Object.values(snapshot?.participants ?? {})
  return {
    people: sorted(people.map(({ name, role, connectionState }) => [name, role, connectionState])),
    hands: idsOf(sees.raisedHands),
    breaks: idsOf(sees.brbParticipants),
    spotlight: idsOf(sees.spotlightedParticipants),
    categories: sees.categoryAssignments,
    controls: [muteAll, allowGuestReactions],
    scene: [sees.activeSceneId, sees.activeLayout, stageLayout.layoutId],
    elements: sorted(sees.activeElements.map(({ id, data, config }) => [id, data, config])),
    messages: sorted(sees.chatHistory.map(({ id, isPinned, reactions = [] }) => [id, !!isPinned, reactions])),
    breakouts: [breakoutSession?.status ?? 'idle', breakoutSession?.rooms.map(({ roomName }) => roomName)],
  }
}

it('everybody sees the same room after much has happened at once, over cut connections and server moves', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { roll, isEven, pick } = createDice(20_261)
  const hana = await room.host('Hana').enters()
  const [ben, cleo, dan] = [
    await room.guest('Ben').enters(),
    await room.guest('Cleo').enters(),
    await room.guest('Dan').enters(),
  ]
  const [guests, everybody] = [
    [ben, cleo, dan],
    [hana, ben, cleo, dan],
  ]
  // Awaited before the first step, because host() may pick Ben at once and he needs the role.
  await hana.client.actions.emitCohostSet(ben.participantId, true)
  // Starts with one message, so that picking from the list always finds something to pin or react
  // to.
  const said = [hana.says('Welcome')]
  // A function and not a value, so each use rolls for the person again.
  const host = () => pick([hana, ben]).client.actions
  const elementId = () => pick(['one', 'two', 'three'])
  const disturb = (fault: object) => room.fault({ ...fault, participantId: pick(everybody).participantId })

  // Everything is rolled when an entry runs. Adding, removing or moving an entry changes what the
  // same seed plays.
  const happenings: (() => unknown)[] = [
    () => pick([cleo, dan]).client.actions.emitHandRaise(),
    () => host().emitHandLower(pick(guests).participantId),
    () => pick(everybody).client.actions.emitBRB(isEven()),
    () => host().emitSpotlight(pick(guests).participantId, '', isEven() ? 'spotlight' : 'unspotlight'),
    () => host().emitCategoryAssign(pick(guests).participantId, pick(['a', 'b', null])),
    () => host().emitHostControlsUpdate({ [pick(['muteAll', 'allowGuestReactions'])]: isEven() }),
    () => host().emitSceneChange(pick(['intro', 'talk', null]), 'gallery', [], ''),
    () => host().emitStageLayout(pick(['focus', 'gallery', null])),
    () => host().emitElementAdd({ id: elementId(), type: pick(['timer', 'ticker']), data: { n: roll(9) } }),
    () => host().emitElementUpdate(elementId(), { n: roll(9) }),
    () => host().emitVideoRuntimeUpdate(elementId(), { n: roll(9) }),
    () => host().emitElementRemove(elementId()),
    () => host().emitPinMessage(pick(said), isEven()),
    () =>
      pick(everybody).client.actions.emitMessageReaction(pick(said), '👍', '', isEven() ? 'add' : 'remove'),
    () => said.push(pick(everybody).says(`${said.length}`)),
    () => hana.client.actions.emitBreakoutStart({ rooms: [{ name: 'Red', participants: [] }] }),
    () => hana.client.actions.emitBreakoutCloseRooms(),
    () => disturb({ switch: 'room.close', abrupt: isEven() }),
    () => disturb({ switch: 'room.drain', handoff: isEven() }),
  ]
  for (let step = 0; step < STEPS; step += 1) {
    // Some entries return no promise, such as the push of a message, so the result is wrapped for
    // the race.
    const done = Promise.resolve(pick(happenings)())
    // About half of the steps start the next action without waiting, so that actions overlap. The
    // others wait at most 300 ms, because an action may hang on a cut connection.
    if (isEven()) await Promise.race([done, wait(300)])
  }

  // The newcomer was not there for any of the happenings, so this page shows what the room itself
  // holds at the end.
  const newcomer = await room.guest('Newcomer').enters()
  // Late answers and reconnects may still be changing the pages, so the comparison is repeated
  // until it holds or 20 seconds are over.
  await vi.waitFor(
    () => {
      // The newcomer does not get earlier messages. All others must have the same ones.
      const { messages } = describeRoom(hana)
      // Hana's messages take the place of the newcomer's in the expected state, while everything
      // else comes from the newcomer.
      for (const person of everybody)
        expect(describeRoom(person), person.name).toEqual({ ...describeRoom(newcomer), messages })
    },
    { timeout: 20_000, interval: 200 },
  )
})
