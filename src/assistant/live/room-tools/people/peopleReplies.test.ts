/*
 * Checks the exact sentence that comes back from actions on a person in the room, one table row
 * per case. A row holds the action, its arguments, the facts that the room and page start with,
 * and the reply. The single test body adds the participant and passes the rest to `replyTo`.
 * Several actions have both a row where something changes and one where nothing needs to, so a
 * reply that claims a change too many shows up here.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { agrees, ANA as participant, type ReplyCase, replyTo } from '../testing/startTestTools'

// `void` drops what `useFakeTimers` returns, so that the hook returns undefined; Vitest would run
// a function returned from `beforeEach` as a cleanup.
beforeEach(() => void vi.useFakeTimers())
// Runs after failed rows too, so faked time does not carry over into the next test.
afterEach(() => void vi.useRealTimers())

/**
 * The given fields are spread last, so they add to `isSharing: true` and could override it. The
 * rows use this for a sharer with a name, one without (the reply then says "Someone else is") and
 * the numeric uid 22, which counts as the participant's own.
 */
const sharing = (screenShareState: object) => ({
  room: { screenShareState: { isSharing: true, ...screenShareState } },
})
/**
 * `fill` puts the same object in each slot, which is enough because the rows depend on how many
 * hands there are and whose they are. `hands(0)` gives an empty list.
 */
const hands = (count: number) => ({ room: { raisedHands: Array(count).fill({ participantId: 'ana' }) } })

// The facts name the participant as `ana` in some rows and as `22` in others, because the room may
// hold a person under either id; a handler that compared just one of them would fail some rows. In
// the expected text `{name}` takes the place of the participant's name.
it.each<ReplyCase>([
  [
    'make_cohost',
    {},
    { room: { currentHostId: 'ana' } },
    '{name} is the host, which already covers everything a co-host can do.',
  ],
  ['make_cohost', {}, { room: { cohostIds: ['22'] } }, '{name} is already a co-host.'],
  ['make_cohost', {}, {}, '{name} is now a co-host.'],
  ['remove_cohost', {}, { room: { cohostIds: ['ana'] } }, '{name} is no longer a co-host.'],
  ['remove_cohost', {}, {}, "{name} isn't a co-host."],
  [
    'set_role',
    { role: 'presenter' },
    { room: { currentHostId: 'ana' } },
    '{name} is the host. Hand the host role to someone else first.',
  ],
  ['set_role', { role: 'viewer' }, {}, '{name} is already an attendee.'],
  ['set_role', { role: 'presenter' }, {}, '{name} is now a presenter.'],
  [
    'bring_on_stage',
    {},
    { room: { greenRoomParticipants: ['ana'] }, page: { sendToStage: agrees } },
    '{name} is live on stage.',
  ],
  ['bring_on_stage', {}, { room: { roleAssignments: { 22: 'speaker' } } }, '{name} is already on stage.'],
  ['bring_on_stage', {}, {}, '{name} is on stage now.'],
  ['send_backstage', {}, {}, "{name} isn't on stage."],
  [
    'send_backstage',
    {},
    { room: { cohostIds: ['ana'] }, page: { isWebinarLike: true } },
    '{name} is off stage (now an attendee).',
  ],
  [
    'send_backstage',
    {},
    { room: { roleAssignments: { ana: 'presenter' } }, page: { isWebinarLike: true, sendBackstage: agrees } },
    '{name} is backstage in the green room.',
  ],
  [
    'send_backstage',
    {},
    {
      room: { roleAssignments: { ana: 'presenter' }, greenRoomParticipants: ['ana'] },
      page: { isWebinarLike: true },
    },
    '{name} is already backstage.',
  ],
  ['spotlight', {}, { room: { spotlightedParticipants: ['ana'] } }, '{name} is already spotlighted.'],
  ['spotlight', {}, {}, '{name} is spotlighted for everyone.'],
  [
    'remove_spotlight',
    {},
    { room: { spotlightedParticipants: [{ participantId: '22' }] } },
    'Took the spotlight off {name}.',
  ],
  ['remove_spotlight', {}, {}, "{name} isn't spotlighted."],
  ['remove_participant', {}, {}, 'Removed {name} from the meeting.'],
  ['ban_participant', {}, {}, 'Removed {name} and blocked them from coming back.'],
  ['transfer_host', {}, { room: { currentHostId: '22' } }, '{name} is already the host.'],
  ['transfer_host', {}, {}, '{name} is the host now.'],
  [
    'tag_participant',
    { category: 'vip' },
    { room: { categoryAssignments: { 22: 'vip' } } },
    '{name} is already tagged vip.',
  ],
  ['tag_participant', { category: 'none' }, {}, '{name} has no tag.'],
  ['tag_participant', { category: 'vip' }, {}, 'Tagged {name} as vip.'],
  [
    'tag_participant',
    { category: 'none' },
    { room: { categoryAssignments: { ana: 'vip' } } },
    "Cleared {name}'s tag.",
  ],
  ['lower_hand', {}, hands(1), "Lowered {name}'s hand."],
  ['lower_hand', {}, {}, "{name}'s hand isn't raised."],
  ['lower_all_hands', {}, hands(0), 'No hands are raised.'],
  ['lower_all_hands', {}, hands(1), 'Lowered the one raised hand.'],
  ['lower_all_hands', {}, hands(3), 'Lowered all 3 raised hands.'],
  ['mute', {}, {}, 'Muted {name}.'],
  ['ask_to_unmute', {}, {}, 'Asked {name} to unmute.'],
  [
    'ask_to_unmute',
    {},
    { page: { isAudienceOnly: true } },
    "Invited {name} to speak. They're a presenter now and can unmute.",
  ],
  ['camera_off', {}, {}, "Turned off {name}'s camera."],
  ['ask_camera_on', {}, {}, 'Asked {name} to turn their camera on.'],
  ['lock_participant', { locked: true }, {}, "Locked {name}'s mic and camera controls."],
  ['lock_participant', { locked: false }, {}, "{name}'s controls aren't locked."],
  [
    'lock_participant',
    { locked: true },
    { room: { lockedParticipants: ['22'] } },
    "{name}'s controls are already locked.",
  ],
  [
    'lock_participant',
    { locked: false },
    { room: { lockedParticipants: ['22'] } },
    "Unlocked {name}'s mic and camera controls.",
  ],
  ['stop_screen_share', {}, {}, 'Nobody is sharing their screen.'],
  [
    'stop_screen_share',
    {},
    sharing({ presenterId: 'gus', presenterName: 'Gus' }),
    "{name} isn't sharing. Gus is.",
  ],
  ['stop_screen_share', {}, sharing({ presenterId: 'gus' }), "{name} isn't sharing. Someone else is."],
  [
    'stop_screen_share',
    {},
    { ...sharing({ presenterAgoraUid: 22 }), page: { stopScreenShare: agrees } },
    "Stopped {name}'s screen share.",
  ],
  ['shadow_ban', {}, { room: { shadowBannedParticipants: ['ana'] } }, "{name}'s chat is already hidden."],
  ['shadow_ban', {}, {}, "{name}'s chat messages are hidden from everyone else now."],
])('about a person: %s %o', async (action, args, facts, reply) => {
  // `args` comes after `participant`, so a row could replace the person. `toBe` compares the whole
  // string, so rewording a reply in a handler means changing its row as well.
  expect(await replyTo(action, { participant, ...args }, facts)).toBe(reply)
})
