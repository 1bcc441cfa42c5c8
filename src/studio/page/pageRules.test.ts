/*
 * Checks, without rendering anything, how the page picks its screen, end message, layout and
 * webinar caption, and how it admits waiting guests and mirrors shared elements. The tables start
 * from a plain set of facts and override a few in each row, so a row names just what matters to
 * its outcome. Rows that set several facts at once fix which of them wins. The last two tests pass
 * in plain records and functions instead of a room.
 */
import { expect, it } from 'vitest'
import { wordingFor } from '@/public/model/page/sessionNoun'
import { mirrorSharedElements } from '../elements/mirrorSharedElements'
import { describeEnd } from '../screens/describeEnd'
import { admitArrivals } from '../side-panel/arrivals/admitArrivals'
import { shownLayout, type LayoutFacts } from '../stage/shownLayout'
import { describeWebinarButton, type WebinarFacts } from '../top-bar/topBarWords'
import { chooseScreen, type ScreenFacts } from './chooseScreen'

/**
 * The joined, undisturbed state that each row below starts from. A new field of ScreenFacts needs
 * a neutral value here, or it would tip rows that do not mention it.
 */
const LIVE: ScreenFacts = {
  isRecorder: false,
  access: 'granted',
  isJoined: true,
  isMeetingNotStarted: false,
  isLeaving: false,
  isWriting: false,
  hasCaptureTrouble: false,
  isEnded: false,
  isForceDisconnected: false,
  lostMediaError: null,
}

// The rows fix an order of precedence. A refusal counts only before joining, and an ended session
// outranks one that has not started. Leaving outranks a forced disconnection, yet a page that is
// still writing stays live even when it is leaving an ended session. A lost connection ends the
// page for one wording of the error and not for the other, and the recorder stays live through an
// end.
it.each<[Partial<ScreenFacts>, string]>([
  [{ access: 'refused', isJoined: false }, 'refusal'],
  [{ access: 'refused' }, 'live'],
  [{ access: 'not-started' }, 'waiting-for-host'],
  [{ access: 'not-started', isEnded: true }, 'ended'],
  [{ isLeaving: true, isForceDisconnected: true }, 'leaving'],
  [{ isLeaving: true, isEnded: true, isWriting: true }, 'live'],
  [{ lostMediaError: 'You were disconnected from the room.' }, 'ended'],
  [{ lostMediaError: 'The network is gone.' }, 'live'],
  [{ isRecorder: true, isEnded: true, isLeaving: true }, 'live'],
])('shows for %o the screen %s', (facts, screen) => {
  expect(chooseScreen({ ...LIVE, ...facts })).toBe(screen)
})

// An ended session outranks the reason: the rate-limited manager reads that the host has ended it
// and gets no way back. Without the end, the same reason offers a rejoin, but only to somebody who
// can manage.
it.each([
  [{ isEnded: true, reason: 'rate_limited', canManage: true }, 'The host has ended this session.', false],
  [{ isEnded: true, reason: 'removed_by_host' }, 'You have been removed from this session.', false],
  [{ reason: 'rate_limited', canManage: true }, 'Too many requests', true],
  [{ reason: 'rate_limited' }, 'Too many requests', false],
])('words the end %o', (facts, message, offersRejoin) => {
  // The row's facts are spread last, so they replace these defaults.
  const end = describeEnd({
    isEnded: false,
    wasLinkPresented: false,
    isWebinar: false,
    canManage: false,
    ...facts,
  })
  // Only a part of the message is compared, so the wording around it may change without breaking
  // the row.
  expect(end).toMatchObject({ message: expect.stringContaining(message), offersRejoin })
})

// These reasons come from registration, which could tempt the texts to speak of a webinar.
it.each([
  'registration_not_approved',
  'registration_cancelled',
  'registration_waitlisted',
  'registration_seat_in_use',
  'registration_link_invalid',
])('calls a meeting a meeting after %s', (reason) => {
  const facts = { isEnded: false, wasLinkPresented: false, isWebinar: false, canManage: false }
  const { title, message } = describeEnd({ ...facts, reason })
  // Title and message are both reworded and then joined, so the checks below cover whichever of
  // them names the session.
  const words = [title, message].map(wordingFor('meeting')).join(' ')
  expect(words).toMatch(/this meeting/i)
  expect(words).not.toContain('webinar')
})

/**
 * The host's layout for everybody has two independent halves, each with its own version. Only the
 * half for screen shares is set here, so it must have no effect while nobody shares.
 */
const FILMSTRIP_FOR_ALL = {
  layoutId: null,
  version: 0,
  shareLayoutId: 'screen_filmstrip',
  shareLayoutVersion: 1,
}

