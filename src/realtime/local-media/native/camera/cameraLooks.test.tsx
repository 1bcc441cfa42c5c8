/*
 * Runs one story through a freshly loaded looks module with a fake phone bridge: an overtaken
 * wish, a picture that cannot load, a warm phone and a refused color. The steps build on each
 * other's state, so their order matters.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

vi.mock('@/lib/settings/features', () => ({ isBuildFeatureEnabled: () => true }))
// Every picture fails to load, which forces the plain cover.
vi.mock('../../effects/backgroundMedia', () => ({
  loadBackgroundMedia: () => Promise.reject(new Error('Gone')),
}))
afterEach(() => vi.unstubAllGlobals())

it('covers the room while a picture loads, keeps only that cover when hot, and says when the phone refuses', async () => {
  const setVideoEffects = vi.fn<(effects: object) => unknown>()
  enterPhoneApp('android', { NativeMeeting: { setVideoEffects } })
  // The module keeps its look in module variables, so it is imported anew after the fake phone
  // exists.
  vi.resetModules()
  const { applyCameraLook, setNativeCameraThermalLevel } = await import('./cameraLooks')
  const cover = { background: 'color', color: 0x334155 }

  const overtaken = applyCameraLook(null)
  const { warning } = await applyCameraLook({ mode: 'image', type: 'image', url: '/a.jpg' }, { beauty: 50 })
  expect(warning).toMatch(/plain backdrop/)
  expect(await overtaken).toEqual({ warning })
  expect(setVideoEffects.mock.calls).toMatchObject([
    [cover],
    [{ ...cover, beauty: { smoothnessLevel: 0.4 } }],
  ])

  setNativeCameraThermalLevel(1)
  expect(setVideoEffects.mock.lastCall).toMatchObject([{ ...cover, beauty: null }])

  setVideoEffects.mockRejectedValueOnce(new Error('Video effects failed'))
  expect((await applyCameraLook({ mode: 'color', color: '#ff0000' })).warning).toMatch(/did not start/)
  // Neither the overtaken empty wish nor the refusal may uncover the room.
  expect(setVideoEffects).not.toHaveBeenCalledWith(expect.objectContaining({ background: 'none' }))
})
