/*
 * Draws a status pill with the element's name and hands that same element back through a callback
 * when its button is pressed. It keeps no state and puts nothing on the stage itself, so the pill
 * stays until the parent stops rendering it.
 */
import { Eye } from 'lucide-react'
import type { StageElement } from '@protocol/room/records'
import { useTranslation } from '@/lib/language/translate'

/** Says that only the host sees an element, and offers to show it to everybody. */
export function StagedElementNotice({
  element,
  onGoLive,
}: {
  element: StageElement
  /**
   * When this is missing, the button is left out and the pill only informs, in line with `goLive`
   * being optional among the stage's actions.
   */
  onGoLive?: (element: StageElement) => void
}) {
  const t = useTranslation()
  return (
    <div
      role="status"
      className="pointer-events-auto flex min-h-9 max-w-full max-sm:max-w-[58%] items-center gap-2 rounded-full border border-amber-400/40 bg-black/75 py-1 pr-1 pl-3 text-xs text-white shadow-float backdrop-blur motion-safe:animate-rise"
    >
      <Eye aria-hidden className="size-3.5 shrink-0 text-amber-400" />
      <span className="max-w-40 truncate font-semibold max-sm:hidden">{element.name}</span>
      <span className="truncate pr-1 text-white/80">{t('Preview · only you can see this')}</span>
      {onGoLive && (
        <button
          type="button"
          onClick={() => onGoLive(element)}
          className="focus-ring relative h-7 shrink-0 rounded-full bg-stage-success px-3 font-semibold text-black transition after:absolute after:-inset-2 hover:brightness-110"
        >
          {t('Go live')}
        </button>
      )}
    </div>
  )
}
