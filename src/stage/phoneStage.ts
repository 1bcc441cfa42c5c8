import { useMediaQuery } from '@/lib/look/mediaQueries'

/** Whether the stage is a phone's, held upright or sideways. A phone held sideways has hardly any height. */
export function usePhoneStage(): { isPhoneStage: boolean; isLow: boolean } {
  const isNarrow = useMediaQuery('(max-width: 767px)')
  const isLow = useMediaQuery('(max-height: 479px) and (min-width: 480px) and (orientation: landscape)')
  return { isPhoneStage: isNarrow || isLow, isLow }
}
