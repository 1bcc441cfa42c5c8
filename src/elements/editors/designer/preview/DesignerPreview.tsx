/*
 * Shows the draft on a stage inside a scaled device frame, with switches for the device and the
 * viewer and a button that replays the entrance. These choices are local state and never reach the
 * draft. The stage is keyed by the replay count and the timer settings: a new key mounts it
 * afresh, which restarts its clocks and forgets the votes and clicks tried in it.
 */
import { Monitor, Play, Smartphone } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import type { LiveElementType } from '../../../records/designed/liveElementCatalog'
import { SegmentedChoice } from '../form/choices'
import type { DesignerDraft } from '../rules/designerDraft'
import { DevicePreviewFrame, type PreviewScreen } from './DevicePreviewFrame'
import { PreviewStage } from './PreviewStage'

/**
 * The labels are only marked with text() here, as the translating hook cannot run outside a
 * component; SegmentedChoice translates them when it draws.
 */
const DEVICES = [
  { id: 'desktop', label: text('Desktop'), icon: Monitor },
  { id: 'phone', label: text('Phone'), icon: Smartphone },
] as const

const VIEWERS = [
  { id: 'attendee', label: text('Attendee') },
  { id: 'host', label: text('You (host)') },
] as const

/** The draft as it will look on a desktop or a phone, to an attendee or to the host. */
export function DesignerPreview({ type, draft }: { type: LiveElementType; draft: DesignerDraft }) {
  const t = useTranslation()
  const [device, setDevice] = useState<PreviewScreen>('desktop')
  const [viewer, setViewer] = useState<'attendee' | 'host'>('attendee')
  const [replays, setReplays] = useState(0)
  // An offer's countdown starts over when its settings change.
  const showing = JSON.stringify([replays, draft.content.showTimer, draft.content.timerMinutes])
  // Device and viewer are not in the key, so a vote tried as an attendee is still there after
  // switching to the host.
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedChoice label={t('Preview device')} options={DEVICES} value={device} onChange={setDevice} />
        <SegmentedChoice label={t('Preview as')} options={VIEWERS} value={viewer} onChange={setViewer} />
        <Button
          type="button"
          variant="ghost"
          size="sm"
          className="ml-auto"
          onClick={() => setReplays(replays + 1)}
        >
          <Play aria-hidden />
          <span className="max-lg:sr-only">{t('Replay entrance')}</span>
        </Button>
      </div>
      <DevicePreviewFrame device={device}>
        <PreviewStage key={showing} type={type} name={draft.name} card={draft} view={viewer} />
      </DevicePreviewFrame>
    </>
  )
}
