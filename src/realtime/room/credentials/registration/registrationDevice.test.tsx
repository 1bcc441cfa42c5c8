/*
 * Checks the device id, the press that asks for a seat back, and the room key of an address, which
 * reach each other through browser storage and the address of the current page. Before each test
 * both storages are emptied and the demo room is opened. The modules are not loaded anew, so the
 * id that the device helper keeps in memory carries over from one test to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openPage } from '@/lib/testing/openPage'
import { REGISTRATION_DEVICE_KEY } from '../entryKeys'
import { getRegistrationDeviceId, registrationDeviceFields } from './registrationDevice'
import {
  beginRegistrationSwitchBack,
  clearRegistrationSwitchBack,
  pendingSwitchBackPress,
} from './registrationSwitchBack'
import { roomKeyOfAddress } from './roomKeyOfAddress'

const SITE = 'http://localhost:3000'

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  openPage(`${SITE}/demo?r=seat`)
})
afterEach(() => void vi.useRealTimers())

test('the device keeps one id, and replaces a damaged one', () => {
  const id = getRegistrationDeviceId()
  expect(id).toMatch(/^[\w-]{32}$/)
  expect(getRegistrationDeviceId()).toBe(id)

  // 22 characters is the shortest id that still counts as whole. One of 21 fails the pattern and
  // gives way to the 32-character id that the page holds in memory.
  const older = 'a'.repeat(22)
  localStorage.setItem(REGISTRATION_DEVICE_KEY, older)
  expect(getRegistrationDeviceId()).toBe(older)
  localStorage.setItem(REGISTRATION_DEVICE_KEY, 'a'.repeat(21))
  expect(getRegistrationDeviceId()).toHaveLength(32)
})

test('a browser without storage has one id as long as the page lives', () => {
  vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new Error('Blocked')
  })
  expect(getRegistrationDeviceId()).toHaveLength(32)
  expect(getRegistrationDeviceId()).toBe(getRegistrationDeviceId())
})

test('asks for the seat when the address or a press says so', () => {
  const registrationDevice = getRegistrationDeviceId()
  expect(registrationDeviceFields('seat')).toEqual({ registrationDevice })
  // The query decodes to " here ", and trimming leaves "here".
  openPage(`${SITE}/demo?r=seat&switch=%20here%20`)
  expect(registrationDeviceFields('seat')).toEqual({ registrationDevice, registrationSwitch: 'here' })
})

test('a press for the seat holds for its room and registration, for ten minutes', () => {
  vi.useFakeTimers()
  // The press is noted for room "demo", since the path is lowercased, so it matches the open page
  // /demo.
  beginRegistrationSwitchBack(`${SITE}/webinar/Demo?r=seat`)
  expect(registrationDeviceFields(' seat ').registrationSwitchBack).toMatch(/^[\w-]{32}$/)
  // Another registration or another room gets nothing, but the record stays, so the press applies
  // again once the page is back at its room.
  expect(pendingSwitchBackPress('another seat')).toBe('')
  openPage(`${SITE}/other-room`)
  expect(pendingSwitchBackPress('seat')).toBe('')
  openPage(`${SITE}/viewer?room=demo`)
  expect(pendingSwitchBackPress('seat')).not.toBe('')

  // The end must lie strictly after the present, so at exactly 600,000 ms the press is over, and
  // reading it also removes the record.
  vi.advanceTimersByTime(600_000)
  expect(pendingSwitchBackPress('seat')).toBe('')
  expect(sessionStorage).toHaveLength(0)

  beginRegistrationSwitchBack(`${SITE}/demo?r=seat`)
  clearRegistrationSwitchBack()
  expect(pendingSwitchBackPress('seat')).toBe('')
})

// A blank parameter is passed over for the next one, and a segment that cannot be decoded is used
// as written, in lower case.
test.each([
  ['/webinar/Spring%20Show', 'spring show'],
  ['/Demo', 'demo'],
  ['/viewer', ''],
  ['/ExitPage', ''],
  ['/webinar', ''],
  ['/demo/settings', ''],
  ['/webinar/one?room=Two', 'two'],
  ['/viewer?room=%20&meetingId=Three', 'three'],
  ['/%E0%A4%A', '%e0%a4%a'],
])('%s leads to the room "%s"', (address, room) => {
  expect(roomKeyOfAddress(SITE + address)).toBe(room)
})
