/*
 * Puts the desktop app's settings under a page header when getDesktopAppBridge returns a bridge,
 * and otherwise a line that says where those settings are. The bridge is looked up during render
 * and not subscribed to here, so its answer holds until the next render.
 */
import { Monitor } from 'lucide-react'
import { DesktopAppSettings } from '@/components/desktop/DesktopAppSettings'
import { getDesktopAppBridge } from '@/components/desktop/useDesktopApp'
import { PageHeader } from '@/components/ui/PageHeader'
import { useTranslation } from '@/lib/language/translate'

export default function DesktopAppSection() {
  const t = useTranslation()
  return (
    <div className="mx-auto flex w-full max-w-reading flex-col gap-6">
      <PageHeader
        icon={Monitor}
        title={t('Desktop App')}
        subtitle={t('How Halvo Studio runs on this computer')}
      />
      {getDesktopAppBridge() ? (
        <DesktopAppSettings />
      ) : (
        <p className="text-sm text-muted-foreground">
          {t('These settings are in the Halvo Studio desktop app.')}
        </p>
      )}
    </div>
  )
}
