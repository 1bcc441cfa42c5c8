/** Samples a second of everything that is analyzed. */
export const ECHO_ANALYSIS_RATE = 4_000
/** The longest delay that is searched: two seconds. */
export const ECHO_MAX_LAG = 8_000
const ECHO_FFT_SIZE = 16_384
const ECHO_FRESH_SAMPLES = 500
const BAND_HZ = { low: 200, high: 1_900 }

/** Both windows end at the same moment; `played` begins `ECHO_MAX_LAG` samples earlier. */
export interface EchoRequest {
  id: number
  played: Float32Array
  heard: Float32Array
}

export interface EchoComparison {
  /** How far the best match stands out of all others. */
  score: number
  /** By how many samples the heard sound lags the played one. */
  delay: number
  /** How loud the played sound is in the heard one. */
  level: number
  /** The same for the last eighth of a second: the echo still goes on. */
  freshLevel: number
  freshCorrelation: number
}

function makeTables() {
  const bits = Math.log2(ECHO_FFT_SIZE)
  const reversed = new Uint16Array(ECHO_FFT_SIZE)
  for (let index = 1; index < ECHO_FFT_SIZE; index++)
    reversed[index] = (reversed[index >> 1]! >> 1) | ((index & 1) << (bits - 1))
  const angles = Float64Array.from({ length: ECHO_FFT_SIZE / 2 }, (_, k) => (2 * Math.PI * k) / ECHO_FFT_SIZE)
  const spectrum = () => ({
    real: new Float64Array(ECHO_FFT_SIZE),
    imaginary: new Float64Array(ECHO_FFT_SIZE),
  })
  return { reversed, cos: angles.map(Math.cos), sin: angles.map(Math.sin), far: spectrum(), near: spectrum() }
}

let tables: ReturnType<typeof makeTables> | undefined

/** The radix-2 transform of `ECHO_FFT_SIZE` points. The inverse is not divided by the length. */
function fftInPlace(real: Float64Array, imaginary: Float64Array, inverse: boolean): void {
  const { reversed, cos, sin } = (tables ??= makeTables())
  for (const values of [real, imaginary])
    reversed.forEach((other, index) => {
      if (other > index) [values[index], values[other]] = [values[other]!, values[index]!]
    })
  for (let half = 1; half < ECHO_FFT_SIZE; half *= 2) {
    const stride = ECHO_FFT_SIZE / (2 * half)
    for (let k = 0; k < half; k++) {
      const turnReal = cos[k * stride]!
      const turnImaginary = inverse ? sin[k * stride]! : -sin[k * stride]!
      for (let even = k; even < ECHO_FFT_SIZE; even += 2 * half) {
        const odd = even + half
        const oddReal = real[odd]! * turnReal - imaginary[odd]! * turnImaginary
        const oddImaginary = real[odd]! * turnImaginary + imaginary[odd]! * turnReal
        real[odd] = real[even]! - oddReal
        imaginary[odd] = imaginary[even]! - oddImaginary
        real[even]! += oddReal
        imaginary[even]! += oddImaginary
      }
    }
  }
}

const binOf = (hertz: number) => Math.round((hertz * ECHO_FFT_SIZE) / ECHO_ANALYSIS_RATE)

/** Cross-correlation of the phases alone: a loudspeaker and a room change the loudness of each pitch, not its timing. */
function phatCorrelate(played: Float32Array, heard: Float32Array): Pick<EchoComparison, 'score' | 'delay'> {
  const { far, near } = (tables ??= makeTables())
  far.real.fill(0).set(played)
  near.real.fill(0).set(heard)
  for (const { real, imaginary } of [far, near]) fftInPlace(real, imaginary.fill(0), false)
  const [lowest, highest] = [binOf(BAND_HZ.low), binOf(BAND_HZ.high)]
  for (let k = 0; k < ECHO_FFT_SIZE; k++) {
    const real = far.real[k]! * near.real[k]! + far.imaginary[k]! * near.imaginary[k]!
    const imaginary = far.imaginary[k]! * near.real[k]! - far.real[k]! * near.imaginary[k]!
    const magnitude = Math.hypot(real, imaginary)
    const distance = Math.min(k, ECHO_FFT_SIZE - k)
    const weight = distance >= lowest && distance <= highest && magnitude > 0 ? 1 / magnitude : 0
    far.real[k] = real * weight
    far.imaginary[k] = imaginary * weight
  }
  fftInPlace(far.real, far.imaginary, true)
  const rms = Math.sqrt(far.real.reduce((sum, value) => sum + value * value, 0) / ECHO_FFT_SIZE) || 1
  let best = { score: 0, delay: 0 }
  for (let offset = 0; offset <= ECHO_MAX_LAG; offset++) {
    const score = far.real[offset]! / rms
    if (score > best.score) best = { score, delay: ECHO_MAX_LAG - offset }
  }
  return best
}

/** A second-order section with Q = 1/√2, run from silence. */
function filter(samples: Float32Array, passes: 'high' | 'low', hertz: number): Float32Array {
  const angle = (2 * Math.PI * hertz) / ECHO_ANALYSIS_RATE
  const cos = Math.cos(angle)
  const alpha = Math.sin(angle) / Math.SQRT2
  const outer = (passes === 'high' ? 1 + cos : 1 - cos) / 2
  const middle = passes === 'high' ? -2 * outer : 2 * outer
  let [in1, in2, out1, out2] = [0, 0, 0, 0]
  return samples.map((sample) => {
    const out = (outer * (sample + in2) + middle * in1 + 2 * cos * out1 - (1 - alpha) * out2) / (1 + alpha)
    ;[in2, in1, out2, out1] = [in1, sample, out1, out]
    return out
  })
}

const limitBand = (samples: Float32Array) => filter(filter(samples, 'high', BAND_HZ.low), 'low', BAND_HZ.high)

function measureAt(delay: number, played: Float32Array, heard: Float32Array, from: number) {
  let [common, playedEnergy, heardEnergy] = [0, 0, 0]
  for (let index = from; index < heard.length; index++) {
    const source = played[index + ECHO_MAX_LAG - delay]!
    common += heard[index]! * source
    playedEnergy += source ** 2
    heardEnergy += heard[index]! ** 2
  }
  const share = (energy: number) => (energy > 0 ? Math.abs(common) / Math.sqrt(energy) : 0)
  return {
    level: share(playedEnergy * (heard.length - from)),
    correlation: share(playedEnergy * heardEnergy),
  }
}

/** Looks for the played sound in the heard one. */
export function analyzeEcho(played: Float32Array, heard: Float32Array): EchoComparison {
  const { score, delay } = phatCorrelate(played, heard)
  const [far, near] = [limitBand(played), limitBand(heard)]
  const fresh = measureAt(delay, far, near, near.length - ECHO_FRESH_SAMPLES)
  const { level } = measureAt(delay, far, near, 0)
  return { score, delay, level, freshLevel: fresh.level, freshCorrelation: fresh.correlation }
}
