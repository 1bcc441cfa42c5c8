/*
 * Checks how spoken requests become room actions, and that the answers claim no more than the room
 * has confirmed. The start helper takes overrides for the room first and for the page second, and
 * gives back run to carry out an action and look to resolve what is meant. The cases go from the
 * bridge shared by all actions to people, the room and the stage.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestTools as start } from './testing/startTestTools'

// With fake timers, the request that never ends needs no real waiting.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The two ids differ on purpose: the lists of co-hosts and of people backstage below hold '22',
 * not 'gus'.
 */
const participant = { participantId: 'gus', agoraUid: '22', name: 'Gus' }
const refuse = async () => ({ ok: false, reason: 'not_allowed' })
const element = (id: string, type: string, name: string) => ({ id, type, name })
/**
 * One poll and two timers, so a word for a poll has one match and a word for a timer is ambiguous.
 */
const [poll, intro, outro] = [
  element('p', 'poll', 'Lunch'),
  element('i', 'timer', 'Intro'),
  element('o', 'timer', 'Outro'),
]
/**
 * The startedAt value tells one run of breakouts from another; a later test offers a target from
 * run 4 against this 5.
 */
const breakoutSession = {
  status: 'active',
  startedAt: 5,
  rooms: [{ roomId: 'r1', roomName: 'Room 1', isActive: true }],
}

