// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest'
import { readEventAttribution } from './attribution'

afterEach(() => {
  vi.restoreAllMocks()
  sessionStorage.clear()
})

it.each([
  ['halvo_aff_x=a; halvo_ref_e=r; halvo_cohost_e=c', '', { type: 'cohost', token: 'c' }],
  ['halvo_aff_x=a; halvo_ref_e=r', '', { type: 'tier1', token: 'r' }],
  ['halvo_ref_e=r', 'friend', { type: 'tier2', token: 'r', src: 'friend' }],
  ['halvo_cohost_other=c; halvo_ref_other=r; halvo_aff_x=a', '', { type: 'affiliate', token: 'a' }],
  ['halvo_ref_e=%E0%A4%A', '', { type: 'organic', token: null }],
])('credits a visitor with the cookies "%s" and the source "%s"', (cookies, source, credited) => {
  vi.spyOn(document, 'cookie', 'get').mockReturnValue(cookies)
  if (source) sessionStorage.setItem('halvo_ref_e_src', source)
  expect(readEventAttribution('e')).toEqual(credited)
})
