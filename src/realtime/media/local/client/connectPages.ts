import type { Handshake } from '@protocol/mediaSignaling'

/** Only addresses of this machine are needed, so no server helps to find a way. */
export const createPeerConnection = () =>
  new RTCPeerConnection({ bundlePolicy: 'max-bundle', iceServers: [] })

/** Carries the steps of one connection out in the order in which they came. */
export class StepQueue {
  #last: Promise<unknown> = Promise.resolve()
  readonly #onFailure: (error: unknown) => void

  constructor(onFailure: (error: unknown) => void) {
    this.#onFailure = onFailure
  }

  next(step: () => Promise<unknown>) {
    this.#last = this.#last.then(step).catch(this.#onFailure)
  }
}

/** Sends the addresses under which this side can be reached, as the browser finds them. */
export function sendCandidates(connection: RTCPeerConnection, link: string, send: (step: Handshake) => void) {
  connection.addEventListener('icecandidate', ({ candidate }) => {
    if (candidate) send({ link, candidate: candidate.toJSON() })
  })
}

/**
 * By default a connection starts with a tiny picture and needs half a minute to become sharp. On
 * one machine that is not necessary. Also allows stereo sound.
 */
export function raiseQuality(answer: string, startKbps: number): string {
  const lines = answer.split('\r\n')
  const payloadOf = (codec: RegExp) =>
    lines.flatMap((line) => {
      const [, payload, name] = /^a=rtpmap:(\d+) ([\w-]+)\//.exec(line) ?? []
      return payload && name && codec.test(name) ? [payload] : []
    })
  const additions = [
    ...payloadOf(/^(?:VP8|VP9|H264)$/).map(
      (payload) => [payload, `x-google-start-bitrate=${startKbps}`] as const,
    ),
    ...payloadOf(/^opus$/i).map((payload) => [payload, 'stereo=1;sprop-stereo=1'] as const),
  ]
  for (const [payload, addition] of additions) {
    const format = lines.findIndex((line) => line.startsWith(`a=fmtp:${payload} `))
    const map = lines.findIndex((line) => line.startsWith(`a=rtpmap:${payload} `))
    if (format >= 0) lines[format] += `;${addition}`
    else lines.splice(map + 1, 0, `a=fmtp:${payload} ${addition}`)
  }
  return lines.join('\r\n')
}
