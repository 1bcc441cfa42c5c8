import { SEND_LEVEL_SILENCE_MS, SEND_LEVEL_TICK_MS } from '../timings'

interface SendLevelWatchOptions<Track> {
  /** The track to judge; nothing while its silence would be normal. */
  judgeableTrack: () => Track | null | undefined
  readSendLevel: () => number | null | undefined
  onSilent: () => void
  onHeard?: () => void
  onTick?: () => void
}

/** Notices a microphone that has never sent any sound. One that was heard once is never judged again. */
export function createSendLevelWatch<Track extends object>(options: SendLevelWatchOptions<Track>) {
  const heard = new WeakSet<Track>()
  let timer: ReturnType<typeof setInterval> | undefined
  let silence: { track: Track; since: number } | null = null

  function tick() {
    options.onTick?.()
    const track = options.judgeableTrack()
    const level = track ? options.readSendLevel() : null
    const before = silence
    silence = null
    if (!track || typeof level !== 'number' || !Number.isFinite(level)) return
    if (level > 0) {
      heard.add(track)
      options.onHeard?.()
    } else if (!heard.has(track)) {
      const since = before?.track === track ? before.since : Date.now()
      if (Date.now() - since >= SEND_LEVEL_SILENCE_MS) options.onSilent()
      else silence = { track, since }
    }
  }

  return {
    start() {
      timer ??= setInterval(tick, SEND_LEVEL_TICK_MS)
    },
    stop() {
      clearInterval(timer)
      timer = undefined
      silence = null
    },
  }
}
