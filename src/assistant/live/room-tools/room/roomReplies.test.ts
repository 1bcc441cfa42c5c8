/*
 * Checks the exact replies of actions on the room as a whole: controls, layout, scenes, brand
 * kits, title, waiting room and breakouts. Most cases are table rows that go through `replyTo`
 * with an action, its arguments and the starting facts. Opening breakouts has its own table,
 * because its fake studio must change the meeting while the handler waits. The last test looks at
 * the full result instead of the message, to pin down the template that travels with it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  AGREEING,
  agrees,
  ANA as participant,
  type ReplyCase,
  replyTo,
  startTestTools,
} from '../testing/startTestTools'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Two titles contain "Big", so `big` has to ask which one while `big reveal` finds a single scene.
 * The quotes inside a title must come through to the reply unchanged.
 */
const scenes = ['Intro', 'The "Big" Reveal', 'Big Finale'].map((title, index) => ({
  id: `s${index}`,
  name: title,
}))
const withScenes = {
  page: {
    scenes,
    sceneId: 's0',
    // `switchScene` waits until `sceneId` equals the wanted id, so the fake has to set it. It does
    // so through `this`, which works because it is called as a method of the page; an arrow
    // function would not reach the page.
    applyScene(id: string) {
      this.sceneId = id
    },
  },
}
/**
 * The row asks for `joes`, so the match has to get past the capital and the apostrophe.
 */
const brandKits = { page: { brandKits: [{ _id: 'k', name: "Joe's" }], applyBrandKit: agrees } }
/**
 * Each guest's id is simply the name. Called without names it gives an empty waiting room.
 */
const waitingFor = (...names: string[]) => ({
  page: {
    waiting: names.map((odName) => ({ odId: odName, odName })),
    admit: agrees,
    deny: agrees,
    admitAll: agrees,
  },
})
/**
 * The reply repeats the name as it was spoken, `ben` in lower case, because no single guest was
 * picked.
 */
const SEVERAL_CALLED = 'More than one person here may be called ben. Please choose under “Attendees”.'
/**
 * Refuses with a resolved value, not a rejection. The same reason reads differently by route: the
 * meeting lock falls back to "the server did not save it", while the shared update says "not
 * allowed".
 */
const refusesAll = async () => ({ ok: false, reason: 'not_allowed' })
/**
 * Serves both as the starting state of the move rows and as what the fake `startBreakouts` puts
 * into the meeting.
 */
const breakoutSession = {
  status: 'active',
  startedAt: 5,
  rooms: ['Red', 'Blue'].map((roomName) => ({ roomId: roomName, roomName, isActive: true })),
}
const inBreakouts = { room: { breakoutSession } }

