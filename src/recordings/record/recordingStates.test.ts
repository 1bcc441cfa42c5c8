/*
 * Runs table-driven cases that feed plain server records to the functions judging playback,
 * library rows, transcripts, notes, polling and displayed lengths, and compares the results with
 * literal values. Playback rows are checked twice, once through `getRecordingPlaybackState` and
 * once through `normalizeRecording`, because the two may answer differently for one record. The
 * shared fixtures below carry ages relative to the present, so what matters is on which side of a
 * time window a record falls.
 */
import { expect, test } from 'vitest'
import { recordingPollInterval } from '../detail/useRecordingParts'
import { libraryPollInterval } from '../library/libraryPage'
import { getRecordingPlaybackState, NO_UPLOAD_NOTICE, UPLOAD_DELAYED_NOTICE } from './playbackState'
import { normalizeRecording } from './recording'
import { formatElapsedTime, formatRecordingDuration } from './recordingFormats'
import { describeTranscriptFailure, getTranscriptState, isRecordingStillWorking } from './transcriptState'

const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
/**
 * At 200,000 bytes the file is above the 131,072-byte floor, and without a duration the check of
 * size against length does not apply. A case has to override one of these to become tiny or
 * undersized.
 */
const video = { s3VideoUrl: 'https://files.example.com/a.mp4', fileSize: 200_000, createdAt: ago(10) }
const done = { ...video, status: 'completed' }

// The processing window is 90 minutes, so `ago(91)` lies just outside it. For the undersized rows,
// 60 s × 24,576 bytes asks for 1,474,560 bytes, more than the 1,000,000 given; a completed status
// settles the matter all the same. The old, empty record has state "failed" with `isFailed` false,
// which the library reads as "ready".
test.each([
  ['failed, but with a video', { ...video, status: 'failed' }, 'ready', 'ready'],
  ['new and without anything', { createdAt: ago(10) }, 'processing', 'processing'],
  ['old and without anything', { createdAt: ago(120) }, 'failed', 'ready'],
  ['too small for its length', { ...video, duration: 60, fileSize: 1e6 }, 'processing', 'processing'],
  ['too small, but completed', { ...done, duration: 60, fileSize: 1e6 }, 'ready', 'ready'],
  ['tiny and old', { ...done, fileSize: 100_000, createdAt: ago(91) }, 'failed', 'failed'],
  [
    'short, but verified',
    { ...done, fileSize: 1e5, createdAt: ago(91), playbackReady: true },
    'ready',
    'ready',
  ],
  ['late', { status: 'processing', playbackFailureReason: UPLOAD_DELAYED_NOTICE }, 'delayed', 'delayed'],
  ['never uploaded', { status: 'processing', playbackFailureReason: NO_UPLOAD_NOTICE }, 'failed', 'failed'],
  ['waiting for compression', { ...video, compressionStatus: 'pending' }, 'ready', 'ready'],
  ['being captured', { ...video, status: 'recording' }, 'processing', 'processing'],
  ['being captured, but verified', { ...video, status: 'recording', playbackReady: true }, 'ready', 'ready'],
])('a recording that is %s plays as %j', (_, record, state, status) => {
  expect([getRecordingPlaybackState(record).state, normalizeRecording(record).status]).toEqual([
    state,
    status,
  ])
})

// An age of 120 minutes keeps the processing window from answering first, so the eligibility code
// decides. There is no address in these records: `hasVideo` stands in for it.
test.each([
  ['RECORDING_UNAVAILABLE', false, 'failed'],
  ['RECORDING_UNAVAILABLE', true, 'ready'],
  ['RECORDING_NOT_READY', true, 'processing'],
])('for staff, %s with video %s reads %s', (code, hasVideo, status) => {
  expect(
    normalizeRecording(
      { status: 'completed', hasVideo, createdAt: ago(120), viewOnlyLinkEligibility: { code } },
      true,
    ).status,
  ).toBe(status)
})

