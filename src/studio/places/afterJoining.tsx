import { useState, type ComponentType } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { settledOf } from '../state/settledOf'
import { useStudio } from '../state/useStudio'

interface Terms {
  /** The room has something for it to show: it is loaded at once. */
  unless?: (room: MeetingStateValue) => boolean
  /** Keeps its place until it comes. */
  Before?: ComponentType
}

/**
 * A part that nobody needs to see the stage, hear and be heard. It is loaded once the page has joined and rests, and
 * finds in the store whatever came meanwhile.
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