// In the first row `hostControls` is empty and the wishes are all off, so an unset control has to
// count as off. In the second, `newControl` has no label and must appear under its own key.
it.each<ReplyCase>([
  [
    'room_controls',
    { controls: { muteAll: false, allowGuestChat: false } },
    { room: { hostControls: {} } },
    'Those were already set: mute all off, guest chat off.',
  ],
  [
    'room_controls',
    { controls: { muteAll: true, newControl: true } },
    { room: { hostControls: {} } },
    'Changed: mute all on, newControl on.',
  ],
  [
    'room_controls',
    { controls: { waitingRoomEnabled: true, meetingLocked: true, muteAll: true, allowGuestReactions: true } },
    {
      room: { hostControls: {}, emitHostControlsUpdate: refusesAll },
      page: {
        // A save with a warning counts as changed, yet the warning still has to appear after
        // "But".
        setWaitingRoom: async () => ({ ok: true, warning: 'two guests are still waiting' }),
        setMeetingLocked: refusesAll,
      },
    },
    "Changed: waiting room on. But two guests are still waiting; couldn't turn the meeting lock on: the server did not save it; couldn't change mute all, guest reactions: not allowed.",
  ],
  [
    'set_layout',
    { layout: 'speaker_side' },
    { page: { layout: 'speaker_side' } },
    'The layout is already Speaker side.',
  ],
  [
    'set_layout',
    { layout: 'speaker_top' },
    { page: { selectLayout: agrees, audienceFollowsLayout: true } },
    'Switched the stage to Speaker. The audience follows it.',
  ],
  [
    'set_layout',
    { layout: 'gallery' },
    { page: { selectLayout: agrees } },
    'Switched your view to Gallery. In meetings each person picks their own layout, so this changes only your screen.',
  ],
  ['switch_scene', { scene: 'intro' }, withScenes, '"Intro" is already the live scene.'],
  ['switch_scene', { scene: 'big reveal' }, withScenes, 'Switched to the "The "Big" Reveal" scene.'],
  ['switch_scene', { scene: 'big' }, withScenes, 'Which one: The "Big" Reveal, Big Finale?'],
  [
    'switch_scene',
    { scene: 'Q&A' },
    withScenes,
    'There\'s no scene called "Q&A". The scenes are: Intro, The "Big" Reveal, Big Finale.',
  ],
  ['apply_brand_kit', { brand_kit: 'joes' }, brandKits, 'Applied the "Joe\'s" brand kit to the room.'],
  [
    'apply_brand_kit',
    { brand_kit: 'Acme' },
    brandKits,
    'There\'s no brand kit called "Acme". The kits are: Joe\'s.',
  ],
  ['set_session_title', { title: ' Q3 "all hands" ' }, {}, 'Renamed the session "Q3 "all hands"".'],
  ['admit', { person: 'ana' }, waitingFor(participant.name, 'Ben'), 'Let {name} in.'],
  ['admit', { person: 'ben' }, waitingFor('Ben', 'Ben, Acme'), SEVERAL_CALLED],
  ['deny_entry', { person: 'ben' }, waitingFor(participant.name, 'Ben'), 'Turned Ben away.'],
  [
    'admit',
    { person: 'Carl' },
    waitingFor(participant.name, 'Ben'),
    'Nobody called "Carl" is waiting. Waiting: {name}, Ben.',
  ],
  ['admit_everyone', {}, waitingFor(), 'Nobody is in the waiting room.'],
  ['admit_everyone', {}, waitingFor('Ben'), 'Let the one waiting guest in.'],
  ['admit_everyone', {}, waitingFor('Ben', 'Carl'), 'Let all 2 waiting guests in.'],
  ['move_to_breakout', { participant, room: 'blue' }, inBreakouts, 'Moved {name} to Blue.'],
  [
    'move_to_breakout',
    { participant, room: 'green' },
    inBreakouts,
    'There\'s no breakout room called "green". Rooms: Red, Blue.',
  ],
  [
    'move_to_breakout',
    { participant: { ...participant, agoraUid: '' }, room: 'red' },
    inBreakouts,
    "I can't move {name} because they aren't connected to audio or video yet.",
  ],
])('about the room: %s %o', async (action, args, facts, reply) => {
  expect(await replyTo(action, args, facts)).toBe(reply)
})

// Each row gives the arguments, the number of people and the reply. 3 rooms for 2 people shrink to
// 2, whereas 4 rooms are refused because the limit below is 3.
it.each([
  [{ rooms: 1 }, 4, 'Opened 1 breakout room and shuffled 4 people into them.'],
  [
    { rooms: 2, minutes: 10 },
    4,
    'Opened 2 breakout rooms and shuffled 4 people into them, closing in 10 minutes.',
  ],
  [{ rooms: 3 }, 2, 'Opened 2 breakout rooms (only 2, one per person) and shuffled 2 people into them.'],
  [{ rooms: 3 }, 1, 'Opened 1 breakout room (only 1, one per person) and shuffled 1 person into it.'],
  [{ rooms: 4 }, 9, 'This room allows up to 3 breakout rooms.'],
])('counts breakout rooms: %o for %i people', async (args, people, reply) => {
  // `startBreakouts` uses the `context` that this same statement declares. That works because it
  // is first called by `run`, after the assignment is done.
  const { context, run } = startTestTools(
    {},
    {
      breakoutPeople: Array(people).fill({}),
      breakoutRoomLimit: 3,
      // Makes the session active at once, which is what the handler waits for; otherwise the reply
      // would be that the rooms didn't open.
      startBreakouts: () => Object.assign(context.meeting, { breakoutSession }),
    },
  )
  expect((await run('start_breakouts', args)).message).toBe(reply)
})

it('sends the template along, so that others read it in their own language', async () => {
  // The title contains the placeholder itself. Filling the template must insert it once and not
  // replace the `{title}` inside it again.
  const title = 'Fill in the {title}'
  expect(await startTestTools(AGREEING).run('set_session_title', { title })).toEqual({
    ok: true,
    message: 'Renamed the session "Fill in the {title}".',
    data: { line: { text: 'Renamed the session "{title}".', vars: { title } } },
  })
})
