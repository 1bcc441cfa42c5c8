let isRecorder: boolean | undefined

const readRecorderMode = (): boolean => {
  try {
    return new URLSearchParams(window.location.search).get('recorder') === 'true'
  } catch {
    return false
  }
}

/** Whether the media network's web recorder drives this page; worked out once, so navigation can't change it. */
export const isRecorderMode = (): boolean => (isRecorder ??= readRecorderMode())
