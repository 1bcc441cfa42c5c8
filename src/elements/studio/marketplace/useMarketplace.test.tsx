/*
 * Runs the real hook and library store against a fake API, to check what is sent, told and
 * reloaded when an install breaks off.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ElementLibraryStore, type LibrarySource } from '../../library/ElementLibraryStore'
import { useMarketplace } from './useMarketplace'

it('installs once for two presses; a failure half way is told, shown in the room and not noted as installed', async () => {
  // The failed install is logged as an error; the mock keeps that out of the test's output.
  vi.spyOn(logger, 'error').mockReturnValue()
  const toasts = collectToasts()
  // Three templates, so that a failure at the second leaves a third that must not be sent.
  const templates = ['One', 'Two', 'Three'].map((name) => ({
    id: name,
    name,
    pack_id: 'pack',
    overlay_type: 'timer',
  }))
  // The first element is created and the second is refused.
  const answers = [{ id: 'first' }, refusal(400)]
  const sent = fakeApi({
    'GET /auth/profile': () => ({ user: { id: 'me' } }),
    'GET /entities/overlay-pack': () => [],
    'GET /entities/overlay-template': () => templates,
    'POST /entities/element-folder': () => ({ id: 'folder' }),
    'POST /entities/element': () => answers.shift() ?? {},
  })
  const load = vi.fn<LibrarySource['load']>().mockResolvedValue({ folders: [], elements: [] })
  const store = new ElementLibraryStore({ load, access: 'editor' })
  const { result } = renderHook(() => useMarketplace(store), {
    wrapper: WithQueries,
  })
  const install = () => result.current.install.run({ id: 'pack', name: 'Pack' })
  // Both calls start before a render can disable a button, so the action itself has to drop the
  // second.
  await act(() => Promise.all([install(), install()]))
  // The array must match in length too: one folder, two elements, no third, and no profile update.
  expect(sent.filter(({ method }) => method !== 'GET').map(({ body }) => body)).toMatchObject([
    { name: 'Pack', color: '#6E3FF3' },
    { name: 'One', folder_id: 'folder', data: { template_id: 'One', config: {} } },
    { name: 'Two' },
  ])
  // The single load is the reload after the failure.
  expect([toasts.titles(), load.mock.calls.length]).toEqual([['Could not install this pack'], 1])
})
