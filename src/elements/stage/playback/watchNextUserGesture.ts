/** Spread on controls that start or stop the sound themselves, so that a press on them is not answered twice. */
export const AUDIO_GESTURE_IGNORE_MARK = { 'data-audio-gesture-ignore': '' } as const

/** Calls back within each gesture after which a browser lets sound start. The answer ends the watch. */
export function watchNextUserGesture(target: EventTarget, onGesture: () => void): () => void {
  const watch = new AbortController()
  const hear = ({ target: pressed }: Event) => {
    if (!(pressed instanceof Element && pressed.closest('[data-audio-gesture-ignore]'))) onGesture()
  }
  for (const name of ['pointerup', 'keydown'])
    target.addEventListener(name, hear, { capture: true, signal: watch.signal })
  return () => watch.abort()
}

/** Whether a gesture should start a sound that the browser had refused. */
export const shouldResumeAfterGesture = (isPaused: boolean, isPlayingForRoom: boolean | undefined): boolean =>
  isPaused && isPlayingForRoom !== false
