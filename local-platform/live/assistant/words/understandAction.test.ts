/*
 * Runs whole requests through `understandAction` against one small room and checks which action
 * and arguments come out, or which problem is reported instead. The table `REQUESTS` serves twice:
 * each row is a test, and together the rows must cover every action in `ACTION_RULES`. Later tests
 * put other people or another asker into a copy of the room, so the shared one stays unchanged.
 */
import { expect, it } from 'vitest'
import { ACTION_RULES } from './actionWords'
import { describeWish, type Surroundings, understandAction } from './understandAction'

/**
 * Each id equals the name, so a failed comparison shows at once who was picked.
 */
const [hana, gus] = ['Hana', 'Gus Grey'].map((name) => ({ participantId: name, name }))
/**
 * The names and messages are chosen to collide. Two Sams are in the room and a third only watches.
 * Pollyanna's name begins like "poll", and she has written nothing. Gus has two messages, of which
 * only the older is pinned, so "pin Gus's message" must find `m2` and "unpin the message" must
 * find `m1`, although `m3` is the latest of all.
 */
const around = {
  asker: hana,
  people: [hana, gus, ...['Pollyanna', 'Sam One', 'Sam Two'].map((name) => ({ participantId: name, name }))],
  watching: ['Vera Vale', 'Sam Three'].map((name) => ({ participantId: `wv:${name}`, name })),
  messages: [
    { id: 'm1', user: 'Gus Grey', words: 'First', isPinned: true },
    { id: 'm2', user: 'Gus Grey', words: 'Second', isPinned: false },
    { id: 'm3', user: 'Hana', words: 'Third', isPinned: false },
  ],
} as Surroundings
const onGus = { participant: gus }

/**
 * Arguments are given only where they matter. Some rows reach their action by falling through:
 * "put Pricing on stage" first fits `bring_on_stage`, and becomes `show_element` only because
 * nobody here is called Pricing. Adding a person to the room can therefore change the outcome of
 * such a row.
 */
