import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useStudioLayoutKind } from '../../../page/studioLayout'
import { useRecordingFacts } from './useRecordingFacts'

const RecordingStatusPill = lazyExtra(() => import('./RecordingStatusPill'))

/** Loads the strip for those who may record, and on a phone once there is a recording to tell of. */
export function RecordingStrip() {
  const { canRecord, isRecording } = useRecordingFacts()
  const isPhone = useStudioLayoutKind() !== 'desk'
  return canRecord || (isPhone && isRecording) ? <RecordingStatusPill /> : null
}
