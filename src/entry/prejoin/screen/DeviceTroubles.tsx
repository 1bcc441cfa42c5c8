/*
 * Turns the live preview state into a list of warnings, one alert per trouble, and renders nothing
 * when the list is empty.
 */
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { PrejoinPreview } from '../preview/PrejoinPreview'
import { describeDeviceTrouble } from './describeDeviceTrouble'

/** Says what to do about each device that did not start. None of it keeps anybody from joining. */
export function DeviceTroubles({ preview }: { preview: PrejoinPreview }) {
  const t = useTranslation()
  // The title is also the React key, so two troubles at the same time need different titles. The
  // retry names no device, so the preview decides what to open again.
  return useLive(preview.state, describeDeviceTrouble).map(({ title, help, canRetry }) => (
    <Alert key={title} severity="warning" title={t(title)} headingTag="h2" className="animate-rise">
      <p>
        {t(help)} {canRetry && t('You can join without it.')}
      </p>
      {canRetry && (
        <Button type="button" variant="outline" size="sm" className="mt-2.5" onClick={() => preview.retry()}>
          {t('Try again')}
        </Button>
      )}
    </Alert>
  ))
}
