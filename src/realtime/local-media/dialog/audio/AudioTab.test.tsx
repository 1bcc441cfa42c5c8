/*
 * Renders the audio tab under two user agents and checks that the input volume row appears on a
 * computer but not on a phone.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { DevicePicker } from '../../devices/picker/DevicePicker'
import { fakeDevices, microphone } from '../../devices/testing/fakeDevices'
import { AudioTab } from './AudioTab'

beforeEach(() => {
  fakeDevices(microphone('built-in'))
  fakeApi({ '*': () => ({}) })
})
// A tab left in the document would spoil the next case: the computer's row would be counted where
// the phone expects 0.
afterEach(cleanup)

it.each([
  ['a computer', 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/130.0.0.0', 1],
  ['a phone, which sends its microphone as loud as it is', 'Mozilla/5.0 (Linux; Android 15) Mobile', 0],
])('offers the volume of the microphone where it changes something: %s', (_case, userAgent, sliders) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent)
  const picker = new DevicePicker({ user: null, changeMicrophone: vi.fn(), changeCamera: vi.fn() })
  // No `getNativeLevel` is passed, so the user agent alone decides about the row.
  render(<AudioTab picker={picker} microphone={{ track: null, isLive: false }} />)
  // The slider's `aria-label` isn't text content, so one row counts as 1.
  expect(screen.queryAllByText('Input volume')).toHaveLength(sliders)
})
