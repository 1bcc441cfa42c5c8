/*
 * Answers the peer connection that another client opens towards this one and gives access to what
 * arrives on it. Handshake steps enter through `take` and go through a queue; an offer leads to an
 * answer sent back under the same link id, and only then does the link count as open. After
 * `close`, steps still in the queue do nothing, and states and errors are no longer reported.
 */
import type { Handshake } from '@protocol/mediaSignaling'
import { logger } from '@/lib/logging/logger'
import type { MediaType } from '../../tracks'
import { createPeerConnection, sendCandidates, StepQueue } from './connectPages'

interface LinkOptions {
  id: string
  send: (step: Handshake) => void
  /** The connection is ready, and media can arrive at any moment. */
  onOpen: () => void
  onState: (state: RTCPeerConnectionState) => void
}

/** What arrives from one other client, which begins the connection. */
export class IncomingLink {
  readonly id: string
  readonly connection = createPeerConnection()
  readonly #options: LinkOptions
  readonly #steps = new StepQueue((error) => this.#fail(error))
  #isClosed = false
  isOpen = false

  constructor(options: LinkOptions) {
    this.id = options.id
    this.#options = options
    sendCandidates(this.connection, this.id, options.send)
    this.connection.addEventListener('connectionstatechange', () => {
      if (!this.#isClosed) options.onState(this.connection.connectionState)
    })
  }

  receiver(media: MediaType): RTCRtpReceiver | undefined {
    return this.connection.getReceivers().find(({ track }) => track.kind === media)
  }

  take({ description, candidate }: Handshake) {
    this.#steps.next(async () => {
      if (this.#isClosed) return
      // A step with an sdp is taken as an offer, and a candidate beside it is not read.
      if (description?.sdp) await this.#answer(description.sdp)
      else if (candidate) await this.connection.addIceCandidate(candidate)
    })
  }

  close() {
    this.#isClosed = true
    this.connection.close()
  }

  async #answer(sdp: string) {
    await this.connection.setRemoteDescription({ type: 'offer', sdp })
    const answer = await this.connection.createAnswer()
    await this.connection.setLocalDescription(answer)
    // `close` may have come during the awaits above. Without this check `onOpen` would still run
    // for a link that its owner has given up.
    if (this.#isClosed) return
    this.#options.send({ link: this.id, description: { type: 'answer', sdp: answer.sdp ?? '' } })
    this.isOpen = true
    this.#options.onOpen()
  }

  #fail(error: unknown) {
    if (!this.#isClosed) logger.warn('[Media] A connection from another page failed:', error)
  }
}
