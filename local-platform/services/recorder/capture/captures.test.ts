import { expect, it } from 'vitest'
import { findObstacle } from './captures'

it.each([
  ['the last place, while nobody else is there', 'ada', ['ada', 'ada', 'ada'], ['ada'], true],
  ['the last place, while others meet', 'ada', ['ada', 'ada', 'ada'], ['ada', 'bob'], false],
  ['the last place, with others who have theirs', 'ada', ['ada', 'ada', 'bob'], ['ada', 'bob'], true],
  ['the last place, as somebody who has none', 'bob', ['ada', 'ada', 'ada'], ['ada', 'bob', 'cleo'], true],
  ['the last but one, while others meet', 'ada', ['ada', 'ada'], ['ada', 'bob'], true],
  ['one more than there are', 'bob', ['ada', 'ada', 'ada', 'ada'], ['bob'], false],
])('a host gets %s', (_, ownerId, holders, meeting, isGiven) => {
  expect(findObstacle(ownerId, holders, meeting) === null).toBe(isGiven)
})