describe('the bridge', () => {
  it('runs a request once for its id, until 50 later ones have pushed it out', async () => {
    const emitGrantUnmuteAll = vi.fn()
    const { run } = start({ emitGrantUnmuteAll })
    // Both calls carry the id 'a' and start before either has ended, so a repeat must also be
    // caught while the first is still running.
    await Promise.all([run('ask_everyone_to_unmute', {}, 'a'), run('ask_everyone_to_unmute', {}, 'a')])
    expect(emitGrantUnmuteAll).toHaveBeenCalledOnce()
    // The ids other-0 to other-49 are 50 newer requests, enough to forget 'a'. The next 'a'
    // therefore runs again and makes the second call.
    for (let count = 0; count < 50; count += 1) await run('lower_all_hands', {}, `other-${count}`)
    await run('ask_everyone_to_unmute', {}, 'a')
    expect(emitGrantUnmuteAll).toHaveBeenCalledTimes(2)
  })

  it('answers what it cannot do, what throws and what never ends', async () => {
    // The first handler returns a promise that never settles, the second one rejects; neither may
    // leave the request without an answer.
    const { run, tools } = start(
      { emitGrantUnmuteAll: () => new Promise(() => {}) },
      { isWebinarLike: true, startWebinar: () => Promise.reject(new Error('boom')) },
    )
    // Plain objects inherit toString, so a bare lookup by action name would find a function here.
    expect((await run('toString')).message).toBe("I can't do that here yet.")
    expect((await run('start_webinar')).message).toBe("That didn't work: boom")
    expect((await run('ask_everyone_to_unmute')).message).toMatch(/^That's still going/)
    // Calls execute directly to choose the meeting id itself.
    expect((await tools.execute({ meetingId: '8', action: 'mute' })).message).toBe(
      'That request was for a different room.',
    )
  })
})

// Each row holds the action, its arguments and the name of the function that should carry it out.
it.each([
  ['tag_participant', { participant, category: 'vip' }, 'emitCategoryAssign'],
  ['lower_hand', { participant }, 'emitHandLower'],
  ['lower_all_hands', {}, 'emitHandsLowerAll'],
  ['ask_everyone_to_unmute', {}, 'emitGrantUnmuteAll'],
  ['all_cameras_off', {}, 'emitForceDisableAllCameras'],
  ['all_cameras_on', {}, 'emitForceEnableAllCameras'],
  ['apply_brand_kit', { brand_kit: 'acme' }, 'applyBrandKit'],
  ['set_session_title', { title: 'New' }, 'emitSessionUpdate'],
  ['set_layout', { layout: 'focus' }, 'selectLayout'],
  ['show_element', { element: 'the polls' }, 'activateElement'],
  ['pin_message', { message: { id: 'm' } }, 'emitPinMessage'],
  ['unpin_message', { message: { id: 'pinned' } }, 'emitPinMessage'],
  ['feature_comment', { message: { id: 'm' } }, 'emitFeatureComment'],
  ['breakout_announce', { message: 'Hi' }, 'breakoutBroadcast'],
  ['move_to_breakout', { participant, room: 'room 1' }, 'emitBreakoutMoveParticipant'],
])('%s is done when nothing objects, and failed when the room refuses', async (action, args, request) => {
  // Gives the actions something to work on: a raised hand to lower, a pinned message to unpin and
  // an open breakout room to move into.
  const room = {
    breakoutSession,
    raisedHands: [{ participantId: 'gus' }],
    pinnedMessages: [{ id: 'pinned' }],
  }
  const page = { brandKits: [{ id: 'k', name: 'Acme' }], elements: [poll] }
  // The stub goes into both the room and the page under the same name, so the table needn't say
  // which of the two owns the function.
  const answering = (answer: () => unknown) =>
    start({ ...room, [request]: answer }, { ...page, [request]: answer }).run(action, args)
  // A function that returns nothing counts as done here, while an explicit ok: false is a failure
  // whose reason, not_allowed, is worded for people.
  expect((await answering(() => {})).ok).toBe(true)
  expect(await answering(refuse)).toEqual({ ok: false, message: 'not allowed' })
})

describe('people', () => {
  // Removing the co-host mark has to come first. If the new role were assigned before the refusal,
  // the person would end up with both.
  it('gives a co-host no other role when the mark cannot be removed', async () => {
    const emitRoleAssign = vi.fn()
    const { run } = start({ cohostIds: ['22'], emitCohostSet: refuse, emitRoleAssign })
    expect((await run('set_role', { participant, role: 'presenter' })).ok).toBe(false)
    expect(emitRoleAssign).not.toHaveBeenCalled()
  })

  it('names somebody backstage as the room lists them', async () => {
    const sendToStage = vi.fn()
    // The backstage list holds an empty entry and '22', so the match is by agoraUid, and that
    // listed id is what sendToStage must receive.
    await start({ greenRoomParticipants: ['', '22'] }, { sendToStage }).run('bring_on_stage', { participant })
    expect(sendToStage).toHaveBeenCalledWith('22', 'Gus')
  })

  // The name in the request is Gus in every row, so it is the id that decides: 'me' is the person
  // asking and 'hana' the host.
  it.each([
    ['remove_participant', 'me', "I can't remove you. Use Leave when you're ready to go."],
    ['ban_participant', 'hana', "Gus is the host and can't be banned."],
    ['send_backstage', 'hana', 'Gus is the host and stays on stage.'],
  ])('refuses %s of %s', async (action, participantId, message) => {
    expect(await start().run(action, { participant: { participantId, name: 'Gus' } })).toEqual({
      ok: false,
      message,
    })
  })
})

describe('the room', () => {
  it('says which controls changed and which did not', async () => {
    // One control changes and the other is refused as busy. The answer is still ok, because
    // something changed, but it has to name both outcomes.
    const page = {
      setWaitingRoom: async () => ({ ok: true }),
      setMeetingLocked: async () => ({ ok: false, reason: 'busy' }),
    }
    const controls = { waitingRoomEnabled: true, meetingLocked: true }
    expect(await start({}, page).run('room_controls', { controls })).toEqual({
      ok: true,
      message:
        "Changed: waiting room on. But couldn't turn the meeting lock on: a change to it is already in progress.",
    })
  })

  // The list holds three different guests. With count 2 and notWaiting 1 all are accounted for,
  // with count 1 two remain unknown, and a count of 9 is reported as 3. A bare ok: true has no
  // count and so confirms nobody.
  it.each([
    [{ count: 2, notWaiting: 1 }, true, '2 of 3 on your list got in. One guest was no longer waiting.'],
    [
      { count: 1 },
      true,
      "1 of 3 on your list got in. I couldn't confirm the rest, so check the waiting room.",
    ],
    [{ count: 9 }, true, 'Let all 3 guests in.'],
    [{ ok: true }, false, "I couldn't confirm anyone got in. Check the waiting room."],
  ])('counts the approved guests who got in: %o', async (reply, ok, message) => {
    const { run } = start({}, { waiting: [], admitAll: async () => reply })
    // The repeated 'a' counts once, which makes the list 3 long and not 4.
    expect(await run('admit_everyone', { targets: ['a', 'a', 'b', 'c'] })).toMatchObject({ ok, message })
  })

  it('deals people into no more rooms than there are people', async () => {
    // Uses context before its declaration below, which works because the stub runs only after
    // start has returned. Setting the session on the meeting imitates the room opening its
    // breakouts.
    const startBreakouts = vi.fn(() => Object.assign(context.meeting, { breakoutSession }))
    const { run, context } = start(
      {},
      { breakoutPeople: [{}, {}, {}], breakoutRoomLimit: 10, startBreakouts },
    )
    // Five rooms are asked for and ten allowed, but three people fill at most three. The 500
    // minutes are cut to 240.
    expect((await run('start_breakouts', { rooms: 5, minutes: 500 })).message).toBe(
      'Opened 3 breakout rooms (only 3, one per person) and shuffled 3 people into them, closing in 240 minutes.',
    )
  })

  it('leaves a breakout room of an earlier run alone', async () => {
    const { run } = start({ breakoutSession })
    // The target names run 4 and room r1. The open session has a room r1 too, but it started at 5,
    // so the room id alone must not match.
    expect((await run('move_to_breakout', { participant, targets: ['4|r1'] })).message).toMatch(
      /isn't open anymore/,
    )
  })

  // The first four rows fail because nothing shows the wanted state: the recording is reported as
  // not started, or the call ends and the state stays as it was. Stopping succeeds, since no
  // recording is running.
  it.each([
    ['start_recording', {}, { startRecording: async () => false }, false],
    ['pause_recording', { recording: { isRecording: true } }, { pauseRecording() {} }, false],
    ['go_live', {}, { canGoLive: true, goLive() {} }, false],
    ['end_webinar', {}, { isWebinarLike: true, webinarStarted: true, endWebinar: async () => {} }, false],
    ['stop_recording', {}, {}, true],
  ])('%s says only what it sees', async (action, meeting, page, ok) => {
    expect((await start(meeting, page).run(action)).ok).toBe(ok)
  })
})

describe('the stage', () => {
  // A word for the type finds the poll, two timers lead to a question, and an accent doesn't
  // matter. The letters 'tr' occur in both Intro and Outro, yet a fragment inside a word is no
  // match.
  it.each([
    ['the survey', { data: { pin: { element: 'Lunch' }, targets: ['p'] } }],
    ['the countdown', { ok: false, message: 'Which timer: Intro, Outro?' }],
    ['Óutro', { data: { targets: ['o'] } }],
    ['tr', { ok: false, message: `I can't find "tr" in this room's elements.` }],
  ])('looks for "%s"', async (spoken, answer) => {
    expect(
      await start({}, { elements: [poll, intro, outro] }).look('show_element', { element: spoken }),
    ).toMatchObject(answer)
  })

  // The poll and the intro are on stage. Targets 'p' and 'gone' thus give 1 of 2, and 'o' leaves
  // nothing to remove, so its list of answers is empty.
  it.each([
    [
      { element: 'the poll' },
      ['failed'],
      false,
      "I couldn't confirm anything came off stage. Check the stage.",
    ],
    [{ element: 'everything' }, ['removed', 'removed'], true, 'Took all 2 elements off stage.'],
    [
      { targets: ['p', 'gone'] },
      ['removed'],
      true,
      "1 of 2 you approved came off stage. The others weren't on stage anymore.",
    ],
    [{ targets: ['o'] }, [], false, 'Nothing you approved is still on stage, so I left it.'],
  ])('takes %o off', async (args, answers, ok, message) => {
    // Each removal takes the next answer from the row, in order.
    const page = { activeElements: { poll }, deactivateElement: async () => answers.shift() }
    expect(await start({ activeElements: [poll, intro] }, page).run('hide_element', args)).toMatchObject({
      ok,
      message,
    })
  })

  it('turns only the deck that is meant, and says so only when it has turned', async () => {
    const [deck, other] = [element('d', 'presentation', 'Roadmap'), element('x', 'presentation', 'Pitch')]
    // The next function really moves the page, from 1 to 2, while previous does nothing. That is
    // why the last check fails: the page has not changed.
    const current = { deckId: 'd', page: 1, total: 2, next: () => (current.page += 1), previous() {} }
    const controls = { presentation: { current } }
    const { run } = start({}, { elements: [deck, other], activeElements: { presentation: deck }, controls })
    expect((await run('next_slide', { element: 'Pitch' })).message).toBe(
      `"Pitch" isn't the deck on stage. "Roadmap" is.`,
    )
    // Words for the type mean the deck on stage, although a second presentation exists. The deck
    // now stands on its last page, so the following call has nowhere to go.
    expect((await run('next_slide', { element: 'the slides' })).message).toBe('Slide 2 of 2.')
    expect((await run('next_slide')).message).toBe("That's already the last slide (2 of 2).")
    expect((await run('previous_slide')).ok).toBe(false)
  })

  it('makes a poll of the distinct options', async () => {
    const createElement = vi.fn()
    // Options are trimmed before they are compared, and case counts: 'Yes' and 'yes' both stay,
    // the second 'Yes' and the empty one go, which leaves two.
    await start({}, { createElement }).run('quick_poll', {
      question: 'Go?',
      options: ['Yes', ' yes', 'Yes', ''],
    })
    expect(createElement.mock.calls).toMatchObject([
      [{ name: 'Poll: Go?', data: { options: [{ text: 'Yes' }, { text: 'yes' }] } }],
    ])
  })
})
