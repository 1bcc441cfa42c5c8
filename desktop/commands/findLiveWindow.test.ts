/*
 * Checks which live window is chosen for a requested path, including the order of the rules and
 * the targets that are refused.
 */
import { expect, test } from 'vitest'
import { findLiveWindow } from './findLiveWindow'

const ORIGIN = 'halvo-studio://app'
/**
 * Rows hold bare paths: the origin is put before each live path and cut off the result again.
 */
const find = (target: unknown, ...live: string[]) =>
  findLiveWindow(
    live.map((path) => ({ contents: { getURL: () => ORIGIN + path } })),
    target,
    ORIGIN,
  )
    ?.contents.getURL()
    .slice(ORIGIN.length) ?? null

// In the second row the first window matches only by room and the second exactly, so the later
// window must win.
test.each([
  ['the same address', '/demo/', ['/other', '/demo'], '/demo'],
  [
    'the same address before a weaker match',
    '/Studio?roomId=a',
    ['/studio?roomId=a', '/Studio?roomId=a'],
    '/Studio?roomId=a',
  ],
  [
    'the same room in another spelling',
    '/Studio?roomId=abc',
    ['/studio?roomId=abc&x=1'],
    '/studio?roomId=abc&x=1',
  ],
  ['another room', '/Studio?roomId=abc', ['/Studio?roomId=xyz'], null],
  ['the same path with another query', '/demo', ['/demo?name=Ada'], '/demo?name=Ada'],
  ['a room name in other letter case is another room', '/demo', ['/Demo?x=1'], null],
  ['the studio without a room', '/Studio', ['/Studio?x=1'], null],
  ['another site', '//evil.example/demo', ['/demo'], null],
  ['no path', 'demo', ['/demo'], null],
  ['no text', { path: '/demo' }, ['/demo'], null],
])('%s', (_, target, live, found) => {
  expect(find(target, ...live)).toBe(found)
})