const REQUESTS: [request: string, action: string, args?: object][] = [
  ['make Gus a co-host', 'make_cohost', onGus],
  ['promote Gus to co host now', 'make_cohost', onGus],
  ['remove Gus as co-host', 'remove_cohost', onGus],
  ['make gus a presenter', 'set_role', { ...onGus, role: 'presenter' }],
  ['put Gus on stage', 'bring_on_stage', onGus],
  ['take Gus off stage', 'send_backstage', onGus],
  ['spotlight me', 'spotlight', { participant: hana }],
  ['take the spotlight off Gus', 'remove_spotlight', onGus],
  ['remove Gus from the meeting', 'remove_participant', onGus],
  ['ban Gus', 'ban_participant', onGus],
  ['remove Vera', 'remove_participant', { participant: { participantId: 'wv:Vera Vale' } }],
  ['make Gus the host', 'transfer_host', onGus],
  ['tag Gus as VIP', 'tag_participant', { category: 'vip' }],
  ["lower Gus's hand", 'lower_hand', onGus],
  ['lower my hand', 'lower_hand', { participant: hana }],
  ['lower all hands', 'lower_all_hands'],
  ['mute Gus', 'mute', onGus],
  ['Mute everyone', 'mute_everyone'],
  ['mute everyone except me', 'mute_everyone'],
  ['mute all attendees', 'mute_attendees'],
  ['ask Gus to unmute', 'ask_to_unmute', onGus],
  ['tell Gus to unmute', 'ask_to_unmute', onGus],
  ['let everyone unmute', 'ask_everyone_to_unmute'],
  ['tell everyone to unmute', 'ask_everyone_to_unmute'],
  ["turn off Gus's camera", 'camera_off', onGus],
  ['ask Gus to turn his camera on', 'ask_camera_on', onGus],
  ['turn off all cameras', 'all_cameras_off'],
  ["turn everyone's cameras on", 'all_cameras_on'],
  ["unlock Gus's controls", 'lock_participant', { locked: false }],
  ["stop Gus's screen share", 'stop_screen_share', onGus],
  ["hide Gus's chat", 'shadow_ban', onGus],
  ['turn the waiting room on', 'room_controls', { controls: { waitingRoomEnabled: true } }],
  ['unlock the meeting', 'room_controls', { controls: { meetingLocked: false } }],
  ['turn off transcription', 'turn_off_transcription'],
  ['switch to speaker view', 'set_layout', { layout: 'speaker_top' }],
  ['switch to the Intro scene', 'switch_scene', { scene: 'the Intro' }],
  ['apply the Acme brand kit', 'apply_brand_kit', { brand_kit: 'the Acme' }],
  ['rename the session to "Q3 review"', 'set_session_title', { title: 'Q3 review' }],
  ['let Wanda in', 'admit', { person: 'Wanda' }],
  ['let everyone in', 'admit_everyone'],
  ['turn Wanda away', 'deny_entry', { person: 'Wanda' }],
  ['open three breakout rooms for 10 minutes', 'start_breakouts', { rooms: 3, minutes: 10 }],
  ['close the breakout rooms', 'close_breakouts'],
  ['tell the breakout rooms that time is up', 'breakout_announce', { message: 'time is up' }],
  ['move Gus to room 2', 'move_to_breakout', { ...onGus, room: 'room 2' }],
  ['start the recording', 'start_recording'],
  ['stop recording', 'stop_recording'],
  ['pause the recording', 'pause_recording'],
  ['resume the recording', 'resume_recording'],
  ['go live', 'go_live'],
  ['stop the live stream', 'stop_live'],
  ['start the webinar', 'start_webinar'],
  ['end the webinar', 'end_webinar'],
  ['end the meeting for everyone', 'end_meeting'],
  ['put the poll on stage', 'show_element', { element: 'the poll' }],
  ['put Pricing on stage', 'show_element', { element: 'Pricing' }],
  ['take everything off stage', 'hide_element', { element: 'everything' }],
  ['remove the timer from the stage', 'hide_element', { element: 'the timer' }],
  ['remove the poll', 'hide_element', { element: 'the poll' }],
  ['next slide', 'next_slide'],
  ['go back a slide', 'previous_slide'],
  ['play the video', 'play_media', { element: 'the video' }],
  ['pause the music', 'pause_media', { element: 'the music' }],
  ['stop the music', 'pause_media', { element: 'the music' }],
  ['spin the wheel', 'spin_wheel'],
  [
    'make a poll: Lunch? Pizza, sushi or salad',
    'quick_poll',
    { question: 'Lunch?', options: ['Pizza', 'Sushi', 'Salad'] },
  ],
  [
    'put a poll on stage: Which day? Monday or Friday',
    'quick_poll',
    { question: 'Which day?', options: ['Monday', 'Friday'] },
  ],
  ['start a poll asking are we ready?', 'quick_poll', { question: 'Are we ready?', options: ['Yes', 'No'] }],
  ['quick poll: Pizza or pasta?', 'quick_poll', { question: 'Pizza or pasta?', options: ['Pizza', 'Pasta'] }],
  ['poll: do you prefer tea or coffee?', 'quick_poll', { options: ['Tea', 'Coffee'] }],
  ['tell everyone that we start now', 'announce', { message: 'we start now' }],
  ['tell everyone to come back', 'announce', { message: 'come back' }],
  ["pin Gus's message", 'pin_message', { message: { id: 'm2' } }],
  ['unpin the message', 'unpin_message', { message: { id: 'm1' } }],
  ['feature the last comment', 'feature_comment', { message: { id: 'm3' } }],
  ["delete Gus's last message", 'delete_message', { message: { id: 'm2' } }],
  ['clear the drawings', 'clear_annotations'],
  ['take the laser pointer back', 'release_laser'],
  ['turn off the laser pointer', 'laser_pointer', { enabled: false }],
]

// A row without arguments gets an empty object, which `toMatchObject` accepts whatever the real
// arguments are.
it.each(REQUESTS)('"%s" asks for %s', (request, action, args = {}) => {
  // A problem or a null answer has no `wish`, so the value is undefined and the match fails.
  expect(understandAction(request, around)?.wish).toMatchObject({ rule: { action }, args })
})

