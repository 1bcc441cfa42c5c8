import { Captions } from 'lucide-react'
import { useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'
import { captionsOf, toggleCaptionsPanel } from './captionsOf'
import { speechTranslationOf } from './translation/SpeechTranslationState'

const Hearing = lazyExtra(() => import('./service/CaptionsService'))
const Reading = lazyExtra(() => import('./service/runCaptions'))
const Speaking = lazyExtra(() => import('./service/speakToAgent'))
const Bar = lazyExtra(() => import('./bar/StudioCaptionsBar'))
const Panel = lazyExtra(() => import('./panel/StudioCaptionsPanel'))

/** The toolbar's way to captions and translation. */
export function CaptionsControl() {
  const t = useTranslation()
  const studio = useStudio()
  const [isOn, isPanelOpen] = useLive(captionsOf(studio), (state) => [state.isOn, state.isPanelOpen])
  return (
    <StudioControl
      icon={Captions}
      caption={t('Captions')}
      tooltip={t('Live Captions & Translation')}
      tone={isOn ? 'on' : 'plain'}
      data-captions-button
      aria-expanded={isPanelOpen}
      onClick={() => toggleCaptionsPanel(studio)}
    />
  )
}

/** What runs in the background. Whoever is in the channel listens for the agent; the rest is loaded when it is used. */
export function CaptionServices() {
  const isJoined = useLive(useStudio().media, ({ joined }) => joined)
  const [hasJoined, setHasJoined] = useState(false)
  if (isJoined && !hasJoined) setHasJoined(true)
  const [isOn, isTranscribing] = useLive(captionsOf(useStudio()), (state) => [
    state.isOn,
    state.isTranscribing,
  ])
  return (
    <>
      <LoadBoundary>{hasJoined && <Hearing />}</LoadBoundary>
      <LoadBoundary>{isOn && <Reading />}</LoadBoundary>
      <LoadBoundary>{isTranscribing && <Speaking />}</LoadBoundary>
    </>
  )
}

export function CaptionsBarWhileOn() {
  return useLive(captionsOf(useStudio()), ({ isOn }) => isOn) && <Bar />
}

/** The panel is loaded when it is first opened, or has to say that translation gets ready, and stays from then on. */
export function CaptionsPanelWhenNeeded() {
  const studio = useStudio()
  const isOpen = useLive(captionsOf(studio), ({ isPanelOpen }) => isPanelOpen)
  const hasNews = useLive(speechTranslationOf(studio), (translation) =>
    Boolean(translation?.speakingReadiness),
  )
  const [isNeeded, setNeeded] = useState(false)
  if (!isNeeded && (isOpen || hasNews)) setNeeded(true)
  return isNeeded && <Panel />
}
