/*
 * Runs the device picker and the camera background in one component that draws nothing, and
 * publishes both. The pair goes into a live value found by studio, which stays null until the
 * first layout effect has run. The engine inputs get only the background's choice, readiness and
 * revision.
 */
import { useLayoutEffect } from 'react'
import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { createLive } from '@/lib/live/Live'
import { useAccountStudioSettings } from '@/realtime/local-media/devices/memory/useAccountStudioSettings'
import type { DevicePicker } from '@/realtime/local-media/devices/picker/DevicePicker'
import { useDevicePicker } from '@/realtime/local-media/devices/picker/useDevicePicker'
import { useCameraBackground } from '@/realtime/local-media/effects/useCameraBackground'
import { studioPart } from '../../state/studioPart'
import { useStudio, useStudioRole } from '../../state/useStudio'

/** The page's device picker and camera background, for the menus and the settings dialog. */
export const devicesOf = studioPart(() =>
  createLive<{ picker: DevicePicker; background: RoomBackground } | null>(null),
)

/** Holds what the person has chosen of devices, settings and background, and hands it to the session. */
export function StudioDevices() {
  const studio = useStudio()
  const { canPublish } = useStudioRole()
  const { user, room } = studio.entry.get()
  const { changeMicrophone, changeCamera } = studio.media.get()
  useAccountStudioSettings(user)
  // Someone who may not publish is offered speakers only.
  const picker = useDevicePicker({ user, speakersOnly: !canPublish, changeMicrophone, changeCamera })
  const background = useCameraBackground({
    roomId: room.key,
    roomSettings: room.record,
    currentUser: user,
    enabled: canPublish,
    adoptHandoff: true,
  })
  const { choice, ready, revision } = background
  // Layout effects run before the passive effects of the same commit, so those already find the
  // new background in the engine inputs. The dependencies keep other renders from patching them.
  useLayoutEffect(
    () => studio.engineInputs.patch({ background: { choice, ready, revision } }),
    [studio, choice, ready, revision],
  )
  // Picker and background are set together after every render, so a reader finds either null or
  // both from the same render.
  useLayoutEffect(() => devicesOf(studio).set({ picker, background }))
  return null
}
