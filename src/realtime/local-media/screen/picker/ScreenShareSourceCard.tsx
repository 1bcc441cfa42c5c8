/*
 * Draws one source of the picker as a button with a preview and a label. It keeps no state: the
 * parent says whether it is selected and what a press does. Where the thumbnail or the app icon is
 * empty, a monitor or window symbol takes its place.
 */
import { AppWindow, Check, Monitor } from 'lucide-react'
import type { ScreenShareSource } from '@/lib/platform/desktopBridge'

interface ScreenShareSourceCardProps {
  source: ScreenShareSource
  /**
   * Can differ from the source's name, because the grid numbers screens and gives nameless windows
   * a text of their own.
   */
  label: string
  selected: boolean
  onSelect: () => void
  /**
   * The browser sends two clicks ahead of a double click, so onSelect has already run twice by
   * then and must bear repeating.
   */
  onShare: () => void
}

/** One screen or window of the picker. A double press shares it at once. */
export function ScreenShareSourceCard({
  source,
  label,
  selected,
  onSelect,
  onShare,
}: ScreenShareSourceCardProps) {
  const KindIcon = source.kind === 'screen' ? Monitor : AppWindow
  return (
    <button
      type="button"
      title={label}
      aria-pressed={selected}
      className="focus-ring min-w-0 rounded-xl border border-white/10 bg-white/4 p-2 text-left transition hover:bg-white/8 aria-pressed:border-primary aria-pressed:bg-primary/20"
      onClick={onSelect}
      onDoubleClick={onShare}
    >
      <span className="relative grid aspect-video place-items-center overflow-hidden rounded-lg bg-black/50">
        {source.thumbnail ? (
          <img
            src={source.thumbnail}
            alt=""
            draggable={false}
            className="absolute inset-0 size-full object-contain"
          />
        ) : (
          <KindIcon aria-hidden className="size-8 text-muted-foreground" />
        )}
        {selected && (
          <Check
            aria-hidden
            className="absolute top-2 right-2 size-6 rounded-full bg-primary p-1 text-primary-foreground shadow"
          />
        )}
      </span>
      <span className="flex items-center gap-2 px-1 pt-2 text-sm">
        {source.icon ? (
          <img src={source.icon} alt="" className="size-4 shrink-0" />
        ) : (
          <KindIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        )}
        <span className="truncate">{label}</span>
      </span>
    </button>
  )
}
