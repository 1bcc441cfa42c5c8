import { useState, type ComponentType } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { settledOf } from '../state/settledOf'
import { useStudio } from '../state/useStudio'

interface Terms {
  /** If this is true, the room already has something to show, and the part loads at once. */
  unless?: (room: MeetingStateValue) => boolean
  /** Shown until the part has loaded. */
  Before?: ComponentType
}

/**
 * For parts that aren't needed to see, hear and talk to people. They load once the page has joined
 * and is idle. What has happened before is in the store.
 */
export function afterJoining(
  importPart: () => Promise<{ default: ComponentType }>,
  { unless = () => false, Before }: Terms = {},
): ComponentType {
  const Part = lazyExtra(importPart)
  return function PartAfterJoining() {
    const studio = useStudio()
    const isSettled = useLive(settledOf(studio))
    const isWanted = useLive(studio.room, unless)
    const [isDue, setDue] = useState(false)
    if (!isDue && (isSettled || isWanted)) setDue(true)
    const before = Before && <Before />
    return isDue ? (
      <LoadBoundary pending={before}>
        <Part />
      </LoadBoundary>
    ) : (
      before
    )
  }
}
