/*
 * Runs the planner on made-up rooms where everybody sends sound and picture, and compares whose
 * media it picks. The helper `plan` supplies a full set of facts, of which a case changes only
 * what matters, and flattens the result into lists of uids. Its returned memory can be fed into
 * another call, which is how the choice of voices is followed over time.
 */
import { expect, it } from 'vitest'
import { DESKTOP_SUBSCRIPTION_BUDGET, PHONE_SUBSCRIPTION_BUDGET } from './budget'
import { planRemoteSubscriptions, type PlanFacts, type ShownStage } from './planner'

const NOW = 1_000_000
const uids = (count: number) => Array.from({ length: count }, (_, index) => String(index + 1))
/**
 * Scores fall by one from 90, so the order of the arguments is the order of loudness.
 */
const speaking = (...loudestFirst: string[]) =>
  new Map(loudestFirst.map((uid, index) => [uid, { score: 90 - index, lastActiveAt: NOW }]))
const PHONE = {
  baselineBudget: PHONE_SUBSCRIPTION_BUDGET,
  device: { isRecorder: false, isPhone: true, isReduced: false },
}

/**
 * `facts` is spread last and replaces whole fields, so a case that changes `device` must give all
 * of it.
 */
function plan(people: number, stage: Partial<ShownStage> = {}, facts: Partial<PlanFacts> = {}) {
  const { desired, hiSet, memory } = planRemoteSubscriptions({
    now: NOW,
    published: new Map(uids(people).map((uid) => [uid, { audio: true, video: true }])),
    stage: {
      visible: null,
      visibleCameraCount: null,
      pinned: new Set(),
      warm: new Set(),
      totalCameraParticipants: people,
      ...stage,
    },
    lastVisibleAt: new Map(),
    speakers: new Map(),
    memory: { rotation: { uids: [], rotatedAt: 0 }, servedAt: new Map(), highSpeaker: null },
    isSpecial: () => false,
    translationVoices: 0,
    baselineBudget: DESKTOP_SUBSCRIPTION_BUDGET,
    galleryBudget: DESKTOP_SUBSCRIPTION_BUDGET,
    videoEnabled: true,
    audioHeld: false,
    device: { isRecorder: false, isPhone: false, isReduced: false },
    ...facts,
  })
  const having = (type: 'audio' | 'video') =>
    [...desired].filter(([, media]) => media[type]).map(([uid]) => uid)
  return { audio: having('audio'), video: having('video'), high: [...hiSet], memory }
}

const first = { visible: new Set(['1']) }

// `toMatchObject` checks only the fields that a case lists, but the arrays must match in order and
// length.
it.each([
  ['before the stage has told, pictures up to the budget', plan(40), { video: uids(36), audio: uids(40) }],
  ['every camera of a small room, in full size', plan(14, first), { video: uids(14), high: uids(14) }],
  [
    'in a larger room only pins and speakers in full size',
    plan(15, { pinned: new Set(['2']) }, { speakers: speaking('3') }),
    { high: ['2', '3'] },
  ],
  [
    'pictures of two speakers off screen',
    plan(40, first, { speakers: speaking('7', '8', '9') }),
    { video: ['1', '7', '8'] },
  ],
  ['no sound while it is held', plan(3, {}, { audioHeld: true }), { audio: [], video: uids(3) }],
  [
    'on a phone one speaker in full size',
    plan(5, {}, { ...PHONE, speakers: speaking('4', '2') }),
    { high: ['4'] },
  ],
  [
    'on a hot phone only what is visible',
    plan(5, first, { ...PHONE, device: { ...PHONE.device, isReduced: true } }),
    { video: ['1'] },
  ],
])('plans %s', (_case, planned, expected) => {
  expect(planned).toMatchObject(expected)
})

it('holds a choice of voices in a full room, then gives the others their turn', () => {
  const stage = { visible: new Set(['50']) }
  const start = plan(50, stage)
  // Being visible, 50 comes first; the other 44 of the 45 places go to 1 to 44 in number order.
  expect(start.audio).toEqual(['50', ...uids(44)])
  expect(plan(50, stage, { memory: start.memory, now: NOW + 14_000 }).audio).toEqual(start.audio)
  // 45 to 49 have never been served, so they now overtake 1 to 44, which carry the stamp of the
  // first plan.
  expect(plan(50, stage, { memory: start.memory, now: NOW + 15_000 }).audio.slice(0, 6)).toEqual([
    '50',
    '45',
    '46',
    '47',
    '48',
    '49',
  ])
})

it('makes room for a speaker, and leaves translation voices their places', () => {
  // 45 places less 5 voices leave 40. The rotation takes 1 to 40, speaker 44 makes it 41, and 40
  // is evicted as the last in priority.
  const { audio } = plan(44, first, { translationVoices: 5, speakers: speaking('44') })
  expect(audio).toHaveLength(40)
  expect(audio).toEqual(expect.arrayContaining(['1', '44']))
})
