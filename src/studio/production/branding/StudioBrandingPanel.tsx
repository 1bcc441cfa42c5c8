import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../../state/useStudio'
import { brandingOf } from './brandingOf'
import { StudioBrandKitEditor } from './StudioBrandKitEditor'

/** The Branding tab of the side panel. */
export default function StudioBrandingPanel() {
  const studio = useStudio()
  const { current, change } = brandingOf(studio)
  return (
    <StudioBrandKitEditor
      branding={useLive(current)}
      onChange={change}
      roomId={studio.entry.get().room.documentId}
    />
  )
}
