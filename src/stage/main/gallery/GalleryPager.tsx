/*
 * Shows the current page between two buttons that ask for the one before or after it. The
 * component keeps no page of its own: `turnTo` builds the props of both buttons from a target, and
 * the parent answers `onPageChange` with a new `page`. Pages count from zero, and only the text
 * adds one.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { Paging } from './swipe'

interface GalleryPagerProps extends Paging {
  /** It stands beside the tiles, not under them. */
  isUpright: boolean
  onPageChange: (page: number) => void
}

/** The buttons that turn the gallery's pages. */
export function GalleryPager({ page, pageCount, isUpright, onPageChange }: GalleryPagerProps) {
  const t = useTranslation()
  const turnTo = (target: number) => {
    // On page 0 of 3 the target -1 does not exist, but 1 does.
    const exists = target >= 0 && target < pageCount
    return {
      type: 'button' as const,
      // Not `disabled`, which would throw the keyboard's focus out on the last page.
      'aria-disabled': !exists,
      className:
        'focus-ring grid size-9 place-items-center rounded-full hover:bg-white/10 aria-disabled:opacity-35 pointer-coarse:size-11',
      // `aria-disabled` does not stop clicks, so the handler has to check for itself.
      onClick: () => exists && onPageChange(target),
    }
  }
  return (
    <nav
      aria-label={t('Gallery pages')}
      className={cn('hv-gallery-pager', isUpright && 'hv-gallery-pager-upright')}
    >
      <button {...turnTo(page - 1)} aria-label={t('Previous page')}>
        <ChevronLeft aria-hidden className="size-4" />
      </button>
      <span role="status" className="px-1 text-xs font-medium tabular-nums">
        {page + 1} / {pageCount}
      </span>
      <button {...turnTo(page + 1)} aria-label={t('Next page')}>
        <ChevronRight aria-hidden className="size-4" />
      </button>
    </nav>
  )
}
