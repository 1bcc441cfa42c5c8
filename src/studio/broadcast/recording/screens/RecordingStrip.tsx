import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useStudioLayoutKind } from '../../../page/studioLayout'
import { useRecordingFacts } from './useRecordingFacts'

const RecordingStatusPill = lazyExtra(() => import('./RecordingStatusPill'))

/** The strip for people who may record. On a phone everybody sees it during a recording. */
export function RecordingStrip() {
  const { canRecord, isRecording } = useRecordingFacts()
  const isPhone = useStudioLayoutKind() !== 'desk'
  return canRecord || (isPhone && isRecording) ? <RecordingStatusPill /> : null
}
