/*
 * Checks which address `leaveDoor` opens for a list of candidate paths, one table row per case.
 */
import { expect, it, vi } from 'vitest'
import { leaveDoor } from './leaveDoor'

it.each([
  ['the first path of this site', ['/demo?x=1', '/Dashboard'], '/demo?x=1'],
  ['the next one when the first leads away', ['//evil.example', '/Members'], '/Members'],
  ['the dashboard for a script', ['javascript:alert(1)'], '/Dashboard'],
  ['the dashboard for another site', ['https://evil.example/x'], '/Dashboard'],
  ['the dashboard for a disguised site', [String.raw`/\evil.example`], '/Dashboard'],
  ['the dashboard without any', [undefined, null, 5], '/Dashboard'],
])('goes to %s', (_, paths, destination) => {
  const assign = vi.spyOn(window.location, 'assign').mockReturnValue()
  // Not awaited: the address is assigned before the function's first `await`, so the check can
  // follow at once and skip the five-second wait.
  void leaveDoor(...paths)
  expect(assign).toHaveBeenCalledExactlyOnceWith(destination)
})
