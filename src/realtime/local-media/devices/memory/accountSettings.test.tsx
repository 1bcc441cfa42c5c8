/*
 * Checks that the account's studio settings survive both a failed save and a change made
 * elsewhere. A fake profile endpoint keeps the stored record; a direct save and the hook's own
 * save both write to it, and the test then compares the merged result.
 */
import { cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { toAccountBackground } from '@/components/backgrounds/backgroundRecords'
import { BACKGROUND_SWATCHES } from '@/components/backgrounds/catalog'
import { setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import {
  saveAccountStudioSettings,
  useAccountStudioSettings,
  withChangedSettings,
} from './useAccountStudioSettings'

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test("what another device has stored in the account stays, and this page's next room has what was chosen here", async () => {
  const user = { id: 'ada', studioSettings: { settingsVersion: 4, mirrorVideo: true, muteOnJoin: false } }
  // The server already holds muteOnJoin true, while the profile this page loaded still says false.
  let stored: AnyRecord = { ...user.studioSettings, muteOnJoin: true }
  let isOffline = true
  setAuthToken(tokenOf('ada'))
  fakeApi({
    'GET /auth/profile': () => (isOffline ? refusal(503) : { data: { id: 'ada', studioSettings: stored } }),
    'PATCH /auth/profile': ({ body }) => {
      stored = (body as { studioSettings: AnyRecord }).studioSettings
      return { data: { id: 'ada', studioSettings: stored } }
    },
  })
  const page = renderHook(() => useAccountStudioSettings(user))
  const background = toAccountBackground(BACKGROUND_SWATCHES[0])
  await expect(saveAccountStudioSettings(user, background)).rejects.toThrow()
  // The failed save leaves the background among this page's changes, so it shows here before the
  // server has it.
  expect(withChangedSettings(user)).toMatchObject({ studioSettings: background })

  isOffline = false
  updateStudioSettings({ mirrorVideo: false })
  // Unmounting saves a pending change at once instead of waiting for the 600 ms timer.
  page.unmount()
  await vi.waitFor(() =>
    expect(stored).toMatchObject({ mirrorVideo: false, muteOnJoin: true, ...background }),
  )
})
