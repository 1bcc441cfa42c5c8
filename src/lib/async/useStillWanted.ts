import { useEffect, useState } from 'react'
import { createStillWanted, type StillWanted } from './stillWanted'

/** `createStillWanted` for a component: nothing is wanted any more once it has left the page. */
export function useStillWanted(): StillWanted {
  const [work] = useState(createStillWanted)
  useEffect(() => work.end, [work])
  return work
}