it('has words for each of the 63 actions', () => {
  // Sets drop the repeats, as many rules share an action. Equality works both ways: it fails for
  // an action without a request in the table, and for a request whose action no rule has.
  expect(new Set(ACTION_RULES.map(({ action }) => action))).toEqual(
    new Set(REQUESTS.map(([, action]) => action)),
  )
  // The comparison above would still pass if an action vanished from the rules and the table
  // together. The fixed number catches that, and has to change whenever an action is added or
  // removed.
  expect(new Set(ACTION_RULES.map(({ action }) => action)).size).toBe(63)
})

// "mute Sam" offers the two Sams in the room and leaves out the one who watches. Vera, who also
// watches, cannot be muted, though the table above shows that she can be removed. "order a pizza"
// fits no rule, so the answer is null and not a problem.
it.each([
  ['mute Sam', { problem: 'Which one: Sam One, Sam Two?' }],
  ['ban Sam', { problem: { text: expect.stringContaining('More than one'), vars: { name: 'Sam' } } }],
  ['mute Vera', { problem: { text: "There's nobody called {name} here.", vars: { name: 'Vera' } } }],
  ['mute Zed', { problem: { text: "There's nobody called {name} here.", vars: { name: 'Zed' } } }],
  ["pin Pollyanna's message", { problem: "I can't find that message in the chat." }],
  ['order a pizza', null],
])('does not guess at "%s"', (request, answer) => {
  // `toEqual` compares the whole answer, so a wish returned beside the problem would fail.
  expect(understandAction(request, around)).toEqual(answer)
})

// Eve calls herself "gus", which differs from Gus Grey's first name only in case.
it('gives nobody the role or room meant for somebody whose name they have taken', () => {
  const eve = { participantId: 'Eve', name: 'gus' }
  // Eve is added to a copy of the list, and Hana asks unless another asker is passed.
  const understand = (request: string, asker = hana) =>
    understandAction(request, { ...around, asker, people: [...around.people, eve] } as Surroundings)
  // The three refusals below share this answer: the name in it is "gus" whether the request said
  // "Gus" or "me".
  const problem = {
    text: expect.stringContaining('More than one person'),
    vars: { name: 'gus' },
  }
  expect(understand('make Gus a co-host')).toEqual({ problem })
  expect(understand('move Gus to room 2')).toEqual({ problem })
  // Even "me" is refused: the asker is known, but her name could also mean Gus.
  expect(understand('make me the host', eve)).toEqual({ problem })
  // The full name fits one person only, so it still works while Eve is there.
  expect(understand('make Gus Grey a co-host')?.wish).toMatchObject({ args: onGus })
})

// The short form ends at a hyphen or an emoji, or, in the Chinese and Korean names, leaves out the
// family name in front.
it.each([
  ['Ann-Marie Lee, Acme', 'Ann'],
  ['Ann🎸', 'Ann'],
  ['王伟明', '伟明'],
  ['김민수', '민수'],
])('knows that %s may also be called %s, and nobody else', (name, spoken) => {
  // Replaces everybody in the room with just these names.
  const understand = (...names: string[]) => {
    const people = names.map((one) => ({ participantId: one, name: one }))
    return understandAction(`make ${spoken} a co-host`, { ...around, people } as Surroundings)
  }
  // One person bears the short form as a full name and the other may be called by it, so the
  // request is ambiguous.
  expect(understand(name, spoken)).toMatchObject({ problem: { vars: { name: spoken } } })
  // "Joanna" contains "ann", but not at the start of a word, so it does not compete with "Ann".
  expect(understand('Joanna', spoken)?.wish).toMatchObject({ args: { participant: { name: spoken } } })
})

it('names on the card what the page has found, not the words of the request', () => {
  // Before the look, the wish holds "the music" as its element.
  const wish = understandAction('pause the music', around)?.wish
  // The pinned "Teaser" takes the place of "the music" in the title. If there were no wish, the
  // expression would be undefined and the test would fail.
  expect(wish && describeWish(wish, { pin: { element: 'Teaser' } }).titleVars).toEqual({ element: 'Teaser' })
})
