/*
 * Draws a row of buttons for switching between parts, marks the one on show and reports the id of
 * the one clicked. It keeps no state: the parent must pass the new part back as shown.
 */
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { recordingIdOf } from './record/recording'
import { formatRecordingDuration } from './record/recordingFormats'

/** A button for each part of a capture that has several. */
export function PartChoice({
  parts,
  shown,
  onChoose,
}: {
  parts: readonly AnyRecord[]
  /**
   * Compared by id, so a newly read copy of the same part still counts. For the others
   * aria-current is left out altogether, as the styles match on the mere presence of the
   * attribute.
   */
  shown: AnyRecord
  onChoose: (id: string) => void
}) {
  const t = useTranslation()
  if (parts.length < 2) return null
  return (
    <nav aria-label={t('Recording parts')} className="flex flex-wrap gap-2">
      {parts.map((part, index) => (
        <Button
          key={recordingIdOf(part)}
          variant="outline"
          size="sm"
          className="aria-[current]:border-primary aria-[current]:bg-primary/15"
          aria-current={recordingIdOf(part) === recordingIdOf(shown) || undefined}
          onClick={() => onChoose(recordingIdOf(part))}
        >
          {t('Part {number}', { number: index + 1 })}
          {Boolean(part.duration) && (
            <span className="font-normal text-muted-foreground">
              {formatRecordingDuration(part.duration)}
            </span>
          )}
        </Button>
      ))}
    </nav>
  )
}
