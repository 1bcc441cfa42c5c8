/*
 * Checks how single changes alter a list of elements and which recorded changes are replayed over
 * a list from the room. List results are compared by id and order, merged fields by partial match.
 */
import { expect, it } from 'vitest'
import type { StageElement } from '@protocol/room/records'
import { changeElementList, replayChanges, type ElementChange } from './elementChanges'

const element = (id: string, type: string, data: Record<string, unknown> = {}): StageElement => ({
  id,
  type,
  data,
})
const poll = element('p1', 'poll')
const ids = (elements: readonly StageElement[]) => elements.map(({ id }) => id)

// Each case adds to a list that holds just the poll `p1`. The second shows that the type decides,
// not the id: `p2` pushes out `p1`.
it.each<[string, ElementChange, string[]]>([
  [
    'of another type stands beside it',
    { kind: 'add', element: element('t1', 'timer'), revision: 1 },
    ['p1', 't1'],
  ],
  ['of its type takes its place', { kind: 'add', element: element('p2', 'poll'), revision: 1 }, ['p2']],
  [
    'that replaces all is alone',
    { kind: 'add', element: element('t1', 'timer'), isReplacing: true, revision: 1 },
    ['t1'],
  ],
])('an element %s', (_what, change, expected) => {
  expect(ids(changeElementList([poll], change))).toEqual(expected)
})

it('merges what runs into the data, and settings into the configuration', () => {
  const running = changeElementList([element('v', 'video', { url: 'a' })], {
    kind: 'data',
    elementId: 'v',
    values: { _videoRuntime: { isPlaying: true } },
    revision: null,
  })
  expect(running).toMatchObject([{ data: { url: 'a', _videoRuntime: { isPlaying: true } } }])
  // Builds on the previous result, so it also proves that a settings change leaves the data alone.
  expect(
    changeElementList(running, { kind: 'config', elementId: 'v', values: { size: 2 }, revision: null }),
  ).toMatchObject([{ data: { url: 'a' }, config: { size: 2 } }])
})

it('plays over a list only the changes that the list lacks', () => {
  const changes: ElementChange[] = [
    { kind: 'remove', elementId: 'p1', revision: 4 },
    { kind: 'add', element: element('t1', 'timer'), revision: 6 },
    { kind: 'add', element: element('x', 'countdown'), revision: null },
  ]
  // The list has revision 5, so it already includes the removal (4). The poll in it was added
  // again.
  expect(ids(replayChanges([poll], changes, 5))).toEqual(['p1', 't1'])
  // Without a list revision nothing can be ruled out, so all three changes run: the poll goes, and
  // the timer and the unnumbered countdown are added.
  expect(ids(replayChanges([poll], changes, null))).toEqual(['t1', 'x'])
})
