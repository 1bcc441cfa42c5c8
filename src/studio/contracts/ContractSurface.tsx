import { useLayoutEffect } from 'react'
import { useStageDockRef } from '@/components/stage-docks/stageDocks'
import { shownFrames } from '@/contracts/live/frame/shownFrames'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'

function ContractSurface() {
  return <div ref={useStageDockRef('contract')} className="relative size-full" />
}

/** Puts a shared contract beside the people on stage, who see each other and who has signed. */
export function useContractSurface() {
  const { stageInputs } = useStudio()
  const isShown = useLive(shownFrames, (count) => count > 0)
  useLayoutEffect(() => {
    stageInputs.patch({ documentSurface: isShown ? <ContractSurface /> : undefined })
    return () => stageInputs.patch({ documentSurface: undefined })
  }, [stageInputs, isShown])
}
