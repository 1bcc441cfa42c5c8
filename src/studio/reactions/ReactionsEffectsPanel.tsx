/*
 * Renders the effects menu: a header, a grid of effects, a switch that hides effects on this page,
 * and buttons for the person's own status. The default component asks the reactions part whether
 * effects are allowed and leaves out the grid and the switch if they aren't, while the status
 * buttons stay. Picking an effect or a status acts on the studio first and then calls `onClose`;
 * the focus mode switch leaves the menu open. What the buttons change is kept by the studio and
 * its parts, so it outlives the menu.
 */
import { Coffee, Eye, EyeOff, Hand, Sparkles, X } from 'lucide-react'
import { useId, type KeyboardEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { STUDIO_EFFECT_CHOICES } from '@/stage/rules/reactionEffects'
import { handleRaiseHand, handleToggleBRB, useOwnStatus } from '../hands/ownStatus'
import { useStudio, useStudioRole } from '../state/useStudio'
import { reactionsOf } from './StudioReactions'
import '@/audience/reactions/emoji.css'

interface PanelProps {
  onClose: () => void
}

/**
 * Must agree with `grid-cols-4` in `EffectGrid`, or the up and down arrows land in the wrong
 * column.
 */
const COLUMNS = 4
/**
 * Offsets in the flat list of buttons: from index 5, ArrowUp leads to 1 and ArrowDown to 9.
 */
const ARROW_STEPS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
}
const STATUS_ON = 'border-warning/50 bg-warning/15 text-warning hover:bg-warning/25 hover:text-warning'

/**
 * Relies on the buttons being children of one parent, in the order of their indexes. ArrowRight at
 * the end of a row, index 3, goes on to index 4 in the next. Beyond either end, such as 2 - 4 =
 * -2, the lookup finds nothing and the focus stays.
 */
function moveByArrow(event: KeyboardEvent<HTMLElement>, index: number): void {
  const step = ARROW_STEPS[event.key]
  if (!step) return
  // Reached for arrow keys only, so Tab and Enter keep their usual effect, and the arrows don't
  // scroll as well.
  event.preventDefault()
  event.currentTarget.parentElement?.querySelectorAll('button')[index + step]?.focus()
}

/**
 * A ref callback that is defined once, outside the component. An inline one would be new at each
 * render, so React would call it again and pull the focus back to the close button.
 */
const takeFocus = (button: HTMLElement | null) => button?.focus({ preventScroll: true })

function EffectGrid({ onClose }: PanelProps) {
  const t = useTranslation()
  const { triggerEffect } = reactionsOf(useStudio())
  return (
    <div className="grid grid-cols-4 gap-1 px-2 pb-2">
      {STUDIO_EFFECT_CHOICES.map(({ id, emoji, label }, index) => (
        <button
          key={id}
          type="button"
          title={t(label)}
          className="group focus-ring flex flex-col items-center gap-1.5 rounded-xl px-0.5 pt-2.5 pb-1.5 transition-colors hover:bg-accent"
          onKeyDown={(event) => moveByArrow(event, index)}
          onClick={() => {
            // Does nothing within the cool-down after the last effect; the menu closes all the
            // same.
            triggerEffect(id)
            onClose()
          }}
        >
          <span
            aria-hidden
            className="hv-emoji text-3xl leading-none transition-transform motion-safe:group-hover:scale-125 motion-safe:group-hover:-rotate-6 motion-safe:group-focus-visible:scale-125 motion-safe:group-active:scale-95"
          >
            {emoji}
          </span>
          <span className="max-w-full truncate text-xs text-muted-foreground group-hover:text-foreground">
            {t(label)}
          </span>
        </button>
      ))}
    </div>
  )
}

function FocusModeSwitch() {
  const t = useTranslation()
  const id = useId()
  const { view, effects } = reactionsOf(useStudio())
  const { focusMode } = useLive(view)
  const Icon = focusMode ? EyeOff : Eye
  const change = (isOn: boolean) => {
    view.patch({ focusMode: isOn })
    // The mode is checked only when an effect is about to enter the queue, so the patch alone
    // would not touch those already in it.
    effects.clear()
  }
  return (
    <div className="flex items-center gap-3 border-t px-4 py-3">
      <Icon aria-hidden className="size-4.5 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <label htmlFor={id} className="block text-sm font-medium">
          {t('Focus Mode')}
        </label>
        <p className="text-xs text-muted-foreground">
          {focusMode
            ? t('Effects hidden for you. Others still see them.')
            : t('Hide incoming effects on your screen only.')}
        </p>
      </div>
      <Switch id={id} checked={focusMode} onCheckedChange={change} />
    </div>
  )
}

function StatusButtons({ onClose }: PanelProps) {
  const t = useTranslation()
  const studio = useStudio()
  const { canPresent } = useStudioRole()
  const { isHandRaised, isBRB, raiseHandEnabled } = useOwnStatus()
  // A hand that is already up can still be lowered after the host has disabled raising.
  const isBarred = !raiseHandEnabled && !isHandRaised
  const handLabel = isHandRaised ? t('Lower') : t('Raise Hand')
  const closeAfter = (act: typeof handleRaiseHand) => () => {
    act(studio)
    onClose()
  }
  // Those who can present get the hand button only while their hand is up, so that they can take
  // it down.
  return (
    <div role="group" aria-label={t('Status')} className="flex gap-2 border-t p-3 *:h-11 *:flex-1">
      {(isHandRaised || !canPresent) && (
        <Button
          variant="outline"
          disabled={isBarred}
          title={isBarred ? t('Raise hand is disabled by the host') : undefined}
          className={isHandRaised ? STATUS_ON : undefined}
          onClick={closeAfter(handleRaiseHand)}
        >
          <Hand aria-hidden />
          {isBarred ? t('Disabled') : handLabel}
        </Button>
      )}
      <Button
        variant="outline"
        className={isBRB ? STATUS_ON : undefined}
        onClick={closeAfter(handleToggleBRB)}
      >
        <Coffee aria-hidden />
        {isBRB ? t("I'm Back") : t('Be Right Back')}
      </Button>
    </div>
  )
}

/** The content of the effects menu. */
export default function ReactionsEffectsPanel({ onClose }: PanelProps) {
  const t = useTranslation()
  const studio = useStudio()
  // Whoever can present keeps the effects even if the host has turned them off for guests.
  const isEnabled = useLive(studio.room, reactionsOf(studio).isEnabled)
  return (
    <>
      <header className="flex items-center gap-3 py-3 pr-2 pl-4">
        <Sparkles aria-hidden className="size-4.5 shrink-0 text-primary" />
        <div className="min-w-0 flex-1">
          <h2 className="text-sm font-semibold">{t('Effects')}</h2>
          <p className="text-xs text-muted-foreground">
            {isEnabled
              ? t('Trigger an animated effect for everyone')
              : t('Effects are turned off by the host for this session.')}
          </p>
        </div>
        <Button
          ref={takeFocus}
          variant="ghost"
          size="icon"
          aria-label={t('Close Effects')}
          className="text-muted-foreground"
          onClick={onClose}
        >
          <X aria-hidden />
        </Button>
      </header>
      {isEnabled && <EffectGrid onClose={onClose} />}
      {isEnabled && <FocusModeSwitch />}
      <StatusButtons onClose={onClose} />
    </>
  )
}
