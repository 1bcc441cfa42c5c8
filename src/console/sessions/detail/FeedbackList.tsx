/*
 * Lists each piece of feedback with its stars, the name of who gave it and the comment, if there
 * is one.
 */
import { Star } from 'lucide-react'
import { type AnyRecord, idText, numberOf, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'

/** How people rated a meeting when they left it, and what they added. */
export function FeedbackList({ feedback }: { feedback: readonly AnyRecord[] }) {
  const t = useTranslation()
  // A rating of 4 draws four filled stars and reads as "4 of 5 stars"; the missing fifth isn't
  // drawn. The icons are hidden from screen readers because the label on their wrapper already
  // says it. An empty name becomes "Guest", and an empty comment leaves no paragraph behind.
  return (
    <ul className="flex max-h-80 flex-col gap-4 overflow-y-auto">
      {feedback.map((given) => (
        <li key={idText(given.id)} className="min-w-0 wrap-anywhere">
          <p className="flex items-center gap-2 text-xs text-muted-foreground">
            <span
              role="img"
              aria-label={t('{count} of 5 stars', { count: numberOf(given.rating) })}
              className="flex gap-0.5 text-warning"
            >
              {Array.from({ length: numberOf(given.rating) }, (_, place) => (
                <Star key={place} aria-hidden className="size-3.5 fill-current" />
              ))}
            </span>
            {textOf(given.name) || t('Guest')}
          </p>
          {textOf(given.comment) && (
            <p className="mt-1 max-h-40 overflow-y-auto whitespace-pre-line text-foreground">
              {textOf(given.comment)}
            </p>
          )}
        </li>
      ))}
    </ul>
  )
}
