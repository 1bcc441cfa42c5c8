import { useEffect, useEffectEvent } from 'react'
import { useAgenda } from '../data/sessions'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { useLaunchSession } from './useLaunchSession'

/** Starts the meeting that the address asks for, as the quick launch would, once the rooms are known. */
export default function LinkedMeetingStart() {
  const { consumeAction } = useConsoleAddress()
  const { isLoading } = useAgenda()
  const launch = useLaunchSession()
  const start = useEffectEvent(() => {
    // Going back from the meeting must not start another.
    consumeAction()
    launch('meeting')
  })
  useEffect(() => {
    if (!isLoading) start()
  }, [isLoading])
  return null
}
