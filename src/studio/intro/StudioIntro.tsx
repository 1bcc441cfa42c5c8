import { useEffect, useState } from 'react'
import { JoinIntroOverlay } from '@/audience/intro/JoinIntroOverlay'
import { useLive } from '@/lib/live/useLive'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { useStudio } from '../state/useStudio'

/**
 * Plays the intro from the press on Join until the media channel is joined. It plays once per tab
 * and room.
 */
export default function StudioIntro() {
  const studio = useStudio()
  const seenKey = `halvo-intro-seen:${studio.entry.get().room.key}`
  const [isVisible, setIsVisible] = useState(() => readStorageItem('sessionStorage', seenKey) === null)
  const isJoined = useLive(studio.media, ({ joined }) => joined)
  useEffect(() => void writeStorageItem('sessionStorage', seenKey, '1'), [seenKey])
  return (
    <JoinIntroOverlay
      visible={isVisible}
      ready={isJoined}
      retireAudio
      onComplete={() => setIsVisible(false)}
    />
  )
}
