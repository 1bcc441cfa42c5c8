import { CircleAlert, type LucideIcon, Volume2, VolumeX } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { PlainButton } from '@/components/ui/PlainButton'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { AUDIO_GESTURE_IGNORE_MARK } from './watchNextUserGesture'
import './stageBars.css'

interface BarButtonProps extends ComponentProps<'button'> {
  icon: LucideIcon
  title: string
  tone?: 'main' | 'marked' | 'danger'
}

/** A button of a bar on the stage. Without children it shows its icon alone and is named by its title. */
export function BarButton({ icon: Icon, tone, className, children, ...props }: BarButtonProps) {
  return (
    <PlainButton
      type="button"
      aria-label={children ? undefined : props.title}
      data-tone={tone}
      className={cn('hv-bar-button focus-ring', className)}
      {...props}
    >
      <Icon aria-hidden className="size-4 shrink-0" />
      {children}
    </PlainButton>
  )
}

interface VolumeControlProps {
  volume: number
  isMuted: boolean
  /** Names the button for screen readers, where "Mute" alone would mean the microphone. */
  label: string
  onMuteToggle?: () => void
  onVolumeChange?: (volume: number) => void
}

/** A mute button whose slider opens under the pointer or the focus. */
export function VolumeControl({ volume, isMuted, label, onMuteToggle, onVolumeChange }: VolumeControlProps) {
  const t = useTranslation()
  return (
    <div className="hv-volume">
      <BarButton
        icon={isMuted ? VolumeX : Volume2}
        title={isMuted ? t('Unmute{#sound}') : t('Mute')}
        aria-label={label}
        tone={isMuted ? 'marked' : undefined}
        onClick={onMuteToggle}
      />
      <div className="hv-volume-slider">
        <Slider
          aria-label={t('Volume')}
          min={0}
          max={100}
          step={5}
          value={[isMuted ? 0 : volume]}
          onValueChange={([next = volume]) => onVolumeChange?.(next)}
        />
      </div>
    </div>
  )
}

/** Asks for the gesture without which a browser plays no sound. */
export function TapToHearButton({ onClick }: { onClick: () => void }) {
  const t = useTranslation()
  return (
    <PlainButton
      type="button"
      className="hv-stage-pill focus-ring"
      onClick={onClick}
      {...AUDIO_GESTURE_IGNORE_MARK}
    >
      <VolumeX aria-hidden className="size-4 text-stage-warning" />
      {t('Tap to hear audio')}
    </PlainButton>
  )
}

/** Says that a file cannot be shown, in the place where it would be. */
export function MediaFailurePanel({ message, children }: { message: string; children?: ReactNode }) {
  return (
    <div
      role="alert"
      className="absolute inset-0 flex flex-col items-center justify-center gap-3 p-4 text-center"
    >
      <CircleAlert aria-hidden className="size-8 shrink-0 text-stage-warning" />
      <p className="max-w-sm text-sm font-medium text-white">{message}</p>
      {children}
    </div>
  )
}
