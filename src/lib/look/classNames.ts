import { clsx, type ClassValue } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

/** The theme's own names in `styles.css`; without them "max-w-page" would not replace "max-w-lg". */
const mergeClasses = extendTailwindMerge({
  extend: {
    theme: {
      container: ['reading', 'page'],
      shadow: ['float'],
      animate: ['rise', 'fade-in', 'photo-in', 'breathe'],
    },
  },
})

/** Joins class names; where two of them set the same thing, the later one wins. */
export function cn(...classes: ClassValue[]): string {
  return mergeClasses(clsx(classes))
}
