/*
 * Checks how a host's new session takes over the layout and host controls of a room preset. Each
 * test calls `start`, which fakes the server and the room, applies the preset without waiting for
 * it, and hands back the recorded requests and emits. The preset comes from the address if it
 * names one, else from the room's default. Real timers run here, so the tests poll or wait one
 * turn before they look.
 */
import { expect, it, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS } from '@protocol/room/records'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { createTestStudio } from '../../testing/createTestStudio'
import { applyStartingPreset } from './applyStartingPreset'

/**
 * The fake server answers 404 for this id, so the default preset points to a brand kit that no
 * longer exists.
 */
const DELETED_KIT = 'a'.repeat(24)

const PRESETS = [
  {
    id: 'own',
    brand_kit_id: DELETED_KIT,
    layout: 'focus',
    core_features: { live_captions: false, recording: true },
    permissions: {
      chat_permissions: 'hosts_only',
      who_can_see_participants: 'host_only',
      who_can_unmute: 'host_and_cohosts',
    },
    advanced_settings: { max_participants: 4, mute_on_entry: true },
  },
  {
    id: 'launched',
    layout: 'speaker_filmstrip',
    core_features: { waiting_room: true },
    permissions: { recording_permissions: 'host_and_cohosts' },
    advanced_settings: { mute_on_entry: true },
  },
]

/**
 * `layoutVersion` 0 stands for a session nobody has set up yet, and a higher one for a session
 * that already has a layout.
 */
function start(search: string, layoutVersion = 0, recordsByItself = false) {
  const sent = fakeApi({
    'GET /room-presets': () => ({ success: true, data: PRESETS }),
    [`GET /entities/brand-kit/${DELETED_KIT}`]: () => refusal(404),
  })
  const emitStageLayout = vi.fn<MeetingStateValue['emitStageLayout']>(async () => ({ ok: true }))
  const emitHostControlsUpdate = vi.fn<MeetingStateValue['emitHostControlsUpdate']>(async () => ({
    ok: true,
  }))
  const stageLayout = { layoutId: null, version: layoutVersion, setByParticipantId: null, setAt: null }
  const { studio } = createTestStudio({
    as: 'host',
    entry: { search, room: { ...readStudioRoom('demo'), record: { defaultTemplateId: 'own' } } },
    room: {
      emitStageLayout,
      emitHostControlsUpdate,
      stageLayout,
      hostControls: { ...DEFAULT_HOST_CONTROLS, recordsByItself },
    },
  })
  applyStartingPreset(studio, new AbortController().signal)
  return { sent, emitStageLayout, emitHostControlsUpdate }
}

// In the first row `mute_on_entry` comes with a limit on who can unmute and gives `muteAttendees`;
// in the second it stands alone and gives `muteAll`. The second preset names no recording feature,
// so `recordingOff` is expected despite its recording permission, and with no maximum set the
// limit is 100.
it.each([
  [
    '',
    'focus',
    {
      allowGuestChat: false,
      muteAttendees: true,
      peopleListHidden: true,
      recordingByHostOnly: true,
      transcriptionOff: true,
      maxParticipants: 4,
    },
  ],
  [
    '?template=launched',
    'speaker_top',
    { waitingRoomEnabled: true, muteAll: true, recordingOff: true, maxParticipants: 100 },
  ],
])('sets a new session up by its preset (address "%s")', async (search, layout, controls) => {
  const { emitStageLayout, emitHostControlsUpdate } = start(search)
  await vi.waitFor(() => expect(emitStageLayout.mock.calls).toEqual([[layout]]))
  expect(emitHostControlsUpdate.mock.calls).toEqual([[controls]])
})

it('says nothing of a failure when only the brand kit of the preset is gone', async () => {
  const toasts = collectToasts()
  const { sent } = start('')
  await vi.waitFor(() => expect(sent.map(({ path }) => path)).toContain(`/entities/brand-kit/${DELETED_KIT}`))
  // One more turn after the request, so that a toast caused by the 404 would have had time to
  // appear.
  await new Promise((resolve) => setTimeout(resolve))
  expect(toasts.shown).toEqual([])
})

// The same preset gives `recordingOff: true` above. Here the room records by itself, so that
// control must be absent.
it('keeps nobody from recording an event that asks for it', async () => {
  const { emitHostControlsUpdate } = start('?template=launched', 0, true)
  await vi.waitFor(() => expect(emitHostControlsUpdate).toHaveBeenCalled())
  expect(emitHostControlsUpdate.mock.calls[0]?.[0]).not.toHaveProperty('recordingOff')
})

it('leaves a session alone that has been set up, as after a reload', async () => {
  const { sent, emitStageLayout } = start('?template=launched', 1)
  // Nothing is expected to happen, so there is no event to poll for. One turn gives a wrong
  // request the chance to show up.
  await new Promise((resolve) => setTimeout(resolve))
  expect(sent).toEqual([])
  expect(emitStageLayout).not.toHaveBeenCalled()
})
