/*
 * Checks how stored settings are read, how the camera's size follows from them, and how languages
 * are named. Records go through `normalizeStudioSettings`, which migrates by version before it
 * fills in defaults; the camera test passes its result on to `cameraLongEdge`. The language test
 * stands apart and relies on the names that the runtime's `Intl` gives.
 */
import { expect, test } from 'vitest'
import { languageDisplayName } from './languageDisplayName'
import { cameraLongEdge, normalizeStudioSettings } from './studioSettings'

// At version 1, suppression that is off alone is dropped and reads as the default, true; with
// automatic gain off too, it stays false.
test.each<[string, object, object]>([
  ['a volume above the range', { inputVolume: '250' }, { inputVolume: 200 }],
  ['a volume below it', { inputVolume: '-3' }, { inputVolume: 0 }],
  ['a volume that is no number', { inputVolume: 'loud' }, { inputVolume: 100 }],
  ['an empty volume', { inputVolume: '' }, { inputVolume: 100 }],
  ['a null volume', { inputVolume: null }, { inputVolume: 100 }],
  ['a profile written loosely', { audioProfile: ' Music ' }, { audioProfile: 'music' }],
  ['an unknown profile', { audioProfile: 'podcast' }, { audioProfile: 'voice' }],
  [
    'a level of version 3',
    { settingsVersion: 3, noiseSuppressionLevel: 'aggressive' },
    { noiseSuppressionLevel: 'soft' },
  ],
  [
    'a level of version 4',
    { settingsVersion: 4, noiseSuppressionLevel: 'aggressive' },
    { noiseSuppressionLevel: 'aggressive' },
  ],
  [
    'automatic gain off before version 1',
    { autoAdjustMic: false },
    { autoAdjustMic: true, settingsVersion: 4 },
  ],
  [
    'suppression off before version 2',
    { settingsVersion: 1, noiseSuppression: false },
    { noiseSuppression: true },
  ],
  [
    'both off before version 2',
    { settingsVersion: 1, noiseSuppression: false, autoAdjustMic: false },
    { noiseSuppression: false },
  ],
  ['a wrapped record', { settings: { mirrorVideo: false } }, { mirrorVideo: false }],
])('stored settings: %s', (_case, stored, read) => {
  // Compares only the fields that a row names.
  expect(normalizeStudioSettings(stored)).toMatchObject(read)
})

test('without HD video the camera stays at 720p or below', () => {
  const edge = (cameraResolution: string, hdVideo: boolean) =>
    cameraLongEdge(normalizeStudioSettings({ cameraResolution, hdVideo }))
  // Without HD, 1080p gives min(1920, 1280) = 1280, while 854 is already below that limit.
  expect([edge('1080p', true), edge('1080p', false), edge('480p', false)]).toEqual([1920, 1280, 854])
})

test('languages are named in the language of the interface', () => {
  expect(languageDisplayName('zh-CN', 'Chinese', 'es')).toBe('Chino simplificado')
  // The space makes this an invalid language tag, so `Intl.DisplayNames` throws and the fallback
  // is returned.
  expect(languageDisplayName('multi language', 'Mixed', 'es')).toBe('Mixed')
})
