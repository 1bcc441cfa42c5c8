/*
 * Draws nothing and passes the camera background on to two places. The engine inputs receive just
 * the three values that the media options need, while the device record receives the whole
 * background object for menus and dialogs.
 */
import { useLayoutEffect } from 'react'
import { useAccountStudioSettings } from '@/realtime/local-media/devices/memory/useAccountStudioSettings'
import { useCameraBackground } from '@/realtime/local-media/effects/useCameraBackground'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { devicesOf } from './devicesOf'

/** Hands the session the person's settings and background, before it opens a device. */
export function DeviceSettings() {
  const studio = useStudio()
  const { canPublish } = useStudioRole()
  const { user, room } = studio.entry.get()
  useAccountStudioSettings(user)
  const background = useCameraBackground({
    roomId: room.key,
    roomSettings: room.record,
    currentUser: user,
    enabled: canPublish,
    adoptHandoff: true,
  })
  const { choice, ready, revision } = background
  useLayoutEffect(
    () => studio.engineInputs.patch({ background: { choice, ready, revision } }),
    [studio, choice, ready, revision],
  )
  // Without a dependency list this runs after every render, so the record holds the background
  // object of the latest render.
  useLayoutEffect(() => devicesOf(studio).patch({ background }))
  return null
}
