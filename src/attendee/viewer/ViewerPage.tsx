import { useSyncExternalStore } from 'react'
import { useLocation } from 'react-router'
import { EventJoinLifecycleGate } from '@/entry/event-gate/EventJoinLifecycleGate'
import { readViewerAddress } from '../identity/viewerAddress'
import { readViewerHandoff } from '../identity/viewerSession'
import { RoomFinder } from './RoomFinder'

function subscribeToHash(onChange: () => void): () => void {
  window.addEventListener('hashchange', onChange)
  return () => window.removeEventListener('hashchange', onChange)
}

const readGeneration = () => readViewerHandoff()?.generation ?? 0

/** The attendee's page of a webinar, a live stream or a meeting. Another room, webinar or hand-off begins it anew. */
export default function ViewerPage() {
  const address = readViewerAddress(useLocation().search)
  const generation = useSyncExternalStore(subscribeToHash, readGeneration)
  return (
    <EventJoinLifecycleGate>
      <RoomFinder
        key={[generation, address.room, address.webinarId, address.pick].join()}
        address={address}
      />
    </EventJoinLifecycleGate>
  )
}
