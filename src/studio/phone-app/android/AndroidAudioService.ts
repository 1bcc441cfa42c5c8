/*
 * Starts a microphone guard once the person has been inside; the guard ends with the service's
 * signal.
 */
import { service } from '../../places/service'
import { watch } from '../../state/watch'
import { MicrophonePauseGuard } from './MicrophonePauseGuard'

export default service((studio, signal) => {
  const guard = (isInside: boolean) => isInside && new MicrophonePauseGuard(studio, signal).start()
  watch(studio.session, ({ hasBeenInside }) => hasBeenInside, guard, signal)
})
