import { holdMeetingWakeLock, releaseMeetingWakeLock } from '@/lib/platform/wakeLock'
import { service } from '../places/service'
import { watch } from '../state/watch'

/** Keeps the screen from going to sleep during the meeting. */
export default service(({ leaving }, signal) => {
  const follow = (isStaying: boolean) => (isStaying ? holdMeetingWakeLock() : releaseMeetingWakeLock())
  watch(leaving, ({ at }) => at === 'staying', follow, signal)
  signal.addEventListener('abort', releaseMeetingWakeLock)
})
