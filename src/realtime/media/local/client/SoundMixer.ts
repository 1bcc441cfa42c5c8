import { getSoundContext, isSoundRunning, resumeSound } from '../soundContext'

/** Makes one track of several, because a connection has one lane for sound. */
export class SoundMixer {
  #mix: { key: string; sources: MediaStreamAudioSourceNode[]; output: MediaStreamTrack } | null = null

  /** While the browser stops the audio graph, a mix is silent, so only the first track is sent. */
  mix(tracks: MediaStreamTrack[]): MediaStreamTrack | null {
    const [first, ...others] = tracks
    if (!first || others.length === 0) {
      this.close()
      return first ?? null
    }
    const key = tracks.map((track) => track.id).join()
    if (this.#mix?.key !== key) this.#connect(key, tracks)
    return (isSoundRunning() && this.#mix?.output) || first
  }

  close() {
    for (const source of this.#mix?.sources ?? []) source.disconnect()
    this.#mix?.output.stop()
    this.#mix = null
  }

  #connect(key: string, tracks: MediaStreamTrack[]) {
    this.close()
    const context = getSoundContext()
    resumeSound()
    const end = context.createMediaStreamDestination()
    const sources = tracks.map((track) => {
      const source = context.createMediaStreamSource(new MediaStream([track]))
      source.connect(end)
      return source
    })
    const [output] = end.stream.getAudioTracks()
    if (output) this.#mix = { key, sources, output }
  }
}
