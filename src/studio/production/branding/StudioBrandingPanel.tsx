/*
 * Connects the editor to the room: useLive supplies the current branding, and edits go back
 * through `change`. Guests can't upload, and without standing the room id is null, which hides the
 * background generator.
 */
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { brandingOf } from './brandingOf'
import { StudioBrandKitEditor } from './StudioBrandKitEditor'

/** The Branding tab of the side panel. */
export default function StudioBrandingPanel() {
  const studio = useStudio()
  const { current, change } = brandingOf(studio)
  const { isGuest, hasStanding } = useStudioRole()
  return (
    <StudioBrandKitEditor
      branding={useLive(current)}
      onChange={change}
      canUpload={!isGuest}
      roomId={hasStanding ? studio.entry.get().room.documentId : null}
    />
  )
}
