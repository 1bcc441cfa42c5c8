/*
 * Checks clock texts, scene presets, built-in sound files, the generated sound store and reopen
 * alerts, mostly through plain calls; the store test also writes to `localStorage`.
 */
import { existsSync } from 'node:fs'
import { expect, it } from 'vitest'
import { formatElapsedClock } from '../time/formats'
import { sceneLayoutPreset } from './sceneLayouts'
import {
  BUILT_IN_AMBIENT_SOUNDS,
  BUILT_IN_TRIGGER_SOUNDS,
  readGeneratedSounds,
  saveGeneratedSound,
} from './soundLibrary'
import { observeSpecialistReopen } from './specialistRequest'

it('writes hours only from one hour on', () => {
  // 36,125 seconds are 10 hours, 2 minutes and 5 seconds.
  expect([0, 61, 3_600, 36_125].map(formatElapsedClock)).toEqual(['00:00', '01:01', '1:00:00', '10:02:05'])
})

// "pip" has no entry in the preset map, so it passes through unchanged; without the flag, `main`
// is ignored.
it.each([
  [{ layout_config: { main: 'slides' } }, true, 'screen'],
  [{ layout_config: { main: 'pip' } }, true, 'pip'],
  [{ layout_config: { main: 'slides' } }, false, 'gallery'],
  [{ layout_preset: 'solo', layout_config: { main: 'slides' } }, true, 'solo'],
])('finds the preset of the scene %j', (scene, derivesFromMain, preset) => {
  expect(sceneLayoutPreset(scene, derivesFromMain)).toBe(preset)
})

it('ships the file of every built-in sound', () => {
  const addresses = [...BUILT_IN_AMBIENT_SOUNDS, ...BUILT_IN_TRIGGER_SOUNDS].map(({ url }) => url)
  // The path is relative, so this relies on running from the folder that holds `public`.
  expect(addresses.filter((address) => !existsSync(`public${address}`))).toEqual([])
})

it('keeps generated sounds newest first and once each, also after a corrupted store', () => {
  localStorage.setItem('halvo.generatedSounds', '{')
  // "c" names no file and is not stored; the second "a" replaces the first and moves ahead of "b".
  for (const sound of [{ id: 'a', src: '/a' }, { id: 'b', url: '/b' }, { id: 'c' }, { id: 'a', src: '/a2' }])
    saveGeneratedSound(sound)
  expect(readGeneratedSounds().map(({ file_url }) => file_url)).toEqual(['/a2', '/b'])
})

it('alerts for a reopened request only when it happens before our eyes', () => {
  // The first sight only records count 2 as the baseline; 3 then exceeds it.
  const first = observeSpecialistReopen(null, { handoffId: 'h', reopenCount: 2 }, true)
  const next = observeSpecialistReopen(first.observed, { handoffId: 'h', reopenCount: 3 }, true)
  expect([first.alertKey, next.alertKey]).toEqual([null, 'h:3'])
})
