/*
 * Draws one item of a scene canvas as markup chosen by its type. Camera, share and image items
 * become a dashed box with an icon, and the background is a plain gradient. The other types show
 * the item's words, some with an extra line.
 */
import { Image, type LucideIcon, Monitor, User } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { SceneCanvasItem } from '../../rules/scenes/sceneCanvas'
import { useStageSurroundings } from '../../tile/StageSurroundings'

interface EmptyBoxProps {
  Icon: LucideIcon
  words?: string
  className?: string
}

/**
 * The words stay hidden until the container is at least 9rem wide; in a narrower one the icon
 * stands alone.
 */
const EmptyBox = ({ Icon, words, className }: EmptyBoxProps) => (
  <div className={cn('hv-scene-box items-center border-dashed bg-white/4 text-white/35', className)}>
    <Icon aria-hidden className="size-[clamp(1rem,24cqmin,3rem)] shrink-0" />
    {words && <p className="mt-2 hidden text-center text-xs text-white/60 @min-[9rem]:block">{words}</p>}
  </div>
)

/** A box of a scene that holds no live picture: words, a background, or the empty place of a camera or share. */
export function SceneBox({ item }: { item: SceneCanvasItem }) {
  const t = useTranslation()
  const { isRecorderMode } = useStageSurroundings()
  // An empty text counts as none, hence || and not ??: text '' with label 'Guest' gives 'Guest'.
  const words = item.text || item.label
  switch (item.type) {
    case 'background':
      return <div className="hv-scene-box bg-linear-135 from-stage to-violet-950" />
    case 'camera':
      // With undefined words the paragraph is left out, so a recording shows the icon alone.
      return <EmptyBox Icon={User} words={isRecorderMode ? undefined : t('Waiting for participants…')} />
    case 'screen_share':
      return <EmptyBox Icon={Monitor} />
    case 'image':
      return <EmptyBox Icon={Image} className="bg-stage-success/10 text-stage-success" />
    case 'lower_third':
      return (
        <div className="hv-scene-box bg-brand-purple">
          <p className="truncate font-bold">{words}</p>
          {item.title && (
            <p className="hv-scene-lesser-line truncate text-[max(0.75em,0.6875rem)] text-white/80">
              {t(item.title)}
            </p>
          )}
        </div>
      )
    case 'cta':
      // Nobody can press it, so it must not look like a button.
      return (
        <div className="hv-scene-box hv-scene-text rounded-none border-0 border-l-4 border-pink-600 bg-black/55 font-bold">
          {words}
        </div>
      )
    case 'qa':
      return (
        <div className="hv-scene-box bg-stage-tile">
          <p className="hv-scene-lesser-line text-[max(0.65em,0.6875rem)] font-semibold tracking-wide text-white/60 uppercase">
            {t('Question')}
          </p>
          <p className="line-clamp-3 font-medium">{words}</p>
        </div>
      )
    // Types without a case of their own land here, so a new one shows its words until it gets a
    // case.
    default:
      return <div className="hv-scene-box hv-scene-text bg-black/55 text-center font-medium">{words}</div>
  }
}