// "Call 5550104477" holds ten digits but also a space, so it does not count as generated and stays
// the title. The id of 24 hex digits does count, which leaves the room name empty.
test.each([
  [{ name: 'Meeting', roomName: 'Sales sync' }, { title: 'Sales sync' }],
  [{ name: 'Call 5550104477', roomName: 'Sales sync' }, { title: 'Call 5550104477' }],
  [
    { name: 'rec_1712345678901', meetingId: 'a'.repeat(24) },
    { title: 'Untitled Recording', room_name: '' },
  ],
  [
    { shareSettings: { isPublic: true, requiresAuth: true, expiresAt: ago(1) } },
    { access_type: 'registered', expired: true, download_enabled: true },
  ],
])('%j is read as %j', (record, read) => expect(normalizeRecording(record)).toMatchObject(read))

// A transcript requested 170 minutes ago is still inside its 180-minute window, although the
// recording itself is far older than the 90 minutes for processing.
test.each([
  [{ ...done, transcriptStatus: 'none' }, true, 'processing'],
  [{ ...done, transcriptStatus: 'none', createdAt: ago(100) }, false, 'unavailable'],
  [{ ...done, transcriptStatus: 'none', transcriptWorkState: 'no_speech' }, false, 'insufficient_speech'],
  [
    { ...done, transcriptStatus: 'recording', transcriptRequestedAt: ago(170), createdAt: ago(999) },
    true,
    'processing',
  ],
  [{ ...done, notes_status: 'failed' }, false, 'failed'],
  [{ status: 'failed', transcriptStatus: 'none' }, false, 'unavailable'],
])('%j is still working: %s; its notes are %s', (record, isWorking, notes) => {
  expect([isRecordingStillWorking(record), getTranscriptState(record, null)]).toEqual([isWorking, notes])
})

// The record claims a saved transcript, but the reason in the answer wins once words are on
// screen.
test('live captions on screen are never called a saved transcript', () => {
  const shown = { transcriptResult: { reason: 'live_transcript_only' }, segmentCount: 10 }
  expect(
    describeTranscriptFailure({ transcriptStatus: 'failed', hasSavedTranscript: true }, shown),
  ).toMatchObject({ isLiveTranscript: true, hasSavedTranscript: false })
})

test.each([
  [{ status: 'processing', recordingStoppedAt: ago(2) }, {}, 5_000],
  [{ status: 'processing', recordingStoppedAt: ago(4) }, {}, 30_000],
  [{ ...done, recordingPipeline: 'composite', overlayRender: { status: 'queued' } }, {}, 15_000],
  [done, { hasTranscriptRetrying: true }, 60_000],
  [done, {}, false],
  [{ status: 'failed' }, {}, false],
])('a library with %j and %j is read again after %s', (record, stats, interval) => {
  // `normalizeRecording` spreads the server's record first, so fields such as `recordingStoppedAt`
  // are still there for the interval to depend on.
  expect(libraryPollInterval({ recordings: [normalizeRecording(record)], stats })).toBe(interval)
})

test("a recording's page stops asking six hours after the end", () => {
  const endedAgo = (hours: number) =>
    recordingPollInterval({ ...done, tracks: [{ status: 'processing' }] }, { endedAt: ago(hours * 60) })
  expect([endedAgo(1), endedAgo(7)]).toEqual([10_000, false])
})

// 59.6 is rounded to 60 before it is split, hence "1m 0s" and not "60s".
test('lengths and positions are written for people', () => {
  expect([0, 0.4, 59.6, 3600, -1, 'abc', null].map(formatRecordingDuration)).toEqual([
    '< 1m',
    '< 1s',
    '1m 0s',
    '1h 0m 0s',
    '--',
    '--',
    '--',
  ])
  // 599.97 is within 0.05 s of the media's end at 600, so the known length of 598 s is shown. With
  // no media length, 700 is merely capped at 598.
  expect([
    formatElapsedTime(599.97, 600, 598),
    formatElapsedTime(700, 0, 598),
    formatElapsedTime(3725, 4000, 4000),
  ]).toEqual(['9:58', '9:58', '1:02:05'])
})
