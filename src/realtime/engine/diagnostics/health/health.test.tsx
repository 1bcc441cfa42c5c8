/*
 * Pins three parts of the health diagnostics by example: which alerts one sample raises, when the
 * judge passes lasting trouble on to the crash reporter, and how outbound video layers are counted
 * across two reports. The judge keeps state between samples, so the order of the losses fed to it
 * matters. The second layer count needs the counters that the first summary returned.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { CallHealthSample } from './buildCallHealthSample'
import { createMobileDiagLog } from './createMobileDiagLog'
import { createHealthJudge } from './createMobileDiagnostics'
import { detectHealthAlerts } from './detectHealthAlerts'
import { summarizeOutboundVideo } from './summarizeOutboundVideo'

afterEach(() => delete window.halvoCrashReporter)

const SLOW_CAMERA = { publishingVideo: true, videoEncodeFps: 4 }

// Rows give the exact keys in order. Unknown values raise nothing, and a cause hides its symptom:
// 4 encoded frames per second with a loss of 30 raise the loss alone. A limit of 'bandwidth'
// excuses the slow camera, while 'bandwidth,cpu' does not.
it.each<[Partial<CallHealthSample>, string[]]>([
  [
    {
      publishingAudio: true,
      publishingVideo: true,
      micSampleRate: null,
      videoEncodeFps: null,
      nativeOutputVolume: null,
    },
    [],
  ],
  [{ ...SLOW_CAMERA, videoQualityLimitationReason: 'bandwidth' }, []],
  [{ ...SLOW_CAMERA, videoQualityLimitationReason: 'bandwidth,cpu' }, ['videoEncodeFps']],
  [{ ...SLOW_CAMERA, videoSendLossPct: 30 }, ['videoSendLossPct']],
  [{ dualStreamPolicy: 'single', videoOutboundLayers: 2 }, ['videoOutboundLayers']],
  [{ silentRemoteAudio: 1, remoteAudioRecvLossPct: 40 }, ['remoteAudioRecvLossPct']],
  [
    {
      publishingVideo: true,
      cameraPolicyMaxLongEdge: 640,
      videoCaptureLongEdge: 642,
      videoSendLongEdge: 854,
    },
    ['videoSendEnvelope'],
  ],
  [{ nativeOutputVolume: 0.05, nativeOutputPort: 'Speaker', remoteUsers: 1 }, ['nativeOutputVolume']],
])('%o raises %o', (sample, keys) => {
  expect(detectHealthAlerts(sample, sample).map(({ key }) => key)).toEqual(keys)
})

it('reports trouble that lasts, once, and only the first few times of a call', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const reports: string[] = []
  window.halvoCrashReporter = { captureMessage: (message) => reports.push(message) }
  const judge = createHealthJudge(createMobileDiagLog())
  const loses = (...losses: number[]) =>
    losses.forEach((audioSendLossPct) =>
      judge({ publishingAudio: true, audioSendLossPct } as CallHealthSample),
    )
  // One report stands for all five samples: a lone 20 does not last, and the run of three is
  // reported once.
  loses(20, 0, 20, 20, 20)
  expect(reports).toEqual(['[MobileDiag] health alerts [network-uplink]'])
  // Ten relapses of two bad samples add only four reports to the first one, so the call stops at
  // five.
  for (let relapse = 0; relapse < 10; relapse++) loses(0, 20, 20)
  expect(reports).toHaveLength(5)
})

it('counts the layers that are marked active at first and those that progress later, never a repair stream', () => {
  const layer = (id: string, framesEncoded: number, more = {}) => ({
    type: 'outbound-rtp',
    kind: 'video',
    id,
    framesEncoded,
    active: true,
    ...more,
  })
  const repair = [{ type: 'codec', id: 'c', mimeType: 'video/rtx' }, layer('repair', 1, { codecId: 'c' })]
  const first = summarizeOutboundVideo([layer('large', 10), layer('small', 10), ...repair])
  // Only 'large' moves, from 10 to 20 frames; 'small' stays at 10 and drops out although it is
  // still marked active.
  const second = summarizeOutboundVideo(
    [layer('large', 20), layer('small', 10), ...repair],
    first.videoOutboundCounters,
  )
  expect([first.videoOutboundLayers, second.videoOutboundLayers, second.videoFramesEncoded]).toEqual([
    2, 1, 20,
  ])
})
