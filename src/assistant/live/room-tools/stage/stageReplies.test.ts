/*
 * Checks the exact sentences that the stage actions answer with. Each row of the table gives an
 * action, its arguments, the facts to run it against and the expected reply. The helpers before
 * the table build those facts, with `room` for what the meeting shows and `page` for what the
 * host's studio holds. One test body then runs each row through replyTo.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { agrees, type ReplyCase, replyTo } from '../testing/startTestTools'

// Vitest runs a function returned from this hook as cleanup; `void` makes sure that nothing is
// returned.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The id equals the title, so rows can approve an element by writing its label, as in `targets:
 * ['Lunch']`.
 */
const element = (type: string, title: string) => ({ id: title, type, name: title })
/**
 * There are two timers, so "the countdown" can't be settled by kind, while the single poll and
 * prompter can. The quotes inside one label check that "the real end" still finds it.
 */
const [lunch, intro, outro, script] = [
  element('poll', 'Lunch'),
  element('timer', 'Intro'),
  element('timer', 'The "real" end'),
  element('prompter', 'Notes'),
]
/**
 * Lunch already fills the poll slot, so asking for the poll must not activate it again.
 */
const library = {
  page: { elements: [lunch, intro, outro, script], activateElement: agrees, activeElements: { poll: lunch } },
}
/**
 * With two polls the kind alone leads to a question. "the poll How was today" is settled by the
 * label inside the words, although its question mark wasn't said.
 */
const polls = {
  page: {
    elements: [element('poll', 'What next?'), element('poll', 'How was today?')],
    activateElement: agrees,
    activeElements: {},
  },
}
/**
 * The elements are given as the room's list, which hide_element merges with the host's own. Each
 * removal succeeds here, so these rows cover confirmed replies only.
 */
const onStage = (...activeElements: object[]) => ({
  room: { activeElements },
  page: { deactivateElement: async () => 'removed' },
})
/**
 * The control's id equals the element's. `audio` has no current control, so the video is the only
 * player and empty arguments reach it. Without a title the reply falls back to "the video".
 */
const player = (isPlaying: boolean, title?: string) => ({
  page: {
    activeElements: { video: { id: 'v', type: 'video', name: title } },
    controls: {
      video: { current: { elementId: 'v', isPlaying: () => isPlaying, play() {}, pause() {} } },
      audio: {},
    },
  },
})
/**
 * The user's name has an apostrophe of its own, so the rows show that it enters the reply
 * unchanged before the possessive is added.
 */
const message = { id: 'm', user: "Joe's mum" }
const pinned = { room: { pinnedMessages: [{ id: 'm' }] } }
/**
 * Without a name the reply must leave out the "from" part.
 */
const laser = (ownerName?: string) => ({ room: { laserPointerState: { isActive: true, ownerName } } })

// Rows with `element` go through word matching and rows with `targets` through the approved path.
// The two word their replies separately, which is why Lunch comes off in straight quotes in one
// row and in curly quotes in another. The word "outro" is only a variable's name here, not a
// label, so it finds nothing on stage.
it.each<ReplyCase>([
  ['show_element', { element: 'the poll' }, library, '"Lunch" is already on stage.'],
  ['show_element', { element: 'the real end' }, library, 'Put "The "real" end" on stage.'],
  [
    'show_element',
    { element: 'the teleprompter' },
    library,
    'Opened "Notes". Only the host and co-hosts can see the teleprompter.',
  ],
  ['show_element', { element: 'the countdown' }, library, 'Which timer: Intro, The "real" end?'],
  ['show_element', { element: 'the poll How was today' }, polls, 'Put "How was today?" on stage.'],
  ['show_element', { element: 'the poll' }, polls, 'Which poll: What next?, How was today?'],
  [
    'show_element',
    { element: 'the prize wheel' },
    library,
    'There\'s no spin wheel in this room. Elements here: Lunch (poll), Intro (timer), The "real" end (timer), Notes (prompter).',
  ],
  [
    'show_element',
    { element: 'Dessert' },
    library,
    'I can\'t find "Dessert". Elements here: Lunch (poll), Intro (timer), The "real" end (timer), Notes (prompter).',
  ],
  ['hide_element', { element: 'everything' }, onStage(), 'Nothing is on stage right now.'],
  ['hide_element', { element: 'everything' }, onStage(lunch), 'Took "Lunch" off stage.'],
  ['hide_element', { element: 'everything' }, onStage(lunch, intro, outro), 'Took all 3 elements off stage.'],
  [
    'hide_element',
    { element: 'outro' },
    onStage(lunch),
    '"outro" isn\'t on stage. On stage now: Lunch (poll).',
  ],
  [
    'hide_element',
    { element: 'the music' },
    onStage(lunch),
    "There's no audio on stage. On stage now: Lunch (poll).",
  ],
  ['hide_element', { targets: ['Lunch'] }, onStage(lunch, intro), 'Took “Lunch” off stage.'],
  ['hide_element', { targets: ['Lunch', 'Intro'] }, onStage(lunch, intro), 'Took 2 elements off stage.'],
  ['play_media', {}, player(false, 'Trailer'), 'Playing "Trailer".'],
  ['play_media', {}, player(true), 'the video is already playing.'],
  ['pause_media', {}, player(true), 'Paused the video.'],
  ['pause_media', {}, player(false, 'Trailer'), '"Trailer" isn\'t playing.'],
  [
    'quick_poll',
    { question: 'Lunch?', options: ['Soup', 'Salad'] },
    { page: { createElement: agrees } },
    'Put a poll on stage: "Lunch?" (Soup / Salad). It\'s saved in the room\'s elements too.',
  ],
  [
    'quick_poll',
    { question: 'Lunch?', options: ['Soup', 'Salad'] },
    { page: { createElement: () => Promise.reject(new Error('no folder')) } },
    "I couldn't create the poll: no folder",
  ],
  ['announce', { message: ' Back in 5 ' }, {}, 'Announced to everyone: "Back in 5"'],
  ['pin_message', { message }, {}, "Pinned Joe's mum's message."],
  ['pin_message', { message: { id: 'm' } }, {}, 'Pinned the message.'],
  ['pin_message', { message }, pinned, 'That message is already pinned.'],
  ['unpin_message', { message }, pinned, "Unpinned Joe's mum's message."],
  ['feature_comment', { message }, {}, "Featured Joe's mum's message on stage."],
  ['delete_message', { message }, {}, "Deleted Joe's mum's message."],
  ['release_laser', {}, laser(), 'Took the laser pointer back.'],
  ['release_laser', {}, laser('Ben'), 'Took the laser pointer back from Ben.'],
])('about the stage: %s %o', async (action, args, facts, reply) => {
  // The whole sentence is compared, so a changed quote mark or full stop fails the row too.
  expect(await replyTo(action, args, facts)).toBe(reply)
})
