import { ChevronDown } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'

/**
 * Stands at the end of terms that scroll, and says at their edge that they go on. Many browsers hide their scroll bars,
 * and a few blank lines look like the end of what somebody signs.
 */
export function MoreBelow() {
  const t = useTranslation()
  const [end, setEnd] = useState<HTMLElement | null>(null)
  const [isEndSeen, setEndSeen] = useState(true)
  useEffect(() => {
    if (!end) return undefined
    const watcher = new IntersectionObserver((seen) => setEndSeen(Boolean(seen.at(-1)?.isIntersecting)))
    watcher.observe(end)
    return () => watcher.disconnect()
  }, [end])
  return (
    <>
      <span ref={setEnd} aria-hidden className="-mt-px block h-px" />
      {!isEndSeen && (
        <span className="pointer-events-none sticky bottom-0 block h-0 font-sans">
          <span className="absolute bottom-1 left-1/2 flex -translate-x-1/2 items-center gap-1 rounded-full bg-slate-900 px-3 py-1 text-xs font-medium whitespace-nowrap text-white shadow-float">
            {t('Scroll for more')}
            <ChevronDown aria-hidden className="size-3.5" />
          </span>
        </span>
      )}
    </>
  )
}
