/*
 * Pins down how elements are normalized, matched and replaced, and what keeps playing when a
 * snapshot or a repeated element arrives. Tables of inputs and expected results call the functions
 * directly, with no room or page around them. The later groups build on the earlier ones: what
 * outlives a snapshot also depends on which elements replace each other.
 */
import { describe, expect, it } from 'vitest'
import { carryVideoRuntime, keepLiveSoundEffects, soundEffectKey } from './liveElements'
import { elementMatchesIdOrType, normalizeStageElement, stageElementsMatch } from './stageElements'

describe('one form for elements', () => {
  // In the first row `b` ends as 2 because data overrides settings, and the folder found inside
  // data is lifted to both folder fields. In the second, 'no page' does not pass as an address, so
  // the link takes its place.
  it.each<[string, object, object]>([
    [
      'gathers settings, folder and sound type from wherever they stand',
      {
        _id: ' 7 ',
        type: 'sfx',
        settings: { a: 1, b: 1 },
        data: { b: 2, folderId: 'f' },
        soundType: 'trigger',
      },
      {
        id: '7',
        type: 'sound_effect',
        folder_id: 'f',
        folderId: 'f',
        data: { a: 1, b: 2, sound_type: 'trigger' },
      },
    ],
    [
      'gives a web page the address of its link',
      { type: 'website', data: { url: 'no page', link: 'example.com/a' } },
      { type: 'web_overlay', data: { url: 'https://example.com/a' } },
    ],
    [
      'survives anything',
      { type: 'other', data: 'text', settings: [] },
      { type: 'other', data: {}, folderId: null },
    ],
    ['has a text as type, or none', { type: ['poll'] }, { type: undefined }],
  ])('%s', (_rule, element, expected) => {
    // Matches a subset: what a row leaves out, such as the `settings` that stay on the element, is
    // not checked.
    expect(normalizeStageElement(element)).toMatchObject(expected)
  })

  it('leaves what is no record alone', () => {
    expect([null, 'x', 3].map((value: unknown) => normalizeStageElement(value))).toEqual([null, 'x', 3])
  })
})

// A shared type is enough even when the ids differ, while two elements with neither id nor type do
// not match.
it.each([
  [{ id: 1 }, { id: '1' }, true],
  [{ id: 1 }, '1', true],
  [{ id: 1, type: 'timer' }, { id: 2, type: 'timer' }, true],
  [{ id: 1, type: 'timer' }, { id: 2, type: 'poll' }, false],
  [{}, {}, false],
])('%j takes the place of %j: %s', (element, other, expected) => {
  expect(stageElementsMatch(element, other)).toBe(expected)
})

// The types agree in both calls, yet id 'b' leaves timer 'a' standing; the type decides only once
// the id is null.
it('removes by id alone when there is one', () => {
  const timer = { id: 'a', type: 'timer' }
  expect(elementMatchesIdOrType(timer, 'b', 'timer')).toBe(false)
  expect(elementMatchesIdOrType(timer, null, 'timer')).toBe(true)
})

describe('what runs on stage', () => {
  const cheer = { id: 's1', type: 'audio', data: { sound_type: 'Trigger', file_url: 'a.mp3' } }

  // The key falls back from the id to the file and then to a fixed word, and letter case does not
  // matter.
  it.each([
    [cheer, 'audio:s1'],
    [{ ...cheer, id: '' }, 'audio:a.mp3'],
    [{ type: 'Sound_Effect' }, 'sound_effect:singleton'],
    [{ id: 's1', type: 'audio', data: { category: 'music' } }, null],
  ])('the sound effect %j is %j', (element, expected) => {
    expect(soundEffectKey(element)).toBe(expected)
  })

  it('a sound effect that plays outlives a snapshot without it', () => {
    const snapshot = [
      { id: 'm', type: 'audio', data: {} },
      { id: 't', type: 'timer', data: {} },
    ]
    expect(keepLiveSoundEffects(snapshot, [cheer], new Set())).toEqual(snapshot)
    // The cheer is put last, and 'm' goes although its id differs, because both are of type audio.
    expect(keepLiveSoundEffects(snapshot, [cheer], new Set(['audio:s1']))).toEqual([snapshot[1], cheer])
  })

  const video = (file: string, _videoRuntime?: object) => ({
    id: 'v',
    type: 'video',
    data: { file_url: file, _videoRuntime },
  })

  // Runtimes are merged with the incoming fields on top, so currentTime 9 is carried over while
  // isPlaying turns false. With another file even the incoming runtime is dropped.
  it.each([
    ['the same file plays on', video('a'), { currentTime: 9, isPlaying: true }],
    ['what is new wins', video('a', { isPlaying: false }), { currentTime: 9, isPlaying: false }],
    ['another file starts anew', video('b', { isPlaying: false }), undefined],
    ['another element is not touched', { ...video('a'), id: 'w' }, undefined],
  ])('a video shown again: %s', (_rule, incoming, expected) => {
    const shown = video('a', { currentTime: 9, isPlaying: true })
    expect(carryVideoRuntime(shown, incoming).data._videoRuntime).toEqual(expected)
  })

  it('a sound whose file was replaced starts anew, and plays on after any other edit', () => {
    const sound = (file: string) => ({
      id: 'a',
      type: 'audio',
      data: { file_url: file, _audioRuntime: { isPlaying: true, currentTime: 180 } },
    })
    // Only the runtime goes when the file changes; with the same file the incoming element keeps
    // its own.
    expect(carryVideoRuntime(sound('old.mp3'), sound('new.mp3')).data).toEqual({ file_url: 'new.mp3' })
    expect(carryVideoRuntime(sound('old.mp3'), sound('old.mp3'))).toEqual(sound('old.mp3'))
  })
})
