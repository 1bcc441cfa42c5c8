/*
 * Draws the dialog around a media preview and the controls for playing, seeking and volume. The
 * controls keep no state of their own: they show the player and sound passed in, and report each
 * action through the player's functions or onChange. The player's state then comes back from media
 * events or a seek, and the sound from whoever owns it.
 */
import { Pause, Play, Volume2, VolumeX } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMinuteClock } from '@/lib/time/formats'
import type { LibraryElement } from '../../records/common/elementRecord'
import { ElementKindTile } from '../ElementKindTile'
import type { PreviewPlayer, PreviewSound } from './usePreviewPlayer'

/** A preview is open while it is mounted. */
export interface PreviewProps {
  element: LibraryElement
  onClose: () => void
}

/** The dialog around a preview, headed by the element's name. */
export function PreviewDialog({
  element,
  note,
  className,
  onClose,
  children,
}: PreviewProps & { note: string; className: string; children: ReactNode }) {
  // The dialog is fixed open, so a wish to close it only calls onClose. It disappears once the
  // owner stops rendering the preview.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className={cn('gap-4 max-sm:p-4', className)} overlayClassName="backdrop-blur-sm">
        <div className="flex items-center gap-3 pr-8">
          <ElementKindTile kind={element.type} className="size-10" />
          <div className="min-w-0">
            <DialogTitle className="truncate text-base">{element.name}</DialogTitle>
            <DialogDescription aria-live="polite">{note}</DialogDescription>
          </div>
        </div>
        {children}
      </DialogContent>
    </Dialog>
  )
}

export function PlayButton({ player: { isPlaying, toggle } }: { player: PreviewPlayer }) {
  const t = useTranslation()
  // The icon follows the state that media events report, not the click, so a refused start leaves
  // Play showing. The capital letter makes JSX treat the variable as a component.
  const Icon = isPlaying ? Pause : Play
  return (
    <Button
      size="icon"
      className="size-11 rounded-full"
      aria-label={isPlaying ? t('Pause') : t('Play')}
      onClick={toggle}
    >
      <Icon aria-hidden className="fill-current" />
    </Button>
  )
}

export function SeekBar({ player: { position, length, seek } }: { player: PreviewPlayer }) {
  const t = useTranslation()
  // The length is 0 until the duration is known, and stays 0 for an endless stream. The slider
  // then runs to 100 so that its range is not empty, while the right clock still shows a length of
  // 0.
  return (
    <div className="flex items-center gap-3 text-xs text-muted-foreground tabular-nums">
      <span>{formatMinuteClock(position)}</span>
      <Slider
        aria-label={t('Seek')}
        aria-valuetext={formatMinuteClock(position)}
        max={length || 100}
        step={0.1}
        value={[position]}
        onValueChange={([wanted = 0]) => seek(wanted)}
      />
      <span>{formatMinuteClock(length)}</span>
    </div>
  )
}

export function VolumeBar({
  sound: { volume, isMuted },
  onChange,
}: {
  sound: PreviewSound
  /**
   * Receives volume and mute together, so a state setter can be passed in directly.
   */
  onChange: (sound: PreviewSound) => void
}) {
  const t = useTranslation()
  // Muting keeps the volume and only draws the slider at 0: from 60, mute gives 60 with isMuted
  // true, and unmute brings the slider back to 60. Dragging to 35 while muted also unmutes, and
  // dragging to 0 mutes.
  return (
    <div className="ml-auto flex w-36 shrink-0 items-center gap-1">
      <Button
        variant="ghost"
        size="icon"
        aria-label={isMuted ? t('Unmute{#sound}') : t('Mute')}
        onClick={() => onChange({ volume, isMuted: !isMuted })}
      >
        {isMuted ? <VolumeX aria-hidden /> : <Volume2 aria-hidden />}
      </Button>
      <Slider
        aria-label={t('Volume')}
        step={5}
        value={[isMuted ? 0 : volume]}
        onValueChange={([wanted = 0]) => onChange({ volume: wanted, isMuted: wanted === 0 })}
      />
    </div>
  )
}
