/*
 * Tests the scene library, the taking of scenes and their automatic transitions on a test studio
 * whose room is patched by hand. Scenes and elements go by short names: idOf makes the id from the
 * name, and onScreen gives back the name of the scene on screen. The transition tests run on fake
 * timers through startShow, which takes scene a and lets pending work settle before each test goes
 * on. Several tests join the names they saw into one string, so that a whole course of events is
 * compared at once.
 */
import { EventEmitter } from 'node:events'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { apiClient } from '@/lib/api/apiClient'
import { collectToasts } from '@/lib/testing/collectToasts'
import { stageElementsOf } from '../../elements/StageElements'
import { showCommandOverlay } from '../../panels/chat/showCommandOverlay'
import { createTestStudio } from '../../testing/createTestStudio'
import { createTestShow, idOf } from '../testing/createTestShow'
import { scenesOf } from './StudioScenes'
import { SCENE_PACKS } from './templates/scenePacks'
import { runSceneTransitions } from './transitions/SceneAutoTransitions'

// startShow switches to fake timers and leaves them on, so the next test gets its real ones back
// here.
afterEach(() => vi.useRealTimers())

/**
 * The same name gives the same id, so a second call with other data stands for a later state of
 * the same element.
 */
const element = (name: string, type: string, data = {}) => ({ id: idOf(name), name, type, data })

describe('taking a scene', () => {
  it('leaves its own elements alone on stage; an unknown id changes nothing, and none clears', async () => {
    const { room, show, onScreen } = await createTestShow({
      scenes: { a: { active_element_ids: [idOf('1')] } },
      elements: [element('1', 'timer')],
    })
    const kinds = () => room.get().activeElements.map(({ type }) => type)
    // Neither belongs to scene a: the poll has to go when the scene comes, while the stream
    // overlays have to stay.
    room.patch({ activeElements: [element('2', 'poll'), element('3', 'stream_overlays')] })
    show.applyScene(idOf('a'))
    await vi.waitFor(() => expect(kinds()).toEqual(['stream_overlays', 'timer']))
    // No scene b was made, so the call gives null and a remains on screen.
    expect([show.applyScene(idOf('b')), onScreen()]).toEqual([null, 'a'])
    show.applyScene(null)
    // Clearing takes off the timer that came with the scene and spares the overlays once more.
    expect([onScreen(), kinds()]).toEqual([undefined, ['stream_overlays']])
  })

  it('shows one element of each kind, and none that the next one would replace', async () => {
    const { room, show } = await createTestShow({
      scenes: { a: { active_element_ids: [idOf('1'), idOf('2')] } },
      elements: [element('1', 'poll'), element('2', 'poll')],
    })
    const added = vi.spyOn(room.get(), 'emitElementAdd')
    show.applyScene(idOf('a'))
    await vi.waitFor(() => expect(room.get().activeElements).toMatchObject([{ id: idOf('2') }]))
    // A single call shows that the first poll was left out from the start, not put on and then
    // replaced by the second.
    expect(added).toHaveBeenCalledOnce()
  })

  it('waits until the host is back from a breakout room, whose stage would get the elements', async () => {
    const toasts = collectToasts()
    const { room, show, onScreen } = await createTestShow({ scenes: { a: {} } })
    // A stageScope with a room's id stands for the host's visit to that breakout room.
    room.patch({ stageScope: 'r' })
    expect([show.applyScene(idOf('a')), onScreen()]).toEqual([null, undefined])
    expect(toasts.titles()).toEqual(['Scenes are for the main room'])
  })

  it("notes in a webinar's list which scene was taken last, and leaves its elements on stage", async () => {
    const { room, show } = await createTestShow({
      sessionType: 'webinar',
      scenes: { a: { is_active: true }, b: {}, c: {} },
    })
    // Outside a webinar, taking a scene would remove this poll, as the first test shows.
    room.patch({ activeElements: [element('2', 'poll')] })
    show.applyScene(idOf('b'))
    // Taken right after b, without waiting, so the marks have to settle on c alone, although a was
    // the active one at the start.
    show.applyScene(idOf('c'))
    await vi.waitFor(() =>
      expect(show.library.get().scenes.map(({ is_active }) => is_active)).toEqual([false, false, true]),
    )
    expect(room.get().activeElements).toHaveLength(1)
  })
})

