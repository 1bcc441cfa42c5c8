/*
 * Renders a full-screen dialog around one long-lived player and turns button presses and keys into
 * calls on it. The page's options flow down into the player after each render, while stage,
 * blackout and sound come back through the player's live state and decide what is drawn. Turning
 * `visible` on starts a showing and turning it off hides it; the dialog itself stays mounted, so
 * the same video element serves the next showing.
 */
import { Volume2, VolumeX } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { IntroPlayer, type IntroOptions } from './IntroPlayer'

/** Covers a page with the intro clip while it connects to a room. It never hides itself: `onComplete` tells the page. */
export function JoinIntroOverlay({ visible, ...options }: IntroOptions & { visible: boolean }) {
  const t = useTranslation()
  const [player] = useState(() => new IntroPlayer())
  const { stage, isBlack, sound } = useLive(player.state)

  // Has no dependency list, so it runs after every render and the player reads the latest
  // callbacks. It must stay above the next effect: effects run in order, and `show` reads `src`,
  // `allowAudio` and `holdForMusic` at once.
  useEffect(() => player.setOptions(options))
  useEffect(() => {
    if (!visible) return
    player.show()
    return () => void player.hide()
  }, [player, visible])

  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Escape') player.complete('skip')
    if (event.key !== 'Tab') return
    event.preventDefault()
    // The focus wraps around within the dialog. With two buttons, Tab on the last gives 2 % 2 = 0,
    // the first; Shift+Tab on the first gives -1, which `at` counts from the end.
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    const next = buttons.indexOf(event.target as HTMLButtonElement) + (event.shiftKey ? -1 : 1)
    buttons.at(next % buttons.length)?.focus()
  }
  const isWaiting = visible && stage !== 'moving'
  // `player.mount` is one fixed function per player. An inline ref would be new at each render,
  // and React would then run its cleanup, which ends the showing and closes the audio context.
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its keys are those of its buttons
    <div
      role="dialog"
      aria-modal
      aria-label={t('Room intro')}
      inert={!visible}
      // A press on the picture leaves the focus here.
      tabIndex={-1}
      onKeyDown={handleKey}
      className={cn(
        LAYER_CLASSES.tooltip,
        'dark fixed inset-0 bg-black text-foreground outline-none',
        !visible &&
          'invisible opacity-0 ease-out motion-safe:transition-[opacity,visibility] motion-safe:duration-650',
      )}
    >
      <div
        ref={player.mount}
        className={cn(
          'size-full motion-safe:transition-opacity motion-safe:duration-400',
          (stage === 'loading' || isBlack) && 'opacity-0',
        )}
      />
      <div role="status" className="absolute inset-0 flex items-center justify-center text-sm">
        {isWaiting && (
          <p className="flex items-center gap-3 rounded-full bg-black/60 px-5 py-3">
            <Spinner />
            {t(stage === 'loading' ? 'Loading...' : 'Connecting to room...')}
          </p>
        )}
      </div>
      {visible && <Controls player={player} sound={options.allowAudio === false ? null : sound} />}
    </div>
  )
}

function Controls({ player, sound }: { player: IntroPlayer; sound: 'on' | 'muted' | 'refused' | null }) {
  const t = useTranslation()
  const skip = useRef<HTMLButtonElement>(null)
  // `Controls` is mounted only while the intro is visible, so this runs once per showing, and its
  // cleanup gives the focus back to where it was before.
  useEffect(() => {
    const before = document.activeElement
    skip.current?.focus()
    return () => {
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    }
  }, [])

  return (
    <div className="absolute right-6 bottom-6 flex gap-2">
      {sound === 'refused' && <Button onClick={() => player.play(true)}>{t('Tap for sound')}</Button>}
      {sound && (
        <Button
          variant="outline"
          size="icon"
          aria-label={t(sound === 'on' ? 'Mute intro' : 'Unmute intro')}
          onClick={() => player.play(sound !== 'on')}
        >
          {sound === 'on' ? <Volume2 aria-hidden /> : <VolumeX aria-hidden />}
        </Button>
      )}
      <Button ref={skip} variant="outline" onClick={() => player.complete('skip')}>
        {t('Skip intro')}
      </Button>
    </div>
  )
}
