import type { Page } from 'playwright-core'

/** The browser's media objects that a page uses, recorded independently of the application. */
interface MediaProbe {
  connections: RTCPeerConnection[]
  captures: MediaStreamTrack[]
  contexts: AudioContext[]
}

type ProbedWindow = typeof window & { mediaProbe: MediaProbe }

/** Runs in the page, before its scripts. */
function recordMedia() {
  const probe: MediaProbe = { connections: [], captures: [], contexts: [] }
  const recording = <Kind extends object>(Class: Kind, made: object[]) =>
    new Proxy(Class, {
      construct(target, details) {
        made.push(Reflect.construct(target as new () => object, details) as object)
        return made.at(-1) as object
      },
    })
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices) return
  const open = devices.getUserMedia.bind(devices)
  devices.getUserMedia = async (wish) => {
    const stream = await open(wish)
    probe.captures.push(...stream.getTracks())
    return stream
  }
  // oxlint-disable-next-line typescript/unbound-method -- called with its track below
  const { clone } = MediaStreamTrack.prototype
  MediaStreamTrack.prototype.clone = function () {
    return probe.captures[probe.captures.push(clone.call(this)) - 1] as MediaStreamTrack
  }
  Object.assign(window, {
    mediaProbe: probe,
    RTCPeerConnection: recording(RTCPeerConnection, probe.connections),
    AudioContext: recording(AudioContext, probe.contexts),
  })
}

/** Call it before the page opens an address. */
export const probeMedia = (page: Page) =>
  // Compilers wrap named functions in a helper that the page does not have.
  page.addInitScript(`{ const __name = (value) => value; (${recordMedia.toString()})() }`)

/** How many of them are still open. */
export const countOpenMedia = (page: Page) =>
  page.evaluate(() => {
    const { connections, captures, contexts } = (window as ProbedWindow).mediaProbe
    return {
      connections: connections.filter(({ signalingState }) => signalingState !== 'closed').length,
      tracks: captures.filter(({ readyState }) => readyState === 'live').length,
      audioContexts: contexts.filter(({ state }) => state !== 'closed').length,
    }
  })

/**
 * How many pictures were decoded and sound samples played over the open connections. Both grow
 * while media arrive.
 */
export const countReceived = (page: Page) =>
  page.evaluate(async () => {
    const received = { pictures: 0, sound: 0 }
    for (const connection of (window as ProbedWindow).mediaProbe.connections) {
      if (connection.connectionState !== 'connected') continue
      const reports = await connection.getStats()
      reports.forEach((report: RTCInboundRtpStreamStats) => {
        if (report.type !== 'inbound-rtp') return
        received.pictures += report.framesDecoded ?? 0
        received.sound += (report.totalSamplesReceived ?? 0) - (report.concealedSamples ?? 0)
      })
    }
    return received
  })
