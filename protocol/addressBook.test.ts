/*
 * Checks the address book's predicates side by side, so that a change to one kind of address shows
 * in each question asked about it. Most cases are whole paths; the last two tests take bare first
 * segments.
 */
import { describe, expect, it } from 'vitest'
import {
  isDoorPath,
  isOwnerPagePath,
  isPublicPath,
  isRoomEntryPath,
  isRoomLinkPath,
  isTakenSegment,
  isUnjoinableSegment,
} from './addressBook'

/** What holds for an address, one letter each: Public, Door, room Link, room Entry, Owner page. */
function marksOf(path: string): string {
  // The order here fixes the order of the letters: "/myroom" gives "PLE".
  const marks = [
    isPublicPath(path) && 'P',
    isDoorPath(path) && 'D',
    isRoomLinkPath(path) && 'L',
    isRoomEntryPath(path) && 'E',
    isOwnerPagePath(path) && 'O',
  ]
  return marks.filter(Boolean).join('')
}

describe('the address book', () => {
  // Slashes at the end are ignored, but "//myroom" has an empty segment and "/%E0%A4%A" can't be
  // decoded, so neither gets a mark.
  it.each([
    ['/', ''],
    ['/Dashboard', ''],
    ['/admin/recordings/5', ''],
    ['/agency', ''],
    ['/Login', 'PD'],
    ['/signup/', 'PD'],
    ['/invite/abc', 'PD'],
    ['/myroom', 'PLE'],
    ['/My%20Room/', 'PLE'],
    ['/myroom//', 'PLE'],
    ['/invite/abc//', 'PD'],
    ['/Viewer/', 'PE'],
    ['/studio', 'PE'],
    ['/studio/extra', 'P'],
    ['/webinar/5/event', 'PE'],
    ['/Register', 'PO'],
    ['/posteventreplay/', 'PO'],
    ['/text-updates', 'P'],
    ['/recording-preview/abc', 'P'],
    ['/oauth/authorize', 'P'],
    ['/myroom/extra', ''],
    ['/api', ''],
    ['//myroom', ''],
    ['/%E0%A4%A', ''],
  ])('%s is %s', (path, marks) => {
    expect(marksOf(path)).toBe(marks)
  })

  it('lets no room take a name that something else answers to', () => {
    const taken = [
      'whitelabelreferralredirect',
      'Text-Updates',
      'RecordingRender',
      'socket.io',
      '__kit',
      'API',
      '',
    ]
    // Filtering for the exceptions makes a failure list the offending names.
    expect(taken.filter((name) => !isTakenSegment(name))).toEqual([])
    expect(isTakenSegment('demo')).toBe(false)
  })

  it('lets a pasted link lead to rooms, attendee pages and invites, and nowhere else', () => {
    expect(['demo', 'Viewer', 'Register', 'invite', 'shared'].filter(isUnjoinableSegment)).toEqual([])
    const refused = ['Dashboard', 'login', 'r', 'setup', 'api', '__kit']
    expect(refused.filter((segment) => !isUnjoinableSegment(segment))).toEqual([])
  })
})
