import { useEffect, useState } from 'react'
import type { ProductShowcase } from '../../records/showcase/productShowcase'

/** A switch that starts from a setting, and goes back to it whenever the setting changes. */
function useSwitch(setting: boolean) {
  const [held, setHeld] = useState({ setting, isOn: setting })
  if (held.setting !== setting) setHeld({ setting, isOn: setting })
  return [held.isOn, (isOn: boolean) => setHeld({ setting, isOn })] as const
}

/** How one person looks at a showcase. None of it is sent to the room. */
export function useShowcaseView({ mode, products: { length }, layout }: ProductShowcase) {
  const [index, setIndex] = useState(0)
  const [showPricing, setShowPricing] = useSwitch(layout.showPricing)
  const [autoPlay, setAutoPlay] = useSwitch(layout.carouselAutoAdvance)
  const [showStats, setShowStats] = useState(false)
  const [spotlightId, setSpotlightId] = useState<string | null>(null)
  const activeIndex = index < length ? index : 0

  const advances = mode === 'carousel' && autoPlay && length > 1
  useEffect(() => {
    if (!advances) return undefined
    const timer = setInterval(() => setIndex((at) => (at + 1) % length), layout.carouselInterval)
    return () => clearInterval(timer)
  }, [advances, length, layout.carouselInterval])

  return {
    activeIndex,
    step: (by: 1 | -1) => setIndex((activeIndex + by + length) % length),
    showPricing,
    setShowPricing,
    autoPlay,
    setAutoPlay,
    showStats,
    setShowStats,
    spotlightId,
    setSpotlightId,
  }
}

export type ShowcaseView = ReturnType<typeof useShowcaseView>
