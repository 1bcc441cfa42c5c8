/*
 * Fills the window while a session is being left. At first it shows the loader and a status line;
 * once the parent sets `stuck`, the loader gives way to a button that calls `onRetryNavigation`.
 * The overlay doesn't measure the delay itself, so the parent decides when leaving has taken too
 * long.
 */
import { useEffect, useState } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { StatusPage, StatusWords } from './StatusPage'

const CONTINUE_LOCK_MS = 5_000

export interface LeavingSessionOverlayProps {
  /** The page should have moved on by now. */
  stuck?: boolean
  /**
   * Runs on a press of Continue, which exists only while `stuck` is true.
   */
  onRetryNavigation: () => void
  endedByHost?: boolean
  loaderBrand?: LoaderBrand | null
}

function ContinueButton({ onPress }: { onPress: () => void }) {
  const t = useTranslation()
  const [isLocked, setIsLocked] = useState(false)
  // The lock opens again after five seconds, so a retry that leads nowhere can be repeated.
  // Unmounting clears the timer; while unlocked there is none, and clearing `undefined` does
  // nothing.
  useEffect(() => {
    const timer = isLocked ? setTimeout(() => setIsLocked(false), CONTINUE_LOCK_MS) : undefined
    return () => clearTimeout(timer)
  }, [isLocked])
  const press = () => {
    setIsLocked(true)
    onPress()
  }
  return (
    <Button size="lg" disabled={isLocked} onClick={press}>
      {isLocked ? t('Continuing…') : t('Continue')}
    </Button>
  )
}

/** Stands in place of a live room from the press on Leave until the next page is there. */
export function LeavingSessionOverlay(props: LeavingSessionOverlayProps) {
  const { stuck = false, endedByHost = false } = props
  const t = useTranslation()
  return (
    <StatusPage>
      {!stuck && <LoaderMark size={132} brand={props.loaderBrand} />}
      <StatusWords
        role="status"
        title={endedByHost ? t('The host ended this session') : t('Leaving session…')}
      >
        {stuck
          ? t('This is taking longer than usual. Select Continue below.')
          : t('Disconnecting your audio and video.')}
      </StatusWords>
      {stuck && <ContinueButton onPress={props.onRetryNavigation} />}
    </StatusPage>
  )
}