it('keeps the scenes of a live stream after its launch, from which on its room calls it a webinar', () => {
  const { studio } = createTestStudio({
    as: 'host',
    room: { sessionType: 'webinar', snapshot: { isLaunchedStream: true } as never },
  })
  // The sessionType alone would make this a webinar; isLaunchedStream in the snapshot outweighs
  // it.
  expect(scenesOf(studio).library.source.isWebinar).toBe(false)
})

it("shows a chat command's element to the host alone, once", async () => {
  const { studio, room } = await createTestShow({ elements: [element('1', 'leaderboard')] })
  // The library holds just a leaderboard, so this command finds nothing to show.
  await showCommandOverlay(studio, 'price_tracker')
  await showCommandOverlay(studio, 'leaderboard')
  const shown = stageElementsOf(studio).get()
  await showCommandOverlay(studio, 'leaderboard')
  expect(shown).toMatchObject([{ element: { type: 'leaderboard' }, isStaged: true }])
  // Compares identity: repeating the command leaves even the list object as it was.
  expect(stageElementsOf(studio).get()).toBe(shown)
  expect(room.get().activeElements).toEqual([])
})

it('takes for the NFT showcase what its name calls an NFT', async () => {
  // Both are of type 'image', so only the name can tell them apart.
  const pictures = [element('1', 'image'), { ...element('2', 'image'), name: 'Founders NFT #7' }]
  const { studio } = await createTestShow({ elements: pictures })
  await showCommandOverlay(studio, 'nft_showcase')
  expect(stageElementsOf(studio).get()).toMatchObject([{ element: { name: 'Founders NFT #7' } }])
})

describe('the library', () => {
  it('lists what a pack has added before it failed, and says how many', async () => {
    const toasts = collectToasts()
    // Orders count from 0, so this refuses the third scene of the pack with a 500. The two before
    // it are stored already, hence 2 of 6.
    const { show } = await createTestShow({ refuses: (_, { order }) => order === 2 && 500 })
    await show.library.addPack('Launch', SCENE_PACKS[0]?.scenes ?? [])
    expect(show.library.get().scenes.map(({ name }) => name)).toEqual(['Welcome + Promise', 'Problem Setup'])
    expect(toasts.shown).toMatchObject([
      { title: 'Failed to add scene pack', description: '2 of 6 scenes were added.' },
    ])
  })

  // The host moves c before b, and the write for b is refused. After a 403 or 404 the new order
  // stays in the list; after a 500 the old one returns.
  it.each([
    [403, 'acbd'],
    [404, 'acbd'],
    [500, 'abcd'],
  ])('writes only the places that changed; a %d for one leaves the order %s', async (status, order) => {
    const { show, writes } = await createTestShow({
      scenes: { a: {}, b: {}, c: {}, d: {} },
      // False lets a request through, so only those for b fail.
      refuses: (path) => path.endsWith(idOf('b')) && status,
    })
    // Scene d is left out, as a hidden draft would be, and keeps its place at the end.
    await show.library.reorder(['a', 'c', 'b'].map(idOf))
    // Scene a keeps its place, so c and b are the only writes. The last character of a path is the
    // scene's short name, because the id ends with it.
    expect(writes().map(({ path }) => path.at(-1))).toEqual(['c', 'b'])
    expect(
      show.library
        .get()
        .scenes.map(({ name }) => name)
        .join(''),
    ).toBe(order)
  })

  it('puts on stage what a colleague has made of a scene meanwhile', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const { studio, room, show } = await createTestShow({ scenes: { a: { background_url: '/old.png' } } })
    const emitSceneChange = vi.spyOn(room.get(), 'emitSceneChange')
    // A bare emitter takes the place of the room's socket, so the test can announce the change
    // itself.
    const socket = new EventEmitter()
    room.patch({ socket: socket as never })
    // Goes past the library, as a change from another page would; the library learns of it through
    // the event below.
    await apiClient.entities.SceneTemplate.update(idOf('a'), { background_url: '/new.png' })
    socket.emit('scenes:changed')
    // Gives the reload that follows the event its time. Taking the scene earlier could still send
    // the old picture.
    await vi.advanceTimersByTimeAsync(1_000)
    scenesOf(studio).applyScene(idOf('a'))
    // The fourth argument of emitSceneChange carries the background.
    expect([show.library.get().status, emitSceneChange.mock.lastCall?.[3]]).toEqual(['ready', '/new.png'])
  })

  it('shows the order that a colleague has chosen later', async () => {
    const { show } = await createTestShow({ scenes: { a: {}, b: {} } })
    await show.library.reorder(['b', 'a'].map(idOf))
    // Written directly to the store, so the library still has b first. An order of 2 puts b behind
    // a, and the reload must follow that instead of the order chosen on this page.
    await apiClient.entities.SceneTemplate.update(idOf('b'), { order: 2 })
    await show.library.reload()
    expect(show.library.get().scenes.map(({ name }) => name)).toEqual(['a', 'b'])
  })

  it('does not call a change saved that was never sent', async () => {
    const { show } = await createTestShow({})
    expect(await show.library.update('draft-1', { name: 'x' })).toBe(false)
  })
})

