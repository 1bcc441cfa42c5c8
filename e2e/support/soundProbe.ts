import type { Page } from 'playwright-core'

interface SoundProbe {
  players: HTMLAudioElement[]
  /** What each audio context plays straight to the loudspeakers. */
  outputs: Map<BaseAudioContext, AnalyserNode>
}

type ProbedWindow = typeof window & { soundProbe: SoundProbe }

/** Compilers wrap named functions in a helper that the page does not have. */
const runFirst = (page: Page, call: string) =>
  page.addInitScript(`{ const __name = (value) => value; ${call} }`)

/**
 * Runs in the page. The hum pulses over faint noise, so that noise suppression treats it as speech.
 */
function hum(hertz: number) {
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices) return
  const open = devices.getUserMedia.bind(devices)
  devices.getUserMedia = async (wish) => {
    const stream = await open(wish)
    const [microphone] = stream.getAudioTracks()
    if (!microphone) return stream
    const context = new AudioContext()
    const { sampleRate } = context
    const buffer = context.createBuffer(1, sampleRate * 20, sampleRate)
    const samples = buffer.getChannelData(0).map((_, index) => {
      const seconds = index / sampleRate
      const noise = Math.random() - 0.5
      return seconds % 0.5 < 0.35
        ? 0.2 * Math.sin(2 * Math.PI * hertz * seconds) + 0.3 * noise
        : 0.004 * noise
    })
    buffer.copyToChannel(samples, 0)
    const source = new AudioBufferSourceNode(context, { buffer, loop: true })
    const end = context.createMediaStreamDestination()
    source.connect(end)
    source.start()
    microphone.stop()
    return new MediaStream([...end.stream.getTracks(), ...stream.getVideoTracks()])
  }
}

/** Runs in the page. */
function recordOutputs() {
  const probe: SoundProbe = { players: [], outputs: new Map() }
  Object.assign(window, { soundProbe: probe })
  // oxlint-disable-next-line typescript/unbound-method -- both are called with their object below
  const [{ play }, { connect }] = [HTMLAudioElement.prototype, AudioNode.prototype]
  HTMLAudioElement.prototype.play = function () {
    if (!probe.players.includes(this)) probe.players.push(this)
    return play.call(this)
  }
  AudioNode.prototype.connect = function (this: AudioNode, ...details: unknown[]) {
    if (details[0] === this.context.destination) {
      const analyser = probe.outputs.get(this.context) ?? this.context.createAnalyser()
      probe.outputs.set(this.context, analyser)
      Reflect.apply(connect, this, [analyser])
    }
    return Reflect.apply(connect, this, details) as AudioNode
  } as AudioNode['connect']
}

/** Gives a page a microphone that hums this pitch. Call it before the page opens an address. */
export const humAt = (page: Page, hertz: number) => runFirst(page, `(${hum.toString()})(${hertz})`)

/** Lets `loudnessAt` listen to a page. Call it before the page opens an address. */
export const probeSound = (page: Page) => runFirst(page, `(${recordOutputs.toString()})()`)

/** How loud the page's loudspeakers play each pitch, over one pulse of a hum. A hum at full volume gives about 1. */
export const loudnessAt = (page: Page, pitches: number[]): Promise<number[]> =>
  page.evaluate(async (wanted) => {
    const HUM_AMPLITUDE = 0.04
    const { players, outputs } = (window as ProbedWindow).soundProbe
    const context = new AudioContext()
    const sounds = [...outputs.values()].map((analyser) => ({ analyser, volume: 1 }))
    for (const { srcObject, paused, muted, volume } of players) {
      if (!(srcObject instanceof MediaStream) || paused || muted) continue
      const analyser = context.createAnalyser()
      context.createMediaStreamSource(srcObject).connect(analyser)
      sounds.push({ analyser, volume })
    }
    const loudest = wanted.map(() => 0)
    for (let look = 0; look < 12; look++) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      for (const { analyser, volume } of sounds.filter((one) => one.analyser.context.state === 'running')) {
        analyser.smoothingTimeConstant = 0
        const decibels = new Float32Array(analyser.frequencyBinCount)
        analyser.getFloatFrequencyData(decibels)
        for (const [index, hertz] of wanted.entries()) {
          const bin = Math.round((hertz * analyser.fftSize) / analyser.context.sampleRate)
          const amplitude = 10 ** (Math.max(...decibels.slice(bin - 2, bin + 3)) / 20)
          loudest[index] = Math.max(loudest[index] ?? 0, (amplitude * volume) / HUM_AMPLITUDE)
        }
      }
    }
    await context.close()
    return loudest
  }, pitches)
