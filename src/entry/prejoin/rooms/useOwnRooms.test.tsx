/*
 * Checks through a faked rooms request that useOwnRooms drops rooms of another account before it
 * chooses the first one.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { useOwnRooms } from './useOwnRooms'

test("nobody's own meeting begins in a room that somebody else has invited them to run", async () => {
  const room = (name: string, account_id?: string) => ({ id: name, name, account_id })
  // The foreign room stands first and no room has a createdBy, so without the filter the fallback
  // to the first entry would pick it.
  const rooms = [room('trap', 'eve'), room('mine', 'me'), room('older')]
  fakeApi({ 'GET /rooms': () => ({ data: rooms }) })
  const user = { id: 'me', accountId: 'me' }
  const { result } = renderHook(() => useOwnRooms(user), { wrapper: WithQueries })
  await waitFor(() => expect(result.current.picked?.name).toBe('mine'))
  // A room without an account_id is kept as the host's own.
  expect(result.current.rooms.map(({ name }) => name)).toEqual(['mine', 'older'])
})
