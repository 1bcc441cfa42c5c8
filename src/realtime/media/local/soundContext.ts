import { Listeners } from '../Listeners'
import type { EngineEvents } from '../MediaEngine'

/** Tells when the browser stops or starts all sound that goes through the audio graph. */
export const soundContextEvents = new Listeners<EngineEvents>()

let context: AudioContext | null = null

/** The page's one audio graph for the media network, made at first need. */
export function getSoundContext(): AudioContext {
  if (context && context.state !== 'closed') return context
  const created = new AudioContext({ latencyHint: 'interactive' })
  let before: string = created.state
  created.addEventListener('statechange', () => {
    const state: string = created.state
    soundContextEvents.tell('audio-context-state-changed', state, before)
    before = state
  })
  context = created
  return created
}

export const isSoundRunning = () => context?.state === 'running'

export function resumeSound() {
  if (context && context.state !== 'running') void context.resume().catch(() => undefined)
}

export function closeSound() {
  void context?.close().catch(() => undefined)
  context = null
}
