/*
 * Checks the preset rules and the preset file directly, and the presets page through what a user
 * sees and clicks. Failures are made by operations that reject, and the tests then look for the
 * error's own message in the page or in a toast. The download and the API are replaced, so a test
 * reads what would have been saved or sent from the recorded calls.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { createBlankRoomPreset, normalizeRoomPreset, presetContentOf } from '@protocol/presets/roomPreset'
import { ReadOnlyScope } from '@/components/read-only/ReadOnlyScope'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi } from '@/lib/testing/fakeApi'
import { exportRoomPreset, readRoomPresetFile } from './presetFile'
import { applyCategoryDefaults, LONGEST_PRESET_NAME, makeCopyName } from './presetRules'
import { RoomPresetsPage, type RoomPresetsPageProps } from './RoomPresetsPage'
import type { PresetOperations } from './usePresetActions'

// Vitest moves this above the imports and turns the exports into recording functions, so an export
// saves nothing and its arguments can be read back.
vi.mock('@/lib/platform/downloadBlob')

// Both taken names count trimmed, so "Standup" goes on to number 2. Repeated suffixes are stripped
// in any case, and a name that is nothing but a suffix becomes "Untitled". " (Copy)" has 7
// characters, which leaves 93 of the 100 for the name.
it.each([
  ['Standup', 'Standup (Copy 2)'],
  ['Standup (copy 3) (Copy)', 'Standup (Copy 2)'],
  [' (Copy) ', 'Untitled (Copy)'],
  ['s'.repeat(LONGEST_PRESET_NAME), `${'s'.repeat(93)} (Copy)`],
])('names a copy of "%s"', (name, copy) =>
  expect(makeCopyName(name, [{ name: 'Standup' }, { name: 'Standup (Copy) ' }])).toBe(copy),
)

it("writes a category's defaults over a draft, and keeps what they don't name", () => {
  // `polls` stays on because the category's defaults don't name it, while `recording` is named
  // there and is switched off.
  const draft = presetContentOf({ name: 'Clinic', core_features: { polls: true, recording: true } })
  expect(applyCategoryDefaults(draft, 'office_hours')).toMatchObject({
    name: 'Clinic',
    layout: 'speaker_filmstrip',
    core_features: { polls: true, recording: false, waiting_room: true },
    advanced_settings: { max_participants: 4 },
  })
})

describe('the preset file', () => {
  // The version is 1 unless a case gives another, so a case about the content gets past the
  // version check.
  const fileOf = (preset: unknown, halvoPresetVersion: unknown = 1) =>
    JSON.stringify({ halvoPresetVersion, preset })

  // The order of the checks shows here too: "{}" in a .txt file is refused for its name, and
  // version 2 is reported although that preset has no name either. An upper-case extension passes,
  // so "a.JSON" fails on its content.
  it.each([
    ['a.json.txt', '{}', 'Please select a .json file.'],
    ['a.JSON', '{', 'That file is not valid JSON.'],
    ['a.json', 'null', "This doesn't look like an Halvo preset file."],
    ['a.json', fileOf({}, 2), 'Unsupported preset version "2". This Halvo Studio expects version 1.'],
    ['a.json', fileOf({ name: ' ' }), 'Preset is missing a name.'],
    ['a.json', fileOf({ name: 'A', category: 'party' }), 'Preset has an unknown room type "party".'],
  ])('refuses %s holding %s', (name, json, message) =>
    expect(readRoomPresetFile(new File([json], name))).rejects.toThrow(message),
  )

  // A table that is null and a permission of the wrong type both fall back to the blank preset's
  // values, while `id` and `is_default` are dropped.
  it('fills the gaps of a bare preset, and leaves its identity behind', async () => {
    const bare = {
      id: 'p',
      is_default: true,
      name: 'A',
      category: 'sales',
      core_features: null,
      permissions: { who_can_share: 3 },
    }
    expect(await readRoomPresetFile(new File([fileOf(bare)], 'a.json'))).toEqual({
      ...createBlankRoomPreset(),
      name: 'A',
      category: 'sales',
    })
  })

  it('reads what it wrote', async () => {
    const content = applyCategoryDefaults(createBlankRoomPreset(), 'podcast')
    // The id goes into the export on purpose: the content read back must equal the one without it.
    exportRoomPreset({ ...content, id: 'p' })
    const [blob = '', name = ''] = vi.mocked(downloadBlob).mock.lastCall ?? []
    expect(await readRoomPresetFile(new File([blob], name))).toEqual(content)
  })
})

describe('the presets page', () => {
  // Without this, the page of the previous test would stay in the document and the queries would
  // find its buttons too.
  afterEach(cleanup)

  // As an older client may have stored it: without any of its tables.
  const BARE = { _id: 'p', name: 'Standup', category: 'gone' }
  // The router is needed because `usePresetActions` calls `useNavigate`, which throws outside of
  // one.
  const page = (props: RoomPresetsPageProps) => (
    <MemoryRouter>
      <RoomPresetsPage templates={[BARE]} {...props} />
    </MemoryRouter>
  )
  // Waits for the button, so it also works for one that appears only after a request.
  const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
  const pick = async (name: string) => {
    await press('Preset actions for Standup')
    await userEvent.click(screen.getByRole('menuitem', { name }))
  }
  // A function, so that each call makes its own rejection; one made in advance would be reported
  // as unhandled before anything caught it.
  const refuse = () => Promise.reject(new Error('The disk is full.'))

  it('edits a preset that lacks its tables, and keeps the editor open when saving fails', async () => {
    render(page({ onUpdate: refuse }))
    await press('Edit')
    // Typing goes on at the end of "Standup", and Enter submits the form.
    await userEvent.type(screen.getByLabelText('Preset name'), ' 2{Enter}')
    await screen.findByText('The disk is full.')
    expect(screen.getByLabelText<HTMLInputElement>('Preset name').value).toBe('Standup 2')
  })

  it('says why the default could not be changed', async () => {
    const toasts = collectToasts()
    render(page({ onSetDefault: refuse }))
    await pick('Set as default')
    await waitFor(() =>
      expect(toasts.shown).toMatchObject([
        { title: 'Could not change the default preset', description: 'The disk is full.', isError: true },
      ]),
    )
  })

  it('stores only the chosen suggestions over the preset', async () => {
    // Three suggestions come back, but the page is to count two.
    const suggestions = [
      { feature: 'Q&A', enabled: true },
      { feature: 'chat', enabled: false },
      { feature: 'lasers', enabled: true },
    ]
    fakeApi({ 'POST /integrations/invoke-llm': () => ({ response: JSON.stringify({ suggestions }) }) })
    const onUpdate = vi.fn<NonNullable<PresetOperations['onUpdate']>>(async () => {})
    render(page({ onUpdate }))
    await pick('AI suggestions')
    await press('Analyze & Suggest')
    await screen.findByText('2 Optimizations Found')
    await press('Enable Q&A')
    await press('Apply 1 Selected')
    // Comparing the whole list of calls also proves that there was just one. The id comes from
    // `_id`, `chat` stays as it was because only Q&A was chosen, and the last argument is the
    // preset as it was opened.
    expect(onUpdate.mock.calls).toEqual([
      ['p', normalizeRoomPreset({ ...BARE, core_features: { q_and_a: true } }), normalizeRoomPreset(BARE)],
    ])
  })

  it('offers no change where it may only show', () => {
    // The operations are passed in, so a missing button is due to the scope and not to a missing
    // operation.
    render(
      <ReadOnlyScope>{page({ onCreate: refuse, onUpdate: refuse, onTrackLaunch: refuse })}</ReadOnlyScope>,
    )
    expect(screen.queryByRole('button', { name: /^(Edit|Launch|New preset|Import)$/ })).toBeNull()
  })
})
