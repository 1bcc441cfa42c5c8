/*
 * Checks the choice of steps by looking for one telling phrase in each case: computer, iPad,
 * iPhone, in-app browser and phone app.
 */
import { expect, test } from 'vitest'
import { iosBrowserName, permissionSteps, type BlockedDevice, type Surroundings } from './permissionSteps'

/**
 * Each row overrides only what matters to it; an empty override is a Mac with Safari.
 */
const DESK: Surroundings = { userAgent: 'Macintosh Safari', nativePlatform: 'web', isDesktopIpad: false }

// The desktop iPad rows keep the Mac's user agent, so the flag alone has to lead them to the
// iPad's steps.
test.each<[BlockedDevice, Partial<Surroundings>, string]>([
  ['microphone', {}, 'microphone or lock icon'],
  ['microphone', { isDesktopIpad: true }, 'on your iPad'],
  ['camera', { isDesktopIpad: true }, 'on your iPad'],
  ['camera', {}, 'camera icon'],
  ['camera', { userAgent: 'iPhone Safari' }, '<b>Safari</b> > <b>Camera</b>'],
  ['microphone', { userAgent: 'iPhone CriOS/120' }, 'Scroll down to'],
  ['camera', { userAgent: 'iPhone CriOS/120' }, 'Scroll down to'],
  ['camera', { userAgent: 'Android Instagram 300' }, 'Open in browser'],
  ['microphone', { userAgent: 'iPhone [FBAN/FBIOS]' }, 'Open in Safari'],
  ['microphone', { userAgent: 'iPhone', nativePlatform: 'ios' }, "this app's <b>Settings</b>"],
  ['microphone', { nativePlatform: 'android' }, '<b>Permissions</b>'],
  ['camera', { userAgent: 'iPhone', nativePlatform: 'ios' }, "this app's <b>Settings</b>"],
])('a blocked %s with %j is told "%s"', (device, surroundings, words) => {
  // Joining the steps lets the phrase stand in whichever step holds it.
  expect(permissionSteps(device, { ...DESK, ...surroundings }).join('\n')).toContain(words)
})

test('a browser on iOS is named as its settings list it', () => {
  // The first agent holds both marks, which shows that Chrome's must win over Safari's.
  expect(['iPhone CriOS/120 Safari', 'iPhone Safari'].map(iosBrowserName)).toEqual(['Chrome', 'Safari'])
})
