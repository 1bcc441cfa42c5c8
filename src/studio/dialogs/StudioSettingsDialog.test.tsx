/*
 * Renders the settings dialog on its camera tab and checks that the button for uploading a
 * background depends on the person's standing in the room. The devices are put in place before the
 * render, because the dialog draws nothing without a picker and a background.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { fakeApi } from '@/lib/testing/fakeApi'
import { DevicePicker } from '@/realtime/local-media/devices/picker/DevicePicker'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { devicesOf } from '../media/devices/devicesOf'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import StudioSettingsDialog from './StudioSettingsDialog'

afterEach(cleanup)

it.each([
  ['a co-host', 'admin', 1],
  ['a guest with an account', null, 0],
] as const)('lets %s add pictures to the room only if they run it', async (_, standing, uploads) => {
  fakeApi({ '*': () => [] })
  // The standing is all that differs between the rows: 'admin' expects one upload button, null
  // expects none.
  const room = { ...readStudioRoom('demo'), standing }
  const { studio } = createTestStudio({ entry: { room, user: { id: 'ada' } } })
  const picker = new DevicePicker({ user: null, changeMicrophone: vi.fn(), changeCamera: vi.fn() })
  const background = {
    roomId: 'r',
    supported: true,
    ready: true,
    revision: 0,
    backgrounds: [],
    check: vi.fn(),
  }
  // The cast is needed because the object has only some of the fields of a RoomBackground.
  devicesOf(studio).set({ picker, background: background as unknown as RoomBackground })
  render(
    <StudioContext value={studio}>
      <StudioSettingsDialog isOpen initialTab="camera" onClose={() => {}} />
    </StudioContext>,
  )
  // Waits until the background section is there. Without it, the expected count of 0 would also
  // hold for a dialog that has not drawn its content yet.
  await screen.findByText('Make this room your own.')
  expect(screen.queryAllByText('Upload image')).toHaveLength(uploads)
})
