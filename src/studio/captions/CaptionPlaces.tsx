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

/**
 * The captions' background services. The page listens for the agent as soon as it has joined the
 * channel. The others load when they are needed.
 */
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

/**
 * The captions panel. It loads when it is first opened, or when it must say that translation is
 * starting, and stays mounted from then on.
 */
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