// A personal choice holds while its overVersion matches the shared version. Focus chosen over
// version 1 stays at version 1 and gives way to speaker_top at version 2. Screen shares compare
// shareChoice with shareLayoutVersion in the same way: 0 against 1 yields the filmstrip, 1 against
// 1 keeps content_focus. A scene or a share sets the ordinary choice aside.
it.each<[Partial<LayoutFacts>, string]>([
  [{}, 'gallery'],
  [
    { choice: { layoutId: 'focus', overVersion: 1 }, shared: { layoutId: 'speaker_top', version: 1 } },
    'focus',
  ],
  [
    { choice: { layoutId: 'focus', overVersion: 1 }, shared: { layoutId: 'speaker_top', version: 2 } },
    'speaker_top',
  ],
  [{ choice: { layoutId: 'focus', overVersion: 0 }, hasScene: true, activeLayout: 'solo' }, 'solo'],
  [{ choice: { layoutId: 'focus', overVersion: 0 }, isShareActive: true }, 'screen_thumbnails'],
  [{ recorderLayout: ' Speaker Top ' }, 'speaker_top'],
  [{ isShareActive: true, shared: FILMSTRIP_FOR_ALL }, 'screen_filmstrip'],
  [{ shared: FILMSTRIP_FOR_ALL }, 'gallery'],
  [
    {
      isShareActive: true,
      shared: FILMSTRIP_FOR_ALL,
      shareChoice: { layoutId: 'content_focus', overVersion: 0 },
    },
    'screen_filmstrip',
  ],
  [
    {
      isShareActive: true,
      shared: FILMSTRIP_FOR_ALL,
      shareChoice: { layoutId: 'content_focus', overVersion: 1 },
    },
    'content_focus',
  ],
])('lays out %j as %s', (facts, layout) => {
  const plain = {
    choice: null,
    shareChoice: null,
    hasScene: false,
    activeLayout: 'gallery',
    isShareActive: false,
  }
  // The shared record comes before the row's facts, so a row replaces it whole instead of merging
  // into it.
  expect(shownLayout({ ...plain, shared: { layoutId: null, version: 0 }, ...facts })).toBe(layout)
})

// A start outranks an earlier end, so a webinar that is started again reads as live. For a stream
// the way to end it goes before admitting the waiting room, and a change in progress goes before
// both.
it.each<[Partial<WebinarFacts>, string]>([
  [{}, 'Start Webinar'],
  [{ hasEnded: true }, 'Webinar ended'],
  [{ hasEnded: true, isStarted: true }, 'Webinar Live'],
  [{ isStarted: true, isStream: true, hasWaitingRoom: true }, 'End Stream'],
  [{ isStarted: true, hasWaitingRoom: true }, 'Admit All'],
  [{ isStarted: true, change: 'ending' }, 'Ending webinar…'],
])('captions the webinar button for %o', (facts, caption) => {
  const plain = {
    isStream: false,
    change: null,
    isLaunchPending: false,
    isStarted: false,
    hasEnded: false,
    hasWaitingRoom: false,
  }
  expect(describeWebinarButton({ ...plain, ...facts }).caption).toBe(caption)
})

// Of three guests, one is gone before the attempt, one is admitted and one fails. The first is
// left out of the total, which gives 1 of 2 rather than 1 of 3.
it('neither tries nor counts a guest who has left the waiting room', async () => {
  const admit = (id: string) => Promise.resolve({ ok: id === 'in' })
  expect(await admitArrivals(['left', 'in', 'fails'], (id) => id !== 'left', admit)).toMatchObject({
    messageVars: { count: 1, total: 2 },
  })
  // With nobody left to try, the result is a code of its own instead of a count of 0 of 0.
  expect(await admitArrivals(['left'], () => false, admit)).toMatchObject({ code: 'guest_not_waiting' })
})

it("mirrors the room's elements, takes them off again, and spares the host's own", () => {
  // The preview has the same type as the room's timer but another id, so the two compete for one
  // place.
  const [poll, timer, preview] = [
    { id: 'p', type: 'poll' },
    { id: 't', type: 'timer' },
    { id: 'own', type: 'timer' },
  ]
  // The host's timer already holds its place, so only the poll is mirrored and reported as live.
  const first = mirrorSharedElements({ currentElements: { timer: preview }, sharedElements: [poll, timer] })
  expect(first).toMatchObject({
    activeElements: { poll, timer: preview },
    liveTypes: ['poll'],
    changed: true,
  })
  // The keys from the first pass tell the next one which elements it put there itself and may take
  // off again.
  const next = {
    currentElements: first.activeElements,
    previousMirroredElementKeys: first.mirroredElementKeys,
  }
  // The poll is a fresh copy with equal contents. The result must be the very same object, not
  // just an equal one, so that an unchanged room causes no update.
  expect(mirrorSharedElements({ ...next, sharedElements: [{ ...poll }] }).activeElements).toBe(
    first.activeElements,
  )
  // An empty room takes off the poll, which was mirrored, and leaves the timer, which never was.
  const last = mirrorSharedElements({ ...next, sharedElements: [] })
  expect([last.activeElements, last.removedTypes, last.demotedTypes]).toEqual([
    { timer: preview },
    ['poll'],
    ['poll'],
  ])
})
