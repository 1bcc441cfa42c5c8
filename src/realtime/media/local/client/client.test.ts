/*
 * Checks the arithmetic that decides how large and how often pictures are sent, and the rewriting
 * of an SDP answer. The functions get plain objects and strings, so no browser or connection is
 * needed.
 */
import { describe, expect, test } from 'vitest'
import { encodeDetail, encodeFull, encodeLow } from './chooseEncoding'
import { raiseQuality } from './connectPages'

const HD = { width: 1280, height: 720, frameRate: 30 }

describe('how much smaller a picture is sent', () => {
  // For five receivers of HD the load is 5, whose root 2.24 rounds up to 3. At 15 frames two
  // receivers make a load of just 1, so the size stays. Unknown captured sizes give a load of 0
  // and a scale of 1.
  test.each([
    // captured, wanted, receivers, scale
    [HD, {}, 1, 1],
    [HD, { width: 640, height: 360 }, 1, 2],
    [HD, { width: 1920, height: 1080 }, 1, 1],
    [{ width: 720, height: 1280, frameRate: 30 }, { width: 640, height: 360 }, 1, 2],
    [HD, {}, 2, 2],
    [HD, {}, 4, 2],
    [HD, {}, 5, 3],
    [HD, { width: 640, height: 360 }, 4, 2],
    [HD, { frameRate: 15 }, 2, 1],
    [{}, { width: 640, height: 360 }, 3, 1],
  ])('%j as %j for %i', (captured, wanted, receivers, scale) => {
    expect(encodeFull(captured, wanted, receivers).scaleDownBy).toBeCloseTo(scale)
  })

  // 27 648 000 pixels a second over 2 073 600 per frame is 13.3, cut to 13. For 40 receivers the
  // result would be 0, so the minimum of 1 applies.
  test.each([
    [1, 13],
    [5, 2],
    [40, 1],
  ])('slides keep their size for %i, at %i frames a second', (receivers, frameRate) => {
    const screen = { width: 1920, height: 1080, frameRate: 30 }
    expect(encodeDetail(screen, {}, receivers)).toMatchObject({ scaleDownBy: 1, frameRate })
  })

  test('the small stream is as small as it was asked for', () => {
    expect(encodeLow(HD, { width: 320, height: 180, framerate: 15, bitrate: 140 })).toEqual({
      scaleDownBy: 4,
      frameRate: 15,
      maxKbps: 140,
    })
  })
})

test('an answer asks for a good start, whether the codec has settings already or not', () => {
  const answer = [
    'a=rtpmap:96 VP8/90000',
    'a=rtpmap:97 rtx/90000',
    'a=rtpmap:111 opus/48000/2',
    'a=fmtp:111 minptime=10',
    '',
  ]
  expect(raiseQuality(answer.join('\r\n'), 900).split('\r\n')).toEqual([
    'a=rtpmap:96 VP8/90000',
    'a=fmtp:96 x-google-start-bitrate=900',
    'a=rtpmap:97 rtx/90000',
    'a=rtpmap:111 opus/48000/2',
    'a=fmtp:111 minptime=10;stereo=1;sprop-stereo=1',
    '',
  ])
})