describe('a scene that moves on by itself', () => {
  // Makes the fields of a scene that moves on to b by default; a rule for b itself therefore names
  // 'a'.
  const rule = (trigger_type: string, trigger_data: object, next = 'b') => ({
    scheduled_transition: { enabled: true, trigger_type, trigger_data, next_scene_id: idOf(next) },
  })

  // Returns with a on screen, the transitions running and the fake clock standing at the moment a
  // came. The transitions start before a is taken, so they see it come.
  async function startShow(a: object, b = {}) {
    const test = await createTestShow({ scenes: { a: { ...a }, b } })
    const life = new AbortController()
    // The signal stops the transitions, which would otherwise run on into the next test.
    onTestFinished(() => life.abort())
    vi.useFakeTimers()
    runSceneTransitions(test.studio, life.signal)
    test.show.applyScene(idOf('a'))
    // Advancing by 0 lets promises and due timers run without any time passing for the scene.
    await vi.advanceTimersByTimeAsync(0)
    return test
  }

  it('counts from when it came, whatever else changes, and again at its next visit', async () => {
    const { room, show, onScreen } = await startShow(
      rule('time', { duration_seconds: 3 }),
      rule('time', {}, 'a'),
    )
    const seen = []
    for (let second = 1; second <= 16; second += 1) {
      // A changed stage and a reloaded library every second must not start the count again.
      room.patch({ activeElements: [element('1', 'timer', { second })] })
      void show.library.reload()
      await vi.advanceTimersByTimeAsync(1000)
      seen.push(onScreen())
    }
    // One letter for each second: a leaves at 3, b stays ten seconds, the time for a rule without
    // a duration, until 13, and a leaves after three more at 16.
    expect(seen.join('')).toBe('aabbbbbbbbbbaaab')
  })

  it.each([
    ['host', 'a'],
    [null, 'b'],
  ])("on a co-host's page, beside a host with the account %s, is at %s", async (accountUserId, scene) => {
    const { room, onScreen } = await startShow(rule('time', {}))
    const participants = {
      me: { participantId: 'me', accountUserId: 'me' },
      host: { participantId: 'host', accountUserId },
    }
    // This page is now a co-host's. While the host has an account, it leaves the move to the
    // host's page, so a stays; with a null account it moves on itself. The 11 seconds below
    // outlast the ten of a rule without a duration.
    room.patch({ currentHostId: 'host', cohostIds: ['me'], snapshot: { participants } as never })
    await vi.advanceTimersByTimeAsync(11_000)
    expect(onScreen()).toBe(scene)
  })

  it('stays without a next scene', async () => {
    const alone = await startShow(rule('time', {}, ''))
    // Long enough for a rule with a next scene to have moved on.
    await vi.advanceTimersByTimeAsync(11_000)
    expect(alone.onScreen()).toBe('a')
  })

  // In turn: the awaited video ends, another one ends, and a video ends while the rule names none.
  // Only the first moves the scene on.
  it.each([
    [{ element_id: idOf('1') }, '1', 'b'],
    [{ element_id: idOf('1') }, '2', 'a'],
    [{}, '1', 'a'],
  ])('that waits for %j, at the end of video %s, is at %s', async (awaited, ended, scene) => {
    const { studio, onScreen } = await startShow(rule('video_end', awaited))
    stageElementsOf(studio).ended.emit(element(ended, 'video'))
    await vi.advanceTimersByTimeAsync(0)
    expect(onScreen()).toBe(scene)
  })

  it.each([
    ['still stands at zero', { round: 1 }, 'a'],
    ['runs anew', { round: 2 }, 'b'],
  ])(
    'that comes after the end of the timer it waits for, which %s (%j), leads to %s',
    async (_, runtime, scene) => {
      const { studio, room, show, onScreen } = await startShow(
        {},
        rule('timer_end', { element_id: idOf('1') }, 'a'),
      )
      // The timer runs out while a is on, which has no rule of its own; b, which waits for this
      // timer, comes only afterwards.
      const timer = element('1', 'timer', { _timerRuntime: { round: 1 } })
      room.patch({ activeElements: [timer] })
      stageElementsOf(studio).ended.emit(timer)
      // Round 1 is the run that has ended, so b finds its condition met and moves on to a at once.
      // Round 2 is a new run, whose end b still has to await.
      room.patch({ activeElements: [element('1', 'timer', { _timerRuntime: runtime })] })
      show.applyScene(idOf('b'))
      await vi.advanceTimersByTimeAsync(0)
      expect(onScreen()).toBe(scene)
    },
  )

  it('shows the last slide until its presenter ends the deck', async () => {
    const { studio, room, onScreen } = await startShow(rule('presentation_end', { element_id: idOf('1') }))
    const deck = element('1', 'presentation')
    const seen = []
    // Taking the deck off counts only once its last slide was reached: the early removal leaves a
    // on screen, and so does the last slide itself until the deck goes.
    for (const step of ['put on', 'taken off early', 'put on', 'last slide', 'taken off']) {
      if (step === 'last slide') stageElementsOf(studio).ended.emit(deck)
      else room.patch({ activeElements: step === 'put on' ? [deck] : [] })
      await vi.advanceTimersByTimeAsync(0)
      seen.push(onScreen())
    }
    expect(seen.join('')).toBe('aaaab')
  })

  it.each([
    ['a poll', rule('poll_end', { element_id: idOf('1') })],
    ['its time', rule('time', { duration_seconds: 3 })],
  ])('waits for its host to come back from a breakout room: %s', async (_, waiting) => {
    const { room, onScreen } = await startShow(waiting)
    room.patch({ activeElements: [element('1', 'poll')] })
    // The breakout session with or without the host among the visitors of room r. The 7 matches
    // the agoraUid of the participant 'me' below.
    const visit = (roomId: string) => ({
      status: 'active',
      rooms: [{ roomId: 'r', participants: [], visitingHostUids: roomId ? ['7'] : [] }],
    })
    const participants = { me: { participantId: 'me', agoraUid: '7' } }
    // Entering the breakout room empties the stage as this page sees it, which must not pass for
    // the end of the poll. The five seconds that follow also outlast the three of the time rule.
    room.patch({
      snapshot: { participants } as never,
      stageScope: 'r',
      activeElements: [],
      breakoutSession: visit('r') as never,
    })
    await vi.advanceTimersByTimeAsync(5_000)
    expect(onScreen()).toBe('a')
    room.patch({ stageScope: '', breakoutSession: visit('') as never })
    // No further time passes, so the move that fell due during the visit is made as soon as the
    // host is back.
    await vi.advanceTimersByTimeAsync(0)
    expect(onScreen()).toBe('b')
  })

  it('counts on after a reload', async () => {
    const { room, onScreen } = await startShow({}, rule('time', { duration_seconds: 60 }, 'a'))
    // The room reports that b has been on screen for 50 of its 60 seconds. After 9 more, at 59, it
    // is still there; after another 2, at 61, it has gone.
    room.patch({ activeSceneId: idOf('b'), activeSceneSince: Date.now() - 50_000 })
    await vi.advanceTimersByTimeAsync(9_000)
    expect(onScreen()).toBe('b')
    await vi.advanceTimersByTimeAsync(2_000)
    expect(onScreen()).toBe('a')
  })

  // A poll can end in two ways: it leaves the stage, or it stays there with the status 'closed'.
  it.each([[[]], [[element('1', 'poll', { status: 'closed' })]]])(
    'waits for a poll to end: %j',
    async (after) => {
      const { room, onScreen } = await startShow(rule('poll_end', { element_id: idOf('1') }))
      room.patch({ activeElements: [element('1', 'poll')] })
      // Lets the transitions see the poll open first; its end is a change from that state.
      await vi.advanceTimersByTimeAsync(0)
      expect(onScreen()).toBe('a')
      room.patch({ activeElements: after })
      await vi.advanceTimersByTimeAsync(0)
      expect(onScreen()).toBe('b')
    },
  )
})
