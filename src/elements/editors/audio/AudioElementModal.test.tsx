/*
 * Walks through the sound effect form as a host would: it may type a name, picks two built-in
 * sounds in turn, goes on to the last step and checks the payload that reaches onSave.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import AudioElementModal from './AudioElementModal'

afterEach(cleanup)

it.each([
  ['', 'Swoosh'],
  ['My cue', 'My cue'],
])('takes a built-in sound effect, whose name gives way to one that was typed (%j)', async (typed, name) => {
  const onSave = vi.fn<(payload: object) => Promise<void>>(async () => {})
  fakeApi({ '*': () => [] })
  render(
    <WithQueries>
      <AudioElementModal
        kind="sound_effect"
        value={null}
        elementId={null}
        isSaving={false}
        folders={[{ id: 'f', name: 'Show' }]}
        currentFolder={{ id: 'f', name: 'Show' }}
        initialBrandKitId={null}
        onSave={onSave}
        onClose={() => {}}
      />
    </WithQueries>,
  )
  const press = (button: RegExp) => act(async () => screen.getByRole('button', { name: button }).click())
  // In the empty case the field is left untouched, so the name can come only from the picked
  // sound.
  if (typed) fireEvent.change(screen.getByLabelText(/^Sound Effect Name/), { target: { value: typed } })
  // The second pick shows that a name taken from a sound does not count as typed: Drum Roll gives
  // way to Swoosh, while My cue survives both.
  await press(/^Drum Roll/)
  await press(/^Swoosh/)
  await press(/^Next/)
  await press(/^(Create|Save)/)
  expect(onSave.mock.lastCall?.[0]).toMatchObject({
    name,
    src_type: 'preset',
    file_url: '/sounds/swoosh.mp3',
    duration: 1,
    sound_type: 'trigger',
  })
})
