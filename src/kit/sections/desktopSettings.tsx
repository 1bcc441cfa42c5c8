/*
 * Shows the settings of the desktop app when its bridge is present, and a hint in their place when
 * it is not.
 */
import { DesktopAppSettings } from '@/components/desktop/DesktopAppSettings'
import { getDesktopAppBridge } from '@/components/desktop/useDesktopApp'
import type { KitSection } from '../kitSection'

function DesktopSettingsSection() {
  // Decided before DesktopAppSettings is rendered, so in a plain browser that component never
  // mounts.
  if (!getDesktopAppBridge()) {
    return <p className="text-sm text-muted-foreground">Open this page in the desktop app to see it.</p>
  }
  return (
    <div className="max-w-reading">
      <DesktopAppSettings />
    </div>
  )
}

export const section: KitSection = {
  id: 'desktop-settings',
  title: 'Desktop app settings',
  about: 'What people set in the desktop app: its zoom, its updates, its windows.',
  order: 540,
  Content: DesktopSettingsSection,
}
